#pragma once

#include <cstddef>
#include <functional>
#include <memory>

#include "core/threads/relaxed.h"

// All parallel loops and tasks go through here.

// Calls body(first, end) on parts of [begin, end) of about `grain` indexes each, on several threads, and returns when
// all are done. An exception thrown by a part is thrown again here. Loops may stand inside one another.
void ParallelFor(size_t begin, size_t end, size_t grain, const std::function<void(size_t first, size_t end)>& body);

// What the loops at one place in the code have taken.
class LoopCost {
  public:
    explicit LoopCost(float ofOne = 100) : m_ofOne(ofOne) {}  // nanoseconds
    double Estimate(size_t count) const { return double(m_ofOne) * double(count); }
    void Note(double nanoseconds, size_t count);

  private:
    Relaxed<float> m_ofOne;
};

// The same for loops of less than a millisecond, as those of a tick, over the numbers below `count`. As many threads
// share them as the cost tells to be worth the waking, often none. Who finds the threads taken does everything alone,
// so that such loops may stand inside one another.
void ParallelForAtOnce(LoopCost& cost, size_t count, const std::function<void(size_t first, size_t end)>& body);

// The calling thread shares no such loop until the end of the scope. Both worlds of a game may step at the same time,
// and the threads can help only one of them: that is the one which takes longer, the head world.
class WorksAlone {
  public:
    WorksAlone();
    ~WorksAlone();
    WorksAlone(const WorksAlone&) = delete;
    WorksAlone& operator=(const WorksAlone&) = delete;

  private:
    bool m_outer;
};

// Tasks that run beside the caller. The destructor waits for them.
class TaskGroup {
  public:
    TaskGroup();
    ~TaskGroup();
    TaskGroup(const TaskGroup&) = delete;
    TaskGroup& operator=(const TaskGroup&) = delete;

    void Run(std::function<void()> task);
    // Returns when every task has finished; throws what a task threw.
    void Wait();
    // Drops the tasks that have not begun. Running ones go on. Wait makes the group usable again.
    void Cancel();

  private:
    struct State;
    std::unique_ptr<State> m_state;
};

// The program's own group; shut-down cancels it and waits.
TaskGroup& GlobalTaskGroup();
void WaitTaskGroup();
