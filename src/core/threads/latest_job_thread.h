#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

// A thread that turns the latest job into a result, both plain memory. A job that nobody has begun gives way to the
// next one, and so does a result that nobody has taken. While the thread doesn't run, Submit does the work.
//
// Make one with new and keep it: the thread may outlive static objects when the program ends in a hurry.
template <class Job, class Result>
class LatestJobThread {
  public:
    LatestJobThread(const char* name, Result (*work)(const Job&)) : name(name), work(work) {}

    void Start() {
        std::lock_guard guard(lock);
        if (thread.joinable()) return;
        stopping = false;
        thread = std::thread([this] { Run(); });
    }

    // On any thread, also on its own.
    void Stop() {
        std::unique_lock guard(lock);
        stopping = true;
        waiting.reset();
        std::thread stopped = std::move(thread);
        changed.notify_all();
        guard.unlock();
        if (stopped.get_id() == std::this_thread::get_id())
            stopped.detach();
        else if (stopped.joinable())
            stopped.join();
    }

    void Submit(Job job) {
        std::lock_guard guard(lock);
        if (!thread.joinable()) return void(finished = work(job));
        waiting = std::move(job);
        changed.notify_all();
    }

    std::optional<Result> Take() {
        std::lock_guard guard(lock);
        return std::exchange(finished, std::nullopt);
    }

    // Whether a result is still to be taken.
    bool IsBusy() {
        std::lock_guard guard(lock);
        return waiting || working || finished;
    }

    // Afterwards nothing of earlier jobs is in use, and none of their results comes.
    void Forget() {
        std::unique_lock guard(lock);
        waiting.reset();
        changed.wait(guard, [&] { return !working || stopping; });
        finished.reset();
    }

  private:
    void Run() {
        pthread_setname_np(pthread_self(), name);
        std::unique_lock guard(lock);
        for (;;) {
            changed.wait(guard, [&] { return stopping || waiting; });
            if (stopping) return;
            std::optional<Job> job = std::exchange(waiting, std::nullopt);
            working = true;
            guard.unlock();
            Result result = work(*job);
            job.reset();
            guard.lock();
            finished = std::move(result);
            working = false;
            changed.notify_all();
        }
    }

    const char* name;
    Result (*work)(const Job&);
    std::mutex lock;
    std::condition_variable changed;
    std::optional<Job> waiting;
    std::optional<Result> finished;
    bool working = false, stopping = false;
    std::thread thread;
};
