/*
 * Edits and expands research queues, which are plain lists of targets. The edits compare a target
 * with the chain from ListChain, its missing prerequisites followed by itself, to see what belongs
 * together. ExpandResearchQueue turns targets into the full order, and removal uses it to learn
 * what the other targets still need.
 */
#include "hud/economy/research_queue.h"

#include <algorithm>

#include "rules/technologies/research.h"
#include "state/technology.h"

bool Holds(const TechnologyList& list, const Technology* technology) {
    return std::ranges::find(list, technology) != list.end();
}

TechnologyList ExpandResearchQueue(const TechnologyList& queue, int player) {
    TechnologyList order;
    for (Technology* target : queue) {
        // Empty entries and finished targets add nothing.
        if (!target || IsTechnologyResearched(*target, player)) continue;
        CollectResearchOrder(*target, player, order);
        if (!Holds(order, target)) order.push_back(target);
    }
    return order;
}

TechnologyList ListChain(Technology& technology, int player) {
    TechnologyList chain;
    CollectMissingPrerequisites(technology, player, chain);
    chain.push_back(&technology);
    return chain;
}

static bool IsNewTarget(const TechnologyList& queue, Technology& technology, int player) {
    return !IsTechnologyResearched(technology, player) && std::ranges::none_of(queue, [&](Technology* target) {
        return target && Holds(ListChain(*target, player), &technology);
    });
}

bool CanQueueAsNewChain(const TechnologyList& queue, Technology& technology, int player) {
    return !queue.empty() && IsNewTarget(queue, technology, player);
}

void AddTechnologyToQueueIfNew(TechnologyList& queue, Technology& technology, int player) {
    if (IsNewTarget(queue, technology, player)) queue.push_back(&technology);
}

void MoveResearchTargetToFront(TechnologyList& queue, Technology& technology, int player) {
    const TechnologyList chain = ListChain(technology, player);
    // Targets on the way to the technology move to the front in their old order, and it follows
    // them. If T needs P, the queue X, P, Y becomes P, T, X, Y.
    const auto rest = std::stable_partition(queue.begin(), queue.end(),
                                            [&](const Technology* target) { return Holds(chain, target); });
    if (!Holds(queue, &technology)) queue.insert(rest, &technology);
}

void RemoveFromResearchQueue(TechnologyList& queue, Technology& technology, int player) {
    const TechnologyList chain = ListChain(technology, player);
    TechnologyList others = queue;
    std::erase_if(others, [&](const Technology* target) { return Holds(chain, target); });
    // If T and U both need P, removing T from P, T, U keeps P. If only T needs it, P goes too.
    const TechnologyList needed = ExpandResearchQueue(others, player);
    std::erase_if(queue, [&](const Technology* target) {
        return target == &technology || (Holds(chain, target) && !Holds(needed, target));
    });
}

float GetRemainingResearchPoints(const Technology& technology, int player) {
    // With a multiplier of 1.5, 4 points and progress of 1, this gives 4.5.
    return GetTechLevelCostMultiplier(player, technology) * (technology.points - GetProgress(technology, player));
}
