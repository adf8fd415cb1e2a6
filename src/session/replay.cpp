#include "session/replay.h"

#include <algorithm>

#include "core/failure.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/network_session.h"
#include "session/files/saved_games.h"
#include "session/game_end.h"
#include "session/reference_step.h"
#include "session/worlds.h"
#include "state/tick_key.h"
#include "state/world_state.h"

namespace {

constexpr int64_t FeedAhead = 40, AllowAhead = 20;  // ticks

}  // namespace

// Who decides the game ends it before his own message of that has come round.
void Replay::NoteEnd() {
    const BitStream end = Encode(GameEnds{}, MakeTickKey(referenceWorld->tick, false));
    AddBlock({end.Data(), end.ByteCount()})->tick = static_cast<int32_t>(referenceWorld->tick);
}

// No message is fed across a seek point: there the queue is empty, as it is after going back.
bool Replay::Feed() {
    const int64_t tick = referenceWorld->tick, nextPoint = (tick / SeekPeriod + 1) * SeekPeriod;
    const bool wanted =
        cursor < blocks.size() && (blocks[cursor].tick <= tick + FeedAhead || tick >= Session.AllowedTick);
    const bool feeds = wanted && blocks[cursor].tick < nextPoint;
    if (wanted) nextTick = feeds ? int64_t(blocks[cursor].tick) + 1 : nextPoint;
    for (; feeds && cursor < blocks.size() && blocks[cursor].tick < nextTick; cursor++) {
        BitStream message(blocks[cursor].data.data(), blocks[cursor].data.size());
        QueueGameMessage(message);
    }
    const bool allows = Session.AllowedTick < std::min(tick + AllowAhead, nextTick);
    if (allows) Session.AllowedTick = Session.AllowedTick + 1;
    if (cursor == blocks.size() && tick >= nextTick && !referenceWorld->gameOver) {
        brokeOff = true;
        EndGameAndSaveReplay();
    }
    return feeds || allows;
}

void FeedReplay() {
    while (Session.replayPlayer && referenceWorld && Session.replayPlayer->Feed()) {
    }
}

void Replay::TakeSeekPoint() {
    const int64_t tick = referenceWorld->tick;
    if (!seekPoints.empty() && seekPoints.back().tick == tick) return;
    ApplyDueMessages();
    DestroyRetiredUnits(*referenceWorld, false);
    SeekPoint& point = seekPoints.emplace_back();
    point.tick = tick;
    point.block = cursor;
    point.players = GetActivePlayerMask();
    WriteGameSnapshot(point.snapshot);
}

void Replay::GoBackTo(int64_t tick) {
    if (seekPoints.empty() || seekPoints.front().tick > tick) return;
    while (seekPoints.back().tick > tick) seekPoints.pop_back();
    SeekPoint& point = seekPoints.back();
    ResetWorldToEmpty();
    point.snapshot.SetReadPosition(0);
    if (!ReadGameSnapshot(point.snapshot)) FatalError("A replay's own snapshot can't be read\n");
    for (int player = 0; player < PlayerCount; player++) PlayerTable[player].Active = point.players.Has(player);
    Session.AllowedTick = nextTick = point.tick;
    cursor = point.block;
    brokeOff = false;
    ResetSimulationPacing();
}
