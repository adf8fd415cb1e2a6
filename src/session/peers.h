#pragma once

#include <cstdint>

struct NetPeer;

// Players' processes come and go.
void HandlePeerDeparture(uint64_t peerId, bool hostLeft);
void NumberNamesake(NetPeer& newcomer);  // host: nobody passes for another by his name
void GiveSlotToHuman(int slot, const char* name);
void RemoveLeftPeers();  // host: those whom the lobby has reported as gone
