#include "core/ui_clock.h"

#include <algorithm>
#include <cmath>

int64_t UITick = 100;
int64_t FrameCounter = 300;
double LastFrameTime = 1.0 / 60;
bool UITickAdvanced = false;
int ActiveScreen = 0;

int GetTicksOfLastFrame() {
    constexpr double TicksPerSecond = 60, Most = 60;
    return int(std::lround(std::clamp(LastFrameTime * TicksPerSecond, 1.0, Most)));
}
