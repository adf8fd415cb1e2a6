#pragma once

#include <cstdint>

int64_t SteadyClockNow();   // monotonic, nanoseconds
int64_t GetMicroseconds();  // the same clock
int64_t GetRealTick();      // likewise, in the interface's ticks, 60 a second: frames that come late don't slow it down
void SleepForMilliseconds(int milliseconds);
