#include "core/ui_clock.h"

int64_t UITick = 100;
int64_t FrameCounter = 300;
double LastFrameTime = 1.0 / 60;
bool UITickAdvanced = false;
int ActiveScreen = 0;
