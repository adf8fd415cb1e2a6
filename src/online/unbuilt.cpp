#include "core/unbuilt.h"

#include "online/achievements.h"

void AccumulateAchievementWindow(int, int, int, int, int) { UNBUILT(); }
