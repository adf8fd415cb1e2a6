#pragma once

#include <cstdint>

#include "state/tick_key.h"

// How far every process may go, and what to forget when the head world starts anew.

// The checksum of unit positions at the tick, -1 for none.
void SendTickHeartbeat(int64_t tick, float speedMultiplier, int32_t checksum);
void SendRollback(TickKey key);
void SendStartEndCountdown();
void StartEndCountdown();  // in the current world
