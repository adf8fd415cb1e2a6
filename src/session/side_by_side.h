#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "core/threads/parallel.h"
#include "net/message_queue.h"

// In a fast game the main thread needn't wait for the end of a batch: it steps the reference world while the simulation
// thread goes on with the head world, always some ticks behind it. Each tick finds the messages that belong to it, as
// if the batch had ended first. Whatever else the main thread wants from the head world, or changes in what both worlds
// share, waits until the batch is over: AwaitHeadWorld in seams/turns.h. That costs the rest of the batch, so what a
// battle asks for again and again leaves it to WhenHeadWorldRests.

// Of the thread that steps the head world, around the ticks of a batch. What they send stays here until the reference
// world comes to it.
class FollowedBatch {
  public:
    FollowedBatch();
    ~FollowedBatch();  // returns when both worlds rest and all that was sent is in the queue
    FollowedBatch(const FollowedBatch&) = delete;
    FollowedBatch& operator=(const FollowedBatch&) = delete;

    void BeginTick();  // the reference world may come up to here

  private:
    SentMessages m_sent;
};

bool IsBatchGoingOn();  // that may be followed
void LeaveBatch();      // the program ends in the middle of it

// Of the main thread, while it steps the reference world behind the batch.
class Follower {
  public:
    using Time = std::chrono::steady_clock::time_point;
    explicit Follower(Time deadline);  // for its waiting
    Follower();                        // of the batch that begins next; waits as long as it takes
    ~Follower();
    Follower(const Follower&) = delete;
    Follower& operator=(const Follower&) = delete;

    explicit operator bool() const { return m_follows; }  // false when no batch goes on
    // False when the head world hasn't come so far. So many ticks are left to follow, with this one.
    bool AwaitNextTick(int64_t left);

  private:
    std::optional<Time> m_deadline;
    bool m_follows;
    int64_t m_naps = 0;
    WorksAlone m_alone;  // the batch takes longer
};
