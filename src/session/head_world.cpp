#include "session/head_world.h"

#include "core/thread_settings.h"
#include "core/world_slot.h"
#include "session/simulation_thread.h"
#include "session/world_state.h"

std::atomic<int32_t> StepHandoff;
std::atomic<bool> SimulationThreadRunning;

bool MayUseHeadWorld() {
    if (ThreadSettings().worldSlot == SimulationWorldSlot) return true;
    if (!IsMainThread()) return false;
    int32_t turn = StepHandoff;
    return !SimulationThreadRunning || turn == MainTurn || turn == MainSteps;
}

HeadWorldScope::HeadWorldScope() : m_outer(GetCurrentWorld()) {
    if (m_outer && m_outer->isHead)
        m_outer = nullptr;
    else
        SetThreadWorldState(headWorld);
}

HeadWorldScope::~HeadWorldScope() {
    if (m_outer) SetThreadWorldState(m_outer);
}
