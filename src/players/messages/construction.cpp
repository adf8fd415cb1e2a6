/*
 * Carries the players' construction queues between the programs in a game: whole queues,
 * additions, wishes for new items, and edits that remove an item or move it to the front. A
 * request's Answer changes the queue and sends the result back; Apply takes such a result into the
 * receiver's own world. Answers to remote askers gather in AnswersDue until
 * AnswerConstructionRequests sends one queue for each player. HoldItemsToRules corrects the items
 * that others send.
 */
#include "net/messages/construction.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <map>
#include <utility>

#include "core/threads/world_slot.h"
#include "net/sender_account.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "state/awaited_answers.h"
#include "state/construction_queue.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/world_state.h"

namespace {

ConstructionQueue& QueueOf(int player) { return GetCurrentWorld()->players[player].Construction; }

int32_t TypeIdOf(const ConstructionItem& item) { return item.unitType ? item.unitType->Id : item.missileType->Id; }

bool IsOfSameType(const ConstructionItem& a, const ConstructionItem& b) {
    return a.unitType == b.unitType && a.missileType == b.missileType;
}

// A unit type that has a companion missile is built as that missile; TypeOf leads back from the
// missile to the unit type, by which limits are counted.
ConstructionItem InitItem(UnitType& type, int player) {
    return type.CompanionMissile ? InitMissileConstructionItem(type.CompanionMissile, player, false)
                                 : InitUnitConstructionItem(&type, player, false);
}

UnitType& TypeOf(const ConstructionItem& item) {
    return item.unitType ? *item.unitType : *item.missileType->CompanionUnitType;
}

// How many more the player may order: of what he knows how to make.
int CountAllowed(const UnitType& type, int player) {
    const bool known = type.CompanionMissile ? IsMissileTypeAvailable(*type.CompanionMissile, player)
                                             : IsAvailableToPlayer(type, player);
    return known ? GetRemainingBuildCount(type, player) : 0;
}

// What another player's program says of costs doesn't count: the items that stand in the queue keep what is paid of
// them, the others are new. Of these he gets as many as he may have.
void HoldItemsToRules(ConstructionQueue& items, int player, ConstructionQueue known) {
    std::map<const UnitType*, int> left;
    items.remove_if([&](ConstructionItem& item) {
        auto same =
            std::ranges::find_if(known, [&](const ConstructionItem& other) { return IsOfSameType(item, other); });
        const bool isNew = same == known.end();
        UnitType& type = TypeOf(item);
        // Only new items use up the allowance: with 2 allowed, the count goes 2, 1, 0 and the
        // third new item is removed.
        if (isNew && left.try_emplace(&type, CountAllowed(type, player)).first->second-- <= 0) return true;
        const ConstructionItem right = isNew ? InitItem(type, player) : *same;
        // One standing item vouches for one sent item. With one tank queued and three sent, the
        // first keeps what is paid of it and the other two are new.
        if (!isNew) known.erase(same);
        item.totalCost = right.totalCost;
        item.remainingCost = right.remainingCost;
        return false;
    });
}

// The mouse may be over one of the orders that are shown.
void KeepIds(ConstructionQueue& answer, ConstructionQueue shown) {
    for (ConstructionItem& item : answer) {
        auto same =
            std::ranges::find_if(shown, [&](const ConstructionItem& other) { return IsOfSameType(item, other); });
        if (same == shown.end()) continue;
        // Each shown id is given out once; an order without a counterpart keeps the id it came
        // with.
        item.id = same->id;
        shown.erase(same);
    }
}

// One request of the player less is on its way.
void CountAnswer(const ProductionItems& answer) {
    if (!answer.counted || InHeadWorld()) return;
    PendingRequestCounters& counters = PlayerTable[answer.player].WarPlanCounters;
    counters.PendingConstructionAppends = std::max(0, counters.PendingConstructionAppends - 1);
    counters.PendingAge = 0;
}

// Other players' programs get one queue for all that they asked in a frame.
struct QueueAnswers {
    uint64_t asker = 0;
    bool queue = false;
    int counted = 0;  // those that wait for an answer to each request
};
std::array<QueueAnswers, MaxPlayers> AnswersDue;

void AnswerWithQueue(int player, bool counted, const MessageSender& sender) {
    // Who asks on this machine is answered at once; remote askers wait, so that several requests
    // cost one queue.
    if (!sender.remote) return SendConstructionQueue(player, QueueOf(player), counted, false);
    AnswersDue[player].asker = sender.peerId;
    AnswersDue[player].queue = true;
    AnswersDue[player].counted += counted;
}

template <class Change>
void EditItem(const ItemEdit& edit, const MessageSender& sender, Change&& change) {
    // Finds the item by its place among those of its type: in tank, plane, tank, ordinal 1 means
    // the third.
    int ordinal = edit.ordinal;
    for (const ConstructionItem& item : QueueOf(edit.player))
        if (TypeIdOf(item) == edit.typeId && ordinal-- == 0) {
            // The loop must end after this, since the change may take the item out of the list it
            // walks.
            change(edit.player, item.id);
            break;
        }
    // Sent even if nothing matched, so that the asker sees how the queue really stands.
    AnswerWithQueue(edit.player, false, sender);
}

template <class Edit>
void RequestEdit(int player, const ConstructionItem& item) {
    uint16_t ordinal = 0;
    for (const ConstructionItem& other : QueueOf(player)) {
        // The id isn't sent, as KeepIds may have given the item another one here; type and place
        // among its like mean the same on both sides. For an item no longer in the queue nothing
        // is sent.
        if (other.id == item.id) return Ask(Edit{{player, TypeIdOf(item), ordinal}});
        ordinal += TypeIdOf(other) == TypeIdOf(item);
    }
}

constexpr MessageKind ConstructionKinds[] = {
    MessageRow<ProductionQueue>("ID_CONSTRUCTION_QUEUE"), MessageRow<ProductionAddition>("ID_CONSTRUCTION_APPEND"),
    MessageRow<BuildWish>("ID_CONSTRUCTION_REQUEST"),     MessageRow<ItemLeaves>("ID_CONSTRUCTION_REMOVE"),
    MessageRow<ItemComesFirst>("ID_CONSTRUCTION_MOVE"),
};

}  // namespace

constexpr MessageFamily ConstructionMessages = ConstructionKinds;

// ---- Queues ----

void ProductionItems::Form(MessageForm& form) {
    auto count = static_cast<uint16_t>(std::min(items.size(), MostConstructionItems));
    form(counted, count);
    form.Speaker(player);
    if (form.Glances()) return;
    form.Require(count <= MostConstructionItems);
    form.Each(items, count, [&](ConstructionItem& item) {
        form.Writing() ? WriteConstructionItemStream(item, form.Stream())
                       : void(ReadConstructionItemStream(item, form.Stream()));
    });
    // Whatever has no type after reading must go, as TypeOf and TypeIdOf rely on one of the two
    // being set.
    if (!form.Writing())
        items.remove_if([](const ConstructionItem& item) { return !item.unitType && !item.missileType; });
}

void ProductionQueue::Apply() {
    // While a newer choice of the local player is on its way, an older answer mustn't replace the
    // queue he sees.
    if (IsLocalChoice(player) && LocalChoicesOnTheWay.construction.HasNewerThan(ListTypes(items))) {
        TakeAnswerUnseen(player, items);
    } else {
        NoteAnswer(player, EconomyChoice::Construction);
        // Comes before the old queue is replaced, for the ids are read from it.
        KeepIds(items, QueueOf(player));
        QueueOf(player) = std::move(items);
    }
    CountAnswer(*this);
}
bool ProductionQueue::Allows(int sender) {
    // Never refuses: it corrects the list in place, and Answer then takes it as it is.
    HoldItemsToRules(items, sender, QueueOf(sender));
    return true;
}
void ProductionQueue::Answer(const MessageSender& sender) {
    QueueOf(player) = std::move(items);
    AnswerWithQueue(player, counted, sender);
}

void ProductionAddition::Apply() {
    ConstructionQueue& queue = QueueOf(player);
    queue.splice(queue.end(), items);
    CountAnswer(*this);
}
bool ProductionAddition::Allows(int sender) {
    // With no known items to compare, each one counts as new and gets the cost that InitItem sets.
    HoldItemsToRules(items, sender, {});
    return true;
}
void ProductionAddition::Answer(const MessageSender& sender) {
    if (counted)
        for (const ConstructionItem& item : items) AppendConstructionItem(player, item);
    AnswerWithQueue(player, counted, sender);
}

void SendConstructionQueue(int player, const ConstructionQueue& items, bool answer, bool request) {
    Say(ProductionQueue{{player, items, answer}}, request);
}

void AppendConstructionItems(const ConstructionQueue& items) {
    if (IsRequest()) {
        // CountAnswer takes this back, one for each counted reply.
        PlayerTable[LocalPlayer].WarPlanCounters.PendingConstructionAppends++;
        PlayerTable[LocalPlayer].WarPlanCounters.PendingAge = 0;
    }
    TellOrAsk(ProductionAddition{{LocalPlayer, items, true}});
}

void AnswerConstructionRequests() {
    for (int player = 0; player < PlayerCount; player++) {
        // Cleared even without a head world, so that old debts don't reach a later one.
        const QueueAnswers due = std::exchange(AnswersDue[player], {});
        if (!due.queue || !headWorld) continue;
        const OnAccountOf account(due.asker);
        HeadWorldScope scope;
        SendConstructionQueue(player, QueueOf(player), due.counted > 0, false);
        // The queue settles one counted request, each empty addition one more: three requests get
        // the queue and two of these.
        for (int i = 1; i < due.counted; i++) Tell(ProductionAddition{{player, {}, true}});
    }
}

// ---- Edits ----

void BuildWish::Answer(const MessageSender& sender) {
    UnitType* type = missileType ? missileType->CompanionUnitType : unitType;
    if (!type) return;
    // Cut down to what is allowed, which is 0 for a type the player can't make.
    const int allowed = std::min<int>(count, CountAllowed(*type, player));
    for (int i = 0; i < allowed; i++) {
        const ConstructionItem item = InitItem(*type, player);
        if (!AppendConstructionItem(player, item)) break;
        if (front) MoveConstructionItemToFront(player, item.id);
    }
    AnswerWithQueue(player, false, sender);  // with nothing new too: who asked shows it already
}

void RequestConstruction(int player, const ConstructionItem& item, bool front, int count) {
    // The count travels in one byte, so it must lie between 0 and 255.
    Ask(BuildWish{player, item.unitType, item.missileType, front, static_cast<uint8_t>(count)});
}

void ItemLeaves::Answer(const MessageSender& sender) { EditItem(*this, sender, RemoveConstructionItem); }
void ItemComesFirst::Answer(const MessageSender& sender) { EditItem(*this, sender, MoveConstructionItemToFront); }

void RequestConstructionRemove(int player, const ConstructionItem& item) { RequestEdit<ItemLeaves>(player, item); }
void RequestConstructionMove(int player, const ConstructionItem& item) { RequestEdit<ItemComesFirst>(player, item); }
