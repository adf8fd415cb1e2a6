#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/threads/relaxed.h"

struct TransportOption;
struct TransportTask;

// What a computer player wants to know about carrying its groups. The path workers find it out beside the game.
struct TransportJob {
    int32_t PlayerIndex = -1;
    Relaxed<int64_t> DueTick = -1;  // of the next transport step; -1: none, 1: at once
    enum State : int32_t { Idle, Queued, Running, Ready };
    std::atomic<State> JobState{Idle};  // tells who may touch the lists: the worker while it is queued or running
    std::vector<std::shared_ptr<TransportTask>> Tasks;
    std::vector<std::shared_ptr<TransportOption>> Results;
};

void RunTransportJob(TransportJob& job);
void QueueTransportJob(TransportJob& job);  // for a thread beside the game
