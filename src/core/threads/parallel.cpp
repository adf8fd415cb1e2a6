#include "core/threads/parallel.h"

#include <algorithm>
#include <array>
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

// Threads for loops of less than a millisecond. Between these they sleep, and each is woken by itself: as many as there
// is work for. Each has its own share of the indexes, the same in loops of the same length, so that what it works with
// stays in its caches; who is ready early helps the others.
class Crew {
  public:
    Crew() : m_count(std::clamp(std::thread::hardware_concurrency(), 1u, MostThreads)) {
        for (unsigned i = 1; i < m_count; i++) std::thread([this, i] { Serve(i); }).detach();
    }

    // False when others have them.
    bool Run(size_t begin, size_t end, size_t grain, const std::function<void(size_t, size_t)>& body) {
        const size_t worthwhile = (end - begin) / grain / PartsForOne;
        const unsigned threads = unsigned(std::min<size_t>(worthwhile, m_count));
        if (threads < 2 || m_taken.exchange(true, std::memory_order_acquire)) return false;
        Loop loop{body, begin, end, grain, threads, (end - begin + threads - 1) / threads};
        for (unsigned i = 0; i < threads; i++) m_members[i].taken.store(0, std::memory_order_relaxed);
        m_loop = &loop;
        const int call = ++m_calls;  // odd while the loop is open
        for (unsigned i = 1; i < threads; i++) {
            m_members[i].call = call;
            m_members[i].call.notify_one();
        }
        Work(loop, 0);
        m_calls++;
        for (int turns = 0; m_working; turns++) turns < 1000 ? __builtin_ia32_pause() : std::this_thread::yield();
        m_taken.store(false, std::memory_order_release);
        if (loop.failure) std::rethrow_exception(loop.failure);
        return true;
    }

  private:
    static constexpr unsigned MostThreads = 8;
    static constexpr size_t PartsForOne = 12;  // with fewer a thread isn't worth the waking
    struct alignas(64) Member {
        std::atomic<int> call = 0;      // the last one to it
        std::atomic<size_t> taken = 0;  // of its share
    };
    struct Loop {
        const std::function<void(size_t, size_t)>& body;
        const size_t begin, end, grain;
        const unsigned threads;
        const size_t share;
        InheritedSettings::Origin origin{};
        std::atomic<bool> failed = false;
        std::exception_ptr failure = nullptr;
    };

    void Work(Loop& loop, unsigned thread) {
        try {
            for (unsigned i = 0; i < loop.threads; i++) {
                const unsigned share = (thread + i) % loop.threads;
                const size_t begin = loop.begin + share * loop.share, end = std::min(begin + loop.share, loop.end);
                std::atomic<size_t>& taken = m_members[share].taken;
                while (taken.load(std::memory_order_relaxed) < loop.share && !loop.failed) {
                    const size_t first = begin + taken.fetch_add(loop.grain, std::memory_order_relaxed);
                    if (first >= end) break;
                    loop.body(first, std::min(first + loop.grain, end));
                }
            }
        } catch (...) {
            if (!loop.failed.exchange(true)) loop.failure = std::current_exception();
        }
    }

    void Serve(unsigned thread) {
        std::atomic<int>& call = m_members[thread].call;
        for (int seen = 0;;) {
            call.wait(seen);
            seen = call;
            m_working++;
            if (m_calls == seen) {  // else the others were quicker
                InheritedSettings inherited(m_loop->origin);
                Work(*m_loop, thread);
            }
            m_working--;
        }
    }

    const unsigned m_count;
    std::atomic<bool> m_taken = false;
    Loop* m_loop = nullptr;
    std::array<Member, MostThreads> m_members;
    alignas(64) std::atomic<int> m_calls = 0;
    alignas(64) std::atomic<int> m_working = 0;
};

}  // namespace

void ParallelForAtOnce(size_t begin, size_t end, size_t grain, const std::function<void(size_t, size_t)>& body) {
    if (end <= begin) return;
    if (end - begin <= grain) return body(begin, end);
    static Crew& crew = *new Crew;  // never destroyed: they end with the program
    if (!crew.Run(begin, end, grain, body)) body(begin, end);
}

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
