#include "core/threads/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cmath>
#include <exception>
#include <linux/futex.h>
#include <mutex>
#include <sched.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

#include "core/clock.h"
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

// Sleeps until the number changes. std::atomic's own wait first gives the processor away four times, and its calls go
// to the system for nobody, which a tick with a dozen loops feels.
void SleepWhile(const std::atomic<int>& number, int value) {
    while (number == value) syscall(SYS_futex, &number, FUTEX_WAIT_PRIVATE, value, nullptr, nullptr, 0);
}
void WakeSleeper(const std::atomic<int>& number) {
    syscall(SYS_futex, &number, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

// The processors that the program may use.
std::vector<int> ListProcessors() {
    std::vector<int> processors;
    cpu_set_t allowed;
    if (sched_getaffinity(0, sizeof allowed, &allowed) == 0)
        for (int processor = 0; processor < CPU_SETSIZE; processor++)
            if (CPU_ISSET(size_t(processor), &allowed)) processors.push_back(processor);
    return processors;
}

// Threads for loops of a tick. Between these they sleep, and each is woken by itself. Each has its own share of the
// numbers, so that what it works with stays in its caches; who is ready early helps the others.
//
// Left to the system, two that wake together often get the same processor, and the second waits there till the first
// has done everything, while others have nothing to do. So those for long loops keep to one each, and the one at the
// caller's sleeps on. For short loops the system's choice is the quicker one.
class Crew {
  public:
    // The caller wakes them one after the other, which takes as long for each, while every further one saves less of
    // the work than the one before. Both together take least with this many.
    static double CountWorthwhile(const LoopCost& cost, size_t count) {
        constexpr double nanosecondsToWake = 40'000;
        return std::sqrt(cost.Estimate(count) / nanosecondsToWake);
    }

    using Body = std::function<void(size_t first, size_t end)>;

    enum Placing { Anywhere, OneToEachProcessor };

    explicit Crew(Placing placing)
        : m_processors(placing == OneToEachProcessor ? ListProcessors() : std::vector<int>()),
          m_count(std::clamp(std::thread::hardware_concurrency(), 1u, MostThreads)),
          m_awake(m_count) {
        for (unsigned i = m_processors.empty() ? 1 : 0; i < m_count; i++) std::thread([this, i] { Serve(i); }).detach();
    }

    // False when one thread does better, or others have them.
    bool Run(LoopCost& cost, size_t count, const Body& body) {
        // A power of two: the shares stay the same while the cost changes a little.
        const unsigned threads = std::bit_floor(unsigned(std::min<double>(CountWorthwhile(cost, count), m_awake)));
        if (threads < 2 || m_taken.exchange(true, std::memory_order_acquire)) return false;
        Loop loop{body, count, threads, (count + threads - 1) / threads, GetPlaceOfCaller()};
        for (unsigned i = 0; i < threads; i++) m_members[i].taken.store(0, std::memory_order_relaxed);
        m_loop = &loop;
        const int call = ++m_calls;  // odd while the loop is open
        for (unsigned i = 1; i < threads; i++) {
            std::atomic<int>& ofMember = m_members[(loop.caller + i) % m_count].call;
            ofMember = call;
            WakeSleeper(ofMember);
        }
        const int64_t start = SteadyClockNow();
        const size_t done = Work(loop, 0);
        cost.Note(double(SteadyClockNow() - start), done);
        m_calls++;
        AwaitOthers();
        // Where the machine has other things to do, most come too late. A loop that needed few tells nothing of more.
        const unsigned ready = 1 + loop.joined, more = std::min(m_count, 2 * ready);
        m_awake = ready < threads ? more : std::max<unsigned>(m_awake, more);
        m_taken.store(false, std::memory_order_release);
        if (loop.failure) std::rethrow_exception(loop.failure);
        return true;
    }

  private:
    static constexpr unsigned MostThreads = 8;
    static constexpr size_t PartsOfShare = 8;
    struct alignas(64) Member {
        std::atomic<int> call = 0;      // the last one to it
        std::atomic<size_t> taken = 0;  // of its share
    };
    struct Loop {
        const Body& body;
        const size_t count;
        const unsigned threads;
        const size_t share;
        const unsigned caller;  // has the first share; the members after this one have the next ones
        InheritedSettings::Origin origin{};
        std::atomic<unsigned> joined = 0;
        std::atomic<bool> failed = false;
        std::exception_ptr failure = nullptr;
    };

    // Gives how many numbers it has done.
    size_t Work(Loop& loop, unsigned thread) {
        const size_t part = loop.share / PartsOfShare + 1;
        size_t done = 0;
        try {
            for (unsigned i = 0; i < loop.threads; i++) {
                const unsigned share = (thread + i) % loop.threads;
                const size_t begin = share * loop.share, end = std::min(begin + loop.share, loop.count);
                std::atomic<size_t>& taken = m_members[share].taken;
                while (taken.load(std::memory_order_relaxed) < loop.share && !loop.failed) {
                    const size_t first = begin + taken.fetch_add(part, std::memory_order_relaxed);
                    if (first >= end) break;
                    const size_t last = std::min(first + part, end);
                    loop.body(first, last);
                    done += last - first;
                }
            }
        } catch (...) {
            if (!loop.failed.exchange(true)) loop.failure = std::current_exception();
        }
        return done;
    }

    // The member whose processor it is.
    unsigned GetPlaceOfCaller() const {
        const auto found = std::ranges::find(m_processors, sched_getcpu());
        return found == m_processors.end() ? 0 : unsigned(found - m_processors.begin()) % m_count;
    }

    void Serve(unsigned member) {
        if (!m_processors.empty()) {
            cpu_set_t own;
            CPU_ZERO(&own);
            for (size_t i = member; i < m_processors.size(); i += m_count) CPU_SET(size_t(m_processors[i]), &own);
            sched_setaffinity(0, sizeof own, &own);
        }
        std::atomic<int>& call = m_members[member].call;
        for (int seen = 0;;) {
            SleepWhile(call, seen);
            seen = call;
            m_working++;
            if (m_calls == seen) {  // else the others were quicker
                m_loop->joined++;
                InheritedSettings inherited(m_loop->origin);
                Work(*m_loop, (member + m_count - m_loop->caller) % m_count);
            }
            if (--m_working == 0 && m_callerSleeps) WakeSleeper(m_working);
        }
    }

    // They finish what they have begun: mostly soon, but one may have lost its processor.
    void AwaitOthers() {
        for (int turns = 0; m_working && turns < 500; turns++) __builtin_ia32_pause();
        if (!m_working) return;
        m_callerSleeps = true;
        while (const int left = m_working) SleepWhile(m_working, left);
        m_callerSleeps = false;
    }

    const std::vector<int> m_processors;  // the members' own; none when they have no choice to make
    const unsigned m_count;
    Relaxed<unsigned> m_awake;  // as many as the last loops found ready, and some more
    std::atomic<bool> m_taken = false;
    Loop* m_loop = nullptr;
    std::array<Member, MostThreads> m_members;
    alignas(64) std::atomic<int> m_calls = 0;
    alignas(64) std::atomic<int> m_working = 0;
    std::atomic<bool> m_callerSleeps = false;
};

}  // namespace

// Goes down at once and up slowly: a thread may have lost its processor in mid-loop.
void LoopCost::Note(double nanoseconds, size_t count) {
    if (count == 0) return;
    const float ofOne = float(nanoseconds / double(count)), known = m_ofOne;
    m_ofOne = ofOne < known ? (known + ofOne) / 2 : std::min(ofOne, known * 1.05f + 1);
}

static thread_local bool Alone = false;
WorksAlone::WorksAlone() : m_outer(std::exchange(Alone, true)) {}
WorksAlone::~WorksAlone() { Alone = m_outer; }

void ParallelForAtOnce(LoopCost& cost, size_t count, const std::function<void(size_t, size_t)>& body) {
    if (count == 0) return;
    if (!Alone && Crew::CountWorthwhile(cost, count) >= 2) {
        // Never destroyed: they end with the program.
        static Crew &crew = *new Crew(Crew::Anywhere), &crewForLong = *new Crew(Crew::OneToEachProcessor);
        constexpr double longLoop = 2'500'000;  // nanoseconds of work
        if ((cost.Estimate(count) < longLoop ? crew : crewForLong).Run(cost, count, body)) return;
    }
    const int64_t start = SteadyClockNow();
    body(0, count);
    cost.Note(double(SteadyClockNow() - start), count);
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
