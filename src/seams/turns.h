#pragma once

// "session" answers, for the computer players' threads "ai". Two worlds are worked on by several threads: whoever is
// about to touch one asks here whether it may.

#include <atomic>
#include <cstdint>
#include <functional>

struct WorldState;

// Only one thread at a time works on the head world: the simulation thread, or the main thread between its batches.
// While that one follows a batch it waits for the end, like AwaitHeadWorld. False when it isn't the thread's turn.
bool ClaimHeadWorld();

// Puts the calling thread into the head world. A thread that was there already stays, also when the world is replaced.
class HeadWorldScope {
  public:
    HeadWorldScope();
    ~HeadWorldScope();
    HeadWorldScope(const HeadWorldScope&) = delete;
    HeadWorldScope& operator=(const HeadWorldScope&) = delete;

  private:
    WorldState* m_outer;  // null: it was the head world
};
// In a fast game the main thread steps the reference world while a batch of the head world goes on. Before it touches
// that one, or changes what both share, it waits here until the batch is over; from then on the head world rests until
// the main thread has finished. False where nothing is to be awaited.
bool AwaitHeadWorld();
// For what is to be done to the head world while nobody here waits for the outcome: at once, or, if the main thread
// steps the reference world behind a batch, as soon as that is over. What is left so is done in its order and before
// anything else, in the reference world, and perhaps by another thread: it names units by their UIDs and draws no
// random numbers.
void WhenHeadWorldRests(std::function<void()> action);
// The head world ends its tick and waits there until the reference world has caught up; all others may go as far. For
// what must happen to both worlds at one tick.
void HoldHeadWorld();

// The interface's tick for other threads: that of the main thread's last step.
int64_t SimulationUiTick();
// The player's input waits: the simulation and the computer players make way. Whoever takes the input sets it.
extern std::atomic<bool> GameInputPending;

constexpr int GameSpeedSteps = 4;
bool IsPlayerPausing(int player);  // -1: some active human player

// Keeps the computer players' threads still until the end of the scope, if it is true. Holds may be nested, and are
// always true on those threads themselves.
class AIHold {
  public:
    enum Purpose {
        // Main thread, in its turn. Lends the head world to a job that waits for it. When it fails, the job pauses at
        // its next chance and stays so until a later hold of this kind has ended.
        ForStep,
        IfIdle,      // waits a moment at most
        ForReading,  // main thread: never fails
    };
    explicit AIHold(Purpose purpose);
    ~AIHold();
    AIHold(const AIHold&) = delete;
    AIHold& operator=(const AIHold&) = delete;
    explicit operator bool() const { return m_held; }

  private:
    bool m_held = true;
    bool m_outermost = false;
};

// A computer player's thread that waits for something lets the world go on meanwhile. Gives false, and has nothing to
// end, when nobody wants the world.
bool ParkAIThread();
// Returns when it is the thread's turn again.
void UnparkAIThread();
