#include "session/replay.h"

#include <algorithm>

#include "core/failure.h"
#include "nav/ownership_jobs.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "session/game_loop.h"
#include "session/saved_games.h"
#include "session/world_state.h"

namespace {

constexpr int64_t FeedAhead = 40, AllowAhead = 20;  // ticks

void GoBackTo(Replay& replay, Replay::SeekPoint& point) {
    ResetWorldToEmpty();
    point.snapshot.SetReadPosition(0);
    if (!ReadGameSnapshot(point.snapshot)) FatalError("A replay's own snapshot can't be read\n");
    if (std::optional<OwnershipJob> job = ReadOwnershipJobState(point.snapshot)) SetPendingOwnershipJob(*job);
    Session.AllowedTick = replay.nextTick = point.tick;
    replay.cursor = point.block;
}

}  // namespace

ReplayBlock* Replay::AddBlock(std::span<const uint8_t> message) {
    if (message.empty()) return nullptr;
    return &blocks.emplace_back(std::vector(message.begin(), message.end()), ReplayBlock::NotApplied);
}

bool Replay::Feed() {
    WorldState& world = *referenceWorld;
    const bool feeds =
        cursor < blocks.size() && (blocks[cursor].tick <= world.tick + FeedAhead || world.tick >= Session.AllowedTick);
    if (feeds) nextTick = int64_t(blocks[cursor].tick) + 1;
    for (; feeds && cursor < blocks.size() && blocks[cursor].tick < nextTick; cursor++) {
        BitStream message(blocks[cursor].data.data(), blocks[cursor].data.size());
        QueueGameMessage(message);
    }
    const bool allows = Session.AllowedTick < std::min(world.tick + AllowAhead, nextTick);
    if (allows) Session.AllowedTick = Session.AllowedTick + 1;
    if (cursor == blocks.size() && world.tick >= nextTick) world.gameOver = true;
    return feeds || allows;
}

void FeedReplay() {
    while (Session.replayPlayer && referenceWorld && Session.replayPlayer->Feed()) {
    }
}

void Replay::TakeSeekPoint() {
    const int64_t tick = referenceWorld->tick;
    if (!seekPoints.empty() && seekPoints.back().tick == tick) return;
    SeekPoint& point = seekPoints.emplace_back();
    point.tick = tick;
    point.block = std::ranges::lower_bound(blocks, tick, {}, &ReplayBlock::tick) - blocks.begin();
    WriteGameSnapshot(point.snapshot);
    WriteOwnershipJobState(point.snapshot);
}

void Replay::Seek() {
    WhenWorldIsFree([this, tick = seekTick] {
        if (tick < 0 || seekPoints.empty()) return;
        while (seekPoints.size() > 1 && seekPoints.back().tick > tick) seekPoints.pop_back();
        GoBackTo(*this, seekPoints.back());
    })();
}
