#include "test_clock.h"

#include <atomic>

namespace {
std::atomic<int64_t> heldAt = 0;
}

// The linker sends this program's calls of SteadyClockNow here.
extern "C" int64_t __real__Z14SteadyClockNowv();
extern "C" int64_t __wrap__Z14SteadyClockNowv() { return heldAt ? heldAt.load() : __real__Z14SteadyClockNowv(); }

TestClock::TestClock() { heldAt = __real__Z14SteadyClockNowv(); }
TestClock::~TestClock() { heldAt = 0; }
void TestClock::Pass(std::chrono::nanoseconds time) { heldAt += time.count(); }
