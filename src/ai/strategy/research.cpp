/*
 * Chooses what an AI player researches and gives it progress outright in some cases.
 * ProcessConditionQueues turns news about enemy technologies into active conditions, so it has to
 * run before a choice that should take them into account. PickResearch merges what these
 * conditions ask for with the definition's lists, sorts the candidates by purpose and picks one,
 * and ChooseResearch puts the result into an empty queue. HelpWithResearch and
 * ConvertIdleProduction bypass the normal pace and go through GiveProgress, which works in the
 * head world. The last two functions report which technologies are still wanted and how far
 * nuclear research has come.
 */
#include "ai/strategy/research.h"

#include <climits>

#include "ai/plans/members.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "core/random.h"
#include "net/messages/player_settings.h"
#include "net/messages/reserve.h"
#include "players/economy/economy.h"
#include "players/economy/research_effects.h"
#include "rules/technologies/research.h"
#include "rules/units/hosting.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/relations.h"

namespace {

constexpr int MainStream = 0;

using TechnologyList = std::vector<Technology*>;

void ActivateConditions(AIStrategy& strategy, const Technology* technology, bool attacked) {
    for (int32_t i = 0; i < std::ssize(StrategyConditions); i++) {
        const StrategyCondition& condition = StrategyConditions[i];
        if (condition.attackedWith && !attacked) continue;
        // A technology also counts for conditions about what it depends on: an enemy who has the
        // later one is taken to have the earlier one too.
        if (condition.technology == technology || DependsOn(technology, condition.technology))
            AppendOnce(strategy.activeConditions, i);
    }
    // FindFirstEligible takes the first match, so the order of the table decides and not the order
    // in which the news came.
    std::ranges::sort(strategy.activeConditions);
}

TechnologyList TechnologiesOf(const AITechList& list) {
    TechnologyList technologies;
    for (const AITechRequirement& entry : list) technologies.push_back(entry.technology);
    return technologies;
}

TechnologyList ConditionalResearch(const AIStrategy& strategy, StrategyCondition::Urgency urgency) {
    TechnologyList technologies;
    for (int32_t index : strategy.activeConditions)
        for (const StrategyCondition::Research& research : StrategyConditions[index].research)
            if (research.urgency == urgency) technologies.push_back(research.technology);
    return technologies;
}

bool IsEligible(const Technology& technology, int player) {
    return technology.researchStream == MainStream && !IsTechnologyResearched(technology, player) &&
           !BannedInCurrentWorld(technology) && IsObtainableInStream(technology, player, MainStream);
}

Technology* FindFirstEligible(const TechnologyList& list, int player) {
    for (Technology* technology : list)
        if (IsEligible(*technology, player)) return FindNextPrerequisite(*technology, player);
    return nullptr;
}

// What could be researched next for one purpose.
struct ResearchCandidates {
    TechnologyList technologies;
    // INT_MAX makes a purpose without candidates lose to one that has some when ChoosePurpose
    // compares levels.
    int32_t lowestLevel = INT_MAX;

    void Add(Technology* technology) {
        technologies.push_back(technology);
        lowestLevel = std::min(lowestLevel, technology->techLevel);
    }
    // Rather one that doesn't lie far above the player's level.
    Technology* Pick(int player) const {
        TechnologyList near = technologies;
        // At player level 3, candidates of levels 2, 4 and 5 give a limit of 4, and the 5 drops
        // out. With 6 and 7 the limit rises to 6, so the lowest candidate survives and null means
        // that there were none.
        int32_t limit = std::max(lowestLevel, GetTechnologyLevel(player) + 1);
        std::erase_if(near, [&](const Technology* technology) { return technology->techLevel > limit; });
        return near.empty() ? nullptr : near[RandomBelow(static_cast<int>(near.size()))];
    }
};

// One pick, in which every technology is a candidate once.
struct ResearchPick {
    int player;
    TechnologyList taken = {};
    ResearchCandidates invasion = {}, nuclear = {}, domestic = {};

    void Offer(const TechnologyList& wanted, std::initializer_list<ResearchCandidates*> purposes) {
        for (Technology* technology : wanted) {
            if (IsListed(taken, technology) || !IsEligible(*technology, player)) continue;
            Technology* first = FindNextPrerequisite(*technology, player);
            // Two wanted technologies can share their first step. The offer that came first
            // decides which purposes it counts for, and what was in taken from the start, such as
            // allies' research, is passed over.
            if (IsListed(taken, first)) continue;
            taken.push_back(first);
            for (ResearchCandidates* candidates : purposes) candidates->Add(first);
        }
    }
    void Offer(const TechnologyList& forAll, const AITechList& atHome, const AITechList& forInvasion,
               const AITechList& forNuclearWar) {
        // The general offer goes first, so that a step which a condition asks for counts for the
        // three purposes even if a single list names it too.
        Offer(forAll, {&invasion, &nuclear, &domestic});
        Offer(TechnologiesOf(atHome), {&domestic});
        Offer(TechnologiesOf(forInvasion), {&invasion});
        Offer(TechnologiesOf(forNuclearWar), {&nuclear});
    }
    bool IsEmpty() const {
        return invasion.technologies.empty() && nuclear.technologies.empty() && domestic.technologies.empty();
    }
    const ResearchCandidates& ChoosePurpose(int preferNuclear) const {
        // Home wins ties, also the one at INT_MAX when nothing was offered; Pick then gives null.
        if (domestic.lowestLevel <= std::min(invasion.lowestLevel, nuclear.lowestLevel)) return domestic;
        // From here the preference can choose a purpose that has no candidates, for which
        // PickResearch has its pass over the lists. Strictly between 0 and 100 the lower level
        // wins, and the preference is the percentage chance of nuclear when the levels are equal.
        if (preferNuclear <= 0) return invasion;
        if (preferNuclear >= 100) return nuclear;
        if (invasion.lowestLevel != nuclear.lowestLevel)
            return invasion.lowestLevel < nuclear.lowestLevel ? invasion : nuclear;
        return RandomBelow(100) < preferNuclear ? nuclear : invasion;
    }
};

// Allies who share at once need not research the same.
TechnologyList CollectAllyResearch(int player) {
    TechnologyList technologies;
    if (!AllianceHasPolicy(player, PolicyInstantResearchSharing)) return technologies;
    for (int ally : GetAllyMask(player) - PlayerSet(player))
        for (Technology* technology : StateOf(ally).CurrentResearch) technologies.push_back(technology);
    return technologies;
}

Technology* ChooseFromLists(const AIStrategy& strategy) {
    Technology* required = PickResearch(strategy, true);
    // At player level 2 a required technology of level 3 is taken at once. One of level 5 gives
    // way to another of level 4, but not to another of level 5.
    if (required && required->techLevel <= GetTechnologyLevel(strategy.player) + 1) return required;
    Technology* other = PickResearch(strategy, false);
    return other && (!required || other->techLevel < required->techLevel) ? other : required;
}

bool CanStart(const Technology* technology) { return technology && TicksUntilAvailable(*technology) == 0; }

// In the head world, which tells all others.
void GiveProgress(Technology& technology, int player, float progress) {
    HeadWorldScope scope;
    // Progress isn't lowered or repeated. Reaching the full points completes the technology and
    // returns before the queue is touched; otherwise this technology replaces the whole queue.
    if (progress <= GetProgress(technology, player)) return;
    if (progress >= technology.points) return CompleteResearch(technology, player, false, true);
    SetTechnologyProgress(technology, player, progress);
    std::vector<Technology*>& queue = StateOf(player).CurrentResearch;
    queue = {&technology};
    Tell(ResearchQueue{player, queue});
}

// A type is kept if an empty plan accepts it directly or if a unit type named there can host it,
// even nested. Plans that already have members don't hold back any reserve.
bool IsNeededByEmptyPlan(const AIStrategy& strategy, const UnitType& type) {
    return std::ranges::any_of(strategy.Plans, [&](const auto& plan) {
        return plan->Members.empty() &&
               std::ranges::any_of(plan->Composition->members, [&](const AIGroupMember& member) {
                   return member.AcceptsType(type) ||
                          std::ranges::any_of(member.types, [&](auto* host) { return HostsTypeNested(*host, type); });
               });
    });
}

// Gives what the units were worth.
float SellUnneededReserve(const AIStrategy& strategy) {
    float value = 0;
    UnitTypeCountList& reserve = StateOf(strategy.player).AvailableUnits;
    // The loop runs over a copy, because RemoveUnitTypeCount changes the reserve itself. Three
    // units of a type make three requests but a single removal of 3.
    for (const UnitTypeCountNode& node : UnitTypeCountList(reserve)) {
        if (IsNeededByEmptyPlan(strategy, *node.type)) continue;
        value += static_cast<float>(node.count) * GetDoubledProductionCost(*node.type, strategy.player);
        for (int i = 0; i < node.count; i++) RequestTakeReserveUnit(strategy.player, *node.type);
        RemoveUnitTypeCount(reserve, node.type, node.count);
    }
    return value;
}

void CollectWithPrerequisites(Technology& technology, TechnologyList& collected) {
    if (IsListed(collected, &technology)) return;
    // Prerequisites are followed even through a technology that can't be researched, but such a
    // one isn't collected. The check for listed ones keeps a shared prerequisite from being
    // counted twice.
    for (const TechnologyLink& link : technology.prerequisites) CollectWithPrerequisites(*link.technology, collected);
    if (technology.canBeResearched && technology.points > 0) collected.push_back(&technology);
}

}  // namespace

void ProcessConditionQueues(AIStrategy& strategy) {
    std::lock_guard lock(strategy.newsLock);
    // The exchange leaves the queue empty while the lock is held, so a piece of news is handled
    // once.
    for (const Technology* technology : std::exchange(strategy.attackedWithQueue, {}))
        ActivateConditions(strategy, technology, true);
    for (const Technology* technology : std::exchange(strategy.enemyHasQueue, {}))
        ActivateConditions(strategy, technology, false);
}

Technology* FindCriticalResearch(const AIStrategy& strategy, bool nuclear) {
    const AITechLists& lists = nuclear ? strategy.definition->NuclearTechList : strategy.definition->InvasionTechList;
    Technology* own = FindFirstEligible(TechnologiesOf(lists.MinRequired), strategy.player);
    return own ? own
               : FindFirstEligible(ConditionalResearch(strategy, StrategyCondition::MinRequired), strategy.player);
}

Technology* PickResearch(const AIStrategy& strategy, bool requiredOnly) {
    const AIStrategyDef& definition = *strategy.definition;
    const AITechLists &invasion = definition.InvasionTechList, &nuclear = definition.NuclearTechList;
    const AITechList &required = definition.DomesticRequiredTechs, &optional = definition.DomesticOptionalTechs;
    ResearchPick pick{strategy.player, CollectAllyResearch(strategy.player)};
    std::vector<const AITechList*> inOrder;
    if (requiredOnly) {
        pick.Offer(ConditionalResearch(strategy, StrategyCondition::MinRequired), required, invasion.MinRequired,
                   nuclear.MinRequired);
        inOrder = {&required, &invasion.MinRequired, &nuclear.MinRequired};
    } else {
        pick.Offer(ConditionalResearch(strategy, StrategyCondition::Target), required, invasion.Target, nuclear.Target);
        // Optional technologies come into play when the target lists and their conditions leave no
        // candidate.
        if (pick.IsEmpty())
            pick.Offer(ConditionalResearch(strategy, StrategyCondition::Optional), optional, invasion.Optional,
                       nuclear.Optional);
        inOrder = {&required, &invasion.Target, &nuclear.Target, &optional, &invasion.Optional, &nuclear.Optional};
    }
    Technology* picked = pick.ChoosePurpose(definition.PreferNuclear).Pick(strategy.player);
    // Catches a chosen purpose that was empty, as when PreferNuclear is 0 and there are nuclear
    // candidates alone. This pass doesn't look at the allies' research, so it can pick what an
    // ally is working on.
    for (const AITechList* list : inOrder)
        if (!picked) picked = FindFirstEligible(TechnologiesOf(*list), strategy.player);
    return picked;
}

Technology* PickFallbackResearch(int player) {
    TechnologyList all = Technologies.all;
    std::erase_if(all, [](const Technology* technology) { return technology->points <= 0; });
    ResearchPick pick{player};
    pick.Offer(all, {&pick.domestic});
    return pick.domestic.Pick(player);
}

void ChooseResearch(AIStrategy& strategy, bool fallback) {
    const HeadWorldScope scope;
    std::vector<Technology*>& queue = StateOf(strategy.player).CurrentResearch;
    if (!queue.empty()) return;
    Technology* next = ChooseFromLists(strategy);
    // A choice from the lists may exist and still not be available yet; the fallback then keeps
    // the queue from staying empty.
    if (!CanStart(next) && fallback) next = PickFallbackResearch(strategy.player);
    if (!CanStart(next)) return;
    queue.push_back(next);
    TellOrAsk(ResearchQueue{strategy.player, queue});
}

void HelpWithResearch(AIStrategy& strategy, Technology* wanted) {
    constexpr int LongResearch = 1000;
    const int player = strategy.player;
    const std::vector<Technology*>& queue = StateOf(player).CurrentResearch;
    Technology* technology = queue.empty() ? wanted : queue.front();
    if (!technology) return;
    float remaining =
        (technology->points - GetProgress(*technology, player)) * GetTechLevelCostMultiplier(player, *technology) * 100;
    int ticks = EstimateTicksForPoints(player, SciencePoints, remaining) / 5;
    // LTT holds the tick of the last help. An estimate of 15000 ticks gives 3000 here, so help
    // comes if the last one was more than 3000 ticks ago; at 1000 or less there is none.
    if (ticks <= LongResearch || CurrentWorldTick() - strategy.WartimeEconomy.LTT <= ticks) return;
    strategy.WartimeEconomy.LTT = CurrentWorldTick();
    // With 200 points and a science rate of 5 the progress goes to 195, with a rate of 50 to 180,
    // so at least nine tenths are done but normal research has to finish the rest.
    GiveProgress(*technology, player, std::max(technology->points - GetScienceRate(player), 0.9f * technology->points));
}

void ConvertIdleProduction(AIStrategy& strategy) {
    constexpr float PricePerPoint = 400;
    const int player = strategy.player;
    strategy.InitialPointsDistributed = true;
    float budget = static_cast<float>(CurrentMap->AvailablePointsLeft) + SellUnneededReserve(strategy);
    HeadWorldScope scope;
    // The number of technologies limits the rounds, so the loop ends even if picks stop using up
    // the budget.
    for (size_t round = 0; budget > 0 && round < Technologies.all.size(); round++) {
        Technology* technology = PickResearch(strategy, true);
        if (!technology) technology = PickResearch(strategy, false);
        if (!technology) return;
        float price = PricePerPoint * GetTechLevelCostMultiplier(player, *technology);
        float progress = GetProgress(*technology, player);
        // A budget of 100000 at price 400 buys 250 points. A technology of 100 completes and costs
        // 40000; one of 200 then gets 150 points from the remaining 60000, and its full cost of
        // 80000 takes the budget below 0 and ends the loop. Progress is read beforehand, since
        // this call changes it.
        GiveProgress(*technology, player, progress + budget / price);
        budget -= (technology->points - progress) * price;
    }
}

WantedTechnologies CollectWantedTechnologies(const AIStrategyDef& definition, int player) {
    WantedTechnologies wanted;
    for (const AITechList* list : {&definition.NuclearTechList.MinRequired, &definition.NuclearTechList.Target,
                                   &definition.InvasionTechList.MinRequired})
        for (const auto& [technology, critical] : *list) {
            if (IsTechnologyResearched(*technology, player)) continue;
            TechnologyList way;
            CollectMissingPrerequisites(*technology, player, way);
            way.push_back(technology);
            // A missing prerequisite takes the rank of the technology that needs it, so a step can
            // end up in both lists if it is wanted from both sides.
            for (Technology* step : way) AppendOnce(critical ? wanted.critical : wanted.other, step);
        }
    return wanted;
}

float GetNuclearResearchProgress(const AIStrategyDef& definition, int player) {
    TechnologyList needed;
    for (const AITechList* list : {&definition.NuclearTechList.MinRequired, &definition.NoNukeCitiesBefore})
        for (const AITechRequirement& entry : *list) CollectWithPrerequisites(*entry.technology, needed);
    float total = 0, done = 0;
    for (const Technology* technology : needed) {
        float factor = GetTechLevelCostMultiplier(player, *technology);
        total += factor * technology->points;
        done += factor * GetProgress(*technology, player);
    }
    // Progress is weighted by cost: at equal multipliers, 50 of 100 points and 150 of 300 give 200
    // / 400 = 0.5. With nothing to research the share is 1, which also avoids dividing by zero,
    // and the production degradation scales either result.
    return GetProductionDegradation(player) * (total > 0 ? done / total : 1);
}
