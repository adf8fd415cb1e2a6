#include "warplan/world_lock.h"

#include <atomic>
#include <mutex>

#include "core/clock.h"

namespace {

std::recursive_mutex WarPlanWorldMutex;
std::atomic<int> Holds;  // with those that wait

}  // namespace

PlanWorldHold::PlanWorldHold() {
    Holds++;
    WarPlanWorldMutex.lock();
}

PlanWorldHold::~PlanWorldHold() {
    WarPlanWorldMutex.unlock();
    Holds--;
}

// It never blocks: whoever holds the world may be waiting for this thread to end.
PlanWorldTurn::PlanWorldTurn() : m_taken(Holds == 0 && WarPlanWorldMutex.try_lock()) {
    if (!m_taken) SleepForMilliseconds(1);
}

PlanWorldTurn::~PlanWorldTurn() {
    if (m_taken) WarPlanWorldMutex.unlock();
}
