/*
 * Samples two players' relative strength during a war, then judges its trend and whether it has
 * intensified.
 */
#pragma once

#include "state/war_stat.h"

void SampleWar(int player, int other);  // when the next sample is due

enum WarTrend {
    WarTrendUnknown = 0,
    WarTurnsAgainstFast = 1,
    WarTurnsAgainst = 2,
    WarIsSteady = 3,
    WarTurnsFor = 4,
    WarTurnsForFast = 5,
};
WarTrend AssessTrend(WarStat& stat);
bool HasIntensified(const WarStat& stat);
