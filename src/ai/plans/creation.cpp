/*
 * Turns the unit types a plan is waiting for into real units from the player's reserve. Pending
 * types are checked against the plan's composition, a place is chosen (a waiting cargo's shore, a
 * defence post, or the plan's deployment point), and the types are split into a leader and
 * companions. All creation ends in CreateFromReserve, which checks the reserve again under the
 * world lock, describes the wanted units with prototypes and collects what the request created.
 * The new units are then tied to the plan, in most cases as members.
 */
#include "ai/plans/creation.h"

#include <optional>

#include "ai/groups/composition.h"
#include "ai/groups/defence.h"
#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/plans/members.h"
#include "ai/plans/points.h"
#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "ai/threads.h"
#include "core/log.h"
#include "core/threads/world_slot.h"
#include "net/messages/unit_creation.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/units.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/orders/approach.h"
#include "units/placement.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

// Tells the request what to make; it never enters a world itself.
using Prototype = std::unique_ptr<Unit, decltype(&FreeUnit)>;

// The owning pointer frees the prototype on each way out, so callers may return early. It must
// stay alive until the request has been issued.
Prototype MakePrototype(UnitType& type, int player) {
    return {NewUnit(&type, player, nullptr, {.ranges = false, .contacts = false}), FreeUnit};
}

void PutIntoOrbit(Unit& satellite, const SatelliteOrbit& orbit) {
    // The satellite starts an eighth of a turn away from the point, measured around the orbit's
    // normal, not right above it.
    satellite.Position.SetFromVector(RotateVec3Copy(orbit.over.vector, orbit.normal, Pi / 4));
    satellite.Position.height = GetMinElevation(*satellite.Type, satellite.Owner);
    satellite.HeadingNormal = satellite.TargetHeadingNormal = orbit.normal;
}

SatelliteOrbit OrbitOver(const AIPoint& point) { return {point.Position(), point.Normal}; }

void Enlist(AIPlan& plan, const std::vector<Unit*>& units) {
    Append(plan.Members, units);
    for (Unit* unit : units) SetPlan(*unit, &plan);
}

// Prefers the first unit that fits the composition's leader entry and otherwise settles for the
// first unit, so the result is null only for an empty list.
Unit* FindLeaderType(const AIPlan& plan, const std::vector<Unit*>& units) {
    const AIGroupMember* leader = plan.Composition->LeaderMember();
    for (Unit* unit : units)
        if (leader && leader->AcceptsType(*unit->Type)) return unit;
    return units.empty() ? nullptr : units.front();
}

bool CanCreatePending(AIPlan& plan, bool force) {
    UnitTypeCountList types;
    for (const AIPlanPendingType& pending : plan.PendingTypes) {
        // One type that can itself produce units is enough to let the whole pending list through,
        // even when the plan stays incomplete.
        if (!pending.type->ProducesUnits.empty()) return true;
        types.push_back({pending.type, 1});
    }
    if (force) return true;
    const EntryMatches matches = CountEntryMatches(plan, types);
    // Set only when the leader is covered but something else is missing. With one unmatched and
    // the leader covered, the flag goes up and creation is refused; with the leader missing too,
    // the flag stays down.
    plan.UnitsLacking = matches.unmatched > 0 && matches.leaderCovered;
    return matches.unmatched == 0;
}

// Off the shore where the first plan will board that waits for such a ship.
std::optional<GlobePoint> FindWaitingCargo(const AIPlan& carrier) {
    // Held through the whole search, because the transport orders of other plans are read here.
    std::lock_guard hold(carrier.Strategy->transportLock);
    for (const auto& cargo : carrier.Strategy->Plans) {
        // An order that already has an Exec is passed over, as are plans without a leader to board
        // from.
        if (cargo->TransportOrders.empty() || !cargo->Leader || cargo->TransportOrders.front()->Exec) continue;
        if (!CanCompositionCarry(*carrier.Composition, *cargo->Composition, carrier.Player, BySeaOrLand)) continue;
        const LandingPair* pair = nullptr;
        CurrentMap->FindBoardingPair(*cargo->Leader, cargo->TransportOrders.front()->Destination,
                                     GetBaseOwners(carrier.Player), pair);
        if (pair) return ToGlobePoint(pair->water);
    }
    return {};
}

struct DefencePost {
    GlobePoint point;
    Unit* asset = nullptr;
};

// Success has a side effect: the need for this kind of defence is reduced at once, before any unit
// exists. Call it only when a unit is about to be created, and not merely to ask for a position.
std::optional<DefencePost> TakeDefencePost(AIPlan& plan, const UnitType& defender) {
    const AIPlacement& placement = plan.Composition->PlacementType;
    const int group = placement.defenceGroup;
    if (!placement.Has(PlaceByDefenceGroup) || group < 0 || group >= std::ssize(AIDefenceGroups)) return {};
    const int asset = PickDefenceAsset(*plan.Strategy, group, nullptr, defender.UnitClass == GroundClass,
                                       placement.Has(PlaceNoNegative));
    Unit* unit = GetDefenceAssetUnit(*plan.Strategy, group, asset);
    if (!unit) return {};

    const float reach = 0.99f * AIDefenceGroups[group].distance * KmPerRadian;
    // The cap keeps the ring's width from going negative. With a reach of 200 and a minimum of 50
    // the last two ring values are 50 and 150; with a reach of 30 they are 30 and 0.
    const float inner = std::min(reach, CurrentMap->MIN_POSITIONING_DISTANCE);
    const UnitType& leader = *plan.Composition->LeadingMember().GetPreferredType(plan.Player);
    ReduceDefenceNeed(*plan.Strategy, group, asset, defender);
    return DefencePost{PlaceInRing(unit->Position, inner, reach - inner, leader, plan.Player, -1), unit};
}

// A defender becomes part of the guarded unit's own group when that has a place for it.
bool AddUnitToPlanOfHost(const DefencePost& post, UnitType& type) {
    AIPlan* plan = GetPlan(*post.asset);
    // TakeOptionalEntry stands last so that it runs only when the guarded unit leads its own plan;
    // otherwise a place could be taken for nothing.
    if (!plan || plan->Leader != post.asset || !TakeOptionalEntry(*plan, type, true)) return false;
    // A guarded unit that cannot move is not followed; the defenders are just created at the post.
    Unit* leader = IsMobile(*post.asset->Type) ? post.asset : nullptr;
    const std::vector<Unit*> created = CreateFromReserve(plan->Player, type, {.point = post.point, .follow = leader});
    for (Unit* unit : created)
        if (leader && IsOperational(*unit) && CanFollow(*unit, *leader)) OrderFollow(*unit, *leader, post.point);
    Enlist(*plan, created);
    return true;
}

void CreateGroup(AIPlan& plan, UnitType& leader, std::vector<UnitType*> companions, const GlobePoint& around) {
    UnitPlacing placing{.point = around, .companions = std::move(companions)};
    if (leader.UnitClass == SatelliteClass && plan.Deployment) {
        placing.point = plan.Deployment->Position();
        placing.orbit = OrbitOver(*plan.Deployment);
    } else if (NeedsProducerNearby(leader)) {
        const std::optional<GlobePoint> point = FindProducerPosition(plan, leader);
        // Without a position near a producer nothing is created, and the caller has already
        // emptied the pending list.
        if (!point) return;
        placing.point = *point;
    } else {
        placing.point = PlacePointNear(plan, leader, around, -1);
    }

    const std::vector<Unit*> created = CreateFromReserve(plan.Player, leader, placing);
    // This has to come before Enlist: the member list still holds just the old units, so the new
    // leader is not told to follow itself.
    if (Unit* newLeader = FindLeaderType(plan, created))
        for (Unit* member : plan.Members)
            if (IsOperational(*member) && !member->AISuspended) OrderFollow(*member, *newLeader, newLeader->Position);
    Enlist(plan, created);
}

void CreateReinforcements(AIPlan& plan, const std::vector<UnitType*>& types, GlobePoint point) {
    Unit* leader = FindLeaderType(plan, plan.Members);
    if (!leader) return;
    for (UnitType* type : types) {
        // The position found for one type stays in use for the types after it, because the
        // parameter itself is changed.
        if (NeedsProducerNearby(*type)) point = FindProducerPosition(plan, *type).value_or(point);
        Enlist(plan, CreateFromReserve(plan.Player, *type, {.point = point, .follow = leader}));
    }
}

void CreatePendingAt(AIPlan& plan, std::vector<AIPlanPendingType> pending, const GlobePoint& point) {
    UnitType* leader = nullptr;
    std::vector<UnitType*> companions;
    for (const auto& [type, mode] : pending) {
        // Only the first leader entry leads; a second one joins the companions. Inserting at the
        // front reverses the order: leader L followed by A and B gives the companions B, A, and
        // the reserve is asked for them in that order.
        if (!leader && mode == AIGroupMember::Leader)
            leader = type;
        else
            companions.insert(companions.begin(), type);
    }
    if (leader)
        CreateGroup(plan, *leader, std::move(companions), point);
    else
        CreateReinforcements(plan, companions, point);
}

std::optional<UnitPlacing> PlaceInsideMember(const AIPlan& plan, const UnitType& type) {
    // The first member that can host the type and reach a weapon stockpile is taken; there is no
    // search for a better one.
    for (Unit* member : plan.Members)
        if (CanHostUnitType(*member, type, false, true) && CanReachWeaponStockpile(*member))
            return UnitPlacing{.point = member->Position, .host = member};
    return {};
}

// Needs a deployment point, which the caller has made sure of. An empty result means that no unit
// can be placed for now, for example because the leader to follow does not exist yet.
std::optional<UnitPlacing> PlaceAtDeployment(const AIPlan& plan, const UnitType& type) {
    const AIGroupMember& leading = plan.Composition->LeadingMember();
    const bool hasLeaderEntry = leading.mode == AIGroupMember::Leader;
    const SatelliteOrbit orbit = OrbitOver(*plan.Deployment);
    auto placeNear = [&](const AIPoint& point) {
        const bool orbits = type.UnitClass == SatelliteClass;
        // A satellite takes the point as it stands, since its orbit sets the real position; other
        // types get a spot near it.
        return UnitPlacing{
            .point = orbits ? point.Position() : PlacePointNear(plan, type, point.Position(), point.Side1),
            .orbit = orbit};
    };
    if (NeedsProducerNearby(type)) {
        const std::optional<GlobePoint> point = FindProducerPosition(plan, type);
        if (!point) return {};
        return UnitPlacing{.point = *point, .follow = hasLeaderEntry ? plan.Leader : nullptr, .orbit = orbit};
    }
    if (hasLeaderEntry) {
        if (!plan.Leader) return {};
        return UnitPlacing{.point = plan.Deployment->Position(), .follow = plan.Leader, .orbit = orbit};
    }
    // In a composition without a leader entry, types that fit the leading member go to the
    // deployment point and the others to a defence point linked with it.
    if (leading.AcceptsType(type)) return placeNear(*plan.Deployment);
    const AIPoint* guard = PickLinkedAIPoint(plan.Player, *plan.Deployment, PlacementObjectDefence, true, true);
    if (!guard) return {};
    return placeNear(*guard);
}

}  // namespace

std::vector<Unit*> CreateFromReserve(int player, UnitType& type, const UnitPlacing& placing) {
    AIWorldLock world;
    // While the lock was awaited the game may have gone on.
    UnitTypeCountList reserve = GetCurrentWorld()->players[player].AvailableUnits;
    // Each unit is struck off the local list as it is claimed. With a single tank in reserve, a
    // tank that brings another tank as companion is created alone.
    auto take = [&](const UnitType* wanted) {
        return HasUnitTypeWithCount(reserve, wanted) && RemoveUnitTypeCount(reserve, wanted, 1);
    };
    // A dead host refuses the whole request, while a dead unit to follow is merely dropped further
    // down.
    if (!take(&type) || (placing.host && !IsAlive(*placing.host))) return {};

    Prototype unit = MakePrototype(type, player);
    if (type.UnitClass == SatelliteClass) PutIntoOrbit(*unit, placing.orbit);
    std::vector<Prototype> prototypes;
    std::vector<Unit*> companions;
    // The raw pointers stay valid when the vector of prototypes grows, because only the owning
    // pointers move. Companions that the reserve lacks are left out without failing the request.
    for (UnitType* companion : placing.companions)
        if (take(companion)) companions.push_back(prototypes.emplace_back(MakePrototype(*companion, player)).get());

    Unit* follow = placing.follow && IsAlive(*placing.follow) ? placing.follow : nullptr;
    // Emptied first, so that what is collected after the call belongs to this request alone.
    RecentlyCreatedUnits.clear();
    IssueMoveOrderForUnits(placing.point.mapX, placing.point.mapY, *unit, companions, follow, placing.host);
    return std::exchange(RecentlyCreatedUnits, {});
}

void CreatePendingUnits(AIPlan& plan, bool force) {
    plan.UnitsLacking = false;
    const bool wanted = !plan.PendingTypes.empty() && CanCreatePending(plan, force);
    // The check above reads the pending types, so they are taken out only after it. From here on
    // the list is empty whichever way the method ends.
    const std::vector<AIPlanPendingType> pending = std::exchange(plan.PendingTypes, {});
    if (!wanted) return;
    if (!plan.Deployment) ChoosePoints(plan);

    std::optional<GlobePoint> point;
    const AIPlanPendingType& first = pending.front();
    if (plan.plan_type == TransportPlan) {
        if (IsShip(*first.type)) point = FindWaitingCargo(plan);
    } else if (const std::optional<DefencePost> post = TakeDefencePost(plan, *first.type)) {
        // Only a leader entry may join the guarded unit's plan. When it does, the other pending
        // types are given up with it.
        if (first.mode == AIGroupMember::Leader && AddUnitToPlanOfHost(*post, *first.type)) return;
        point = post->point;
    }
    // Nothing is created without a place; the points are cleared and chosen anew for a later
    // attempt.
    if (!point && !plan.Deployment) {
        ClearPoints(plan);
        return ChoosePoints(plan);
    }
    CreatePendingAt(plan, pending, point ? *point : plan.Deployment->Position());
}

bool CreateUnitAtDeployment(AIPlan& plan, UnitType& type, bool hosted) {
    if (!plan.Deployment) ChoosePoints(plan);
    if (!plan.Deployment) {
        LogWarning("Composition %s - no Deployment point found!\n", plan.Composition->name.c_str());
        return false;
    }
    const std::optional<UnitPlacing> placing = hosted ? PlaceInsideMember(plan, type) : PlaceAtDeployment(plan, type);
    // Still true: the plan has a deployment point, there is just nowhere to put this unit at
    // present.
    if (!placing) return true;
    for (Unit* unit : CreateFromReserve(plan.Player, type, *placing)) {
        // A hosted unit knows its plan but is kept off the member list.
        if (!hosted) plan.Members.push_back(unit);
        SetPlan(*unit, &plan);
    }
    return true;
}
