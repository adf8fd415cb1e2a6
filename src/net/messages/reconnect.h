#pragma once

#include <cstdint>

class BitStream;

// Bringing a process back in step with the others.

void RequestWorldFromHost();  // a client that has been accepted into a running game
void RequestFullSync();
void WriteUnitSync(BitStream& stream);  // where the current world's units are and how they move
void SendUnitSyncToPeer(uint64_t steamId);
