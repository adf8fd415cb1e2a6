#include "net/message_queue.h"

#include <algorithm>
#include <list>
#include <unordered_set>
#include <utility>

#include "core/bit_stream.h"
#include "core/log.h"
#include "net/message_kinds.h"
#include "net/network_session.h"
#include "net/queued_units.h"
#include "session/replay.h"
#include "session/world_state.h"
#include "units/unit_ids.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

std::vector<PendingUnit> PendingCreatedUnits;
std::vector<PendingUnit> PendingLaunchedMissiles;

namespace {

// By time stamp; those of one stamp in the order in which they came.
using MessageQueue = std::list<std::unique_ptr<GameMessage>>;
MessageQueue Queue;
int ApplyDepth = 0;

// The units that due messages name. The units' step asks for each unit, most of them without any message.
struct DueUnits {
    TickKey key = -1;
    bool stale = true;
    std::unordered_set<const Unit*> units;
} Due;

struct ApplyScope {
    ApplyScope() { ApplyDepth++; }
    ~ApplyScope() { ApplyDepth--; }
};

TickKey CurrentKey() {
    const WorldState& world = *GetCurrentWorld();
    return MakeTickKey(world.tick, world.tickInProgress);
}

bool IsDue(const MessageQueue::iterator& message, TickKey key) {
    return message != Queue.end() && (*message)->stamp <= key;
}

// Takes the message out first: applying it may queue others.
MessageQueue::iterator ApplyAndRemove(MessageQueue::iterator place) {
    std::unique_ptr<GameMessage> message = std::move(*place);
    // Applying may add messages but takes none away, so the neighbour stays.
    MessageQueue::iterator next = Queue.erase(place);
    if (message->replayEntry)
        static_cast<ReplayBlock*>(message->replayEntry)->tick = static_cast<int32_t>(GetCurrentWorld()->tick);
    ApplyGameMessage(*message);
    return next;
}

void DestroyPendingUnits(std::vector<PendingUnit>& list, TickKey key) {
    for (const PendingUnit& pending : list)
        if (pending.key > key) FreeUnit(pending.unit);
    std::erase_if(list, [&](const PendingUnit& pending) { return pending.key > key; });
}

}  // namespace

std::unique_ptr<GameMessage> DecodeGameMessage(BitStream& stream) {
    auto message = std::make_unique<GameMessage>();
    uint8_t id = 0;
    if (!stream.ReadByte(id) || !stream.ReadInt64(message->stamp)) return nullptr;
    message->id = id;
    const MessageKind* kind = FindMessageKind(id);
    if (!kind || !kind->decode) return nullptr;
    kind->decode(*message, stream);
    if (!message->valid || stream.Exhausted()) return nullptr;
    return message;
}

void ApplyGameMessage(GameMessage& message) {
    const MessageKind* kind = FindMessageKind(message.id);
    if (kind && kind->apply) kind->apply(message);
}

const GameMessage* QueueGameMessage(BitStream& stream) {
    if (Session.joinPhase != JoinedNormally && Session.joinPhase != Rejoined) return nullptr;
    std::unique_ptr<GameMessage> message = DecodeGameMessage(stream);
    if (!message) return nullptr;
    if (Session.replayRecorder)
        message->replayEntry = Session.replayRecorder->AddBlock({stream.Data(), stream.ByteCount()});
    auto place = Queue.end();
    while (place != Queue.begin() && (*std::prev(place))->stamp > message->stamp) --place;
    Due.stale = true;
    return Queue.insert(place, std::move(message))->get();
}

void ClearMessageQueue() {
    DestroyPendingUnits(PendingCreatedUnits, -1);
    DestroyPendingUnits(PendingLaunchedMissiles, -1);
    Queue.clear();
    Due = {};
}

void DropQueuedMessagesAfter(TickKey key) {
    while (!Queue.empty() && Queue.back()->stamp > key) Queue.pop_back();
    Due.stale = true;
    Session.EarliestHeartbeatTick = -1;
    Session.FullSyncRequested = false;
    DestroyPendingUnits(PendingLaunchedMissiles, key);
    DestroyPendingUnits(PendingCreatedUnits, key);
}

void DetachReplayEntries() {
    for (auto& message : Queue) message->replayEntry = nullptr;
}

bool IsHeadRebuildAllowed() {
    return PendingCreatedUnits.empty() && std::none_of(Queue.begin(), Queue.end(), [](const auto& message) {
               return FindMessageKind(message->id)->flags & BlockingMessage;
           });
}

int64_t DelayPastBlockingMessages(int64_t tick) {
    for (const auto& message : Queue)
        if (FindMessageKind(message->id)->flags & BlockingMessage && message->stamp > MakeTickKey(tick, false))
            tick = TickOfKey(message->stamp);
    return tick;
}

void ApplyDueMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    while (IsDue(Queue.begin(), key)) ApplyAndRemove(Queue.begin());
}

void ApplyDueMessagesOfUnit(Unit& unit) {
    TickKey key = CurrentKey();
    if (!IsDue(Queue.begin(), key)) return;
    if (Due.stale || Due.key != key) {
        Due = {.key = key, .stale = false, .units = {}};
        for (auto place = Queue.begin(); IsDue(place, key); ++place) Due.units.insert((*place)->unit);
    }
    if (!Due.units.contains(&unit)) return;
    ApplyScope scope;
    // What was researched counts for everything behind it.
    for (auto place = Queue.begin(); IsDue(place, key) && (*place)->id != ID_RESEARCH_UPDATE;)
        place = (*place)->unit == &unit ? ApplyAndRemove(place) : std::next(place);
}

void ApplyDueVisibilityMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    for (auto place = Queue.begin(); IsDue(place, key);) {
        int id = (*place)->id;
        bool visibility = id == ID_UNIT_VISIBILITY || id == ID_IN_RANGE_CHANGE || id == ID_BLOCKER_CHANGE;
        place = visibility ? ApplyAndRemove(place) : std::next(place);
    }
}

bool IsApplyingMessages() { return ApplyDepth > 0; }

void RemovePendingUnit(std::vector<PendingUnit>& list, const Unit* unit) {
    std::erase_if(list, [&](const PendingUnit& pending) { return pending.unit == unit; });
}

Unit* FindQueuedUnit(uint32_t uid, bool missile) {
    for (const PendingUnit& pending : missile ? PendingLaunchedMissiles : PendingCreatedUnits)
        if (Unit* unit = FindHostedByUID(*pending.unit, uid)) return unit;
    return nullptr;
}

Unit* FindMessageUnit(GameMessage& message, uint32_t uid, int id) {
    Unit* unit = FindUnitByUID(uid);
    if (unit) return unit;
    message.valid = false;
    bool mayBeGone = IsMissileId(uid) && (id == ID_UNIT_DESTROY || id == ID_UNIT_VISIBILITY);
    if (IsNetworkGame() && !Session.isHost && !mayBeGone) ResyncRequested = true;
    return nullptr;
}

Unit* ReadMessageUnit(GameMessage& message, BitStream& stream) {
    uint32_t uid = 0;
    stream.ReadUInt32(uid);
    return FindMessageUnit(message, uid, message.id);
}
