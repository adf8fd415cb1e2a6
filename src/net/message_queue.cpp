#include "net/message_queue.h"

#include <algorithm>
#include <bitset>
#include <cstring>
#include <utility>

#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/memory/pool_allocator.h"
#include "net/message_delivery.h"
#include "net/messages/kinds.h"
#include "net/messages/sight.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_states.h"
#include "net/network_session.h"
#include "net/replay_record.h"
#include "seams/turns.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"

namespace {

// Ten thousands may wait, nearly all of them changes of sight: these stand here whole, as does all that is asked of a
// message before its turn.
struct WaitingMessage {
    TickKey stamp = 0;
    Unit* unit = nullptr;
    ReplayBlock* replayEntry = nullptr;  // the replay recorder's copy of the bytes
    std::unique_ptr<HeardMessage> message;
    SightChange sight;
    uint8_t id = 0;
};

// By time stamp; those of one stamp in the order in which they came.
using MessageQueue = PooledList<WaitingMessage>;
MessageQueue Queue;
int ApplyDepth = 0;

// The due messages by their units, those of one unit in their order. The units' step asks for each unit, most of them
// without any.
struct DueIndex {
    struct Entry {
        const Unit* unit;
        MessageQueue::iterator place;  // the queue's end once it has been applied
    };
    static constexpr TickKey Stale = -1;
    TickKey key = Stale;
    std::vector<Entry> entries;
    // Units by their address, some together. They stand at even distances, so the number is a prime.
    std::bitset<16381> mayHave;

    size_t BitOf(const Unit* unit) const { return reinterpret_cast<uintptr_t>(unit) / alignof(Unit) % mayHave.size(); }
} Due;

struct ApplyScope {
    ApplyScope() { ApplyDepth++; }
    ~ApplyScope() { ApplyDepth--; }
};

TickKey CurrentKey() {
    const WorldState& world = *GetCurrentWorld();
    return MakeTickKey(world.tick, world.tickInProgress);
}

bool IsBlocking(const WaitingMessage& waiting) {
    const bool betweenTicks = waiting.stamp == MakeTickKey(TickOfKey(waiting.stamp), false);
    return betweenTicks || FindMessageKind(waiting.id)->flags & BlockingMessage;
}

bool IsDue(const MessageQueue::iterator& place, TickKey key) { return place != Queue.end() && place->stamp <= key; }

// What was researched counts for everything behind it, so that waits. A destruction names the
// destroyer, and must not overtake the explosion that caused it and counts the kill.
void IndexDueMessages(TickKey key) {
    Due.key = key;
    Due.entries.clear();
    Due.mayHave.reset();
    for (auto place = Queue.begin(); IsDue(place, key) && place->id != ID_RESEARCH_UPDATE; ++place) {
        if (place->id == ID_UNIT_DESTROY) continue;
        Due.entries.push_back({place->unit, place});
        Due.mayHave.set(Due.BitOf(place->unit));
    }
    std::ranges::stable_sort(Due.entries, {}, &DueIndex::Entry::unit);
}

// The first one that hasn't been applied. A host may take somebody in and send him out again in one step, which comes
// before the guest's own: then how he came aboard is told first. A false host may let units leave each other.
DueIndex::Entry* FindDueMessage(const Unit& unit, int nesting = 0) {
    constexpr int DeepestNesting = 8;  // of guests in guests
    if (!Due.mayHave[Due.BitOf(&unit)]) return nullptr;
    auto entry = std::ranges::lower_bound(Due.entries, &unit, {}, &DueIndex::Entry::unit);
    while (entry != Due.entries.end() && entry->unit == &unit && entry->place == Queue.end()) ++entry;
    if (entry == Due.entries.end() || entry->unit != &unit) return nullptr;
    if (entry->place->id == ID_UNIT_LEAVE_HOST && nesting < DeepestNesting) {
        const Unit& guest = *static_cast<const HeardRecord<GuestLeaves>&>(*entry->place->message).message.guest;
        DueIndex::Entry* before = guest.OnMap ? FindDueMessage(guest, nesting + 1) : nullptr;
        if (before) return before;
    }
    return &*entry;
}

const MessageKind* ReadStart(BitStream& stream, TickKey& stamp) {
    uint8_t id = 0;
    return stream.ReadByte(id) && stream.ReadInt64(stamp) ? FindMessageKind(id) : nullptr;
}

// What applying a change of sight writes to.
void FetchSeenUnit(const WaitingMessage& waiting) {
    if (waiting.replayEntry) FetchToWrite<sizeof(ReplayBlock)>(waiting.replayEntry);
    if (waiting.id != ID_UNIT_VISIBILITY) return;
    FetchMemory<3 * LineOfCache>(waiting.unit);
    FetchToWrite<sizeof(VisibilityRecord)>(&waiting.unit->Visibility[waiting.sight.player]);
}

// All else may change what both worlds share: relations, votes, rules, the map.
bool ConcernsItsWorldAlone(const WaitingMessage& waiting) {
    switch (waiting.id) {
        case ID_AI_SET_ATTACKERS:
        case ID_BEAM_RESULT:
        case ID_CONSTRUCTION_QUEUE:
        case ID_EVENT_NOTIFY:
        case ID_EVENT_NOTIFY_CITY:
        case ID_EVENT_NOTIFY_TECH:
        case ID_EVENT_NOTIFY_TYPE:
        case ID_EXPLOSION_RESULT:
        case ID_INTELLIGENCE_UPDATE:
        case ID_RESEARCH_UPDATE:
        case ID_RESERVE_CHANGE:
        case ID_SET_AP_SPLIT:
        case ID_TAKE_RESERVE_UNIT:
        case ID_UNIT_DESTROY:
            return true;
        default:
            return waiting.unit;
    }
}

// Takes the message out first: applying it may queue others.
MessageQueue::iterator ApplyAndRemove(MessageQueue::iterator place) {
    const WaitingMessage waiting = std::move(*place);
    // Applying may add messages but takes none away, so the neighbour stays.
    MessageQueue::iterator next = Queue.erase(place);
    if (waiting.replayEntry) waiting.replayEntry->tick = static_cast<int32_t>(GetCurrentWorld()->tick);
    if (!ConcernsItsWorldAlone(waiting)) AwaitHeadWorld();
    if (waiting.message)
        waiting.message->Apply();
    else
        FindMessageKind(waiting.id)->applySight(*waiting.unit, waiting.sight);
    return next;
}

// ---- What the simulation thread keeps ----

using LengthInFront = uint32_t;
thread_local SentMessages* Kept = nullptr;

void Keep(const BitStream& stream) {
    const auto length = static_cast<LengthInFront>(stream.ByteCount());
    const size_t end = Kept->size();
    Kept->resize(end + sizeof length + length);
    std::memcpy(Kept->data() + end, &length, sizeof length);
    std::memcpy(Kept->data() + end + sizeof length, stream.Data(), length);
}

template <class Action>
void ForEachSent(const SentMessages& messages, Action&& action) {
    LengthInFront length = 0;
    for (size_t at = 0; at < messages.size(); at += length) {
        std::memcpy(&length, &messages[at], sizeof length);
        at += sizeof length;
        BitStream stream(&messages[at], length);
        action(stream);
    }
}

}  // namespace

void KeepSentMessagesIn(SentMessages* place) { Kept = place; }
bool KeepsSentMessages() { return Kept; }
void QueueSentMessages(const SentMessages& messages) { ForEachSent(messages, QueueGameMessage); }

std::unique_ptr<HeardMessage> HearGameMessage(BitStream& stream) {
    TickKey stamp = 0;
    const MessageKind* kind = ReadStart(stream, stamp);
    return kind && kind->hear ? kind->hear(stream, stamp) : nullptr;
}

void QueueGameMessage(BitStream& stream) {
    if (Kept) return Keep(stream);
    if (Session.joinPhase != JoinedNormally && Session.joinPhase != Rejoined) return;
    WaitingMessage waiting;
    const MessageKind* kind = ReadStart(stream, waiting.stamp);
    if (!kind) return;
    waiting.id = kind->id;
    if (kind->decodeSight) {
        waiting.unit = kind->decodeSight(waiting.sight, stream);
        if (!waiting.unit || stream.Exhausted()) return;
    } else {
        if (kind->hear) waiting.message = kind->hear(stream, waiting.stamp);
        if (!waiting.message) return;
        waiting.unit = waiting.message->unit;
    }
    if (Session.replayRecorder)
        waiting.replayEntry = Session.replayRecorder->AddBlock({stream.Data(), stream.ByteCount()});
    auto place = Queue.end();
    while (place != Queue.begin() && std::prev(place)->stamp > waiting.stamp) --place;
    if (waiting.stamp <= Due.key) Due.key = DueIndex::Stale;
    Queue.insert(place, std::move(waiting));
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
    while (!Queue.empty() && Queue.back().stamp > key) Queue.pop_back();
    Due.key = DueIndex::Stale;
    Session.EarliestHeartbeatTick = -1;
    Session.FullSyncRequested = false;
    PendingLaunchedMissiles.DestroyAfter(key);
    PendingCreatedUnits.DestroyAfter(key);
}

void DetachReplayEntries() {
    for (WaitingMessage& waiting : Queue) waiting.replayEntry = nullptr;
}

bool IsHeadRebuildAllowed() { return PendingCreatedUnits.IsEmpty() && std::ranges::none_of(Queue, IsBlocking); }

int64_t DelayPastBlockingMessages(int64_t tick) {
    auto last = std::find_if(Queue.rbegin(), Queue.rend(), IsBlocking);
    return last == Queue.rend() ? tick : std::max(tick, TickOfKey(last->stamp + 1));
}

void ApplyDueMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    Due.key = DueIndex::Stale;
    while (IsDue(Queue.begin(), key)) ApplyAndRemove(Queue.begin());
}

void ApplyDueMessagesOfUnit(Unit& unit) {
    const TickKey key = CurrentKey();
    auto findNext = [&]() -> DueIndex::Entry* {
        if (!IsDue(Queue.begin(), key)) return nullptr;
        if (Due.key != key) IndexDueMessages(key);
        return FindDueMessage(unit);
    };
    DueIndex::Entry* due = findNext();
    if (!due) return;  // as for most
    for (const ApplyScope scope; due; due = findNext()) ApplyAndRemove(std::exchange(due->place, Queue.end()));
}

void ApplyDueVisibilityMessages() {
    ApplyScope scope;
    TickKey key = CurrentKey();
    Due.key = DueIndex::Stale;
    constexpr int lead = 8;
    auto ahead = PassOver(Queue.begin(), Queue.end(), lead);
    for (auto place = Queue.begin(); IsDue(place, key);) {
        if (ahead != Queue.end()) FetchSeenUnit(*ahead++);
        const int id = place->id;
        bool visibility = id == ID_UNIT_VISIBILITY || id == ID_IN_RANGE_CHANGE || id == ID_BLOCKER_CHANGE;
        place = visibility ? ApplyAndRemove(place) : std::next(place);
    }
}

bool IsMessageWaiting(int id, const std::function<bool(const HeardMessage&)>& isMeant) {
    if (Kept) {
        bool found = false;
        ForEachSent(*Kept, [&](BitStream& stream) {
            if (found || stream.Data()[0] != id) return;
            const std::unique_ptr<HeardMessage> heard = HearGameMessage(stream);
            found = !isMeant || (heard && isMeant(*heard));
        });
        return found;
    }
    return std::ranges::any_of(Queue, [&](const WaitingMessage& waiting) {
        return waiting.id == id && (!isMeant || (waiting.message && isMeant(*waiting.message)));
    });
}

bool IsApplyingMessages() { return ApplyDepth > 0; }

Unit* FindMessageUnit(uint32_t uid, int id) {
    Unit* unit = FindUnitByUID(uid);
    // One that the host holds back is in no other process, and one that is dead may have gone there sooner: nothing may
    // be told about them.
    const bool dead = unit && !unit->City && unit->power <= 0;
    if (unit && InHeadWorld() && (dead || std::ranges::count(DummyUnits.head, unit))) return nullptr;
    if (unit) return unit;
    bool mayBeGone = IsMissileId(uid) && (id == ID_UNIT_DESTROY || id == ID_UNIT_VISIBILITY);
    if (!IsNetworkGame() || Session.isHost || mayBeGone) return nullptr;
    LogWarning("%s is about a unit that isn't there: %u\n", FindMessageKind(id)->name, uid);
    ResyncRequested = true;
    return nullptr;
}
