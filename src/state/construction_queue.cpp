/*
 * Edits a player's construction queue by appending, removing and moving items. Each of the three
 * operations first checks whether it can go ahead and returns without touching anything if not.
 * Then it calls AwaitAnswer while the queue still has its old order, changes the list, and last
 * notes the resulting sequence of types when the choice is a local one. Keep that order, since
 * NoteChoice reads the queue as it stands after the change.
 */
#include "state/construction_queue.h"

#include <algorithm>

#include "state/awaited_answers.h"
#include "state/count_limits.h"
#include "state/world_state.h"

namespace {

ConstructionQueue::iterator FindItem(ConstructionQueue& queue, int id) {
    return std::ranges::find(queue, id, &ConstructionItem::id);
}

bool SameTypes(const ConstructionItem& a, const ConstructionItem& b) {
    return a.unitType == b.unitType && a.missileType == b.missileType;
}

// With 50 of 200 left the share is 0.25. An item that costs nothing has no share to divide by, so
// its remaining cost stands in.
float RemainingShare(const ConstructionItem& item) {
    return item.totalCost > 0 ? item.remainingCost / item.totalCost : item.remainingCost;
}

// What follows the item when it is more of the same.
ConstructionItem* FindMergeCandidate(ConstructionQueue& queue, ConstructionQueue::iterator item) {
    // The item must be a real element, not end(); both callers return before this when the id
    // isn't found.
    auto next = std::next(item);
    // The shares are compared exactly, so two untouched items match while one that has progressed
    // a little further does not.
    if (next == queue.end() || !SameTypes(*item, *next) || RemainingShare(*item) != RemainingShare(*next))
        return nullptr;
    return &*next;
}

void NoteChoice(int player, const ConstructionQueue& queue) {
    if (IsLocalChoice(player)) LocalChoicesOnTheWay.construction.Add(ListTypes(queue));
}

}  // namespace

std::vector<const void*> ListTypes(const ConstructionQueue& queue) {
    std::vector<const void*> types;
    // An item without a unit type is listed by its missile type.
    for (const ConstructionItem& item : queue)
        types.push_back(item.unitType ? static_cast<const void*>(item.unitType) : item.missileType);
    return types;
}

bool AppendConstructionItem(int player, ConstructionItem item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    if (queue.size() >= MostConstructionItems) return false;
    AwaitAnswer(player, EconomyChoice::Construction);
    queue.push_back(std::move(item));
    NoteChoice(player, queue);
    return true;
}

ConstructionItem* RemoveConstructionItem(int player, int item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    auto found = FindItem(queue, item);
    if (found == queue.end()) return nullptr;
    AwaitAnswer(player, EconomyChoice::Construction);
    // Taken before the erase, which ends the life of the found element. The pointer to its
    // neighbour stays good, as a list doesn't move its other elements.
    ConstructionItem* candidate = FindMergeCandidate(queue, found);
    queue.erase(found);
    NoteChoice(player, queue);
    return candidate;
}

ConstructionItem* MoveConstructionItemToFront(int player, int item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    auto found = FindItem(queue, item);
    if (found == queue.end() || found == queue.begin()) return nullptr;
    AwaitAnswer(player, EconomyChoice::Construction);
    ConstructionItem* candidate = FindMergeCandidate(queue, found);
    // Of the same kind, what is nearer to its completion goes first.
    const ConstructionItem& first = queue.front();
    // With 30 left on the first item, one of the same kind with 80 left goes to second place,
    // while one with 30 or less goes to the front. If it is second already, the splice changes
    // nothing.
    bool behindFirst = SameTypes(first, *found) && found->remainingCost > first.remainingCost;
    queue.splice(behindFirst ? std::next(queue.begin()) : queue.begin(), queue, found);
    NoteChoice(player, queue);
    return candidate;
}
