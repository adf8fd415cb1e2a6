/*
 * Moves a unit through one tick of orders that hold it somewhere or count down. StepPatrol builds
 * its helper anew each tick, so whatever has to last goes into the order, the route or the unit.
 * Waiting and self-destruction share the order's compl_ as the time left, and each call takes dt
 * off it. Both worlds step the route and the countdown, while turning back, servicing, choosing
 * new points and exploding are left to the head world, which flags the changes it makes.
 */
#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/steps.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// Patrols, waiting, the countdown to one's own end, and orbits.

namespace {

void Announce(Unit& unit, int32_t flags) {
    if (InHeadWorld()) unit.NotifyFlags |= flags;
}

// One tick's view of a patrol. While the patrol travels, order.point holds an offset from the
// host's position vector and point the real place: host (1, 0, 0) plus offset (0, 0.1, 0) is
// normalized to about (0.995, 0.0995, 0). Use point for distances and routes, and write
// order.point back in the form it had.
struct Patrol {
    Patrol(Unit& unit, UnitOrder& order) : unit(unit), order(order), route(UseRoute(unit)), point(order.point) {
        carrier = unit.Host && IsOperational(*unit.Host) ? unit.Host : nullptr;
        travels = PatrolTravelsWith(unit, unit.Host);
        if (travels) SetPoint(NormalizeVec3(unit.Host->Position.vector + order.point.vector));
    }

    void SetPoint(const Vec3& vector) { point.SetFromVector(vector); }
    // Both worlds call this every tick, so the route is laid anew only when its goal has shifted,
    // as when the carrier moves.
    void Aim(const GlobePoint& at) {
        // Not every world remembers where a way that is over has led.
        const GlobePoint& goal = IsUnderway(unit) ? route.end : unit.Position;
        if (!ArePointsNearlyEqual(goal, at)) route.SetStraight(unit.Position, at);
    }
    void Change(const GlobePoint& at) {
        route.SetStraight(unit.Position, at);
        Announce(unit, NotifyOrders | NotifyRoute);
    }
    // Needs a carrier. The old one stays the goal when ChooseHome leaves the unit without a host.
    // The option in the order keeps the unit homeward bound on later ticks.
    void TurnBack() {
        ChooseHome(unit);
        if (unit.Host) carrier = unit.Host;
        order.opt.toBase = true;
        Change(carrier->Position);
    }

    bool MustKeepOut() const;
    bool CannotGoFarther() const;
    bool IsServed() const;
    void Serve();
    void GoOutAgain();
    void MoveOn();

    Unit& unit;
    UnitOrder& order;
    Route& route;
    Unit* carrier = nullptr;
    bool travels = false;  // the point moves along with the carrier
    GlobePoint point;
};

// Being blocked isn't enough: a unit whose point lies over its home's land may still fly there.
bool Patrol::MustKeepOut() const {
    if (!IsFlyingClass(unit.Type->UnitClass) || unit.Type->CanCrossBorderDuringPeaceTime) return false;
    if (!IsMoveBlocked(unit, unit.Position, unit.Position)) return false;
    int home = unit.Host ? GetTerritoryOwner(*unit.Host) : unit.Owner;
    return GetTerritoryOwnerAt(point.mapX, point.mapY) != home;
}

bool Patrol::CannotGoFarther() const {
    // The reserve covers twice the hosting tolerance and, for flyers, a quarter turn: speed 800
    // and turn speed 100 add 0.5 * 800 * Pi / 100, about 12.6 km. The test for a positive turn
    // speed also prevents a division by zero.
    float extra = 2 * GetMapSettings().HOST_TOLERANCE;
    float turnSpeed = GetTurnSpeedForUnit(*unit.Type, unit);
    if (IsFlyingClass(unit.Type->UnitClass) && turnSpeed > 0)
        extra += 0.5f * GetSpeedForUnit(*unit.Type, unit) * Pi / turnSpeed;
    return !CanReachAndReturnWithExtra(unit, extra);
}

bool IsInCarrySlot(const Unit& unit, const Unit& carrier) {
    // A negative CarrySlot means that there is none, and must not be compared with the slot that
    // was looked up.
    return carrier.Type->CarrySlot >= 0 && GetHangarSlotOfType(carrier, *unit.Type) == carrier.Type->CarrySlot;
}

// Near its carrier: nothing there would do it any good.
bool Patrol::IsServed() const {
    // Half the range isn't enough for a distant point: with 600 left of 1000 and the point 650 km
    // away, the next test still asks for service.
    if (unit.RangeLeft < GetRangeForUnit(*unit.Type, unit) / 2) return false;
    if (unit.RangeLeft < DistanceKmToLocation(unit, point) + GetMapSettings().HOST_TOLERANCE) return false;
    // Serve leaves the power alone in the carry slot, so it must not count as lacking here either.
    if (unit.power < GetPowerForUnit(*unit.Type, unit) && !IsInCarrySlot(unit, *carrier)) return false;
    if (!unit.ConfigUsed) return true;
    MissileList missing;
    ListMissingLoadedMissiles(unit, unit.ConfigUsed, missing, false);
    return missing.empty();
}

void Patrol::Serve() {
    unit.RangeLeft = GetRangeForUnit(*unit.Type, unit);
    RefillWeapons(unit, false);
    if (!IsInCarrySlot(unit, *carrier)) unit.power = GetPowerForUnit(*unit.Type, unit);
    SendHealth(unit);
    RequestUnitWeaponConfig(unit, nullptr, unit.ConfigUsed);
    GoOutAgain();
}

// As if it had landed.
void Patrol::GoOutAgain() {
    if (unit.State & CalledBack) {
        unit.State &= ~CalledBack;
        RequestStateUpdate(unit);
    }
    // Clears every option, not just toBase: a patrol that was allowed beyond its return range is
    // bound to it again.
    order.opt = {};
    Change(point);
}

// What can't stand in the air circles: the point moves on as soon as it is reached, now to one side, now to the other.
void Patrol::MoveOn() {
    constexpr float stepKm = 1.1f;
    // The axis turns by 45 degrees about the old point first, then the point moves round the new
    // axis, so successive steps differ in direction as well as in side. The step is a little
    // longer than the 1 km at which StepPatrol takes the point as reached.
    unit.HeadingNormal = RotateVec3Copy(unit.HeadingNormal, point.vector, -Pi / 4);
    float step = IsWorldTick(2, 0) ? stepKm : -stepKm;
    SetPoint(NormalizeVec3(RotateVec3Copy(point.vector, unit.HeadingNormal, step * RadiansPerKm)));
    order.point = point;
    if (travels) order.point.SetFromVector(point.vector - unit.Host->Position.vector);
    Change(point);
}

}  // namespace

// Finishes only in the head world: when the unit must keep out, when the carrier can't take it, or
// when an automatic patrol has gone aboard.
bool StepPatrol(Unit& unit, UnitOrder& order, float dt) {
    Patrol patrol(unit, order);
    bool decides = InHeadWorld();
    if (decides && patrol.MustKeepOut()) {
        StopWhereItIs(unit);
        return true;
    }
    const bool mustReturn = unit.Type->AutoReturn && patrol.carrier && !order.opt.beyondReturnRange;
    if (decides && mustReturn && !order.opt.toBase && patrol.CannotGoFarther()) patrol.TurnBack();

    // The carrier was lost on the way back, so the patrol resumes at its point.
    if (decides && order.opt.toBase && !patrol.carrier) {
        order.opt.toBase = false;
        patrol.Change(patrol.point);
    }

    if (order.opt.toBase && patrol.carrier) {
        Unit& carrier = *patrol.carrier;
        patrol.Aim(carrier.Position);
        if (decides) {
            if (!CanHostUnit(carrier, unit)) return true;
            if (DistanceKmToUnit(unit, &carrier) <= GetMapSettings().HOST_TOLERANCE) {
                constexpr int endsPatrol = 123;
                if (order.automatic) {
                    EnterHost(carrier, unit, true, endsPatrol);
                    return true;
                }
                // Service happens in the air, without boarding. A unit that lacks nothing goes out
                // again only if it has range to go on and still return.
                if (!patrol.IsServed())
                    patrol.Serve();
                else if (!patrol.CannotGoFarther())
                    patrol.GoOutAgain();
            }
        }
    } else {
        patrol.Aim(patrol.point);
        if (decides && !unit.Type->CanHangInTheAir && DistanceKmToLocation(unit, patrol.point) < 1) patrol.MoveOn();
    }
    StepAlongRoute(unit, dt, false);
    return false;
}

// ---- Waiting ----

// The weapon that reaches farthest, and how long it is not ready.
static const MissileLoadEntry* FindFarthestWeapon(const Unit& unit, const Unit* target, float& range, float& wait) {
    // The first usable weapon is taken whatever its reach; later ones must reach strictly farther.
    // With reaches of 40, 60 and 60 the second wins, and wait is its own. When none is usable,
    // range and wait stay as they were.
    const MissileLoadEntry* best = nullptr;
    for (size_t i = 0; i < unit.Missiles.size(); i++) {
        const MissileLoadEntry& entry = unit.Missiles[i];
        if (!entry.type || !IsLoadedMissileUsable(entry, unit.Owner)) continue;
        if (!IsMissileTypeAvailable(*entry.type, unit.Owner)) continue;
        float reach = GetEngagementRange(*entry.type, &unit, target, false, false);
        if (best && reach <= range) continue;
        best = &entry;
        range = reach;

        wait = GetLauncherWait(unit.Delays, WeaponDelay::WeaponKey(int(i)), GetLaunchCount(entry, &unit, target))
                   .value_or(0);
    }
    return best;
}

bool StepWait(Unit& unit, UnitOrder& order, float dt) {
    // Other classes merely let the time run out; the rest is for aircraft that time a strike.
    if (unit.Type->UnitClass != AirborneClass) {
        order.compl_ -= dt;
        return order.compl_ <= 0;
    }
    Route& route = UseRoute(unit);
    Unit* target = order.target;
    if ((target && !IsOperational(*target)) || unit.Missiles.empty()) return true;
    float range = 0, wait = 0;
    const MissileLoadEntry* weapon = FindFarthestWeapon(unit, target, range, wait);
    if (!weapon) return true;
    // The wait ends as soon as the time left no longer exceeds what the strike needs: with 0.5
    // left and 0.3 needed it goes on, and at 0.3 it is over. Without a target only the weapon's
    // readiness counts.
    const float needed = target ? EstimateTimeToStrike(unit, *target, *weapon->type, range, wait) : wait;
    if (needed >= order.compl_) return true;

    if (!LeadsTo(route, order.point)) {
        route.SetStraight(unit.Position, order.point);
        AnnounceRoute(unit);
    } else if (InHeadWorld() && ArePointsNearlyEqual(unit.Position, order.point)) {
        constexpr float circleKm = 0.1f;
        // A copy, since order.point receives the new place. The choice is random, so the head
        // world makes it alone and announces the order along with the route.
        Vec3 centre = order.point.vector;
        RandomGlobePointNear(circleKm, centre, unit.HeadingNormal, order.point);
        route.SetStraight(unit.Position, order.point);
        unit.NotifyFlags |= NotifyOrders | NotifyRoute;
    }
    order.compl_ -= dt;
    StepAlongRoute(unit, dt, false);
    return false;
}

// ---- The end ----

bool StepSelfDestruct(Unit& unit, UnitOrder& order, float dt) {
    // A besieged unit loses the order without exploding.
    if (unit.BesiegedSince >= 0) return true;
    order.compl_ -= dt;
    if (order.compl_ > 0) return false;
    if (!InHeadWorld()) return true;
    // The flags are set before Explode, so that they already tell how the unit ends.
    unit.KillFlags |= order.opt.disbands ? EndsByOrder | Disbands : EndsByOrder;
    Explode(unit, true, {}, nullptr);
    return true;
}

// ---- Satellites ----

void StepOrbit(Unit& satellite, float dt) {
    if (IsGeostationary(satellite)) return;
    // The position is always worked out from the starting vector and the total angle, so rounding
    // errors don't add up in it. One correction keeps the angle within a circle, provided a tick
    // covers less than one: 6.2 + 0.2 becomes about 0.117.
    float angle = satellite.SatelliteTraverseProgress + GetSpeed(satellite) * dt * RadiansPerKm;
    if (angle < 0) angle += 2 * Pi;
    if (angle >= 2 * Pi) angle -= 2 * Pi;
    satellite.SatelliteTraverseProgress = angle;
    SetPositionFromVector(satellite, RotateVec3Copy(satellite.SatelliteTraverseVector, satellite.HeadingNormal, angle));
    satellite.TargetHeadingNormal = satellite.HeadingNormal;
}
