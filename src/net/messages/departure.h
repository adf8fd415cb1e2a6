#pragma once

#include <cstdint>

// Who leaves the game or gives up a side.

// With `local` it goes to the host, else to all.
void NotifyDeparture(uint64_t steamId, bool hostLeft, bool local);
void SendClientDisconnected();  // this process leaves
void SendPeerLagging(uint64_t steamId, bool lagging);

void RequestLeaveSlot(uint64_t steamId);  // the process gives up its side and watches
void BroadcastPlayerSurrender(int player);

// The worlds share who takes part, so it changes while they stand at one tick. The messages about it carry none: the
// host holds the head world before it sends one, and clients go by the tick of that heartbeat.
enum class SideChange : uint8_t { Surrenders, Leaves, Returns };
void QueueSideChange(int player, SideChange change);
bool IsGivingUp(int player);  // or has; asked where the game is decided
