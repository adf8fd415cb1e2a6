#pragma once

#include <cstdint>

// The time stamp of a message: twice the tick of the sending world, plus 1 while that world was stepping the tick.
using TickKey = int64_t;
constexpr TickKey MakeTickKey(int64_t tick, bool inProgress) { return tick * 2 + inProgress; }
constexpr int64_t TickOfKey(TickKey key) { return key >> 1; }
