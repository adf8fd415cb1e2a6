#pragma once

#include <atomic>
#include <cstdint>

// Computer players think on two threads of their own, in cycles between which the worlds move on. One plans while the
// head world is stepped, the other between two steps of the reference world.
struct AIThreadCycle {
    enum Trigger : int32_t { Rearmed = 0, Go = 1, Works = 2, Paused = 3, Finished = 4 };

    std::atomic<bool> running = false;
    std::atomic<bool> yieldRequest = false;  // the world is wanted: the thread pauses at its next chance
    std::atomic<int32_t> trigger = Rearmed;

    bool Exchange(int32_t from, int32_t to) { return trigger.compare_exchange_strong(from, to); }
    void Begin() {
        yieldRequest = false;
        if (!Exchange(Rearmed, Go)) Exchange(Paused, Go);
    }
    bool IsIdle() const { return !running || trigger >= Paused; }
    void Restart() { Exchange(Finished, Rearmed); }
};
extern AIThreadCycle DiplomacyAICycle, StrategyAICycle;

// By the simulation thread.
void StartAIThreads();
void StopAIThreads();

// The main thread holds the world while no computer player's job may use it. Lending it gives false when none waits.
void HoldWorldFromAI();
bool LendWorldToAI();

// A computer players' thread that waits for something lets the world go on meanwhile. Gives false, and has nothing to
// end, when nobody wants the world or the caller is another thread.
bool ParkAIThread();
// Returns when it is the thread's turn again.
void UnparkAIThread();

// A long job calls this between its pieces: the thread pauses while the world is wanted. Afterwards units may be dead
// and the world's lists changed. Does nothing on other threads.
void YieldAIThread();

// Lets a computer player's job make units in the head world: waits until the main thread lends it, and keeps everybody
// else out to the end of the scope. It may be nested, and does nothing outside the computer players' threads.
class AIWorldLock {
  public:
    AIWorldLock();
    ~AIWorldLock();
    AIWorldLock(const AIWorldLock&) = delete;
    AIWorldLock& operator=(const AIWorldLock&) = delete;
};
