/*
 * Carries build orders to whoever decides and brings the resulting queues back. Requests reach the
 * onHost handlers, which change the player's queue and finish in AnswerWithQueue: it replies at
 * once to this process and notes in AnswersDue what other processes are owed.
 * AnswerConstructionRequests has to run after a frame's requests, since it alone sends what was
 * noted. Arriving queues and additions pass through DecodeItems to ApplyQueue or ApplyAppend,
 * where CountAnswer takes counted ones off the requests that AppendConstructionItems had counted
 * as pending.
 */
#include "net/messages/construction.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <utility>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "players/awaited_answers.h"
#include "players/economy.h"
#include "players/player.h"
#include "rules/count_limits.h"
#include "rules/missiles/missile_type.h"
#include "rules/production.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "session/head_world.h"
#include "session/world_state.h"
#include "units/unit_ids.h"

namespace {

// Depends on the current world, so the caller has to stand in the right one before asking.
ConstructionQueue& QueueOf(int player) { return GetCurrentWorld()->players[player].Construction; }

// An item needs one of its two types set: without a unit type the missile type is read unchecked.
int32_t TypeIdOf(const ConstructionItem& item) { return item.unitType ? item.unitType->Id : item.missileType->Id; }

bool IsOfSameType(const ConstructionItem& a, const ConstructionItem& b) {
    return a.unitType == b.unitType && a.missileType == b.missileType;
}

// A unit type with a companion missile is built as that missile. TypeOf goes the other way, so
// limits are counted by unit type in both cases.
ConstructionItem InitItem(UnitType& type, int player) {
    return type.CompanionMissile ? InitMissileConstructionItem(type.CompanionMissile, player, false)
                                 : InitUnitConstructionItem(&type, player, false);
}

UnitType& TypeOf(const ConstructionItem& item) {
    return item.unitType ? *item.unitType : *item.missileType->CompanionUnitType;
}

// How many more the player may order: of what he knows how to make.
int CountAllowed(const UnitType& type, int player) {
    // Whether he knows it is asked of the missile if there is one, but the number left is that of
    // the unit type.
    const bool known = type.CompanionMissile ? IsMissileTypeAvailable(*type.CompanionMissile, player)
                                             : IsAvailableToPlayer(type, player);
    return known ? GetRemainingBuildCount(type, player) : 0;
}

// What another player's program says of costs doesn't count: the items that stand in the queue keep what is paid of
// them, the others are new. Of these he gets as many as he may have.
void HoldItemsToRules(ConstructionQueue& items, int player, ConstructionQueue known) {
    // New items still allowed of each type. CountAllowed is asked once, when the type first turns
    // up, and the rest is counted down here.
    std::map<const UnitType*, int> left;
    items.remove_if([&](ConstructionItem& item) {
        auto same =
            std::ranges::find_if(known, [&](const ConstructionItem& other) { return IsOfSameType(item, other); });
        const bool isNew = same == known.end();
        UnitType& type = TypeOf(item);
        // The old value is compared, then lowered. With 2 allowed and 3 new items of a type, they
        // see 2, 1 and 0, and the third is dropped.
        if (isNew && left.try_emplace(&type, CountAllowed(type, player)).first->second-- <= 0) return true;
        // A copy, as the entry it comes from is erased next.
        const ConstructionItem right = isNew ? InitItem(type, player) : *same;
        // Each standing item vouches for one item of the message only. If one stands and two of
        // its type are sent, the second counts as new. The list is this function's own copy, so
        // the real queue stays whole.
        if (!isNew) known.erase(same);
        item.totalCost = right.totalCost;
        item.remainingCost = right.remainingCost;
        return false;
    });
}
// The answer is true in any case: what goes too far is cut out of the message.
bool HoldQueueToRules(GameMessage& message, int player) {
    HoldItemsToRules(message.constructionItems, player, QueueOf(player));
    return true;
}
// Nothing is known beforehand, so each added item counts as new: it gets the full price and uses
// up the limit.
bool HoldAdditionToRules(GameMessage& message, int player) {
    HoldItemsToRules(message.constructionItems, player, {});
    return true;
}

// A whole queue and what is added to one look alike.
void SendItems(GameMessageId id, int player, const ConstructionQueue& items, bool answer, bool request) {
    // A longer queue loses its tail here, because DecodeItems voids a message that announces more.
    size_t count = std::min(items.size(), MostConstructionItems);
    BitStream stream;
    StartMessage(stream, id);
    stream.WriteBit(answer);
    stream.WriteUInt16(static_cast<uint16_t>(count));
    // The player follows the answer bit and the 16 bits of the count; AnswerAndCountBits has to
    // agree with this order.
    stream.WriteByte(static_cast<uint8_t>(player));
    for (auto item = items.begin(); count > 0; ++item, --count) WriteConstructionItemStream(*item, stream);
    DeliverMessage(stream, request);
}

// Reads in the order in which SendItems writes. An item that can't be read is left out, and the
// loop goes on to the next.
void DecodeItems(GameMessage& message, BitStream& stream) {
    message.flag = stream.ReadBit();
    uint16_t count = 0;
    stream.ReadUInt16(count);
    message.int1 = ReadMessagePlayer(message, stream);
    if (count > MostConstructionItems) message.valid = false;
    for (int i = 0; i < count && message.valid && !stream.Exhausted(); i++) {
        ConstructionItem item;
        if (ReadConstructionItemStream(item, stream)) message.constructionItems.push_back(item);
    }
}

// One request of the player less is on its way.
void CountAnswer(const GameMessage& message) {
    // Only worlds other than the head world count down, just as AppendConstructionItems counts up
    // only there.
    if (!message.flag || GetCurrentWorld()->isHead) return;
    PendingRequestCounters& counters = PlayerTable[message.int1].WarPlanCounters;
    // Held at 0, since a counted message may come when nothing is pending.
    counters.PendingConstructionAppends = std::max(0, counters.PendingConstructionAppends - 1);
    counters.PendingAge = 0;
}

void ApplyQueue(GameMessage& message) {
    NoteAnswer(message.int1, EconomyChoice::Construction);
    QueueOf(message.int1) = std::move(message.constructionItems);
    CountAnswer(message);
}

// The items are moved over, not copied. An empty addition leaves the queue alone and serves only
// to be counted.
void ApplyAppend(GameMessage& message) {
    ConstructionQueue& queue = QueueOf(message.int1);
    queue.splice(queue.end(), message.constructionItems);
    CountAnswer(message);
}

// Other players' programs get one queue for all that they asked in a frame.
struct QueueAnswers {
    bool queue = false;
    int counted = 0;  // those that wait for an answer to each request
};
std::array<QueueAnswers, MaxPlayers> AnswersDue;

// A request from this process is answered on the spot. For others the flag adds 1 or 0, so that
// several requests share one queue and yet none goes uncounted.
void AnswerWithQueue(int player, bool counted, const MessageSender& sender) {
    if (!sender.remote) return SendConstructionQueue(player, QueueOf(player), counted, false);
    AnswersDue[player].queue = true;
    AnswersDue[player].counted += counted;
}

void HandleConstructionQueueRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    QueueOf(message->int1) = std::move(message->constructionItems);
    AnswerWithQueue(message->int1, message->flag, sender);
}

void HandleConstructionAppendRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    // An addition that isn't counted changes nothing, but its sender still gets the queue.
    if (message->flag)
        for (const ConstructionItem& item : message->constructionItems) AppendConstructionItem(message->int1, item);
    AnswerWithQueue(message->int1, message->flag, sender);
}

// ---- Edits by the panel: only asked for, the answer is the whole queue ----

// Items have no common id: they are named by their type and their place among those of the same.
struct ItemEdit {
    uint8_t player = MaxPlayers;
    int32_t typeId = 0;

    bool Read(BitStream& stream) {
        // Skips the number of the message, 8 bits. These requests carry no time stamp, so the
        // player comes right after it.
        stream.SetReadPosition(8);
        return stream.ReadByte(player) && stream.ReadInt32(typeId) && player < PlayerCount;
    }
};

template <class Change>
void EditItem(BitStream& stream, const MessageSender& sender, Change&& change) {
    ItemEdit edit;
    uint16_t ordinal = 0;
    if (!edit.Read(stream) || !stream.ReadUInt16(ordinal)) return;
    // The place goes down only at items of the right type. In a queue A, B, A with place 1, the
    // first A lowers it to 0, B is passed over and the second A is changed. The loop ends there,
    // as the change may take the item out of the list being walked.
    for (const ConstructionItem& item : QueueOf(edit.player))
        if (TypeIdOf(item) == edit.typeId && ordinal-- == 0) {
            change(edit.player, item.id);
            break;
        }
    // Sent even if no item fitted, so that the asker sees how the queue really stands.
    AnswerWithQueue(edit.player, false, sender);
}

void HandleConstructionRemoveRequest(BitStream& stream, const MessageSender& sender) {
    EditItem(stream, sender, RemoveConstructionItem);
}
void HandleConstructionMoveRequest(BitStream& stream, const MessageSender& sender) {
    EditItem(stream, sender, MoveConstructionItemToFront);
}

void HandleConstructionRequest(BitStream& stream, const MessageSender& sender) {
    ItemEdit edit;
    bool front = false;
    uint8_t wanted = 0;
    if (!edit.Read(stream) || !stream.ReadBit(front) || !stream.ReadByte(wanted)) return;
    UnitType* type = nullptr;
    if (IsMissileTypeId(static_cast<uint32_t>(edit.typeId))) {
        const MissileType* missile = FindMissileTypeById(edit.typeId);
        // Stays null for an unknown missile or one without a companion unit type; the request then
        // ends without an answer.
        type = missile ? missile->CompanionUnitType : nullptr;
    } else {
        type = FindUnitTypeById(edit.typeId);
    }
    if (!type) return;
    // If 10 are wanted and 3 allowed, 3 are tried. The first that can't be appended ends the loop.
    const int count = std::min<int>(wanted, CountAllowed(*type, edit.player));
    for (int i = 0; i < count; i++) {
        const ConstructionItem item = InitItem(*type, edit.player);
        if (!AppendConstructionItem(edit.player, item)) break;
        if (front) MoveConstructionItemToFront(edit.player, item.id);
    }
    AnswerWithQueue(edit.player, false, sender);  // with nothing new too: who asked shows it already
}

// Clients have nothing to do with a bare request: what comes of it reaches them as a queue.
void Ignore(BitStream&, const MessageSender&) {}

int PlayerBehindNumber(BitStream& stream) { return PlayerAt(stream, 8); }
constexpr size_t AnswerAndCountBits = 1 + 16;

// Only the queue and the addition can be decoded and applied later. The three edits have just a
// handler on the host.
constexpr MessageKind ConstructionKinds[] = {
    {.id = ID_CONSTRUCTION_QUEUE,
     .name = "ID_CONSTRUCTION_QUEUE",
     .decode = DecodeItems,
     .apply = ApplyQueue,
     .onHost = HandleConstructionQueueRequest,
     .speaker = PlayerBehind<AnswerAndCountBits>,
     .allows = HoldQueueToRules},
    {.id = ID_CONSTRUCTION_REMOVE,
     .name = "ID_CONSTRUCTION_REMOVE",
     .onHost = HandleConstructionRemoveRequest,
     .onClient = Ignore,
     .speaker = PlayerBehindNumber},
    {.id = ID_CONSTRUCTION_REQUEST,
     .name = "ID_CONSTRUCTION_REQUEST",
     .onHost = HandleConstructionRequest,
     .onClient = Ignore,
     .speaker = PlayerBehindNumber},
    {.id = ID_CONSTRUCTION_MOVE,
     .name = "ID_CONSTRUCTION_MOVE",
     .onHost = HandleConstructionMoveRequest,
     .onClient = Ignore,
     .speaker = PlayerBehindNumber},
    {.id = ID_CONSTRUCTION_APPEND,
     .name = "ID_CONSTRUCTION_APPEND",
     .decode = DecodeItems,
     .apply = ApplyAppend,
     .onHost = HandleConstructionAppendRequest,
     .speaker = PlayerBehind<AnswerAndCountBits>,
     .allows = HoldAdditionToRules},
};

// Counterpart of EditItem: the place is the number of items of the same type that stand before
// this one, from 0. If the item is no longer in the queue, nothing is sent.
void RequestEdit(GameMessageId id, int player, const ConstructionItem& item) {
    const ConstructionQueue& queue = QueueOf(player);
    uint16_t ordinal = 0;
    for (const ConstructionItem& other : queue) {
        if (other.id == item.id) {
            BitStream stream;
            stream.WriteByte(id);
            stream.WriteByte(static_cast<uint8_t>(player));
            stream.WriteUInt32(static_cast<uint32_t>(TypeIdOf(item)));
            stream.WriteUInt16(ordinal);
            DeliverMessage(stream, true);
            return;
        }
        ordinal += TypeIdOf(other) == TypeIdOf(item);
    }
}

}  // namespace

// The extern declaration in kinds.h gives this constant external linkage; without that header it
// would be local to this file.
constexpr MessageFamily ConstructionMessages = ConstructionKinds;

void SendConstructionQueue(int player, const ConstructionQueue& items, bool answer, bool request) {
    SendItems(ID_CONSTRUCTION_QUEUE, player, items, answer, request);
}

void AnswerConstructionRequests() {
    for (int player = 0; player < PlayerCount; player++) {
        // Cleared before the checks, so that what is due without a head world is dropped and not
        // kept for a later one.
        const QueueAnswers due = std::exchange(AnswersDue[player], {});
        if (!due.queue || !headWorld) continue;
        // Makes QueueOf below mean the head world's queue.
        HeadWorldScope scope;
        SendConstructionQueue(player, QueueOf(player), due.counted > 0, false);
        // The queue itself answers one counted request, and each further one gets an empty
        // addition. With 3 counted, one queue and two additions go out.
        for (int i = 1; i < due.counted; i++) SendItems(ID_CONSTRUCTION_APPEND, player, {}, true, false);
    }
}

// The order of the fields is that of ItemEdit::Read and HandleConstructionRequest. The count
// travels in one byte, so it has to lie between 0 and 255.
void RequestConstruction(int player, const ConstructionItem& item, bool front, int count) {
    BitStream stream;
    stream.WriteByte(ID_CONSTRUCTION_REQUEST);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(TypeIdOf(item)));
    stream.WriteBit(front);
    stream.WriteByte(static_cast<uint8_t>(count));
    DeliverMessage(stream, true);
}

void RequestConstructionRemove(int player, const ConstructionItem& item) {
    RequestEdit(ID_CONSTRUCTION_REMOVE, player, item);
}
void RequestConstructionMove(int player, const ConstructionItem& item) {
    RequestEdit(ID_CONSTRUCTION_MOVE, player, item);
}

void AppendConstructionItems(const ConstructionQueue& items) {
    // In the head world the addition is already decided and is sent as news. Elsewhere it is a
    // request, pending until a counted answer comes.
    bool request = !GetCurrentWorld()->isHead;
    if (request) {
        PlayerTable[LocalPlayer].WarPlanCounters.PendingConstructionAppends++;
        PlayerTable[LocalPlayer].WarPlanCounters.PendingAge = 0;
    }
    SendItems(ID_CONSTRUCTION_APPEND, LocalPlayer, items, true, request);
}
