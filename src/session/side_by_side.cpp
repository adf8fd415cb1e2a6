#include "session/side_by_side.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "seams/turns.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

struct SentUntil {
    int64_t tick;  // the reference world needs it to get there
    SentMessages messages;
};

struct SharedBatch {
    std::mutex lock;
    std::condition_variable changed;
    bool goesOn = false;
    bool isFollowed = false;
    int64_t tick = 0;            // at which the head world is
    int64_t awaited = 0;         // the one that wakes who follows
    std::deque<SentUntil> sent;  // and not in the queue yet
    std::vector<SentMessages> spare;
    std::vector<std::function<void()>> left;  // until the head world rests
};
SharedBatch& Batch = *new SharedBatch;  // never destroyed: the program may end in the middle of one

bool Follows = false, HeadWorldRests = false;  // of the main thread

// Those for the ticks up to this one go into the queue.
void QueueSent(std::unique_lock<std::mutex>& lock, int64_t tick) {
    while (!Batch.sent.empty() && Batch.sent.front().tick <= tick) {
        SentMessages messages = std::move(Batch.sent.front().messages);
        Batch.sent.pop_front();
        lock.unlock();
        {
            WorldScope scope(referenceWorld);
            QueueSentMessages(messages);
        }
        messages.clear();
        lock.lock();
        Batch.spare.push_back(std::move(messages));
    }
}

// The batch is over, and only one of the threads works on the worlds.
void BringTogether(std::unique_lock<std::mutex>& lock) {
    QueueSent(lock, headWorld->tick);
    const auto left = std::exchange(Batch.left, {});
    lock.unlock();
    HoldAttackers(false);
    const WorldScope scope(referenceWorld);
    for (const auto& action : left) action();
}

void Keep(SentMessages& sent) {
    Batch.sent.push_back({headWorld->tick, std::move(sent)});
    sent.clear();
    if (Batch.spare.empty()) return;
    sent.swap(Batch.spare.back());
    Batch.spare.pop_back();
}

}  // namespace

FollowedBatch::FollowedBatch() {
    KeepSentMessagesIn(&m_sent);
    HoldAttackers(true);
}

void FollowedBatch::BeginTick() {
    std::lock_guard lock(Batch.lock);
    Keep(m_sent);
    Batch.goesOn = true;
    Batch.tick = headWorld->tick;
    if (Batch.isFollowed && Batch.tick == Batch.awaited) Batch.changed.notify_one();
}

FollowedBatch::~FollowedBatch() {
    KeepSentMessagesIn(nullptr);
    std::unique_lock lock(Batch.lock);
    Keep(m_sent);
    Batch.goesOn = false;
    Batch.changed.notify_one();
    Batch.changed.wait(lock, [] { return !Batch.isFollowed; });
    BringTogether(lock);
}

Follower::Follower() {
    std::lock_guard lock(Batch.lock);
    Batch.tick = referenceWorld->tick;
    m_follows = Follows = Batch.isFollowed = Batch.goesOn = true;
    HeadWorldRests = false;
}

Follower::Follower(Time deadline) : m_deadline(deadline) {
    std::lock_guard lock(Batch.lock);
    m_follows = Follows = Batch.isFollowed = Batch.goesOn;
    HeadWorldRests = false;
}

Follower::~Follower() {
    if (m_follows) LeaveBatch();
}

bool IsBatchGoingOn() {
    std::lock_guard lock(Batch.lock);
    return Batch.goesOn;
}

void LeaveBatch() {
    std::lock_guard lock(Batch.lock);
    Follows = Batch.isFollowed = false;
    Batch.changed.notify_one();
}

// Who catches up again and again is the quicker one. He sleeps for some ticks at a time, so that the head world has to
// wake him seldom, and for ever fewer towards the end, so that he is ready soon after it.
bool Follower::AwaitNextTick(int64_t left) {
    const int64_t next = referenceWorld->tick + 1;
    std::unique_lock lock(Batch.lock);
    if (Batch.tick < next) {
        Batch.awaited = next + std::min(m_naps++, (left - 1) / 2);
        auto isThere = [] { return Batch.tick >= Batch.awaited || !Batch.goesOn; };
        if (m_deadline)
            Batch.changed.wait_until(lock, *m_deadline, isThere);
        else
            Batch.changed.wait(lock, isThere);
    }
    if (Batch.tick < next) return false;
    QueueSent(lock, next);
    return true;
}

bool AwaitHeadWorld() {
    if (!IsMainThread() || !Follows) return false;
    if (std::exchange(HeadWorldRests, true)) return true;
    std::unique_lock lock(Batch.lock);
    Batch.changed.wait(lock, [] { return !Batch.goesOn; });
    BringTogether(lock);
    return true;
}

void WhenHeadWorldRests(std::function<void()> action) {
    if (!IsMainThread() || !Follows || HeadWorldRests) return action();
    std::lock_guard lock(Batch.lock);
    Batch.left.push_back(std::move(action));
}
