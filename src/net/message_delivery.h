#pragma once

#include <cstddef>
#include <cstdint>

class BitStream;
struct Unit;

// Ways out of this process, and into it.
void BroadcastMessage(BitStream& stream);  // to all, and into the own queue where the game is decided
size_t CountToldBytes();                   // by the calling thread, with what each message takes besides
void SendToHost(const BitStream& stream);
void SendToPeer(uint64_t peerId, BitStream& stream);
void DispatchMessage(const uint8_t* bytes, size_t length, uint64_t senderPeerId);

// Whether this process has asked for something with such a message about the unit, and the answer hasn't counted yet.
bool IsAnswerAwaited(int id, const Unit& unit);

// Requests of threads that may not touch the head world wait here for the main thread.
void RunWaitingRequests();
void ClearWaitingRequests();
// A client repeats what the one who has left didn't answer any more.
void AskNewHost();
