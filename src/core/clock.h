#pragma once

#include <cstdint>

int64_t SteadyClockNow();   // monotonic, nanoseconds
int64_t GetMicroseconds();  // the same clock
void SleepForMilliseconds(int milliseconds);
