#pragma once

#include <cstddef>
#include <functional>
#include <memory>

// All parallel loops and tasks go through here.

// Calls body(first, end) on parts of [begin, end) of about `grain` indexes each, on several threads, and returns when
// all are done. An exception thrown by a part is thrown again here. Loops may stand inside one another.
void ParallelFor(size_t begin, size_t end, size_t grain, const std::function<void(size_t first, size_t end)>& body);

// The same for loops of less than a millisecond, as those of a tick. A dozen parts are worth another thread. Each gets
// the same indexes in loops of the same length. Who finds the threads taken does everything alone, so that such loops
// may stand inside one another.
void ParallelForAtOnce(size_t begin, size_t end, size_t grain,
                       const std::function<void(size_t first, size_t end)>& body);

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
