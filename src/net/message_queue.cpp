#include "net/message_queue.h"

#include <algorithm>
#include <list>
#include <unordered_map>
#include <utility>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "net/messages/kinds.h"
#include "net/messages/unit_creation.h"
#include "net/network_session.h"
#include "net/queued_units.h"
#include "session/replay.h"
#include "session/world_state.h"
#include "units/unit_ids.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

QueuedUnits PendingCreatedUnits;
QueuedUnits PendingLaunchedMissiles;

namespace {

// By time stamp; those of one stamp in the order in which they came.
using MessageQueue = std::list<std::unique_ptr<GameMessage>>;
MessageQueue Queue;
int ApplyDepth = 0;

// The due messages of each unit, the first one last. The units' step asks for each unit, most of them without any.
struct DueIndex {
    static constexpr TickKey Stale = -1;
    TickKey key = Stale;
    std::unordered_map<const Unit*, std::vector<MessageQueue::iterator>> ofUnit;
} Due;

struct ApplyScope {
    ApplyScope() { ApplyDepth++; }
    ~ApplyScope() { ApplyDepth--; }
};

TickKey CurrentKey() {
    const WorldState& world = *GetCurrentWorld();
    return MakeTickKey(world.tick, world.tickInProgress);
}

bool IsBlocking(const std::unique_ptr<GameMessage>& message) {
    const bool betweenTicks = message->stamp == MakeTickKey(TickOfKey(message->stamp), false);
    return betweenTicks || FindMessageKind(message->id)->flags & BlockingMessage;
}

bool IsDue(const MessageQueue::iterator& message, TickKey key) {
    return message != Queue.end() && (*message)->stamp <= key;
}

// What was researched counts for everything behind it, so that waits. A destruction names the
// destroyer, and must not overtake the explosion that caused it and counts the kill.
void IndexDueMessages(TickKey key) {
    Due.key = key;
    Due.ofUnit.clear();
    auto place = Queue.begin();
    while (IsDue(place, key) && (*place)->id != ID_RESEARCH_UPDATE) ++place;
    while (place != Queue.begin()) {
        --place;
        if ((*place)->id != ID_UNIT_DESTROY) Due.ofUnit[(*place)->unit].push_back(place);
    }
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
    if (message->stamp <= Due.key) Due.key = DueIndex::Stale;
    return Queue.insert(place, std::move(message))->get();
}

void ClearMessageQueue() {
    PendingCreatedUnits.DestroyAfter(-1);
    PendingLaunchedMissiles.DestroyAfter(-1);
    Queue.clear();
    Due = {};
    ClearWaitingRequests();
    RecentlyCreatedUnits.clear();
    LastCreatedGroupLeader = nullptr;
}

void DropQueuedMessagesAfter(TickKey key) {
    while (!Queue.empty() && Queue.back()->stamp > key) Queue.pop_back();
    Due.key = DueIndex::Stale;
    Session.EarliestHeartbeatTick = -1;
    Session.FullSyncRequested = false;
    PendingLaunchedMissiles.DestroyAfter(key);
    PendingCreatedUnits.DestroyAfter(key);
}

void DetachReplayEntries() {
    for (auto& message : Queue) message->replayEntry = nullptr;
}

bool IsHeadRebuildAllowed() { return PendingCreatedUnits.IsEmpty() && std::ranges::none_of(Queue, IsBlocking); }

int64_t DelayPastBlockingMessages(int64_t tick) {
    auto last = std::find_if(Queue.rbegin(), Queue.rend(), IsBlocking);
    return last == Queue.rend() ? tick : std::max(tick, TickOfKey((*last)->stamp + 1));
}

void ApplyDueMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    Due.key = DueIndex::Stale;
    while (IsDue(Queue.begin(), key)) ApplyAndRemove(Queue.begin());
}

void ApplyDueMessagesOfUnit(Unit& unit) {
    const TickKey key = CurrentKey();
    ApplyScope scope;
    while (IsDue(Queue.begin(), key)) {
        if (Due.key != key) IndexDueMessages(key);
        const auto found = Due.ofUnit.find(&unit);
        if (found == Due.ofUnit.end() || found->second.empty()) return;
        const MessageQueue::iterator place = found->second.back();
        found->second.pop_back();
        ApplyAndRemove(place);
    }
}

void ApplyDueVisibilityMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    Due.key = DueIndex::Stale;
    for (auto place = Queue.begin(); IsDue(place, key);) {
        int id = (*place)->id;
        bool visibility = id == ID_UNIT_VISIBILITY || id == ID_IN_RANGE_CHANGE || id == ID_BLOCKER_CHANGE;
        place = visibility ? ApplyAndRemove(place) : std::next(place);
    }
}

bool IsMessageWaiting(int id) {
    return std::ranges::any_of(Queue, [id](const auto& message) { return message->id == id; });
}

bool IsApplyingMessages() { return ApplyDepth > 0; }

void QueuedUnits::Add(Unit* unit, TickKey key) {
    std::lock_guard hold(m_lock);
    m_units.push_back({unit, key, unit->UID});
}

void QueuedUnits::Remove(const Unit* unit) {
    std::lock_guard hold(m_lock);
    std::erase_if(m_units, [&](const Entry& entry) { return entry.unit == unit; });
}

void QueuedUnits::DestroyAfter(TickKey key) {
    std::vector<Entry> destroyed;
    {
        std::lock_guard hold(m_lock);
        std::ranges::copy_if(m_units, std::back_inserter(destroyed),
                             [&](const Entry& entry) { return entry.key > key; });
        std::erase_if(m_units, [&](const Entry& entry) { return entry.key > key; });
    }
    for (const Entry& entry : destroyed) FreeUnit(entry.unit);
}

bool QueuedUnits::IsEmpty() const {
    std::lock_guard hold(m_lock);
    return m_units.empty();
}

Unit* QueuedUnits::Find(uint32_t uid) const {
    std::lock_guard hold(m_lock);
    if (auto named = std::ranges::find(m_units, uid, &Entry::uid); named != m_units.end()) return named->unit;
    for (const Entry& entry : m_units)
        if (Unit* guest = FindHostedByUID(*entry.unit, uid)) return guest;
    return nullptr;
}

Unit* FindQueuedUnit(uint32_t uid, bool missile) {
    return (missile ? PendingLaunchedMissiles : PendingCreatedUnits).Find(uid);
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
