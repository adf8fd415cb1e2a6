#include "warplan/plan_thread.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

#include "core/stop_hooks.h"
#include "warplan/plan_steps.h"
#include "warplan/strike_computation.h"

namespace {

struct WarPlanThread {
    std::mutex lock;
    std::condition_variable_any changed;
    std::deque<std::shared_ptr<StrikeComputation>> PendingComputations;
    std::jthread thread;  // last, so that it ends before the others go
} Planner;

std::shared_ptr<StrikeComputation> WaitForComputation(std::stop_token stop) {
    std::unique_lock hold(Planner.lock);
    if (!Planner.changed.wait(hold, stop, [] { return !Planner.PendingComputations.empty(); })) return nullptr;
    auto computation = std::move(Planner.PendingComputations.front());
    Planner.PendingComputations.pop_front();
    return computation;
}

// Its world slot is that of the reference world. What is still queued when it is stopped ends without a result.
void RunWarPlanThread(std::stop_token stop) {
    while (const auto computation = WaitForComputation(stop)) ComputeStrikes(*computation, stop);
}

}  // namespace

void QueueComputation(std::shared_ptr<StrikeComputation> computation) {
    std::lock_guard hold(Planner.lock);
    Planner.PendingComputations.push_back(std::move(computation));
    Planner.changed.notify_one();
}

void StartWarPlanThread() {
    AddStopHook(StopOrder::WarPlans, "war plans", StopWarPlanThread);
    std::lock_guard hold(Planner.lock);
    if (!Planner.thread.joinable()) Planner.thread = std::jthread(RunWarPlanThread);
}

void StopWarPlanThread() {
    std::jthread ending;  // stops and joins it, behind the lock
    std::lock_guard hold(Planner.lock);
    ending = std::move(Planner.thread);
    if (ending.get_id() != std::this_thread::get_id()) return;
    ending.request_stop();  // a fatal error of its own
    ending.detach();
}
