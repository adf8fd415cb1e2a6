#pragma once

#include <chrono>

// While one exists, the game's clock moves only when the test says so.
class TestClock {
  public:
    TestClock();
    ~TestClock();
    void Pass(std::chrono::nanoseconds time);
};
