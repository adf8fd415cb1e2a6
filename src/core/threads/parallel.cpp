#include "core/threads/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

#include "core/failure.h"
#include "core/threads/thread_settings.h"

#ifdef __SANITIZE_THREAD__
#define PLAIN_THREADS 1
#else
#define PLAIN_THREADS 0
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#include <tbb/task_group.h>
#endif

namespace {

// A task works in the world, and with the settings, of the thread that gave it.
class InheritedSettings {
  public:
    struct Origin {
        ThreadLocalSettings settings = ThreadSettings();
        bool guarded = IsLoadGuarded();
    };
    explicit InheritedSettings(const Origin& origin) : m_outer(ThreadSettings()), m_guard(origin.guarded) {
        ThreadSettings() = origin.settings;
    }
    ~InheritedSettings() { ThreadSettings() = m_outer; }
    InheritedSettings(const InheritedSettings&) = delete;
    InheritedSettings& operator=(const InheritedSettings&) = delete;

  private:
    ThreadLocalSettings m_outer;
    GuardedLoad m_guard;
};

}  // namespace

#if PLAIN_THREADS

void ParallelFor(size_t begin, size_t end, size_t grain, const std::function<void(size_t, size_t)>& body) {
    if (begin >= end) return;
    grain = std::max<size_t>(grain, 1);
    std::atomic<size_t> next{begin};
    std::exception_ptr failure;
    std::mutex failureLock;
    InheritedSettings::Origin origin;
    auto work = [&] {
        InheritedSettings inherited(origin);
        try {
            for (size_t first; (first = next.fetch_add(grain)) < end;) body(first, std::min(first + grain, end));
        } catch (...) {
            std::lock_guard hold(failureLock);
            if (!failure) failure = std::current_exception();
            next = end;
        }
    };
    std::vector<std::thread> threads;
    size_t parts = (end - begin + grain - 1) / grain;
    for (size_t i = 1; i < std::min<size_t>(parts, 4); ++i) threads.emplace_back(work);
    work();
    for (std::thread& thread : threads) thread.join();
    if (failure) std::rethrow_exception(failure);
}

struct TaskGroup::State {
    std::mutex lock;
    std::vector<std::thread> threads;
    std::atomic<bool> cancelled{false};
    std::exception_ptr failure;
};

void TaskGroup::Run(std::function<void()> task) {
    std::lock_guard hold(m_state->lock);
    m_state->threads.emplace_back(
        [state = m_state.get(), origin = InheritedSettings::Origin(), task = std::move(task)] {
            if (state->cancelled) return;
            InheritedSettings inherited(origin);
            try {
                task();
            } catch (...) {
                std::lock_guard hold(state->lock);
                if (!state->failure) state->failure = std::current_exception();
            }
        });
}

void TaskGroup::Wait() {
    while (true) {
        std::vector<std::thread> threads;
        {
            std::lock_guard hold(m_state->lock);
            threads.swap(m_state->threads);
        }
        if (threads.empty()) break;
        for (std::thread& thread : threads) thread.join();
    }
    m_state->cancelled = false;
    if (auto failure = std::exchange(m_state->failure, nullptr)) std::rethrow_exception(failure);
}

void TaskGroup::Cancel() { m_state->cancelled = true; }

#else

void ParallelFor(size_t begin, size_t end, size_t grain, const std::function<void(size_t, size_t)>& body) {
    if (begin >= end) return;
    grain = std::max<size_t>(grain, 1);
    if (end - begin <= grain) return body(begin, end);
    InheritedSettings::Origin origin;
    // Isolated: while the caller waits it helps with this loop alone. Another task might want a lock that it holds.
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(
            tbb::blocked_range<size_t>(begin, end, grain),
            [&](const tbb::blocked_range<size_t>& part) {
                InheritedSettings inherited(origin);
                body(part.begin(), part.end());
            },
            tbb::simple_partitioner());
    });
}

struct TaskGroup::State {
    tbb::task_group group;
    std::atomic<bool> cancelled{false};
};

void TaskGroup::Run(std::function<void()> task) {
    m_state->group.run([state = m_state.get(), origin = InheritedSettings::Origin(), task = std::move(task)] {
        if (state->cancelled) return;
        InheritedSettings inherited(origin);
        task();
    });
}

void TaskGroup::Wait() {
    try {
        m_state->group.wait();
    } catch (...) {
        m_state->cancelled = false;
        throw;
    }
    m_state->cancelled = false;
}

void TaskGroup::Cancel() {
    m_state->cancelled = true;
    m_state->group.cancel();
}

#endif

TaskGroup::TaskGroup() : m_state(std::make_unique<State>()) {}

TaskGroup::~TaskGroup() {
    try {
        Wait();
    } catch (...) {  // nobody is left to take it
    }
}

TaskGroup& GlobalTaskGroup() {
    static TaskGroup& group = *new TaskGroup;  // never destroyed: shut-down waits for it
    return group;
}

void WaitTaskGroup() { GlobalTaskGroup().Wait(); }
