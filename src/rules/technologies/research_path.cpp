/*
 * Walks the prerequisite links to find what to research next, what is missing on the way to a
 * technology, what that costs and what can be reached at all. CollectPrerequisites is the walk
 * shared by the lists and the cost sums, each caller bringing its own test of what to follow.
 * Groups, which have no points, are passed through but not listed. Progress is judged by
 * IsTechnologyResearched, so a supposition in force on the thread changes the answers. Total costs
 * and reachability are stored in the technologies themselves, while the other functions return
 * their results.
 */
#include <algorithm>
#include <cmath>
#include <deque>

#include "core/files/factions.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "rules/technologies/research_supposition.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/technology.h"

// Technologies that a walk has seen, by UID.
class TechnologySet {
  public:
    bool Add(const Technology& technology) {  // false when it was there
        // Grows as UIDs turn up, so no count of technologies is needed beforehand.
        if (m_seen.size() <= technology.uid) m_seen.resize(technology.uid + 1);
        if (m_seen[technology.uid]) return false;
        m_seen[technology.uid] = true;
        return true;
    }

  private:
    std::vector<bool> m_seen;
};

bool DependsOn(const Technology* technology, const Technology* prerequisite) {
    // A technology counts as depending on itself.
    if (technology == prerequisite) return true;
    // Keeps a technology that several ways lead to from being searched again, and ends the walk
    // should links lead back.
    TechnologySet seen;
    std::deque<const Technology*> waiting{technology};
    while (!waiting.empty()) {
        const Technology* next = waiting.front();
        waiting.pop_front();
        for (const TechnologyLink& link : next->prerequisites) {
            if (link.technology == prerequisite) return true;
            if (seen.Add(*link.technology)) waiting.push_back(link.technology);
        }
    }
    return false;
}

// Finds what to research next. Remembers its answers, for many ways may lead to the same technology.
class NextPrerequisiteSearch {
  public:
    explicit NextPrerequisiteSearch(int player) : m_player(player) {}

    // Null when nothing below the technology is left to research.
    Technology* FindBelow(const Technology& technology) {
        if (m_answers.size() <= technology.uid) m_answers.resize(technology.uid + 1);
        if (!m_answers[technology.uid].known) {
            // Search comes back here and may resize m_answers, so no reference into it is held
            // across the call. The entry becomes known only afterwards, which means that
            // unresearched prerequisites must not form a ring.
            Technology* found = Search(technology);
            m_answers[technology.uid] = {true, found};
        }
        return m_answers[technology.uid].found;
    }

  private:
    struct Answer {
        // Tells a null answer from a question not asked yet.
        bool known = false;
        Technology* found = nullptr;
    };

    Technology* Search(const Technology& technology) {
        Technology* best = nullptr;
        for (const TechnologyLink& link : technology.prerequisites) {
            Technology& prerequisite = *link.technology;
            // Cuts off the whole branch: nothing behind a researched or unresearchable
            // prerequisite is suggested.
            if (!prerequisite.canBeResearched || IsTechnologyResearched(prerequisite, m_player)) continue;
            // What lies below goes first; the prerequisite itself is a candidate only when nothing
            // there is left.
            Technology* candidate = FindBelow(prerequisite);
            // A group can't be researched itself.
            if (!candidate && prerequisite.points > 0) candidate = &prerequisite;
            // The lowest level wins, and the earlier link on a tie: candidates of levels 3, 2 and
            // 2 give the second.
            if (candidate && (!best || candidate->techLevel < best->techLevel)) best = candidate;
        }
        return best;
    }

    int m_player;
    std::vector<Answer> m_answers;
};

Technology* FindNextPrerequisite(Technology& technology, int player) {
    // The remembered answers hold only for the research state of the moment, so each call starts
    // afresh. CollectResearchOrder depends on that, as it changes its supposition between calls.
    Technology* found = NextPrerequisiteSearch(player).FindBelow(technology);
    return found ? found : &technology;
}

// Lists prerequisites behind their own, groups passed through; only those that the caller wants.
template <class Wanted>
static void CollectPrerequisites(const Technology& technology, std::vector<Technology*>& found, TechnologySet& seen,
                                 const Wanted& wanted) {
    for (const TechnologyLink& link : technology.prerequisites) {
        // An unwanted prerequisite is not descended into, so what lies only behind it is left out
        // too.
        if (!wanted(*link.technology) || !seen.Add(*link.technology)) continue;
        CollectPrerequisites(*link.technology, found, seen, wanted);
        // Added after the recursion: when C needs B and B needs A, a walk from C lists A, then B.
        // C itself is not added.
        if (link.technology->points > 0) found.push_back(link.technology);
    }
}

void CollectMissingPrerequisites(const Technology& technology, int player, std::vector<Technology*>& found) {
    TechnologySet seen;
    // What the caller has already counts as seen, and is not descended into either. This lets
    // GetResearchCostTogether fill one list in several calls.
    for (const Technology* already : found) seen.Add(*already);
    CollectPrerequisites(technology, found, seen, [player](const Technology& prerequisite) {
        return prerequisite.canBeResearched && !IsTechnologyResearched(prerequisite, player);
    });
}

void CollectResearchOrder(Technology& technology, int player, std::vector<Technology*>& order) {
    ResearchSupposition supposition;
    // Lets the loop play the research through without touching stored progress. A supposition that
    // was in force before is replaced until the function returns.
    SupposeResearch suppose(supposition);
    for (Technology* next; (next = FindNextPrerequisite(technology, player)) != &technology;) {
        // Without this the next call would give the same step again and the loop would not end.
        supposition.SupposeResearched(*next);
        if (std::ranges::find(order, next) == order.end()) order.push_back(next);
    }
}

static float GetRemainingCost(const Technology& technology, int player) {
    // With 10 points, progress 4 and a multiplier of 1.5 this is 6 * 1.5 = 9. For a negative
    // player GetProgress gives the full points, so nothing remains.
    return (technology.points - GetProgress(technology, player)) * GetTechLevelCostMultiplier(player, technology);
}

static float SumRemainingCost(const Technology& technology, const std::vector<Technology*>& missing, int player) {
    // The technology itself is counted whether or not it is researched.
    float cost = GetRemainingCost(technology, player);
    for (const Technology* prerequisite : missing) cost += GetRemainingCost(*prerequisite, player);
    return cost;
}

float GetTotalResearchCost(const Technology& technology, int player) {
    std::vector<Technology*> missing;
    CollectMissingPrerequisites(technology, player, missing);
    return SumRemainingCost(technology, missing, player);
}

float GetResearchCostTogether(const std::vector<Technology*>& technologies, int player) {
    std::vector<Technology*> missing;
    for (Technology* technology : technologies) {
        CollectMissingPrerequisites(*technology, player, missing);
        // It may be there already as a prerequisite of an earlier one: for C and B, where C needs
        // B, the first round lists B and C, and the second adds nothing.
        if (std::ranges::find(missing, technology) == missing.end()) missing.push_back(technology);
    }
    float cost = 0;
    for (const Technology* technology : missing) cost += GetRemainingCost(*technology, player);
    return cost;
}

float SumMissingCost(const Technology& technology, int player) {
    std::vector<Technology*> missing;
    TechnologySet seen;
    CollectPrerequisites(technology, missing, seen, [player](const Technology& prerequisite) {
        // Unlike CollectMissingPrerequisites, this also follows and counts what can't be
        // researched; only a researched one ends a branch.
        return !IsTechnologyResearched(prerequisite, player);
    });
    return SumRemainingCost(technology, missing, player);
}

bool LacksPrerequisite(const Technology& technology, int player) {
    std::vector<Technology*> before;
    TechnologySet seen;
    // Follows everything, as something missing may stand behind a researched technology. Groups
    // are not in the list, but what they consist of is.
    CollectPrerequisites(technology, before, seen, [](const Technology&) { return true; });
    return !std::ranges::all_of(before,
                                [player](const Technology* one) { return IsTechnologyResearched(*one, player); });
}

void ComputeTechnologyTotalCosts() {
    // Groups and researched technologies keep the total cost they had.
    for (Technology* technology : Technologies.all)
        if (technology->points > 0 && !IsTechnologyResearched(*technology, LocalPlayer))
            technology->totalCost = SumMissingCost(*technology, LocalPlayer);
}

enum Reachability : uint8_t { OutOfReach = 3, InReach = 4, NotClassified = 5 };

static void ClassifyReachability(Technology& technology, int player) {
    if (technology.reachability != NotClassified) return;
    // One that can't be researched still passes if the player has it.
    if (!technology.canBeResearched && !IsTechnologyResearched(technology, player)) {
        technology.reachability = OutOfReach;
        return;
    }
    // Set before the prerequisites are visited, so that the recursion ends should links lead back
    // here. One prerequisite out of reach is enough to take it back.
    technology.reachability = InReach;
    for (const TechnologyLink& link : technology.prerequisites) {
        ClassifyReachability(*link.technology, player);
        if (link.technology->reachability != OutOfReach) continue;
        technology.reachability = OutOfReach;
        break;
    }
}

void ComputeTechnologyReachability(int player) {
    auto mark = [](const auto& list, Reachability value) {
        for (Technology* technology : list)
            if (technology) technology->reachability = value;
    };
    if (Technologies.blocker) Technologies.blocker->reachability = OutOfReach;
    mark(Technologies.playerSlots, player < 0 ? InReach : OutOfReach);
    mark(Technologies.factions, player < 0 ? InReach : OutOfReach);
    // For a negative player the three lists are simply in reach and nothing is classified.
    mark(Technologies.all, player < 0 ? InReach : NotClassified);
    if (player < 0) return;

    // The player's own slot and faction are raised after their lists were marked out of reach and
    // before the classification, which takes over any mark that it finds set.
    if (Technology* slot = Technologies.playerSlots[player]) slot->reachability = InReach;
    int faction = GetPlayerPrefix(player);
    if (faction >= 0 && faction < int(Technologies.factions.size()))
        Technologies.factions[faction]->reachability = InReach;
    for (Technology* technology : Technologies.all) ClassifyReachability(*technology, player);
}

float GetTechLevelCostMultiplier(int player, const Technology& technology) {
    if (player < 0 || player >= MaxPlayers) return 1;
    // With a multiplier of 1.5, a technology of level 4 costs a player at level 2 1.5 ^ 2 = 2.25
    // times as much. At or below his level the price is plain.
    int ahead = technology.techLevel - GetTechnologyLevel(player);
    return ahead > 0 ? std::pow(TechLevelRules.NextLevelMultiplier, float(ahead)) : 1;
}
