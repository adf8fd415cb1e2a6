/*
 * Tests of locks, parallel loops, task groups, worlds per thread, random numbers and visit stamps,
 * often by letting several threads at once do work whose result is known exactly. OnThreads starts
 * the threads and joins them, so that plain variables can be read once it returns. The loop tests
 * run twice, on ParallelFor and on a wrapper of the same signature around ParallelForAtOnce.
 */
#include <atomic>
#include <numeric>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/random.h"
#include "core/threads/locks.h"
#include "core/threads/parallel.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "rules/visit_stamps.h"

// Each body gets its index, from 0 to count - 1. All threads are joined before the return, so
// whatever body captures by reference outlives them.
static void OnThreads(int count, const std::function<void(int)>& body) {
    std::vector<std::thread> threads;
    for (int i = 0; i < count; ++i) threads.emplace_back(body, i);
    for (std::thread& thread : threads) thread.join();
}

template <class Lock>
static void CheckExclusion() {
    Lock lock;
    // A plain int, so the lock alone keeps increments from being lost: 6 threads of 5000 rounds
    // must give exactly 30000.
    int counter = 0;
    OnThreads(6, [&](int) {
        for (int i = 0; i < 5000; ++i) {
            std::lock_guard hold(lock);
            ++counter;
        }
    });
    EXPECT_EQ(counter, 30000);
    // The threads have left the lock free, so the first try takes it. The second try comes from
    // the same thread and must fail too, as these locks are not recursive.
    EXPECT_TRUE(lock.try_lock());
    EXPECT_FALSE(lock.try_lock());
    lock.unlock();
}

TEST(Locks, KeepOthersOut) {
    CheckExclusion<SpinLock>();
    CheckExclusion<QueuingLock>();
}

// As if each number took long, so that the threads are wanted.
static void ParallelForLongOnes(size_t begin, size_t end, size_t, const std::function<void(size_t, size_t)>& body) {
    LoopCost cost(1e6f);
    // The loop counts from 0, so begin is added to both ends of each part: of 3 to 10007 it gets
    // 10004 numbers, and its 0 means index 3.
    ParallelForAtOnce(cost, end - begin, [&](size_t first, size_t last) { body(begin + first, begin + last); });
}

class ParallelLoops : public testing::TestWithParam<decltype(&ParallelFor)> {};

TEST_P(ParallelLoops, CoverEachIndexOnce) {
    const auto loop = GetParam();
    for (int round = 0; round < 10; round++) {
        std::vector<int> visits(10007);
        loop(3, visits.size(), 100, [&](size_t first, size_t end) {
            loop(first, end, 30, [&](size_t from, size_t to) {
                for (size_t i = from; i < to; ++i) ++visits[i];
            });
        });
        // The sum covers indices 0 to 2 as well, which must stay untouched, while the count of
        // ones shows that no index was visited twice in place of another.
        EXPECT_EQ(std::accumulate(visits.begin(), visits.end(), 0), 10004);
        EXPECT_EQ(std::count(visits.begin() + 3, visits.end(), 1), 10004);
    }
    EXPECT_THROW(loop(0, 100, 1,
                      [](size_t first, size_t end) {
                          // However the range is split, the part that holds 70 throws, and the
                          // exception must reach the caller of the loop.
                          if (first <= 70 && 70 < end) throw std::runtime_error("part");
                      }),
                 std::runtime_error);
}

TEST_P(ParallelLoops, OfSeveralThreadsDontMeet) {
    std::array<std::vector<int>, 4> visits;
    OnThreads(int(visits.size()), [&](int thread) {
        std::vector<int>& own = visits[size_t(thread)];
        own.resize(500);
        for (int round = 0; round < 50; round++)
            GetParam()(0, own.size(), 20, [&](size_t first, size_t end) {
                for (size_t i = first; i < end; ++i) ++own[i];
            });
    });
    for (const std::vector<int>& own : visits) EXPECT_THAT(own, testing::Each(50));
}

INSTANTIATE_TEST_SUITE_P(Of, ParallelLoops, testing::Values(&ParallelFor, &ParallelForLongOnes));

TEST(Parallel, TasksWorkInTheWorldOfWhoGaveThem) {
    // The test compares these two addresses and never reads through them, so they only have to
    // differ.
    auto* reference = reinterpret_cast<WorldState*>(0x10);
    auto* head = reinterpret_cast<WorldState*>(0x20);
    SetThreadWorldState(reference);  // fills the others too
    EXPECT_EQ(GetWorldOfSlot(AIStrategyWorldSlot), reference);
    std::thread simulation([&] {
        SetThreadWorldSlot(SimulationWorldSlot);
        WorldScope scope(head);
        std::atomic<int> inHead = 0;
        TaskGroup group;
        for (int i = 0; i < 20; ++i) group.Run([&] { inHead += GetCurrentWorld() == head; });
        group.Wait();
        ParallelFor(0, 20, 1, [&](size_t, size_t) { inHead += GetCurrentWorld() == head && !IsMainThread(); });
        // The tasks add at most 20, so a sum above that means that some part of the loop also ran
        // in head and off the main thread. How many parts there are is left open.
        EXPECT_GT(inHead, 20);
    });
    simulation.join();
    EXPECT_EQ(GetWorldOfSlot(SimulationWorldSlot), reference);
    EXPECT_EQ(GetCurrentWorld(), reference);
    EXPECT_TRUE(IsMainThread());
    // Every slot is emptied, so that neither made-up address stays behind for a later test in this
    // process.
    for (int slot = 0; slot < WorldSlotCount; ++slot) {
        ThreadSettings().worldSlot = slot;
        SetThreadWorldState(nullptr);
    }
    ThreadSettings().worldSlot = 0;
    EXPECT_EQ(GetCurrentWorld(), nullptr);
}

TEST(Parallel, ACancelledGroupDropsWhatHasNotBegun) {
    TaskGroup group;
    std::atomic<int> ran = 0;
    group.Cancel();
    for (int i = 0; i < 10; ++i) group.Run([&] { ++ran; });
    group.Wait();
    EXPECT_EQ(ran, 0);
    // The first Wait ends the cancelled state: the same group must run this task.
    group.Run([&] { ++ran; });
    group.Wait();
    EXPECT_EQ(ran, 1);
}

TEST(Random, TheSimulationDrawsTheSameWhateverOthersDo) {
    auto draw = [] {
        SeedSimulationRandom(77);
        SimulationRandomScope scope;
        std::vector<uint32_t> drawn;
        for (int i = 0; i < 100; ++i) {
            if (i == 50) OnThreads(3, [](int) { RandomUInt32(); });
            drawn.push_back(RandomUInt32() + RandomBelow(1000) + RandomShort());
        }
        return drawn;
    };
    auto first = draw();
    RandomUInt32();
    EXPECT_EQ(first, draw());
    double sum = 0;
    for (int i = 0; i < 20000; ++i) {
        float unit = RandomUnitFloat();
        int below = RandomBelow(7);
        ASSERT_TRUE(unit >= 0 && unit < 1 && below >= 0 && below < 7);
        sum += unit + below / 6.0;
    }
    // The unit averages 0.5, and so does below / 6.0, which spreads 0 to 6 over 0 to 1. Over 20000
    // rounds chance moves the mean by about 0.003, well within 0.02.
    EXPECT_NEAR(sum / 20000, 1, 0.02);
    EXPECT_EQ(RandomBelow(0), 0);
}

// Deep nesting on many threads at once: nobody waits for a buffer.
TEST(VisitStamps, AreNeverShort) {
    std::atomic<int> held = 0;
    OnThreads(12, [&](int) {
        std::vector<VisitStamps*> stamps;
        for (int i = 0; i < 10; ++i) stamps.push_back(AcquireVisitStamps());
        // Nobody gives a buffer back until all 12 threads hold 10 each. If acquiring waited for a
        // free one, held would never reach 120 and the test would hang.
        held += 10;
        while (held < 120) std::this_thread::yield();
        for (VisitStamps* buffer : stamps) ReleaseVisitStamps(buffer);
    });
    HeldVisitStamps outer;
    HeldVisitStamps inner;
    EXPECT_NE(outer.Get(), inner.Get());
}
