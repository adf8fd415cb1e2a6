#pragma once

#include <cstdint>

// Players' processes come and go.
void HandlePeerDeparture(uint64_t steamId, bool hostLeft);
void GiveSlotToHuman(int slot, const char* name);
void RemoveLeftPeers();  // host: those whom the lobby has reported as gone
