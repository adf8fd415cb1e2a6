#pragma once

#include <cstdint>

struct Unit;

// Who takes a city, or another unit that can be taken, by standing around it. In the calling thread's world.

int64_t GetOccupationTime(const Unit& unit);              // ticks that a siege must last
int32_t GetBesiegerMask(const Unit& unit, bool wantAll);  // players; without wantAll the strongest one
