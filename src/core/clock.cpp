/*
 * Reads one steady clock in several units, and pauses the calling thread.
 */
#include "core/clock.h"

#include <chrono>
#include <thread>

int64_t SteadyClockNow() {
    return std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

int64_t GetMicroseconds() { return SteadyClockNow() / 1000; }

// Fractions are dropped: 50,000 microseconds give 3 ticks, 20,000 give 1.
int64_t GetRealTick() { return GetMicroseconds() * 60 / 1'000'000; }

void SleepForMilliseconds(int milliseconds) {
    if (milliseconds > 0) std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}
