#pragma once

#include <atomic>
#include <cstdint>

#include "core/threads/bell.h"

// Computer players think on two threads of their own, in the reference world: one plans while the head world is
// stepped, the other works on their jobs between two steps of the reference world. Only one thread thinks at a time,
// and none while the main thread changes the reference world.

struct AIThreadCycle {
    enum Trigger : int32_t { Rearmed = 0, Go = 1, Works = 2, Paused = 3, Finished = 4 };

    std::atomic<bool> running = false;
    std::atomic<bool> yieldRequest = false;  // somebody waits for the cycle: it ends, or goes on in the background
    std::atomic<bool> heldUp = false;        // in mid-cycle, perhaps until the main thread's turn: not to be waited for
    std::atomic<int32_t> trigger = Rearmed;
    Bell wanted;

    bool Exchange(int32_t from, int32_t to) { return trigger.compare_exchange_strong(from, to); }
    void Begin() {
        yieldRequest = false;
        if (Exchange(Rearmed, Go) || Exchange(Paused, Go)) wanted.Ring();
    }
    void BeginAnyway() {
        trigger = Go;
        wanted.Ring();
    }
    bool IsIdle() const { return !running || heldUp || trigger >= Paused; }
    void Restart() {
        if (Exchange(Finished, Rearmed)) wanted.Ring();
    }
};
extern AIThreadCycle DiplomacyAICycle, StrategyAICycle;

// By the simulation thread. Jobs that have begun are finished before the threads end.
void StartAIThreads();
void StopAIThreads();
bool IsAIThread();
// In place of the threads: one cycle of each on the calling thread, which always gives the same game.
void RunAICyclesInTurn();

// ---- For the computer players' threads; elsewhere these wait for nothing ----

// A long job calls this between its pieces: the thread pauses while the world is wanted. Afterwards units may be dead
// and the world's lists changed.
void YieldAIThread();

// Lets a job make units in the head world: waits until the main thread lends it. Until the end of the scope requests
// are answered at once, and orders to units don't wait either. It may be nested.
class AIWorldLock {
  public:
    AIWorldLock();
    ~AIWorldLock();
    AIWorldLock(const AIWorldLock&) = delete;
    AIWorldLock& operator=(const AIWorldLock&) = delete;

  private:
    bool m_deferred;
};
bool HasAIWorldLock();  // the calling thread
