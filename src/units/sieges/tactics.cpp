/*
 * Judges what units that can occupy are heading for and where they should be set down.
 * FindSiegeDeployPoint moves a drop that would land inside a ring of besiegers to a place just
 * outside it. GoesToTake and HasHostileIntentToward read a unit's type, orders and destination to
 * tell whether it means to take something. Land ownership and nearby units come from the current
 * map, without which the deploy point stays at the target and no hostile intent is reported.
 */
#include <algorithm>
#include <limits>

#include "rules/units/availability.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/movement/motion.h"
#include "units/placement.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/units_on_map.h"
#include "world/access.h"

// What units that can occupy are about to do, and where they are best put down.

namespace {

int OwnerOfLandAt(const GlobePoint& point) { return GetTerritoryOwnerAt(point.mapX, point.mapY); }

// Cities and units of the players that could be besieged from there.
std::vector<Unit*> ListPrizesNear(const GlobePoint& point, float radius, PlayerSet players) {
    std::vector<Unit*> prizes = CurrentMap->CollectUnitsNear(point, radius, players);
    for (Unit& unit : FetchFronts(GetCurrentWorld()->units))
        if (players.Has(unit.Owner) && unit.Type->TimeToOccupyMult > 0 && DistanceKmToLocation(unit, point) < radius)
            prizes.push_back(&unit);
    return prizes;
}

bool HasAnythingNear(int player, const GlobePoint& point, float radius) {
    return !CurrentMap->CollectUnitsNear(point, radius, PlayerSet(player)).empty() ||
           HasUnitsNear(player, point, radius);
}

// Distances in a siege count in parts of each unit's own radius.
struct Besieger {
    const Unit* unit = nullptr;
    float distance = 0;
};

// Of those whom no friend of the player keeps off.
Besieger FindOutermostBesieger(const Unit& prize, int player) {
    std::vector<Besieger> enemies;
    // The nearest friend in this measure sets the limit, known only after all blockers are seen,
    // hence the second loop. With a friend at 0.5 and enemies at 0.3, 0.45 and 0.8, the one at
    // 0.45 is returned. Without a friend every enemy counts.
    float held = std::numeric_limits<float>::max();
    for (const UnitRefNode& blocker : prize.PotentialBlockers) {
        if (!blocker.unit || !Besieges(*blocker.unit)) continue;
        // At 30 km, a besieger with a radius of 50 km counts as 0.6.
        const float distance = DistanceKmToUnit(*blocker.unit, &prize) / blocker.unit->Type->OccupationRadius;
        if (IsAlliedWith(player, blocker.unit->Owner))
            held = std::min(held, distance);
        else
            enemies.push_back({blocker.unit, distance});
    }
    Besieger outermost;
    for (const Besieger& enemy : enemies)
        if (enemy.distance < held && (!outermost.unit || enemy.distance > outermost.distance)) outermost = enemy;
    return outermost;
}

GlobePoint PointToward(const GlobePoint& from, const GlobePoint& to, float km) {
    // Turns the point about the axis square to both vectors, which moves it along the great
    // circle. The two points must differ, or there is no such axis.
    return GlobePoint(RotateVec3Copy(from.vector, PerpendicularAxis(from.vector, to.vector), km * RadiansPerKm));
}

bool OrderAimsAt(const Unit& unit, const UnitOrder& order, int player) {
    const bool hitsFriend = order.target && IsAlliedWith(order.target->Owner, player);
    auto inTerritory = [&] { return OwnerOfLandAt(order.point) == player; };
    switch (order.kind) {
        // Going somewhere is aimed at a player only if an aircraft, satellites excepted, carries
        // troops that can besiege and heads for his land.
        case otGoto:
            return IsFlyingClass(unit.Type->UnitClass) && unit.Type->UnitClass != SatelliteClass &&
                   unit.Type->CarrySlot >= 0 &&
                   std::ranges::any_of(unit.Hosted, [](const HostedEntry& guest) { return Besieges(*guest.unit); }) &&
                   inTerritory();
        case otAttack:
            // With a target its owner alone decides, wherever it stands; the land counts only for
            // an attack on a bare point.
            return order.target ? hitsFriend : inTerritory();
        case otLaunchAircraft:
            return hitsFriend || (order.subject && Besieges(*order.subject) && inTerritory());
        default:
            return false;
    }
}

}  // namespace

// The drop goes 10 percent and 1 km beyond the outermost besieger, but no farther than halfway
// between the ring and the unit's own radius. With a radius of 50 km and a besieger at 0.6, that
// is the lesser of 34 and 40 km; at 0.95 it is 48.75 instead of 53.25, so the unit can still reach
// the prize.
void FindSiegeDeployPoint(const Unit& unit, const GlobePoint& releasePoint, const GlobePoint& target,
                          GlobePoint& point) {
    // Set first, so that every early return and a failed search leave the target itself.
    point = target;
    if (unit.Type->UnitClass != GroundClass || !Besieges(unit) || !CurrentMap) return;
    const float radius = unit.Type->OccupationRadius;
    const bool isAtHome = unit.Owner >= 0 && OwnerOfLandAt(target) == unit.Owner;
    // On its owner's land a unit minds only his own besieged cities and units, elsewhere those of
    // everybody.
    const PlayerSet players = isAtHome ? PlayerSet(unit.Owner) : PlayerSet::Everybody;
    const Unit* prize = nullptr;
    Besieger enemy;
    float nearest = std::numeric_limits<float>::max();
    for (const Unit* candidate : ListPrizesNear(target, radius, players)) {
        const float distance = DistanceKmToLocation(*candidate, target) / radius;
        const Besieger besieger = FindOutermostBesieger(*candidate, unit.Owner);
        // A target on or beyond the ring needs no moving. Of several prizes the one nearest to the
        // target is kept.
        if (!besieger.unit || distance >= besieger.distance || distance >= nearest) continue;
        prize = candidate;
        enemy = besieger;
        nearest = distance;
    }
    if (!prize) return;

    // A siege is not broken by dropping troops into it: they come down outside the ring, from where they lay the next.
    const float outside = std::min(radius * enemy.distance * 1.1f + 1, radius * (enemy.distance + 1) / 2);
    const int area = GetConnectionAreaAtPoint(target, LandLayer);
    // Tried in this order, so the side that the troops come from is preferred. A place must suit
    // the type and be connected by land with the target.
    for (const GlobePoint* direction : {&releasePoint, &target, &enemy.unit->Position}) {
        // The target lies exactly on the prize then and gives no direction.
        if (direction == &target && nearest == 0) continue;
        const GlobePoint place = PointToward(prize->Position, *direction, outside);
        if (SuitsTerrainAt(place.mapX, place.mapY, *unit.Type) && GetConnectionAreaAtPoint(place, LandLayer) == area) {
            point = place;
            return;
        }
    }
    if (GlobePoint place;
        FindRandomPlacementPoint(prize->Position, outside / MapWidthKm,
                                 CurrentMap->MIN_POSITIONING_DISTANCE / MapWidthKm, unit.Type, -1, -1, place))
        point = place;
}

bool GoesToTake(const Unit& unit, const Unit& target) {
    if (target.Type->TimeToOccupyMult <= 0) return false;
    // A unit that must stand to fire goes only once its own side is the strongest besieger there.
    if (MustStandToFire(unit) && !(GetBesiegerMask(target, false) & GetSideMask(unit.Owner))) return false;
    return Besieges(unit) || (unit.Type->UnitClass == GroundClass && unit.Type->AutoAttack);
}

bool HasHostileIntentToward(const Unit& unit, int player) {
    if (player < 0 || !CurrentMap) return false;
    // Orders are looked at before the unit's own ability to besiege, since a carrier that can't
    // occupy may still bring troops that do.
    if (std::ranges::any_of(unit.CurrentOrder,
                            [&](const UnitOrder& order) { return OrderAimsAt(unit, order, player); }))
        return true;
    if (!Besieges(unit)) return false;
    GlobePoint destination;
    GetDestination(unit, destination);
    // Entering the player's land is not enough; something of his has to be within the radius that
    // the unit would occupy.
    return OwnerOfLandAt(destination) == player && HasAnythingNear(player, destination, unit.Type->OccupationRadius);
}
