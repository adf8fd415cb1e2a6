/*
 * Creates and replaces the strategies of players, takes in what the game reports to them, and
 * answers questions about them. Reports come in two ways: some only mark work as due, by zeroing a
 * countdown or setting a flag, while news of regions and technologies is queued under newsLock.
 * ReactToRegionNews later takes the region news in one piece and acts on it while no job is under
 * way. Idleness stands in as the definition where no definitions can be loaded, and such a
 * strategy never requests a replan.
 */
#include <functional>

#include "ai/diplomacy/offer_outcomes.h"
#include "ai/map/blocked_zones.h"
#include "ai/map/places.h"
#include "ai/missions/mission_set.h"
#include "ai/missions/regions.h"
#include "ai/plans/members.h"
#include "ai/plans/missile_counts.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/strategy/enemies.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/research.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/transport/queue.h"
#include "ai/unit_roles.h"
#include "core/failure.h"
#include "rules/missiles/ai_categories.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/gate.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/traversal.h"
#include "units/unit_place.h"

namespace {

// For programs that read players, but none of the computer players' files.
const AIStrategyDef Idleness;

// A definition found by name is taken even if the player can't play it. Otherwise one is drawn by
// weight in up to three rounds, each tried only if the one before gave no positive weight.
const AIStrategyDef& ChooseDefinition(int player, const std::string& name) {
    if (const AIStrategyDef* named = FindAIStrategyDef(name)) return *named;
    if (AISupport.types.empty()) return Idleness;
    // Who can play none of the usual ones gets a stand-in, and if need be one that he can't play to its end.
    auto weighPlayable = [&](bool backup, int least) {
        return [=](const AIStrategyDef& definition) {
            // The floor makes the difference: an ordinary definition with probability 0 is never
            // drawn, whereas a playable backup with 0 still weighs 1.
            return definition.Backup == backup && definition.IsPlayableBy(player)
                       ? std::max(least, definition.Probability)
                       : 0;
        };
    };
    // Ordinary playable ones come first, then playable backups, then anything at all, playable or
    // not.
    const std::function<int(const AIStrategyDef&)> choices[] = {
        weighPlayable(false, 0), weighPlayable(true, 1),
        [](const AIStrategyDef& definition) { return std::max(1, definition.Probability); }};
    for (const auto& weigh : choices) {
        std::vector<double> weights;
        std::ranges::transform(AIStrategyDefs, std::back_inserter(weights), weigh);
        // A draw needs at least one positive weight; a round of zeros falls through to the next.
        if (std::ranges::any_of(weights, [](double weight) { return weight > 0; }))
            return *std::next(AIStrategyDefs.begin(), static_cast<ptrdiff_t>(DrawByWeight(weights)));
    }
    // The last round gives every definition at least 1, so this is reached only when the list of
    // definitions is empty.
    FatalError("No strategy selected for AI!\n");
}

// The queue is a pointer to a member, so both kinds of technology news share the lock and the
// check for duplicates. A null technology is ignored.
void AddNews(int player, std::vector<Technology*> AIStrategy::*queue, Technology* technology) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy || !technology) return;
    std::lock_guard lock(strategy->newsLock);
    AppendOnce(strategy->*queue, technology);
}

// ---- When troops of others enter a region ----

bool IsBoundFor(const AIPlan& plan, int region) {
    // A plan may be bound for a region by its exact destination even when its Region names
    // another.
    return plan.Region == region || (plan.SpecificDestination && GetRegionIndexAtPoint(plan.SpecificPoint) == region);
}

// Troops gather at its edge; what should be safe keeps out of it.
void AvoidInvadedRegion(AIStrategy& strategy, int region) {
    // Transports already being carried out, at UnderWay or later, go on; other orders for plans in
    // this region are dropped.
    RemoveTransportOrdersIf(strategy, [&](const TransportOrder& order) {
        return order.TargetPlan && order.TargetPlan->Region == region && !(order.Exec && order.Stage >= UnderWay);
    });
    const RegionFlags refuges = MarkRegionsForRelocation(strategy.player, GetRegionByIndex(region));
    for (const auto& plan : strategy.Plans) {
        if (!IsBoundFor(*plan, region) || !plan->Leader || !IsMobile(*plan->Leader->Type)) continue;
        const bool safe = plan->Composition->PlacementType.Has(PlaceSafe);
        // Inside the region, only plans that belong in a safe place leave; the others stay and
        // meet the invasion. Outside it, both the safe ones and those that can occupy are aimed at
        // the entry, with the last argument telling them apart.
        if (GetRegionIndex(*plan->Leader) == region) {
            if (safe) RetreatOrRelocateByFlags(*plan, refuges);
        } else if (safe || CanOccupy(*plan->Leader->Type)) {
            AimAtRegionEntry(*plan, refuges, true, safe);
        }
    }
}

// Idleness and definitions that rule out nuclear war for this player count as 0, whatever has been
// researched.
float GetReadiness(const AIStrategyDef& definition, int player) {
    bool counts = &definition != &Idleness && definition.AllowsNuclearWar(player);
    return counts ? GetNuclearResearchProgress(definition, player) : 0;
}

// Goes down the whole tree and also stamps the hosts of each unit, which need not be nodes of the
// tree themselves.
void StampTrees(const std::vector<UnitTreeNode>& nodes, int slot, int64_t stamp) {
    for (const UnitTreeNode& node : nodes) {
        StampUnitAndHostChain(*node.Unit, slot, stamp);
        StampTrees(node.Children, slot, stamp);
    }
}

}  // namespace

AIMissionSet& AIStrategy::GetMissionSet() const {
    // The lock covers the reading of the pointer, not the use of the set that is returned.
    std::lock_guard lock(missionSetLock);
    return *CurrentMissionSet;
}

AIStrategy* GetStrategy(int player) { return IsPlayer(player) ? PlayerTable[player].AIStrategy.get() : nullptr; }

void AIStrategy::Init(int ofPlayer, const std::string& definitionName) {
    player = ofPlayer;
    definition = &ChooseDefinition(player, definitionName);
    // Idleness has nothing to plan, so it starts without a request; RequestPlanning keeps to the
    // same rule.
    replanRequested = definition != &Idleness;
    DisabledWeaponCategoriesBitscale = AICategoryMasks[StrategicCategory];
    CurrentMissionSet = std::make_shared<AIMissionSet>();
    defenceCaches.resize(AIDefenceGroups.size());
    diplomacy.Init(player);
}

void CreateNamedAIStrategy(Player& player, const std::string& definition) {
    player.PreferredEnemyBitscale = player.AttackersBitscale = player.BlockedAttackBitscale = {};
    // The strategy is fully set up before the player gets it, so GetStrategy never hands out a
    // half-made one.
    DeepPtr<AIStrategy> strategy = MakeDeep<AIStrategy>();
    strategy->Init(player.SlotIndex, definition);
    player.AIStrategy = std::move(strategy);
}

void CreateDefaultAIStrategy(Player& player, int) { CreateNamedAIStrategy(player, ""); }

// Swaps a definition that the player can't play in this game for another, and keeps the orders
// that were given to the old strategy. The player must have a strategy already.
void FitStrategyToGame(Player& player, int scoringMode) {
    if (player.AIStrategy->definition->IsPlayableBy(player.SlotIndex)) return;
    // The old strategy has to outlive the creation of the new one, since its settings are copied
    // from it below.
    const DeepPtr<AIStrategy> old = std::move(player.AIStrategy);
    // These are copies, because CreateNamedAIStrategy clears all three masks on the player.
    const std::tuple wishes{player.PreferredEnemyBitscale, player.AttackersBitscale, player.BlockedAttackBitscale};
    CreateDefaultAIStrategy(player, scoringMode);
    std::tie(player.PreferredEnemyBitscale, player.AttackersBitscale, player.BlockedAttackBitscale) = wishes;
    AIStrategy& strategy = *player.AIStrategy;
    strategy.ForceGlobalAttackBitscale = old->ForceGlobalAttackBitscale;
    strategy.LimitedAttackBitscale = old->LimitedAttackBitscale;
    strategy.DisabledWeaponCategoriesBitscale = old->DisabledWeaponCategoriesBitscale;
    strategy.BlockedInvasionBitscale = old->BlockedInvasionBitscale;
    strategy.ForcedInvasionRegion = old->ForcedInvasionRegion;
    strategy.ForcedDefenceRegion = old->ForcedDefenceRegion;
    // The plans are made last, when the attack masks and forced regions are back in place.
    CreateInitialPlans(strategy);
    CheckPlanMembership(strategy);  // no unit may point at an old plan
}

void CreateInitialPlans(Player& player) {
    if (player.AIStrategy) CreateInitialPlans(*player.AIStrategy);
}

std::string GetAIStrategyName(const Player& player) {
    return player.AIStrategy ? player.AIStrategy->definition->name : "";
}

void AddDefaultEnemy(int player, int enemy) {
    if (GetStrategy(player)) PlayerTable[player].PreferredEnemyBitscale.Add(enemy);
}

// ---- What the game tells a strategy ----

void RequestPlanning(AIStrategy& strategy) {
    if (strategy.definition != &Idleness) strategy.replanRequested = true;
    strategy.nextPlanningTick = 0;
}

void RequestReplan(AIStrategy& strategy) {
    RequestPlanning(strategy);
    strategy.job.countdown = 0;
}

void RequestReplan(int player) {
    if (AIStrategy* strategy = GetStrategy(player)) RequestReplan(*strategy);
}

// Finished research can change which weapons there are, so the lists are marked stale as well as
// the next job hurried. Finished construction only hurries the job.
void NoteResearchDone(int player) {
    if (AIStrategy* strategy = GetStrategy(player)) {
        strategy->weaponListsStale = true;
        strategy->job.countdown = 0;
    }
}

void NoteConstructionDone(int player) {
    if (AIStrategy* strategy = GetStrategy(player)) strategy->job.countdown = 0;
}

void NoteTechnologySeen(int player, Technology* technology) { AddNews(player, &AIStrategy::enemyHasQueue, technology); }
void NoteAttackedWith(int player, Technology* technology) {
    AddNews(player, &AIStrategy::attackedWithQueue, technology);
}

// Only marks the weapon lists; neither the countdown nor the planning tick is touched.
void MarkAIStrategiesForReplan() {
    for (int player = 0; player < PlayerCount; player++)
        if (AIStrategy* strategy = GetStrategy(player)) strategy->weaponListsStale = true;
}

void ResetAIPlanPointReferences() {
    for (int player = 0; player < PlayerCount; player++)
        if (AIStrategy* strategy = GetStrategy(player)) MarkPlansForRedeployment(*strategy);
}

void OnRelationChanged(int player, int other) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    // Only settled approvals are reset, so one in another state survives the change of relations.
    for (int kind : {ApproveAgainstIntruders, ApproveMissions})
        if (strategy->diplomacy.GetApproval(other, kind) == ApprovalSettled)
            strategy->diplomacy.ResetApproval(other, kind);
    RequestReplan(*strategy);
}

// The approvals are reset here at once, but plans and approved invasions against the other player
// wait in the news for ReactToRegionNews.
void ForgetPlayer(int player, int other) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    int32_t &own = PlayerTable[player].b_c[other], &others = PlayerTable[other].b_c[player];
    // The names are references, so both players' tables end up with the higher value: 2 and 5
    // become 5 and 5.
    own = others = std::max(own, others);
    strategy->diplomacy.ResetApproval(other, ApproveBoth);
    std::lock_guard lock(strategy->newsLock);
    strategy->news.playersAtPeace.Add(other);
}

void ForgetLimitedAttack(int player, int other) {
    if (AIStrategy* strategy = GetStrategy(player)) strategy->AttackInfo[other].active = false;
}

void OnRegionInvaded(int player, int region) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    std::lock_guard lock(strategy->newsLock);
    // A region reported several times before the news is read is handled once.
    AppendOnce(strategy->news.invaded, region);
}

void OnRegionWon(int player, int region) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    std::lock_guard lock(strategy->newsLock);
    AppendOnce(strategy->news.gained, region);
}

void OnRegionLost(int player) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    std::lock_guard lock(strategy->newsLock);
    // A flag is enough, because a loss leads only to the general pruning and replan, not to work
    // on the region itself.
    strategy->news.lostRegions = true;
}

// Applies peace first, then invaded regions, then gained ones, and finally prunes the mission set
// and asks for a replan.
void ReactToRegionNews(AIStrategy& strategy) {
    // During a job the news stays queued and is taken by a later call, so plans don't change under
    // the job.
    if (strategy.job.IsUnderWay()) return;
    std::unique_lock lock(strategy.newsLock);
    // The news is moved out and replaced by an empty one under the lock, then handled without it.
    // Other threads can go on reporting, and nothing is handled twice.
    const RegionNews news = std::exchange(strategy.news, {});
    lock.unlock();

    if (news.playersAtPeace) {
        strategy.job.spared |= news.playersAtPeace;
        // Plans aimed at a region whose owner is now at peace lose their destination but are not
        // removed. A plan without a valid region is passed over.
        for (const auto& plan : strategy.Plans)
            if (const Region* region = GetRegionByIndex(plan->Region);
                region && news.playersAtPeace.Has(region->Owner)) {
                plan->Region = -1;
                plan->SpecificDestination = false;
            }
        std::erase_if(strategy.ApprovedForInvasion,
                      [&](const InvasionApproval& approval) { return news.playersAtPeace.Has(approval.owner); });
    }
    // Peace alone ends here: its effects are already applied, and no replan is requested.
    if (news.invaded.empty() && news.gained.empty() && !news.lostRegions) return;
    for (int32_t region : news.invaded)
        if (PlayerTable[strategy.player].AI) AvoidInvadedRegion(strategy, region);
    for (int32_t region : news.gained) EndRedeploymentFor(strategy, region);
    // Ownership has changed by now, so missions are pruned before the replan builds on them.
    PruneAfterOwnerChange(strategy.GetMissionSet(), strategy.player);
    RequestReplan(strategy);
}

// ---- What the game asks ----

void StampStrategyUnits(int player, int slot, int64_t stamp) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy || InHeadWorld()) return;
    if (!headWorld) UpdateBlockedZones(*strategy);  // where it doesn't think nobody else forgets who is gone
    auto keep = [&](const Unit* unit) {
        if (unit) StampLinkedUnits(*unit, slot, stamp);
    };
    const SharedAIGate gate;  // closed while the maps of the computer players change, and the plans' places with them
    for (const auto& plan : strategy->Plans) {
        // Members are pruned only with the gate open and no job under way; the stamping of the
        // plan goes ahead either way.
        if (gate && !strategy->job.IsUnderWay()) PruneMembers(*plan);
        StampPlanUnits(*plan, slot, stamp);
    }
    // The braces copy the shared pointers, so each set stays alive while it is stamped even if the
    // strategy replaces it. The working and previous sets may be null.
    for (const auto& set : {strategy->CurrentMissionSet, strategy->WorkingMissionSet, strategy->PreviousMissionSet})
        if (set) StampMissionUnits(*set, slot, stamp);
    StampTrees(strategy->UnitTrees, slot, stamp);
    for (const BlockedZone& zone : strategy->airDefenceZones) keep(zone.unit);
    for (const BlockedZone& zone : strategy->missileDefenceZones) keep(zone.unit);
    std::ranges::for_each(strategy->job.priorityTargets, keep);
    for (const TargetCandidate& candidate : strategy->job.candidates) {
        keep(candidate.target);
        keep(candidate.attacker);
    }
}

// An explicit order, limited or forced, is enough. Above the pollution limit the answer is yes for
// any pair of players, even without a strategy.
bool MayAttackPlayer(int player, int other) {
    const AIStrategy* strategy = GetStrategy(player);
    return (strategy && (strategy->LimitedAttackBitscale | strategy->ForceGlobalAttackBitscale).Has(other)) ||
           CurrentMap->GlobalPollution > GetDifficultyLimits().KillAllButAllies;
}

// A category is held back if either the player's setting or the definition disables it; clearing
// the setting can't free what the definition forbids.
uint32_t GetHeldBackCategories(const AIStrategy& strategy) {
    return strategy.DisabledWeaponCategoriesBitscale | strategy.definition->disabledWeaponCategories;
}

StrategyTraits GetStrategyTraits(int player) {
    const AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return {};
    const AIStrategyDef& definition = *strategy->definition;
    return {definition.WantShareNuclear, definition.BlockShareNuclear};
}

float GetReadiness(int player) {
    const AIStrategy* strategy = GetStrategy(player);
    return strategy ? GetReadiness(*strategy->definition, player) : 0;
}

// Measures the human against each strongly nuclear definition rather than against a strategy of
// his own, and keeps the highest result. A preference of 24 is left out, 25 counts; with none
// above the limit the result is 0.
float GetReadinessAgainst(int human) {
    constexpr int HardlyNuclear = 24;
    float highest = 0;
    for (const AIStrategyDef& definition : AIStrategyDefs)
        if (definition.PreferNuclear > HardlyNuclear) highest = std::max(highest, GetReadiness(definition, human));
    return highest;
}

// Critical technologies come first with priority 1, the others follow with 0.
std::vector<TechnologyLink> GetTechnologyPriorities(int player) {
    const AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return {};
    const WantedTechnologies wanted = CollectWantedTechnologies(*strategy->definition, player);
    std::vector<TechnologyLink> priorities;
    for (Technology* technology : wanted.critical) priorities.push_back({technology, 1});
    for (Technology* technology : wanted.other) priorities.push_back({technology, 0});
    return priorities;
}

// Sets how many missiles the player has against how many plans lack them. Zero and above is the id
// of a missile type; a negative value is a category number with its sign turned, so -3 asks for
// category 3. Unknown ids, categories and players give an empty result.
WeaponDependence GetWeaponDependence(int player, int32_t missilesOrCategory) {
    auto dependence = [](int32_t has, int32_t lacks) { return WeaponDependence{float(has), float(lacks)}; };
    if (!IsPlayer(player)) return {};
    const AIHold thinkers(AIHold::ForReading);  // they change the groups that are counted
    if (missilesOrCategory >= 0) {
        const MissileType* type = FindMissileTypeById(missilesOrCategory);
        if (!type) return {};
        return dependence(CountPlayerMissilesOfType(player, *type), CountPlansMissingMissileType(player, *type));
    }
    auto category = std::ranges::find(GenevaCategories, -missilesOrCategory, &WeaponCategory::number);
    if (category == GenevaCategories.end()) return {};
    // The counting functions take the position in GenevaCategories, not the category's own number.
    const int index = static_cast<int>(category - GenevaCategories.begin());
    return dependence(CountPlayerMissilesOfClass(player, index), CountPlansMissingMissileClass(player, index));
}

// Adds up the production cost of the required members in every group wanted by missions against
// the other player. Optional members are left out, and a group that two missions want is counted
// for each. Units that the player already has are not deducted.
float GetMissionCost(int player, int other) {
    const AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return 0;
    float cost = 0;
    for (const AIRegionMission* mission : ListMissions(strategy->GetMissionSet()))
        if (mission->Opponent == other)
            for (const AIGroupEntry* group : mission->WantedGroups)
                for (const AIGroupMember& member : group->composition->members)
                    if (member.IsRequired()) cost += GetProductionCost(*member.GetPreferredType(player), player);
    return cost;
}
