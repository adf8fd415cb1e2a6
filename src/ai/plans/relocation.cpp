/*
 * Sends a plan somewhere other than its usual places, and finds spots for newly produced units. A
 * retreat first looks for a refuge in a neighbouring region and otherwise moves the leader to the
 * nearest suitable city. The result is kept in SpecificPoint and RetreatingToRegion, and some
 * paths also change Region, so these fields have to be read together. AimAtRegionEntry works on a
 * specific destination that was set before and pulls it back to the border.
 */
#include "ai/plans/relocation.h"

#include <algorithm>

#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/plans/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "core/random.h"
#include "rules/units/ground.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "units/placement.h"
#include "units/unit_queries.h"
#include "world/landing.h"

namespace {

bool RetreatToNeighbour(AIPlan& plan) {
    const Unit& leader = *plan.Leader;
    // Only 90% of the leader's longest weapon reach is used: 1000 km would count as 900.
    const float reach = 0.9f * GetMaxWeaponReach(*leader.Type, plan.Player, &leader, nullptr);
    const AIPoint* refuge =
        PickPointForRegion({.player = plan.Player, .region = RegionIndexOf(leader), .reachKm = reach});
    if (!refuge) return false;
    SetSpecificDestination(plan, PlacePointNear(plan, *leader.Type, refuge->Position(), refuge->Side1));
    // Plan.Region stays as it is here, unlike in SetRetreatDestination, and no move order is
    // given.
    plan.RetreatingToRegion = refuge->Side1;
    return true;
}

GlobePoint GetPresentGoal(const AIPlan& plan) {
    if (plan.SpecificDestination) return plan.SpecificPoint;
    // The lock is held while the list of transport orders is tested and its first entry read. The
    // lift's destination counts before the leader's own.
    std::lock_guard hold(plan.Strategy->transportLock);
    return plan.TransportOrders.empty() ? DestinationOf(*plan.Leader) : plan.TransportOrders.front()->Destination;
}

// Null when the plan is heading for a good place already.
const City* FindCityToRelocateTo(const AIPlan& plan, const std::vector<Region*>& regions) {
    const Unit& leader = *plan.Leader;
    const GlobePoint goal = GetPresentGoal(plan);
    // Without regions the leader stays in its own one. Any unit of its owner within occupation
    // radius of the goal makes the goal good enough.
    if (regions.empty()) {
        const Region* here = GetRegion(leader);
        if (!here ||
            !CurrentMap->CollectUnitsNear(goal, leader.Type->OccupationRadius, PlayerSet(leader.Owner)).empty())
            return nullptr;
        return here->FindNearestCity(leader.Position);
    }
    // A goal inside one of the regions is left alone, so repeated calls don't redirect a plan that
    // is on its way.
    if (Holds(regions, GetRegionByIndex(RegionIndexAt(goal)))) return nullptr;
    const City* nearest = nullptr;
    float angle = NoEstimate;
    for (const Region* region : regions)
        if (const City* city = region->FindNearerCity(leader.Position, angle)) nearest = city;
    return nearest;
}

// In the ring where the producer may put it; none where that holds no water that is open to the player.
std::optional<GlobePoint> FindWaterOffCoast(const Unit& producer, const UnitType& type, float innerKm, float outerKm) {
    constexpr int Tries = 100;
    constexpr Vec3 Pole{0, 0, 1};
    const Vec3 &centre = producer.Position.vector, north = PerpendicularAxis(centre, Pole);
    for (int i = 0; i < Tries; i++) {
        // Draws a distance and then a direction: with a ring from 20 to 100 km, a draw of 0.5
        // gives 60 km. Narrow waters can be missed in all 100 tries, and FindProducerPosition then
        // goes on to the next producer.
        const float km = innerKm + RandomUnitFloat() * (outerKm - innerKm);
        const Vec3 course = RotateVec3Copy(north, centre, 2 * Pi * RandomUnitFloat());
        const GlobePoint point(RotateVec3Copy(centre, course, km * RadiansPerKm));
        if (CanPlaceAt(type, point.mapX, point.mapY, producer.Owner)) return point;
    }
    return {};
}

}  // namespace

void SetSpecificDestination(AIPlan& plan, const GlobePoint& point) {
    plan.SpecificDestination = true;
    plan.SpecificPoint = point;
}

// Clears the plan's region, so that code which works on the region, such as AimAtRegionEntry,
// leaves the retreat alone.
void SetRetreatDestination(AIPlan& plan, const GlobePoint& point, int region) {
    SetSpecificDestination(plan, point);
    plan.RetreatingToRegion = region;
    plan.Region = -1;
}

void RetreatOrRelocate(AIPlan& plan, const std::vector<Region*>& regions) {
    if (!plan.Leader || !IsGround(*plan.Leader) || !IsMobile(*plan.Leader->Type)) return;
    if (!RetreatToNeighbour(plan)) RelocateToRegions(plan, regions);
}

// The plan's own region is left out. If no other is marked, the list is empty, which
// RelocateToRegions takes as a search for a city in the leader's own region.
void RetreatOrRelocateByFlags(AIPlan& plan, const RegionFlags& regions) {
    std::vector<Region*> marked;
    for (const auto& region : CurrentMap->Regions)
        if (regions[region->Index] && region->Index != plan.Region) marked.push_back(region.get());
    RetreatOrRelocate(plan, marked);
}

bool RelocateToRegions(AIPlan& plan, const std::vector<Region*>& regions) {
    Unit* leader = plan.Leader;
    if (const City* city = leader && IsMobile(*leader->Type) ? FindCityToRelocateTo(plan, regions) : nullptr) {
        const GlobePoint point = PlaceInOccupationRange(*leader->Type, city->Position, leader->Owner);
        // The old orders must go before the move is given, or the move would be cancelled with
        // them.
        CancelOrders(*leader, true);
        OrderMove(*leader, point);
        SetRetreatDestination(plan, point, city->RegionIndex);
    }
    // Also true when no city was found but an earlier retreat is still set.
    return plan.RetreatingToRegion != -1;
}

void AimAtRegionEntry(AIPlan& plan, const RegionFlags& from, bool cancelFirst, bool stayOutside) {
    Unit* leader = plan.Leader;
    if (!leader || !IsGround(*leader) || !plan.SpecificDestination || plan.Region == -1) return;
    // Applies only while the leader is outside the region and its destination inside.
    if (RegionIndexOf(*leader) == plan.Region || RegionIndexAt(plan.SpecificPoint) != plan.Region) return;
    const LandCrossingPair* entry = nullptr;
    FindLandRouteCrossing(*leader, plan.SpecificPoint, plan.Region,
                          GetConnectionAreaAtPoint(plan.SpecificPoint, LandLayer), from.data(), entry, nullptr);
    if (!entry) return;
    if (cancelFirst) {
        // Both the leader's own orders and the lift are dropped, as either would still carry the
        // plan to the old destination.
        CancelOrders(*leader, true);
        CancelCargoTransport(plan);
    }
    // Must come before the placement below, which uses plan.Region to keep the point on the chosen
    // side of the border. When staying outside, the plan now belongs to the region in front of it.
    if (stayOutside) plan.Region = entry->second.region;
    const GlobePoint border = ToGlobePoint(stayOutside ? entry->second : entry->first);
    SetSpecificDestination(plan, PlaceInOccupationRangeOfRegion(*leader->Type, border, plan.Region));
}

std::optional<GlobePoint> FindProducerPosition(const AIPlan& plan, const UnitType& type) {
    if (!plan.Deployment) return {};
    const GlobePoint deployment = plan.Deployment->Position();
    // The deployment's area is compared with that of each new place, so that a ship isn't launched
    // into a different sea.
    const int area = GetAreaFor(type, deployment);
    // What counts is the new unit's place: a port stands on land, and its ships are at sea.
    auto placeAtNearest = [&](std::vector<Unit*> units, bool inArea) -> std::optional<GlobePoint> {
        std::erase_if(units, [&](const Unit* unit) { return !IsAlive(*unit) || !ProducesUnitType(*unit->Type, type); });
        std::ranges::stable_sort(units, {}, [&](const Unit* unit) { return AngleToLocation(*unit, deployment); });
        for (const Unit* unit : units) {
            const std::optional<GlobePoint> place = PlaceAtProducer(*unit, type);
            if (place && (!inArea || GetAreaFor(type, *place) == area)) return place;
        }
        return {};
    };
    // Producers are tried in the order of members, the parent plan's members, all the player's
    // units, and then units around the deployment. The first two may place outside the
    // deployment's area. The lambda takes its list by value, so filtering and sorting leave
    // Members in joining order.
    if (const auto place = placeAtNearest(plan.Members, false)) return place;
    if (const AIPlan* parent = plan.Parent ? FindPlanById(*plan.Strategy, plan.Parent) : nullptr)
        if (const auto place = placeAtNearest(parent->Members, false)) return place;
    if (const auto place = placeAtNearest(ListUnitsOf(plan.Player), true)) return place;
    return placeAtNearest(
        CurrentMap->CollectUnitsNear(deployment, CityUnitType->ProductionPlacementRadius, PlayerSet(plan.Player)),
        true);
}

std::optional<GlobePoint> PlaceAtProducer(const Unit& producer, const UnitType& type) {
    const float inner = CurrentMap->MIN_POSITIONING_DISTANCE, outer = producer.Type->ProductionPlacementRadius;
    // A ship from a producer on land needs a search for water; anything else is placed in a ring
    // within the producer's region.
    if (IsShip(type) && !IsWaterAt(producer.Position.mapX, producer.Position.mapY))
        return FindWaterOffCoast(producer, type, inner, outer);
    return PlaceInRing(producer.Position, inner, outer - inner, type, producer.Owner, RegionIndexOf(producer));
}
