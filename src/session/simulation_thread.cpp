/*
 * Runs the head world ahead of the reference world on a thread of its own and passes the turn
 * between that thread and the main thread. StepHandoff is the token: the simulation thread takes
 * it from Free to HeadBatch, computes a batch and leaves it at MainTurn, and FreeWorlds gives it
 * back. Two bells spare both sides from polling, one for a new turn and one for the end of a
 * batch. GameInputPending cuts a batch short, so that the main thread gets its turn sooner.
 */
#include "session/simulation_thread.h"

#include <chrono>
#include <optional>
#include <thread>

#include "ai/steps.h"
#include "ai/threads.h"
#include "core/clock.h"
#include "core/random.h"
#include "core/stop_hooks.h"
#include "core/threads/bell.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "net/messages/heartbeat.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "players/economy/statistics.h"
#include "players/land/ownership_jobs.h"
#include "seams/turns.h"
#include "session/game_speed_table.h"
#include "session/reference_step.h"
#include "session/side_by_side.h"
#include "session/simulation_speed.h"
#include "session/simulation_tick.h"
#include "state/world_state.h"
#include "units/position_checksum.h"

std::atomic<int32_t> StepHandoff;
std::atomic<bool> SimulationThreadRunning;
std::atomic<bool> GameInputPending;

namespace {

constexpr int64_t MaxLead = 20;  // of the head world, in ticks

std::atomic<bool> StopRequested;
Bell SimulationWanted, WorldIsFree;

// The head world stops at the end of the game, at a pause, at the allowed tick while a pause
// barrier is up, and at the lead given by end.
bool MayRunAhead(int64_t end) {
    if (headWorld->gameOver || IsPlayerPausing(-1)) return false;
    if (Session.PauseBarrierActive && headWorld->tick >= Session.AllowedTick) return false;
    return headWorld->tick < end;
}

// What the batch sends leaves together.
struct NetworkBatch {
    NetworkBatch() {
        if (Session.layer) Session.layer->BeginBatch();
    }
    ~NetworkBatch() {
        if (Session.layer) Session.layer->EndBatch();
    }
};

// The locals end in reverse order: first the followed batch, which waits until the follower has
// left, then the world scope, and the network batch last.
void StepHeadWorld() {
    NetworkBatch batch;
    HeadWorldScope scope;
    // Taken once, since a follower may step the reference world meanwhile: from tick 480 the batch
    // may reach 500, wherever the follower is by then.
    const int64_t allowed = Session.AllowedTick, end = referenceWorld->tick + MaxLead;
    AllowFurtherTicks();  // a pause may have ended before the head world was set back to it
    std::optional<FollowedBatch> followed;
    // A batch that the main thread steps itself has nobody to follow it.
    if (!IsMainThread() && MayFollowBatch()) followed.emplace();
    while (MayRunAhead(end)) {
        if (followed) followed->BeginTick();
        StepWorld();
        CountHeadTick();
        if (GameInputPending) break;
    }
    if (Session.AllowedTick != allowed || (followed && !Session.PauseBarrierActive))
        SendTickHeartbeat(headWorld->tick, Session.SpeedMultiplier, UnitPositionChecksum());
}

// Worlds are made and destroyed only while it isn't this thread's turn.
void RunSimulationThread() {
    using namespace std::chrono_literals;
    SetThreadWorldSlot(SimulationWorldSlot);
    const SimulationRandomScope random;
    StartAIThreads();
    while (!StopRequested) {
        // Set anew in each round, because a failed exchange overwrites it with the turn it found.
        int32_t turn = Free;
        if (GameInputPending) {
            StepHandoff.compare_exchange_strong(turn, MainTurn);
        } else if (StepHandoff.compare_exchange_strong(turn, HeadBatch)) {
            RunHeadWorldBatch();
            if (!GameInputPending) StepOwnershipMapJobs();
            StepHandoff = MainTurn;
            WorldIsFree.Ring();
        }
        // If the turn is Free again the next round starts at once. The time limit lets the loop
        // look at StopRequested even when no bell rings.
        if (StepHandoff != Free) SimulationWanted.Await(20ms);
    }
    StopAIThreads();
    // Last of all, because StopSimulationThread waits for this flag and the thread is detached, so
    // nobody can join it.
    SimulationThreadRunning = false;
}

}  // namespace

void StartSimulationThread() {
    if (SimulationThreadRunning.exchange(true)) return;
    StopRequested = false;
    AddStopHook(StopOrder::WarPlans, "simulation", StopSimulationThread);
    std::thread(RunSimulationThread).detach();
}

void StopSimulationThread() {
    StopRequested = true;
    SimulationWanted.Ring();
    // The simulation thread would wait for itself here, and an AI thread for the thread that is to
    // stop it.
    if (ThreadSettings().worldSlot == SimulationWorldSlot || IsAIThread()) return;
    // A followed batch ends when its follower has left, and the main thread, waiting below, could
    // no longer do that.
    if (IsMainThread()) LeaveBatch();
    while (SimulationThreadRunning) SleepForMilliseconds(1);
}

void RunHeadWorldBatch() {
    int64_t start = SteadyClockNow();
    if (DiplomacyAICycle.running) DiplomacyAICycle.Begin();
    int ticks = GetSpeedChoice().ticks;
    if (ticks > 1 && headWorld) Session.SpeedMultiplier = ChoosePace(ticks);
    if (headWorld && !headWorld->gameOver && !IsPlayerPausing(-1)) StepHeadWorld();
    if (headWorld && headWorld->lastStatisticsTick < headWorld->tick) {
        HeadWorldScope scope;
        UpdatePlayerStatistics();
    }
    // The diplomacy cycle may have worked beside the ticks. It has to be idle before the turn
    // passes on.
    DiplomacyAICycle.yieldRequest = true;
    while (!DiplomacyAICycle.IsIdle()) SleepForMilliseconds(1);
    DiplomacyAICycle.yieldRequest = false;
    if (headWorld && !GameInputPending) {
        WorldScope scope(referenceWorld);
        RunAIBatchStep();
    }
    MeasureBatch(start);
}

void FreeWorlds() {
    // Before the bell: a thread that woke to the old turn would go back to sleep.
    StepHandoff = Free;
    SimulationWanted.Ring();
}

// Returns at the deadline even if the batch still goes on. The rest is rounded up to whole
// milliseconds, as 0.4 ms rounded down would make the loop spin.
void AwaitFreeWorlds(std::chrono::steady_clock::time_point deadline) {
    while (StepHandoff == HeadBatch && std::chrono::steady_clock::now() < deadline)
        WorldIsFree.Await(std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now()));
}
