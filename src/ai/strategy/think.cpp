#include <cmath>

#include "ai/missions/demand.h"
#include "ai/missions/planning.h"
#include "ai/plans/strikes.h"
#include "ai/plans/targets.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/enemies.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/research.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/strategy/votes.h"
#include "ai/transport/queue.h"
#include "ai/transport/requests.h"
#include "ai/unit_roles.h"
#include "core/random.h"
#include "net/messages/diplomacy.h"
#include "net/messages/player_settings.h"
#include "net/messages/unit_orders.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"
#include "units/unit_queries.h"

namespace {

// ---- The strategic decision ----

// How far the player has come with what it needs for either kind of war.
struct Preparedness {
    bool invasionResearched = false;
    bool nuclearResearched = false;
    PlanReadiness plans;
};

void ReviewResearch(AIStrategy& strategy, Preparedness& prepared) {
    const AIStrategyDef& definition = *strategy.definition;
    ProcessConditionQueues(strategy);
    ChooseResearch(strategy, false);
    Technology* forInvasion = FindCriticalResearch(strategy, false);
    Technology* forNuclearWar = FindCriticalResearch(strategy, true);
    if (!forInvasion && !forNuclearWar) ProposeTechnologyVote(strategy);
    if (strategy.WartimeEconomy.active) HelpWithResearch(strategy, forInvasion);
    prepared.nuclearResearched = !forNuclearWar && definition.PreferNuclear > 0;
    prepared.invasionResearched = (!forInvasion && definition.PreferNuclear < 100) || CurrentMap->AggressiveAISettings;
}

bool AreNuclearPlansInPosition(const AIStrategy& strategy) {
    return std::ranges::all_of(strategy.Plans, [](const auto& plan) {
        bool counts = plan->plan_type == NuclearPlan && plan->Assembled && !plan->Optional && !plan->Obsolete;
        return !counts || IsAtTarget(*plan, plan->Leader) || HasAttackers(plan->Leader);
    });
}

// The fewer players are left, the longer they hold back.
bool IsWarStarting() {
    constexpr float InConquest = 0.5f;
    auto gone = static_cast<float>(PlayerCount - CountActivePlayers());
    return CurrentMap->GlobalPollution >
           (InConquestMode() ? InConquest : GetDifficultyLimits().StartWar * std::sqrt(gone + 1));
}

bool HasResearchedAll(const AITechList& list, int player) {
    return std::ranges::all_of(list, [&](const AITechRequirement& entry) {
        const Technology& technology = *entry.technology;
        return IsTechnologyResearched(technology, player) || BannedInCurrentWorld(technology) ||
               !IsObtainable(technology, player);
    });
}

bool IsReadyForGlobalAttack(const AIStrategy& strategy, const Preparedness& prepared, bool warStart) {
    if (!prepared.plans.nuclear || !prepared.nuclearResearched) return false;
    const AIPlan* lacking = FindPlanNeed(strategy, warStart);
    return (!lacking || lacking->Optional) &&
           HasResearchedAll(strategy.definition->NoNukeCitiesBefore, strategy.player) &&
           HasResearchedAll(strategy.definition->NuclearTechList.MinRequired, strategy.player);
}

void DecideOnAttacks(AIStrategy& strategy, const Preparedness& prepared) {
    AIStrategyJob& job = strategy.job;
    const bool nukesAllowed = !IsNoNukesTimerActive() && !InConquestMode();
    job.nuclearForcesReady =
        prepared.plans.nuclear && prepared.nuclearResearched && AreNuclearPlansInPosition(strategy);
    job.warStart = IsWarStarting();
    job.globalAttack = nukesAllowed && IsReadyForGlobalAttack(strategy, prepared, job.warStart);
    ChooseAttackMasks(strategy);
    if (job.globalAttack) PostScriptEvent(strategy.player, ScriptEventGlobalWar);

    if ((prepared.invasionResearched && prepared.nuclearResearched && nukesAllowed) ||
        (InConquestMode() && strategy.DisabledWeaponCategoriesBitscale == 0))
        ProposeWeaponVote(strategy);
}

// Nobody starts a war against a player whose nuclear forces it can't answer at all.
PlayerSet FindDeterrents(int player, PlayerSet candidates) {
    constexpr float HopelessBalance = 0.05f;
    return PlayersWhere([&](int other) {
        return (candidates - GetEnemyMask(player)).Has(other) && !HasSurrendered(other) &&
               GetNuclearBalance(player, other) <= HopelessBalance;
    });
}

void DecideOnInvasions(AIStrategy& strategy, const Preparedness& prepared) {
    AIStrategyJob& job = strategy.job;
    job.invasionGo = prepared.plans.invasion && (prepared.plans.defence || CurrentMap->AggressiveAISettings) &&
                     prepared.invasionResearched && !IsPeaceTimerActive();
    PruneForcedRegions(strategy);

    AIMissionSet& set = strategy.GetMissionSet();
    if (!job.invasionGo) set.HostileMask = set.TargetMask;
    job.forcedInvasion = !strategy.ForcedInvasionRegion.empty();
    for (int32_t index : strategy.ForcedInvasionRegion)
        if (const Region* region = GetRegionByIndex(index); region && region->IsOwned()) {
            set.HostileMask.Add(region->Owner);
            set.TargetMask.Add(region->Owner);
        }
    job.invasionGo |= job.forcedInvasion || GetLiveEnemyMask(strategy.player);
    set.HostileMask = job.invasionGo ? set.HostileMask - FindDeterrents(strategy.player, set.HostileMask) : PlayerSet();

    strategy.PrioritizeDefenceBuildBitscale = strategy.PrioritizeNuclearBuildBitscale = 0;
    UpdateApprovedInvasions(strategy, job.invasionGo);
}

void EndWartimeEconomy(AIStrategy& strategy) {
    if (!strategy.WartimeEconomy.active) return;
    for (int helper : strategy.WartimeEconomy.WhoHelps) TransferPayment(helper, strategy.player, 0);
    strategy.WartimeEconomy = {};
}

void ReviewTransportOrders(AIStrategy& strategy) {
    if (PlayerTable[strategy.player].AITransportSuspended) return ClearTransportQueue(strategy);
    DropTransportOrdersInRegions(strategy, MarkMissionRegions(strategy.GetMissionSet()));
    PruneTransportQueue(strategy);
}

void CollectPriorityTargets(AIStrategy& strategy) {
    constexpr int64_t Lifetime = 3600;
    AIStrategyJob& job = strategy.job;
    job.priorityTargets.clear();
    job.priorityTargetOwners = {};
    std::lock_guard lock(strategy.newsLock);
    std::erase_if(strategy.PriorityTargets, [&](const PriorityTarget& target) {
        Unit* unit = FindUnitByUID(target.uid);
        if (CurrentWorldTick() >= target.tick + Lifetime || !unit || !IsOperational(*unit)) return true;
        // Who has become a partner since is none any more, unless he is to be attacked all the same.
        if (IsAlliedWith(strategy.player, unit->Owner) && !job.attackers.Has(unit->Owner)) return true;
        job.priorityTargets.push_back(unit);
        job.priorityTargetOwners.Add(unit->Owner);
        return false;
    });
}

void Decide(AIStrategy& strategy) {
    AIStrategyJob& job = strategy.job;
    job.phase = AIStrategyJob::Deciding;
    ArmTransportJob(strategy.TransportJob);

    Preparedness prepared;
    ReviewResearch(strategy, prepared);
    prepared.plans = ReviewPlans(strategy);
    DecideOnAttacks(strategy, prepared);
    DecideOnInvasions(strategy, prepared);
    EndWartimeEconomy(strategy);
    strategy.diplomacy.Step();
    strategy.PrioritizeDefenceBuildBitscale |= ChooseLackingSupport(strategy.GetMissionSet(), strategy, nullptr);
    ReviewTransportOrders(strategy);
    UpdateBlockedZones(strategy);
    CollectPriorityTargets(strategy);

    const PlayerSet friends = GetPermanentSideMask(strategy.player);
    for (PlayerSet* players : {&job.attackers, &job.priorityTargetOwners}) *players -= friends;
    if (!job.globalAttack) ChooseResearch(strategy, true);
    strategy.WasGlobalAttack = job.globalAttack;
    job.phase = AIStrategyJob::Preselection;
}

// ---- The final selection ----

void CallOffAttack(Unit& unit) {
    if (unit.Host) RequestOrderRemoval(*unit.Host, otAttack);
    RequestOrderRemoval(unit, otWait);
    RequestOrderRemoval(unit, otAttack);
}

void CallOffHopelessFlights(AIStrategy& strategy) {
    const PlayerSet enemies = GetEnemyMask(strategy.player);
    for (Unit* unit : ListUnitsOf(strategy.player)) {
        if (!IsOperational(*unit) || !IsFlyingClass(unit->Type->UnitClass) || unit->Type->UnitClass == SatelliteClass)
            continue;
        const UnitOrder* attack = FindOrderOfKind(*unit, otAttack);
        if (attack && attack->target &&
            CountDefencesOnPath(strategy, *unit, *unit->Type, *attack->target, ConventionalAttackKind, enemies, nullptr,
                                nullptr) > MostDefencesOnPath)
            CallOffAttack(*unit);
    }
}

// Between production and science; espionage keeps its third.
void ShareWork(AIStrategy& strategy) {
    constexpr float Large = 8.0f / 15, Even = 1.0f / 3, Small = 2.0f / 15, NearlyLarge = Large - 0.02f,
                    TooSmall = 0.25f;
    const AIStrategyJob& job = strategy.job;
    const float production = StateOf(strategy.player).APValue[ProductionPoints];
    const float science = StateOf(strategy.player).APValue[SciencePoints];
    auto share = [&](float toProduction, float toScience) {
        const HeadWorldScope scope;
        SetAPDistribution(strategy.player, toProduction, Even, toScience, false);
        RequestAPSplit(strategy.player);
    };
    bool lacksMainForce = HasBit(strategy.PrioritizeDefenceBuildBitscale, MainForce);
    if (!IsPeaceTimerActive() && (job.globalAttack || (job.invasionGo && lacksMainForce))) {
        if (production < NearlyLarge) share(Large, Small);
    } else if (!strategy.GetMissionSet().TargetMask && !strategy.PrioritizeNuclearBuildBitscale &&
               !strategy.PrioritizeDefenceBuildBitscale) {
        if (science < NearlyLarge) share(Small, Large);
    } else if (science < TooSmall || production < TooSmall) {
        share(Even, Even);
    }
}

void FinishSelection(AIStrategy& strategy) {
    strategy.job.phase = AIStrategyJob::Selecting;
    std::vector<TargetCandidate> candidates = std::exchange(strategy.job.candidates, {});
    std::erase_if(candidates,
                  [&](const TargetCandidate& candidate) { return strategy.job.spared.Has(candidate.target->Owner); });
    SelectTargets(strategy, candidates);
    SynchroniseStrikes(strategy.player);
    if (std::exchange(strategy.zonesChanged, false)) CallOffHopelessFlights(strategy);
    ShareWork(strategy);
    SpreadLeadersOverCities(strategy.GetMissionSet(), strategy);
    strategy.job.phase = AIStrategyJob::PlanUpdate;
}

// The plans were at work while others made peace, or asked for their land.
std::list<DeferredUnitCommand> TakeCommandsOfPlans(const AIStrategy& strategy) {
    std::list<DeferredUnitCommand> commands = TakeDeferredCommands(strategy.player);
    for (DeferredUnitCommand& command : commands)
        command.orders.remove_if([&](const UnitOrder& order) {
            if (order.kind == otGoto) return !MaySendTo(order.point, strategy.player, *command.unit->Type);
            const bool isStrike = order.kind == otAttack || (order.kind == otLaunchAircraft && order.target);
            return isStrike && strategy.job.spared.Has(GetStruckPlayer(order));
        });
    return commands;
}

void Produce(AIStrategy& strategy) {
    RunDeferredUnitCommands(TakeCommandsOfPlans(strategy));
    if (!PlayerTable[strategy.player].AIProductionSuspended) ChooseProduction(strategy);
    if (!strategy.InitialPointsDistributed && strategy.nextPlanningTick > CurrentWorldTick())
        ConvertIdleProduction(strategy);
    strategy.job.phase = AIStrategyJob::Idle;
}

// True, and wound up again, when it has run out.
bool CountDown(AIStrategyJob& job) {
    constexpr int LeastPause = 50, PauseSpread = 100;
    bool over = job.countdown <= 0;
    job.countdown = over ? LeastPause + RandomBelow(PauseSpread) : job.countdown - 1;
    return over;
}

void RefreshStatistics() {
    if (GetCurrentWorld()->lastStatisticsTick < CurrentWorldTick()) UpdatePlayerStatistics();
}

}  // namespace

void Think(AIStrategy& strategy) {
    if (PlayerTable[strategy.player].Suspended) return;
    switch (strategy.job.phase) {
        case AIStrategyJob::Idle:
        case AIStrategyJob::Planning:
            CountDown(strategy.job);
            return;
        case AIStrategyJob::Waiting:
            if (!CountDown(strategy.job)) return;
            RefreshStatistics();
            return Decide(strategy);
        case AIStrategyJob::Selection:
            RefreshStatistics();
            return FinishSelection(strategy);
        case AIStrategyJob::Production:
            RefreshStatistics();
            return Produce(strategy);
        default:
            return;
    }
}
