#pragma once

#include <cstdint>

// Who leaves the game or gives up a side.

// With `local` it goes to the host, else to all.
void NotifyDeparture(uint64_t steamId, bool hostLeft, bool local);
void SendClientDisconnected();  // this process leaves
void SendPeerLagging(uint64_t steamId, bool lagging);

void RequestLeaveSlot(uint64_t steamId);  // the process gives up its side and watches
void BroadcastPlayerSurrender(int player);
