/*
 * Estimates how long a unit needs to a region, tells which cities and paths are open to it, and
 * pulls a mission's forces out. EstimateTimeToRegion tries the way over land first and turns to
 * carriers when that yields nothing; a default TravelEstimate means that no way was found. The
 * choice of a city and of a retreat landing both go through IsPathSafe, which tests a straight arc
 * for blocked segments and for the enemy's main force. WithdrawFromMission then uses those
 * landings, falling back on the neighbouring regions that are kept. The mission's side lists must
 * be filled before they are read here.
 */
#include "ai/missions/regions.h"

#include "ai/plans/relocation.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/random.h"
#include "nav/path_search.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "units/movement/reach.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// The innermost mobile host above the unit has to make the trip, so distance, radius and time are
// those of that host. There is no estimate without such a host, without a city, or when the city
// is not inside its combat radius.
TravelEstimate EstimateRideAboard(const Region& region, const Unit& unit) {
    Unit* carrier = unit.Host;
    while (carrier && !IsMobile(*carrier->Type)) carrier = carrier->Host;
    const City* city = carrier ? region.FindNearestCity(GetTopCarrier(unit).Position) : nullptr;
    if (!city) return {};
    const float km = DistanceKmToLocation(*carrier, city->Position);
    if (km >= GetCombatRadius(*carrier)) return {};
    return {.time = EstimateTravelTime(km, *carrier->Type, unit.Owner), .carrier = carrier};
}

// Cities in another land area are passed over, so NoEstimate means that none can be reached by
// land and the caller goes on to a lift.
float KmToNearestCityOverLand(const Region& region, const Unit& unit) {
    float km = NoEstimate;
    for (const City* city : region.Cities)
        if (city->LandArea == GetConnectionAreaId(unit)) km = std::min(km, DistanceKmToLocation(unit, city->Position));
    return km;
}

// Finds the quickest lift among the hosts in the owner's carrier table. A ship may approach only
// if its water area touches the region; a host that cannot approach adds no reach of its own, but
// what it carries may still get there.
TravelEstimate EstimateLiftByExisting(const Region& region, const Unit& unit, float km) {
    CarrierReachTable& table = GetStrategy(unit.Owner)->CarrierReachTable;
    UpdateCarrierReachTable(table, unit.Owner);
    const UnitType& cargo = *GetBaseStateType(*unit.Type);
    TravelEstimate best;
    for (const auto& [host, types, reaches] : table.Entries) {
        const bool canGoThere = IsMobile(*host->Type) &&
                                (!IsShip(*host->Type) || Holds(region.CoastalWaterAreas, GetConnectionAreaId(*host)));
        const float hostReach = canGoThere ? GetCombatRadius(*host) : 0;
        for (size_t i = 0; i < types.size(); i++) {
            // The host's own type adds nothing, or its range would count twice. With a host reach
            // of 500, the host itself gets to 500 and another type with reach 200 gets to 700.
            const float reach = hostReach + (types[i] == GetBaseStateType(*host->Type) ? 0 : reaches[i]);
            if (reach < km || !CanCarryType(*types[i], cargo)) continue;
            // The time is that of the carrying type, while the carrier reported is the host it
            // belongs to.
            if (const float time = EstimateTravelTime(km, *types[i], unit.Owner); time < best.time) best = {time, host};
        }
    }
    return best;
}

// Considers a carrier still to be produced: 10 to produce its leader and 5 to travel make 15. Only
// the time is lowered; the carrier stays null, as there is no unit to name yet.
void TryCarrierComposition(const AIGroupComposition& composition, const Unit& unit, float km, TravelEstimate& best) {
    UnitType* leader = composition.LeadingMember().FindAvailableType(unit.Owner);
    UnitType* carrier = leader ? FindHostFor(*leader, unit.Owner, *unit.Type) : nullptr;
    if (!carrier || GetEffectiveAttackRadius(*carrier, unit.Owner) < km) return;
    const float time = EstimateProductionTime(*leader, unit.Owner) + EstimateTravelTime(km, *carrier, unit.Owner);
    best.time = std::min(best.time, time);
}

TravelEstimate EstimateLift(const Region& region, const Unit& unit) {
    const float km = DistanceKmToLocation(unit, region.Centre);
    TravelEstimate best = EstimateLiftByExisting(region, unit, km);
    const AIPlan* plan = GetPlan(unit);
    // Production is weighed only when no present host can do the lift, and needs a plan, since the
    // plan's composition lists the transports.
    if (best.carrier || !plan) return best;
    const AIGroupComposition& cargo = *plan->Composition;
    for (const AICompositionList* carriers : {&cargo.AirTransport, &cargo.SeaTransport, &cargo.SubwaterTransport})
        for (const AIGroupComposition* carrier : *carriers) TryCarrierComposition(*carrier, unit, km, best);
    return best;
}

// The first end of a pair is matched with the unit's land area, so the unit can get to it without
// transport; `across` returns the other end instead.
std::vector<const LandingStructLand*> ListFriendlyCrossings(const Region& region, const Unit& unit, bool across) {
    std::vector<const LandingStructLand*> crossings;
    for (const RegionLink& link : region.Links) {
        if (!IsAlliedOwner(unit.Owner, link.Region->Owner)) continue;
        for (const LandCrossingPair& pair : link.Pairs)
            if (pair.first.area == GetConnectionAreaId(unit)) crossings.push_back(across ? &pair.second : &pair.first);
    }
    return crossings;
}

void CallBack(AIPlan& plan, const Unit& unit) {
    CancelCargoTransport(plan);
    // With -1 the plan belongs to no region any more, so a later census goes by the unit's home
    // region instead.
    plan.Region = -1;
    // A unit still aboard does not travel by itself, so the trip is stopped by cancelling its
    // host's orders.
    if (!IsOperational(unit) && unit.Host) CancelOrders(*unit.Host, true);
}

}  // namespace

RegionFlags MarkRegionsForRelocation(int player, const Region* region) {
    RegionFlags open{};
    if (!region) {
        for (const auto& each : CurrentMap->Regions) open[each->Index] = each->Owner == player;
        return open;
    }
    for (const RegionLink& link : region->Links)
        open[link.Region->Index] = link.Region->IsOwned() && IsPermanentAllyOf(player, link.Region->Owner);
    // Comes after the neighbours have been opened, as it closes those among them that have a
    // defend mission.
    if (const AIStrategy* strategy = GetStrategy(player))
        for (const auto& defended : strategy->GetMissionSet().DefendMissions) open[defended->Region->Index] = 0;
    return open;
}

// True advises against the move. An operational leader that is connected to the region or stands
// next to it is never held back; one that is aboard goes straight to the test for own neighbours.
bool SkipRedeploymentToRegion(const Unit* leader, const Region* region) {
    if (!leader || !region) return false;
    if (IsOperational(*leader) && (region->HasConnectionAreaOf(*leader) || IsNeighbour(*region, GetRegion(*leader))))
        return false;
    return std::ranges::any_of(region->Links,
                               [&](const RegionLink& link) { return link.Region->Owner == leader->Owner; });
}

// A yes does not prove a way over land: a missing region or a start that is not in allied hands
// also passes. EstimateTimeToRegion therefore asks for a city in the unit's land area as well.
bool IsRegionReachableWithoutTransport(int player, const Region* from, const Region* to,
                                       const RegionClusterCache& blocks) {
    return !from || !to || blocks.cluster[from->Index] == blocks.cluster[to->Index] ||
           !IsAlliedOwner(player, CurrentMap->RegionOwnerTable[from->Index]) || IsNeighbour(*to, from);
}

TravelEstimate EstimateTimeToRegion(const Region& region, const Unit& unit, const RegionClusterCache& blocks) {
    if (!IsMobile(*unit.Type)) return {};
    if (!IsOperational(unit)) return EstimateRideAboard(region, unit);
    if (IsShip(*unit.Type)) {
        // A ship must already be in one of the region's coastal waters' areas; otherwise it gets
        // no estimate, as ships are not considered for a lift here.
        if (!Holds(region.CoastalWaterAreas, GetConnectionAreaId(unit))) return {};
        return {.time = EstimateTravelTime(DistanceKmToLocation(unit, region.Centre), *unit.Type, unit.Owner)};
    }
    if (IsRegionReachableWithoutTransport(unit.Owner, GetRegion(unit), &region, blocks))
        if (const float km = KmToNearestCityOverLand(region, unit); IsEstimated(km))
            return {.time = EstimateTravelTime(km, *unit.Type, unit.Owner)};
    return EstimateLift(region, unit);
}

bool IsPathSafe(const AIRegionMission& mission, const Unit& unit, const GlobePoint& to,
                const std::vector<Unit*>& ignored, bool checkEnd) {
    const GreatCircleArc way(unit.Position.vector, to.vector);
    if (FindBlockingSegmentForUnit(*CurrentMap, way, &unit)) return false;
    return std::ranges::none_of(mission.EnemySide.MainForce(), [&](const Unit* enemy) {
        // Stands before the test of the ignored enemies, so with `checkEnd` even an ignored one
        // makes the way unsafe if it reaches the end.
        if (checkEnd && DistanceKmToLocation(*enemy, to) <= enemy->Type->ClassReach[unit.Type->UnitClass]) return true;
        ArcPart nearest = ArcPart::Inside;
        const float km = way.NearestPart(enemy->Position.vector, nearest) * KmPerRadian;
        // An enemy closest to the start does not block, or a unit beside it could never move off.
        // With an occupation radius of 50 km, one passed at 30 km midway does block.
        return km <= enemy->Type->OccupationRadius && nearest != ArcPart::Start && !Holds(ignored, enemy);
    });
}

// The enemies that threaten the goal are ignored on the way, or a contested city could not be
// entered at all; whether they are too strong is left to IsCityOverwhelmed.
bool CanReachMissionCity(const AIRegionMission& mission, const Unit& unit, int city) {
    const City& goal = *mission.Region->Cities[city];
    return goal.LandArea == GetConnectionAreaId(unit) &&
           IsPathSafe(mission, unit, goal.Position, mission.EnemySide.CityThreats[city].Units, false);
}

// At a threshold of 2, own strength 3 is overwhelmed by 7 but not by 6. With no own strength, any
// positive enemy strength is enough.
bool IsCityOverwhelmed(const AIRegionMission& mission, int city) {
    return mission.EnemySide.CityThreats[city].Strength >
           mission.OwnSide.CityThreats[city].Strength * mission.StrategyDef->OverwhelmedInCityThreshold;
}

int FindSafeCityForUnit(const AIRegionMission& mission, const Unit& unit) {
    int nearest = -1;
    float least = NoEstimate;
    for (int city = 0; city < std::ssize(mission.OwnSide.CityThreats); city++) {
        const float km = DistanceKmToLocation(unit, mission.Region->Cities[city]->Position);
        // The path check comes last, as it goes through the enemy's main force; a city that is no
        // nearer than the best so far never gets to it.
        if (km >= least || IsCityOverwhelmed(mission, city) || !CanReachMissionCity(mission, unit, city)) continue;
        least = km;
        nearest = city;
    }
    return nearest;
}

// Returns nothing when the enemy has no main force, as there is then no direction to flee from.
std::optional<RetreatPoint> FindRetreatLanding(const AIRegionMission& mission, const Unit& unit, bool across) {
    constexpr int Tries = 10;
    const std::vector<Unit*>& enemies = mission.EnemySide.MainForce();
    const Unit* nearest = FindLeast(enemies, [&](const Unit& enemy) { return AngleToLocation(unit, enemy.Position); });
    if (!nearest) return {};
    const Vec3& here = unit.Position.vector;
    const Vec3 towardsEnemy = CrossVec3(here, nearest->Position.vector);
    const float closeKm = std::max(CurrentMap->MIN_POSITIONING_DISTANCE, unit.Type->OccupationRadius);

    std::vector<const LandingStructLand*> behind;
    for (const LandingStructLand* crossing : ListFriendlyCrossings(*mission.Region, unit, across)) {
        // A unit already at a crossing in its own region stays put unless one of these enemies has
        // attacked it; then this crossing is dropped, as going there would hardly move it.
        if (crossing->region == RegionIndexOf(unit) && DistanceKmToPoint(unit, crossing->vector) < closeKm) {
            if (!FindLastAttackerInSet(unit, enemies)) return RetreatPoint{unit.Position, crossing->region};
        } else if (DotVec3(towardsEnemy, CrossVec3(here, crossing->vector)) < 0) {
            // The sign compares directions as seen from the unit: with the enemy due north, a
            // crossing to the south-east qualifies and one to the north-east does not.
            behind.push_back(crossing);
        }
    }
    for (int tried = 0; tried < Tries && !behind.empty(); tried++, behind.pop_back()) {
        // The drawn crossing is swapped to the back, where the loop's pop_back removes it, so none
        // is tried twice: 3 crossings mean at most 3 tries.
        std::swap(behind[RandomBelow(static_cast<int>(behind.size()))], behind.back());
        const GlobePoint point = ToGlobePoint(*behind.back());
        const int region = behind.back()->region;
        if (IsPathSafe(mission, unit, point, {}, true))
            return RetreatPoint{PlaceInOccupationRangeOfRegion(*unit.Type, point, region), region};
    }
    return {};
}

void WithdrawFromMission(const AIRegionMission& mission, const std::vector<Region*>& kept) {
    std::vector<Region*> refuges;
    for (const RegionLink& link : mission.Region->Links)
        if (Holds(kept, link.Region)) refuges.push_back(link.Region);

    PlanSet handled;
    // Several units may share a plan; the first living one met acts for it and the rest are
    // skipped. Since the main force goes first, a plan with units there retreats and is not called
    // back later.
    auto forEachPlan = [&](const std::vector<Unit*>& units, const auto& act) {
        for (const Unit* unit : units)
            if (AIPlan* plan = GetPlan(*unit); plan && IsAlive(*unit) && handled.insert(plan).second) act(*plan, *unit);
    };
    auto retreat = [&](AIPlan& plan, const Unit& unit) {
        if (plan.RetreatingToRegion != -1 || !IsMobile(*unit.Type)) return;
        if (const std::optional<RetreatPoint> refuge = FindRetreatLanding(mission, unit, true))
            SetRetreatDestination(plan, refuge->point, refuge->region);
        else
            RetreatOrRelocate(plan, refuges);
    };

    const MissionSide& own = mission.OwnSide;
    forEachPlan(own.MainForce(), retreat);
    if (mission.Kind == DefendMission || mission.Kind == InvadeMission) forEachPlan(own.AwayUnits, CallBack);
    // Without a refuge the support forces keep their plans; the main force has been handled by
    // then, as it may still find a landing.
    if (refuges.empty()) return;
    for (int type = AuxForce; type < SupportTypeCount(); type++)
        forEachPlan(own.TypeUnits[type], [&](AIPlan& plan, const Unit& unit) {
            // Only support that stands in the region itself has to get out; what is aboard or
            // elsewhere just loses its assignment.
            if (IsOperational(unit) && GetRegion(unit) == mission.Region)
                retreat(plan, unit);
            else
                CallBack(plan, unit);
        });
}
