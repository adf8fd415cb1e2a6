#pragma once

// Adds to what an achievement counts within a window of time; player -1: the local one.
void AccumulateAchievementWindow(int achievement, int goal, int windowTicks, int amount, int player);
