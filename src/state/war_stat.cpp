/*
 * Resets the samples and wartime counts under the lock; pev stays.
 */
#include "state/war_stat.h"

void ClearWar(WarStat& stat) {
    std::lock_guard hold(stat.lock);
    stat.eventMask = 0;
    stat.ev.fill(0);
    stat.war_progress.clear();
    stat.NextSample = -1;
}
