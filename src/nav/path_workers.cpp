/*
 * Runs path searches and other long work on two threads, whose queues and jobs lie under one
 * mutex. A path job is shared by the queue, where the worker finds it, and by a map, where the
 * asker finds it by its number. The worker searches with the lock let go, stores the result and
 * wakes those who wait. The asker takes the job out of the map, sleeps until it is done or
 * cancelled, and searches itself when no path thread is running. Background work has a queue of
 * its own.
 */
#include "nav/path_workers.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "core/stop_hooks.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "nav/path_search.h"
#include "seams/turns.h"
#include "state/units/route.h"
#include "state/world_state.h"

namespace {

constexpr int64_t KeptTicks = 100;
// Which searches a thread hands to the worker is told by -1; these stand for the workers themselves.
constexpr int BackgroundSearchContext = 1, PathWorkerSearchContext = 2;

struct PathJob {
    PathRequest query;
    WorldHalf half = WorldHalf::Reference;  // of the thread that asked
    Route route;
    bool found = false;
    // The order counts: WaitForPathJob takes everything from Done on as finished.
    enum { Queued, Running, Done, Cancelled } state = Queued;
    // -1 until a purge first finds the job done; from then on the tick of that purge.
    int64_t doneSeenTick = -1;
};

class Worker {
  public:
    bool IsRunning() const { return thread.joinable(); }
    void Start(void (*run)()) {
        stopping = false;
        thread = std::thread(run);
    }
    // The lock is let go while the thread ends.
    void Stop(std::unique_lock<std::mutex>& hold, std::condition_variable& wake) {
        if (!IsRunning()) return;
        stopping = true;
        wake.notify_all();
        // Moving the thread out makes IsRunning false while the lock is still held, so a waiter
        // that wakes sees that no worker will take its job.
        std::thread ending = std::move(thread);
        hold.unlock();
        // A thread can't join itself, so one that stops its own worker is let loose and ends when
        // its loop next sees stopping.
        if (ending.get_id() == std::this_thread::get_id())
            ending.detach();
        else
            ending.join();
        hold.lock();
    }

    bool stopping = false;

  private:
    std::thread thread;
};

struct PathWorkers {
    std::mutex lock;  // over everything here
    // Both threads sleep on work, so it needs notify_all: waking just one could wake the wrong
    // one.
    std::condition_variable work, done;
    Worker paths, others;
    std::map<int, std::shared_ptr<PathJob>> jobs;  // also those that nobody has fetched yet
    std::deque<std::shared_ptr<PathJob>> queue;
    std::deque<BackgroundJob> background;
    int nextJob = 0;
};
PathWorkers& Workers() {
    static auto* workers = new PathWorkers;  // threads may outlive the program's statics
    return *workers;
}

// Wants the lock held and the job already out of the queue, and returns with the lock held again.
// The search writes to a local route, so the job itself changes only under the lock.
void RunJob(PathWorkers& workers, PathJob& job, std::unique_lock<std::mutex>& hold) {
    job.state = PathJob::Running;
    hold.unlock();
    Route route;
    bool found = job.query.Run(route);
    hold.lock();
    job.route = std::move(route);
    job.found = found;
    job.state = PathJob::Done;
    workers.done.notify_all();
}

void SearchPaths() {
    SetThreadWorldSlot(PathWorkerWorldSlot);
    ThreadSettings().pathSearchContext = PathWorkerSearchContext;
    PathWorkers& workers = Workers();
    std::unique_lock hold(workers.lock);
    while (true) {
        workers.work.wait(hold, [&] { return workers.paths.stopping || !workers.queue.empty(); });
        if (workers.paths.stopping) return;
        std::shared_ptr<PathJob> job = workers.queue.front();
        workers.queue.pop_front();
        RunJob(workers, *job, hold);
    }
}

void RunBackgroundJobs() {
    SetThreadWorldSlot(TransportWorkerWorldSlot);
    ThreadSettings().pathSearchContext = BackgroundSearchContext;
    PathWorkers& workers = Workers();
    std::unique_lock hold(workers.lock);
    while (true) {
        workers.work.wait(hold, [&] { return workers.others.stopping || !workers.background.empty(); });
        if (workers.others.stopping) return;
        const BackgroundJob job = std::move(workers.background.front());
        workers.background.pop_front();
        hold.unlock();
        SetThreadWorldState(GetWorldOfSlot(ReferenceWorldSlot));
        job.run();
        hold.lock();
    }
}

// A thread that waits leaves its turn in the world to others, if they want it.
class AITurn {
  public:
    AITurn() : parked(ParkAIThread()) {}
    ~AITurn() {
        if (parked) UnparkAIThread();
    }
    AITurn(const AITurn&) = delete;
    AITurn& operator=(const AITurn&) = delete;

  private:
    bool parked;
};

}  // namespace

void StartPathWorkers() {
    AddStopHook(StopOrder::PathWorkers, "path workers", StopPathWorkers);
    PathWorkers& workers = Workers();
    std::lock_guard hold(workers.lock);
    if (!workers.others.IsRunning()) workers.others.Start(RunBackgroundJobs);
    if (!workers.paths.IsRunning()) workers.paths.Start(SearchPaths);
}

void StopPathWorkerThreads() {
    PathWorkers& workers = Workers();
    std::unique_lock hold(workers.lock);
    workers.others.Stop(hold, workers.work);
    workers.paths.Stop(hold, workers.work);
    workers.done.notify_all();  // who waits for queued work does it alone now
}

void StopPathWorkers() {
    PathWorkers& workers = Workers();
    std::unique_lock hold(workers.lock);
    // This comes before the first Stop, which lets the lock go: by then none of these jobs can be
    // begun any more.
    for (const auto& job : workers.queue) job->state = PathJob::Cancelled;
    workers.queue.clear();
    workers.jobs.clear();
    workers.done.notify_all();
    workers.others.Stop(hold, workers.work);
    workers.paths.Stop(hold, workers.work);
    // cancel runs under the lock, so it must not call anything here that takes it. A job that has
    // begun has left the queue and isn't cancelled.
    for (const BackgroundJob& job : workers.background) job.cancel();
    workers.background.clear();
}

int SubmitFindPathRequest(const PathRequest& query) {
    auto job = std::make_shared<PathJob>(PathJob{query, CurrentWorldHalf(), {}});
    PathWorkers& workers = Workers();
    std::lock_guard hold(workers.lock);
    int id = workers.nextJob++;
    workers.jobs[id] = job;
    workers.queue.push_back(job);
    workers.work.notify_all();
    return id;
}

bool WaitForPathJob(int id, Route& route, bool& found) {
    PathWorkers& workers = Workers();
    // Made before the lock and so destroyed after it: the mutex isn't held while the thread parks
    // or unparks.
    AITurn turn;
    std::unique_lock hold(workers.lock);
    auto entry = workers.jobs.find(id);
    if (entry == workers.jobs.end()) return false;
    std::shared_ptr<PathJob> job = entry->second;
    workers.jobs.erase(entry);  // nobody else can fetch it or throw it away
    workers.done.wait(hold, [&] {
        return job->state >= PathJob::Done || (job->state == PathJob::Queued && !workers.paths.IsRunning());
    });
    if (job->state == PathJob::Queued) {
        // Otherwise a path thread started later would run the job a second time.
        std::erase(workers.queue, job);
        RunJob(workers, *job, hold);
    }
    if (job->state != PathJob::Done) return false;
    // The route is replaced even if no way was found; only a cancelled or unknown job leaves it
    // alone.
    route.TakeOver(&job->route);
    route.stale = false;
    found = job->found;
    return true;
}

bool FindPathOnWorker(const PathRequest& query, Route& route) {
    bool found = false;
    return WaitForPathJob(SubmitFindPathRequest(query), route, found) && found;
}

bool SearchGraphOnWorker(Route& route, const MapStruct& map, int layer, const GlobePoint& from, const GlobePoint& to) {
    return FindPathOnWorker({map, from, to, layer}, route);
}

void PurgePathJobs(WorldHalf half, int64_t tick) {
    PathWorkers& workers = Workers();
    std::lock_guard hold(workers.lock);
    std::erase_if(workers.jobs, [&](auto& entry) {
        PathJob& job = *entry.second;
        if (job.state != PathJob::Done || job.half != half) return false;
        if (job.doneSeenTick == -1) job.doneSeenTick = tick;
        // A job first seen done at tick 500 stays through tick 600 and goes at 601.
        return job.doneSeenTick + KeptTicks < tick;
    });
}

void QueueBackgroundJob(BackgroundJob job) {
    PathWorkers& workers = Workers();
    std::lock_guard hold(workers.lock);
    workers.background.push_back(std::move(job));
    workers.work.notify_all();
}
