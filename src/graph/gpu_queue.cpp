/*
 * Carries work from other threads to the main thread through one locked queue. RunGpuQueue takes
 * tasks in their order until its time is up; closing drops the rest and wakes those who wait in
 * RunOnMainThread.
 */
#include "graph/gpu_queue.h"

#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <utility>

#include "core/stop_hooks.h"
#include "core/threads/thread_settings.h"
#include "graph/lazy_image.h"

namespace {
std::mutex lock;
std::condition_variable changed;
std::deque<std::function<void()>> tasks;
bool closed = false;

bool RunNextTask() {
    std::function<void()> task;
    {
        std::lock_guard guard(lock);
        if (tasks.empty()) return false;
        task = std::move(tasks.front());
        tasks.pop_front();
    }
    // Runs without the lock, because a task may hand over further tasks, and the one from
    // RunOnMainThread takes the lock itself.
    task();
    return true;
}
}  // namespace

void OpenGpuQueue() {
    AddStopHook(StopOrder::HandOver, "hand-over to the main thread", CloseGpuQueue);
    std::lock_guard guard(lock);
    closed = false;
}

void HandToMainThread(std::function<void()> task) {
    if (IsMainThread()) return task();
    std::lock_guard guard(lock);
    if (!closed) tasks.push_back(std::move(task));
}

bool RunOnMainThread(const std::function<void()>& task) {
    if (IsMainThread()) {
        task();
        return true;
    }
    bool done = false;
    std::unique_lock guard(lock);
    if (closed) return false;
    tasks.push_back([&] {
        task();
        std::lock_guard inner(lock);
        done = true;
        changed.notify_all();
    });
    changed.wait(guard, [&] { return done || closed; });
    return done;
}

void RunGpuQueue(double seconds) {
    auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    // The clock is read after a task, so one long task may overrun the time.
    while (RunNextTask() && std::chrono::steady_clock::now() < end) {
    }
    TrimLazyImages();
}

void CloseGpuQueue() {
    // Declared before the guard and so destroyed after it: what the dropped tasks hold is released
    // without the lock.
    std::deque<std::function<void()>> dropped;
    std::lock_guard guard(lock);
    dropped.swap(tasks);
    closed = true;
    changed.notify_all();
}

int CountGpuTasks() {
    std::lock_guard guard(lock);
    return int(tasks.size());
}
