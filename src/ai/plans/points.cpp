/*
 * Finds the points where a plan deploys, waits and attacks from, and stores them in the plan. With
 * an attack or patrol type the target comes first, and the other two are looked up among the
 * points linked to it. Without one the deployment comes first, and the wait may then be picked
 * near it. The searches for targets and deployments start with strict conditions and loosen them
 * step by step, but a place can still end up null.
 */
#include "ai/plans/points.h"

#include <limits>

#include "ai/groups/composition.h"
#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "core/random.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "units/placement.h"
#include "world/access.h"

namespace {

// As maxReach this means no distance limit. The searches compare with it to see whether a second
// try without the limit would differ from the first.
constexpr int32_t NoLimit = std::numeric_limits<int32_t>::max();

PlayerSet SidesFor(const AIPlan& plan, const AIPlacement& placement) {
    return GetAttackMask(*plan.Strategy, placement.Has(PlaceSelf));
}

bool KeepsApart(const AIPlacement& placement) { return placement.Has(PlaceFullCover) || placement.Has(PlaceDistant); }

AIPointQuery QueryFor(const AIPlan& plan, const AIPlacement& placement) {
    return {.player = plan.Player, .category = placement.category, .fullCheck = true};
}

const AIPoint* PickNear(const AIPlan& plan, const AIPlacement& placement, int limit, const AIPoint& reference) {
    return PickAIPointNear(plan.Player, placement.category, limit, true, reference, placement.Has(PlaceFree));
}

// Within the limit if possible.
const AIPoint* SearchTarget(const AIPlan& plan, const AIPlacement& placement, int limit, bool perOwner) {
    AIPointQuery query = QueryFor(plan, placement);
    query.maxReach = limit;
    query.spread = KeepsApart(placement) ? SpreadFromTargets : 0;
    query.perOwner = perOwner;
    const AIPoint* point = CollectAIPoints(query, SidesFor(plan, placement));
    // The second call passes NoLimit, so the recursion ends after one more search, whether or not
    // that finds a point.
    return point || limit == NoLimit ? point : SearchTarget(plan, placement, NoLimit, perOwner);
}

// Needs an attack type or at least one patrol type; ChoosePoints checks this before the call.
void ChooseTarget(AIPlan& plan, int limit) {
    const AIGroupComposition& composition = *plan.Composition;
    const bool attacks = composition.AttackType.IsSet();
    const AIPlacement& placement = attacks ? composition.AttackType : DrawPatrolType(composition);

    // A plan that has a target looks near it first. If nothing is found there, the old target is
    // lost and the wider searches below run.
    if (plan.Target) plan.Target = PickNear(plan, placement, limit, *plan.Target);
    // Patrols search without perOwner first and fall back on it; attacks use it straight away.
    if (!plan.Target && !attacks) plan.Target = SearchTarget(plan, placement, limit, false);
    if (!plan.Target) plan.Target = SearchTarget(plan, placement, limit, true);
}

void ChoosePointsLinkedToTarget(AIPlan& plan) {
    const AIGroupComposition& composition = *plan.Composition;
    const int category = composition.PlacementType.category;
    // This replaces a deployment that the plan already had, even with null. ChooseDeploymentPoint
    // then searches without regard to the target.
    plan.Deployment = PickLinkedAIPoint(plan.Player, *plan.Target, category, true, true);
    if (!plan.Deployment) plan.Deployment = PickLinkedAIPoint(plan.Player, *plan.Target, category, false, true);
    // There is one try only, and ChooseWait is not called for plans with a target type, so the
    // wait can stay null.
    if (composition.WaitType.IsSet())
        plan.Wait = PickLinkedAIPoint(plan.Player, *plan.Target, composition.WaitType.category, true, false);
}

// Has to run after the deployment is chosen, as PlaceClosest measures from it. Without a
// deployment that flag has no effect and the general search is used.
void ChooseWait(AIPlan& plan, int limit) {
    const AIPlacement& placement = plan.Composition->WaitType;
    AIPointQuery query = QueryFor(plan, placement);
    if (plan.plan_type == DefencePlan && plan.Region != -1) {
        // A wait inside the defended region is kept; one in another region is replaced.
        if (!plan.Wait || plan.Wait->Side1 != plan.Region)
            plan.Wait = CollectAIPointsInRegion(query, plan.Region, placement.category == PlacementCityControl);
    } else if (placement.Has(PlaceClosest) && plan.Deployment) {
        plan.Wait = PickNear(plan, placement, limit, *plan.Deployment);
    } else {
        query.perOwner = plan.plan_type == NuclearPlan;
        plan.Wait = CollectAIPoints(query, SidesFor(plan, placement));
    }
}

// The player's regions that border on no stranger; false when there is none.
bool MarkInteriorRegions(int player, RegionFlags& regions) {
    auto isFriendly = [&](const RegionLink& link) {
        return !link.Region->IsOwned() || IsPermanentAllyOf(player, link.Region->Owner);
    };
    // A region without links counts as interior, and so does one whose neighbours are all unowned.
    for (const auto& region : CurrentMap->Regions)
        regions[region->Index] = region->Owner == player && std::ranges::all_of(region->Links, isFriendly);
    return Holds(regions, 1);
}

// The query is a copy, so the limits that are loosened here stay as they were for the caller.
const AIPoint* SearchDeploymentAnywhere(const AIPlan& plan, AIPointQuery query) {
    const AIPlacement& placement = plan.Composition->PlacementType;
    const PlayerSet sides = SidesFor(plan, placement);
    RegionFlags interior{};
    const RegionFlags* regions =
        placement.Has(PlaceFarFromBorder) && MarkInteriorRegions(plan.Player, interior) ? &interior : nullptr;
    std::vector<GlobePoint> others;
    if (placement.Has(PlaceFullCover)) others = CollectCompositionPoints(*plan.Strategy, *plan.Composition);
    const std::vector<GlobePoint>* references = others.empty() ? nullptr : &others;

    query.perOwner = placement.category == PlacementOrbit;
    const AIPoint* point = CollectAIPoints(query, sides, references, regions);
    // The exchange lifts the limit and tells whether there was one; without one, the same search
    // would only be repeated. The demand for interior regions is dropped after the limit, not
    // before.
    if (!point && std::exchange(query.maxReach, NoLimit) != NoLimit) {
        point = CollectAIPoints(query, sides, references, regions);
        if (!point && regions) point = CollectAIPoints(query, sides, references);
    }
    // The last try takes points of every side, without spreading or interior regions, but still
    // passes the reference points.
    query.spread = 0;
    return point ? point : CollectAIPoints(query, PlayerSet::Everybody, references);
}

}  // namespace

void ChoosePoints(AIPlan& plan) {
    const AIGroupComposition& composition = *plan.Composition;
    const int limit = GetCompositionDistanceRange(composition, plan.Player);
    const bool hasTarget = composition.AttackType.IsSet() || composition.PatrolType[0].IsSet();
    if (hasTarget) {
        ChooseTarget(plan, limit);
        if (plan.Target) ChoosePointsLinkedToTarget(plan);
    }
    // Keeps the deployment linked to the target if there is one, and must come before ChooseWait.
    ChooseDeploymentPoint(plan, limit);
    if (!hasTarget && composition.WaitType.IsSet()) ChooseWait(plan, limit);
    plan.NeedChangeTheTarget = plan.NeedNewPoints = false;
}

const AIPoint* ChooseDeploymentPoint(AIPlan& plan, int distanceLimit) {
    if (plan.Deployment) return plan.Deployment;
    const AIPlacement& placement = plan.Composition->PlacementType;
    AIPointQuery query = QueryFor(plan, placement);
    query.extraCategories = plan.Composition->AlternativePlacement;
    query.maxReach = distanceLimit;
    query.spread = KeepsApart(placement) ? SpreadFromDeployments : 0;

    const Region* region = GetRegionByIndex(plan.Region);
    // The plan's own region is tried first, but only while its owner is one of those where the
    // player may base units.
    if (region && GetBaseOwners(plan.Player).Has(region->Owner))
        plan.Deployment = CollectAIPointsInRegion(query, plan.Region, placement.category == PlacementCityControl);
    if (!plan.Deployment) plan.Deployment = SearchDeploymentAnywhere(plan, query);
    return plan.Deployment;
}

const AIPlacement& DrawPatrolType(const AIGroupComposition& composition) {
    const auto& patrols = composition.PatrolType;
    // The index is drawn below the number of set entries, so these must stand at the front of the
    // array: with two set, it is 0 or 1. At least one must be set.
    return patrols[RandomBelow(static_cast<int>(std::ranges::count_if(patrols, &AIPlacement::IsSet)))];
}

void ClearPoints(AIPlan& plan) { plan.Target = plan.Wait = plan.Deployment = nullptr; }

GlobePoint PlacePointNear(const AIPlan& plan, const UnitType& type, const GlobePoint& centre, int region) {
    int owner = plan.Player;
    // A ship gets no owner condition, and it loses the region condition when the centre lies
    // outside that region, as a port's waters may.
    if (IsShip(type)) {
        owner = -1;
        if (RegionIndexAt(centre) != region) region = -1;
    } else if (region != -1) {
        const Region* named = GetRegionByIndex(region);
        if (!named || named->Owner != plan.Player) owner = -1;
    }
    return PlaceInRing(centre, 0, 2 * CurrentMap->MIN_POSITIONING_DISTANCE, type, owner, region);
}
