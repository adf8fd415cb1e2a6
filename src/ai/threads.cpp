/*
 * Runs the computer players' planning on two threads and settles who may use the world. Turn keeps
 * that state behind one mutex and one condition variable. A cycle starts when its trigger is Go,
 * takes the turn, and gives it up in YieldAIThread when an AIHold waits; AIWorldLock goes the
 * other way and borrows the world from a thread that waits in WaitForStep. StopAIThreads joins
 * both threads, after which StartAIThreads can be called again.
 */
#include "ai/threads.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "ai/diplomacy/war_course.h"
#include "ai/steps.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "seams/turns.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"

AIThreadCycle DiplomacyAICycle, StrategyAICycle;

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Lock = std::unique_lock<std::mutex>;

constexpr auto StepPatience = 4ms;  // what a frame can spare
constexpr auto IdlePatience = 1ms;

// Whose turn it is.
struct Turns {
    std::mutex lock;
    std::condition_variable changed;
    bool thinking = false;  // one of the two threads
    int holds = 0;
    int waitingHolds = 0;
    bool stepWanted = false;
    bool worldWanted = false;  // by the thread that thinks
    bool worldLent = false;
    bool stopping = false;  // the other threads stand still and wait for these to end

    // While stopping, no wish counts any more and holds don't block the turn, so cycles run to
    // their end without parking; two threads still can't think at once.
    bool IsWanted() const { return !stopping && (stepWanted || waitingHolds > 0); }
    bool MayThink() const { return !thinking && (stopping || (holds == 0 && !IsWanted())); }
};
// Never destroyed: the program may end while the threads still wait.
Turns& Turn = *new Turns;
std::vector<std::thread>& Threads = *new std::vector<std::thread>;

thread_local bool Thinks = false;
thread_local bool HoldsGate = false;
thread_local int WorldLocks = 0;

bool IsStopping() {
    Lock lock(Turn.lock);
    return Turn.stopping;
}

// The simulation thread waits for the planning cycle, and the main thread for the simulation thread.
template <class Condition>
void WaitInMidCycle(Lock& lock, Condition&& condition) {
    // Raising heldUp makes IsIdle true, so whoever waits for the cycle by that test goes on and
    // the ring of waiting threads is broken.
    const bool plans = ThreadSettings().worldSlot == AIDiplomacyWorldSlot;
    if (plans) DiplomacyAICycle.heldUp = true;
    Turn.changed.wait(lock, condition);
    if (plans) DiplomacyAICycle.heldUp = false;
}

void BeginThinking() {
    Lock lock(Turn.lock);
    WaitInMidCycle(lock, [] { return Turn.MayThink(); });
    Thinks = Turn.thinking = true;
}

// Gives up when somebody waits for the cycle to end.
bool BeginThinkingSoon(const AIThreadCycle& cycle) {
    Lock lock(Turn.lock);
    while (!Turn.changed.wait_for(lock, IdlePatience, [] { return Turn.MayThink(); }))
        if (cycle.yieldRequest) return false;
    return Thinks = Turn.thinking = true;
}

void EndThinking() {
    Lock lock(Turn.lock);
    Thinks = Turn.thinking = false;
    Turn.changed.notify_all();
}

// The main thread stands still meanwhile, and the simulation thread waits for its turn to end.
void LendWorld(Lock& lock) {
    Turn.worldLent = true;
    Turn.worldWanted = false;
    Turn.changed.notify_all();
    Turn.changed.wait(lock, [] { return !Turn.worldLent; });
}

bool WaitForStep(Lock& lock) {
    // Stays set when the time runs out, so that the thinking thread parks at its next yield and a
    // later try can find the turn free. The deadline is fixed once, and time spent lending the
    // world counts towards the 4 ms.
    Turn.stepWanted = true;
    const Clock::time_point deadline = Clock::now() + StepPatience;
    while (Turn.changed.wait_until(lock, deadline, [] { return !Turn.thinking || Turn.worldWanted; })) {
        if (!Turn.thinking) {
            Turn.stepWanted = false;
            return true;
        }
        LendWorld(lock);
    }
    return false;
}

bool WaitForPause(Lock& lock, AIHold::Purpose purpose) {
    // The count makes IsWanted true, so a thinking thread parks at its next yield. ForReading
    // waits without a limit; other purposes give up after 1 ms.
    Turn.waitingHolds++;
    bool paused = true;
    // A job that waits for the head world stands still until the main thread lends it.
    if (purpose == AIHold::ForReading)
        Turn.changed.wait(lock, [] { return !Turn.thinking || Turn.worldWanted; });
    else
        paused = Turn.changed.wait_for(lock, IdlePatience, [] { return !Turn.thinking; });
    Turn.waitingHolds--;
    // After a failed wait the lowered count may let a thread think again. After a successful one
    // the constructor raises holds under the same lock, so nobody slips in between.
    Turn.changed.notify_all();
    return paused;
}

// ---- The cycles ----

// Cycles that are cut short begin with the next player, so that nobody starves.
template <class Step>
void ForEachPlayerInTurn(int& next, const AIThreadCycle& cycle, Step&& step) {
    for (int i = 0; i < PlayerCount; i++) {
        // With 4 players and next at 2 the order is 2, 3, 0, 1. Cut short after 3, next becomes 4,
        // which the remainder turns into 0. A step that returns false is passed over without a
        // pause.
        int player = (next + i) % PlayerCount;
        if (!step(player)) continue;
        if (cycle.yieldRequest) {
            next = player + 1;
            return;
        }
        YieldAIThread();
    }
}

void SampleWars() {
    for (int i = 0; i < PlayerCount; i++)
        for (int j = 0; j < PlayerCount; j++)
            if (PlayerTable[i].Active && PlayerTable[j].Active && IsAtWarWith(i, j)) SampleWar(i, j);
}

void RunDiplomacyCycle(int& nextPlayer) {
    SampleWars();
    ForEachPlayerInTurn(nextPlayer, DiplomacyAICycle, [](int player) { return RunAIPlanningStep(player, true); });
    // From here IsIdle is true, and the remaining passes go on in the background. Exchange leaves
    // the trigger alone if it has been set to Go meanwhile.
    DiplomacyAICycle.Exchange(AIThreadCycle::Works, AIThreadCycle::Paused);
    // A new mission set takes two steps.
    for (int pass = 0; pass < 2; pass++)
        for (int player = 0; player < PlayerCount; player++) {
            RunAIPlanningStep(player, false);
            YieldAIThread();
        }
}

void RunStrategyCycle(int& nextPlayer) { ForEachPlayerInTurn(nextPlayer, StrategyAICycle, RunAIStrategyJob); }

void RunCycles(AIThreadCycle& cycle, void (*run)(int& nextPlayer)) {
    for (int nextPlayer = 0; !IsStopping();) {
        if (!cycle.Exchange(AIThreadCycle::Go, AIThreadCycle::Works)) {
            cycle.Exchange(AIThreadCycle::Rearmed, AIThreadCycle::Paused);
            cycle.wanted.Await(20ms);
            continue;
        }
        if (BeginThinkingSoon(cycle)) {
            SetThreadWorldState(referenceWorld);
            // Asks about stopping again because BeginThinkingSoon can also succeed while the
            // threads are being stopped.
            if (!IsStopping() && headWorld && !GameInputPending) run(nextPlayer);
            EndThinking();
        }
        // A cycle that was asked for meanwhile is not forgotten.
        if (!cycle.Exchange(AIThreadCycle::Works, AIThreadCycle::Finished))
            cycle.Exchange(AIThreadCycle::Paused, AIThreadCycle::Finished);
    }
    cycle.running = false;
}

void AIDiplomacyThread() {
    SetThreadWorldSlot(AIDiplomacyWorldSlot);
    RunCycles(DiplomacyAICycle, RunDiplomacyCycle);
}

void AIStrategyThread() {
    SetThreadWorldSlot(AIStrategyWorldSlot);
    ThreadSettings().pathSearchContext = -1;
    DeferUnitCommands(true);
    RunCycles(StrategyAICycle, RunStrategyCycle);
}

}  // namespace

void StartAIThreads() {
    if (!Threads.empty()) return;
    // Begin can start the first plan from Rearmed but does nothing from Finished, so the strategy
    // cycle waits for Restart or BeginAnyway.
    DiplomacyAICycle.trigger = AIThreadCycle::Rearmed;
    StrategyAICycle.trigger = AIThreadCycle::Finished;
    DiplomacyAICycle.running = StrategyAICycle.running = true;
    Threads.emplace_back(AIDiplomacyThread);
    Threads.emplace_back(AIStrategyThread);
}

void StopAIThreads() {
    {
        Lock lock(Turn.lock);
        // Set under the lock, so that no thread misses it between testing its condition and
        // falling asleep. The lock is released before the join because the ending threads need it.
        Turn.stopping = true;
        Turn.changed.notify_all();
    }
    for (AIThreadCycle* cycle : {&DiplomacyAICycle, &StrategyAICycle}) cycle->wanted.Ring();
    for (std::thread& thread : Threads) thread.join();
    Threads.clear();
    Lock lock(Turn.lock);
    Turn.stopping = Turn.stepWanted = false;
}

bool IsAIThread() {
    return ThreadSettings().worldSlot == AIStrategyWorldSlot || ThreadSettings().worldSlot == AIDiplomacyWorldSlot;
}

void RunAICyclesInTurn() {
    int firstPlayer = 0;
    // The calling thread doesn't take the turn, so Thinks is false, and yields and world locks
    // inside the cycles return without waiting.
    RunDiplomacyCycle(firstPlayer);
    DeferUnitCommands(true);
    RunStrategyCycle(firstPlayer);
    DeferUnitCommands(false);
}

AIHold::AIHold(Purpose purpose) {
    if (HoldsGate || IsAIThread()) return;
    Lock lock(Turn.lock);
    m_held = purpose == ForStep ? WaitForStep(lock) : WaitForPause(lock, purpose);
    if (!m_held) return;
    Turn.holds++;
    HoldsGate = m_outermost = true;
}

AIHold::~AIHold() {
    if (!m_outermost) return;
    Lock lock(Turn.lock);
    Turn.holds--;
    HoldsGate = false;
    Turn.changed.notify_all();
}

void YieldAIThread() {
    if (ParkAIThread()) UnparkAIThread();
}

bool ParkAIThread() {
    // Under a world lock the lender stands still until the world is given back, so the turn must
    // be kept.
    if (!Thinks || WorldLocks > 0) return false;
    // The simulation thread need not wait for the rest of a planning step.
    if (ThreadSettings().worldSlot == AIDiplomacyWorldSlot)
        DiplomacyAICycle.Exchange(AIThreadCycle::Works, AIThreadCycle::Paused);
    // The lock ends with this statement: EndThinking takes the same mutex, which one thread can't
    // lock twice.
    if (Lock lock(Turn.lock); !Turn.IsWanted()) return false;
    EndThinking();
    return true;
}

void UnparkAIThread() {
    BeginThinking();
    SetThreadWorldState(referenceWorld);
}

AIWorldLock::AIWorldLock() : m_deferred(DefersUnitCommands()) {
    DeferUnitCommands(false);
    if (WorldLocks++ > 0 || !Thinks) return;
    Lock lock(Turn.lock);
    // Wakes a thread in WaitForStep, which then lends the world. While stopping, the wait ends
    // without a lender.
    Turn.worldWanted = true;
    Turn.changed.notify_all();
    WaitInMidCycle(lock, [] { return Turn.worldLent || Turn.stopping; });
    Turn.worldWanted = false;
}

AIWorldLock::~AIWorldLock() {
    DeferUnitCommands(m_deferred);
    if (--WorldLocks > 0 || !Thinks) return;
    Lock lock(Turn.lock);
    Turn.worldLent = false;
    Turn.changed.notify_all();
}

bool HasAIWorldLock() { return WorldLocks > 0 && Thinks; }
