/*
 * Worker threads hand tasks to a queue that the test thread empties with RunGpuQueue, and wait for
 * the answer if they used RunOnMainThread.
 */
#include "graph/gpu_queue.h"

#include <atomic>
#include <chrono>
#include <thread>

#include <gtest/gtest.h>

namespace {
TEST(GpuQueueTest, RunsTasksOfOtherThreadsHere) {
    std::thread::id here = std::this_thread::get_id();
    std::atomic<int> ran = 0;
    std::atomic<bool> finished = false;
    std::thread worker([&] {
        for (int i = 0; i < 5; i++) HandToMainThread([&] { ran += std::this_thread::get_id() == here; });
        EXPECT_TRUE(RunOnMainThread([&] { ran += 10; }));
        finished = true;
    });
    while (!finished) RunGpuQueue();
    worker.join();
    EXPECT_EQ(ran, 15);
}

TEST(GpuQueueTest, KeepsToItsTimeAndLetsWaitersGoAtTheEnd) {
    using std::chrono::milliseconds;
    std::atomic<int> answer = -1;
    std::thread worker([&] {
        for (int i = 0; i < 20; i++) HandToMainThread([] { std::this_thread::sleep_for(milliseconds(5)); });
        answer = RunOnMainThread([] {});
    });
    while (CountGpuTasks() < 21) std::this_thread::yield();
    RunGpuQueue(0.012);
    // Tasks of 5 ms start at 0, 5 and 10 ms but not after 12, so about 18 of 21 remain.
    EXPECT_GE(CountGpuTasks(), 17);
    CloseGpuQueue();
    worker.join();
    // Closing the queue frees the waiter with false; -1 would mean no answer.
    EXPECT_EQ(answer, 0);
    EXPECT_EQ(CountGpuTasks(), 0);
    // The queue is global, so later tests need it open.
    OpenGpuQueue();
}
}  // namespace
