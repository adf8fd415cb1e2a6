#pragma once

#include <cstddef>
#include <cstdint>

class BitStream;

// Ways out of this process, and into it.
void BroadcastMessage(BitStream& stream);  // to all, and into the own queue where the game is decided
size_t CountToldBytes();                   // by the calling thread, with what each message takes besides
void SendToHost(const BitStream& stream);
void SendToPeer(uint64_t peerId, BitStream& stream);
void DispatchMessage(const uint8_t* bytes, size_t length, uint64_t senderPeerId);
