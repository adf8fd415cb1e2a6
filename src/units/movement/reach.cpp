/*
 * Estimates how far units get, what they can strike and how long their orders take. Limited ranges
 * first lose a reserve for turning round, and the return checks compare the rest with a way that
 * ends where the host is predicted to be. Strike searches try the unit's own weapons first, then
 * the units it hosts, adding combat radius to weapon range for whatever flies. Order times replay
 * the waiting launches on a copy of the unit's delays, so the unit's own queue stays untouched.
 * The flight curves at the end are plain lists of places and heights.
 */
#include "units/movement/reach.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "nav/path_search.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

namespace {

// Stands in for the range of types whose Range is zero or less, so that callers can compare
// distances without a special case.
constexpr float UnlimitedRange = 20000;
constexpr float TurnAround = 3.6651914f;  // 210 degrees
constexpr float TurnMargin = 1.1f;

// The km flown while turning by 210 degrees, plus a tenth. A speed of 800 and a turn speed of 40
// give about 81 km. Whatever doesn't fly or has no turn speed needs none, which also avoids
// dividing by zero.
float GetTurnReserve(const Unit& unit) {
    const UnitType& type = *unit.Type;
    float turnSpeed = GetTurnSpeedForUnit(type, unit);
    if (!IsFlyingClass(type.UnitClass) || turnSpeed <= 0) return 0;
    return GetSpeedForUnit(type, unit) * (TurnAround / turnSpeed) * TurnMargin;
}

// The way over the host's place when the unit gets there, out and back; false when there is no host to return to.
struct ReturnTrip {
    // Callers must have found the host already. The constructor does all the work; the fields are
    // only read afterwards.
    ReturnTrip(const Unit& unit, const Unit& host) {
        const UnitType& type = *unit.Type;
        float turnSpeed = GetTurnSpeedForUnit(type, unit);
        speed = GetSpeedForUnit(type, unit);
        // A unit that isn't on the map is still aboard, so its way to the host is zero.
        toHost = unit.OnMap ? DistanceKmToUnit(unit, &host) : 0;
        if (IsFlyingClass(type.UnitClass) && turnSpeed > 0) {
            halfTurnTime = Pi / turnSpeed;
            // speed / turnSpeed is the radius of the turn. With 800 and 40 that is 20 km, and the
            // host counts as close within about 12.7 km.
            closeToHost = toHost <= speed / turnSpeed / (Pi / 2);
        }
        // A host that follows in a formation may have no way of its own yet still moves with its
        // leader, so the leader is asked too.
        const bool hostMoves = IsUnderway(host) || IsUnderway(GetPathfinder(host));
        margin = hostMoves ? 1.05f : 1.0f;
        // While the unit flies to where the host will be, the host sails on.
        constexpr float samePlaceKm = 5;
        float way = toHost, before = 0;
        // Each round predicts the host at the arrival time of the last guess, then measures the
        // way to that place anew. It ends when two ways differ by less than 5 km, or after ten
        // rounds if the unit can't catch up. The prediction comes before the first break, so
        // hostPlace is set even for a host that stands still.
        for (int left = 10; left > 0; left--) {
            hostPlace = PredictMarch(host, halfTurnTime + (speed > 0 ? way / speed : 0));
            if (!hostMoves || !unit.OnMap) break;
            before = std::exchange(way, DistanceKmToPoint(unit, hostPlace));
            if (std::fabs(way - before) < samePlaceKm) break;
        }
    }

    float speed = 0;
    // The distance at the start; the loop doesn't update it.
    float toHost = 0;
    // Stays zero for whatever doesn't fly or can't turn, so the costs of turning vanish for it.
    float halfTurnTime = 0;
    bool closeToHost = false;
    float margin = 1;
    Vec3 hostPlace;
};

}  // namespace

// Can be negative when little fuel is left, and then the return checks fail for any way.
float GetUsableFlightRange(const Unit& unit) {
    if (unit.Type->Range <= 0) return UnlimitedRange;
    float left = unit.OnMap ? unit.RangeLeft : GetRangeForUnit(*unit.Type, unit);
    return left - GetTurnReserve(unit);
}

// Half the range, as an aircraft must also come back: 1000 km with a reserve of 80 gives 460.
// Types without a limit keep the full value, and so does whatever doesn't fly.
float GetCombatRadius(const Unit& unit) {
    float range = GetUsableFlightRange(unit);
    return unit.Type->Range > 0 && IsFlyingClass(unit.Type->UnitClass) ? range / 2 : range;
}

bool CanReachAndReturnToHost(const Unit& unit, const Vec3& point) {
    const Unit* host = GetOperationalHost(unit);
    if (!host || unit.MissileType) return true;
    ReturnTrip trip(unit, *host);
    // Out to the point and from there to the host's predicted place. With 400 km out, 450 back and
    // a moving host, 892.5 km must be less than the usable range.
    float way = AngularDistance(trip.hostPlace, point) * KmPerRadian + DistanceKmToPoint(unit, point);
    return way * trip.margin < GetUsableFlightRange(unit);
}

bool CanReachAndReturnWithExtra(const Unit& unit, float extraKm) {
    const Unit* host = GetOperationalHost(unit);
    if (!host || unit.MissileType) return true;
    ReturnTrip trip(unit, *host);
    // The extra way is flown out and back.
    float way = 2 * extraKm;
    if (unit.OnMap) {
        way += DistanceKmToPoint(unit, trip.hostPlace);
        // So near the host a unit can't simply turn in, so one and a half half-turns are added:
        // about 94 km at a speed of 800 and a turn speed of 40.
        if (trip.closeToHost) way += trip.halfTurnTime * 1.5f * trip.speed;
    }
    return way * trip.margin < GetUsableFlightRange(unit);
}

bool CanReachHost(const Unit& aircraft) {
    const Unit* host = GetOperationalHost(aircraft);
    return !host || CanFlyTo(aircraft, *host);
}

bool CanFlyTo(const Unit& aircraft, const Unit& host) {
    if (aircraft.Type->Range <= 0) return true;
    const ReturnTrip trip(aircraft, host);
    // The axis of the great circle to the host. It can be compared with HeadingNormal because that
    // is an axis as well.
    const Vec3 wayHome = PerpendicularAxis(aircraft.Position.vector, trip.hostPlace);
    // The length of the arc flown while turning towards the host. A quarter turn at a speed of 800
    // and a turn speed of 40 takes about 31 km.
    const float turn = AngularDistance(aircraft.HeadingNormal, wayHome) / Pi * trip.halfTurnTime * trip.speed;
    // Compares with RangeLeft itself, not the usable range: the turn is already counted here, and
    // the reserve would count it twice.
    return DistanceKmToPoint(aircraft, trip.hostPlace) * trip.margin + turn * TurnMargin < aircraft.RangeLeft;
}

// In km. Nothing where no way leads that near, or that far off.
static std::optional<float> MeasureWayToRange(const Unit& unit, float rangeKm, const GlobePoint& target) {
    if (!CurrentMap) return std::nullopt;
    // A unit aboard another moves with its outermost carrier, so the path starts there.
    const GlobePoint& here = GetTopCarrier(unit).Position;
    float distance = DistanceKmToLocation(unit, target);
    if (rangeKm > distance) {
        GreatCircleArc shot(here.vector, target.vector);
        if (distance > 0) shot.ScaleLength(std::min(1.0f, rangeKm / distance));
        if (FindBlockingSegmentForUnit(*CurrentMap, shot, &unit)) return std::nullopt;
        return rangeKm - distance;
    }
    Route way;
    way.SetStraight(here, target);
    // Cuts the straight way where the target comes into range: at 500 km with a range of 200,
    // after 300 km.
    way.TruncateToLength(std::max(0.0f, way.total - rangeKm * RadiansPerKm));
    Route path;
    if (FindPathForUnit(path, *CurrentMap, here, way.end, &unit, true, true)) return path.total * KmPerRadian;
    // That spot may be out of reach, such as on land for a ship. Then the path to the target
    // itself counts, less the range: 620 km of path with a range of 200 gives 420.
    if (!FindPathForUnit(path, *CurrentMap, here, target, &unit, true, true)) return std::nullopt;
    return std::max(0.0f, path.total * KmPerRadian - rangeKm);
}

bool CanReachWithinRange(const Unit& unit, float rangeKm, const GlobePoint& target) {
    return MeasureWayToRange(unit, rangeKm, target).has_value();
}

// The leg is in radians. A unit without speed gets -1, which callers must tell apart from a number
// of ticks.
int32_t GetTicksToCover(const Unit& unit, float leg) {
    float speed = GetMarchSpeed(unit);
    return speed > 0 ? TimeToTicks(leg * KmPerRadian / speed) : -1;
}

// ---- Who can strike ----

float AngleToPointFromTop(const Unit& unit, const GlobePoint& point) {
    const Unit& top = GetTopCarrier(unit);
    if (top.Type->UnitClass != SatelliteClass || IsGeostationary(top)) return AngleToLocation(top, point);
    // The heading is the axis of the orbit, so the track runs 90 degrees away from it. A point 80
    // degrees from the axis lies 10 degrees from the track.
    return std::fabs(Pi / 2 - AngularDistance(top.HeadingNormal, point.vector));
}

float DistanceKmToPointFromTop(const Unit& unit, const GlobePoint& point) {
    return AngleToPointFromTop(unit, point) * KmPerRadian;
}

static float GetLoadedRange(const Unit& unit, const Unit* target, const StrikeSearch& search) {
    return EvaluateWeaponRange(unit, target, {.loadedOnly = search.requireStock});
}

// With the weapons that it has, else with those that its host could give it.
static float GetGuestRange(const Unit& guest, const Unit* target, const StrikeSearch& search) {
    float range = GetLoadedRange(guest, target, search);
    if (!search.tryOtherConfigs) return range;
    // Other configurations count only while no range has been found, so the first that works wins,
    // not the one that reaches farthest.
    for (const WeaponConfig& config : guest.Type->WeaponConfigs)
        if (range <= 0 && &config != guest.ConfigUsed)
            range = GetBestEngagementRange(guest, GetMissilesForUnit(config, guest), target);
    return range;
}

static bool CanStrikeFromHere(const Unit& unit, const Unit* target, float distance, const StrikeSearch& search) {
    if (IsFlyingClass(unit.Type->UnitClass)) {
        float range = GetLoadedRange(unit, target, search);
        // A range of zero or less must not gain the combat radius, or an unarmed aircraft would
        // seem able to strike.
        return distance <= (range > 0 ? range + GetCombatRadius(unit) : range);
    }
    // Each weapon is tested against its own limits. With one for 20 to 300 km and another for up
    // to 15 km, a target at 17 km is out of reach, though it lies between the extremes.
    return std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
        if ((search.requireStock && entry.Count <= 0) || !IsLoadedMissileUsable(entry, unit.Owner)) return false;
        float nearest =
            search.checkMinRange ? GetValueAgainstTarget(*entry.type, MinRangeProperty, unit, target, false) : 0;
        return distance >= nearest && distance <= GetEngagementRange(*entry.type, &unit, target, false, true);
    });
}

UnitType* FindStrikeCapableType(const Unit& unit, const Unit* target, const GlobePoint& point,
                                const StrikeSearch& search) {
    float distance = DistanceKmToPointFromTop(unit, point);
    if (CanStrikeFromHere(unit, target, distance, search)) return unit.Type;
    if (!search.includeHosted) return nullptr;

    constexpr size_t mostTypes = 8;
    // Several aircraft of one type are tested once, through the first of them. After eight types
    // the rest of those aboard are passed over, which bounds the cost of the search.
    std::vector<const UnitType*> tried;
    auto canStrike = [&](const Unit& aircraft) {
        float range = GetGuestRange(aircraft, target, search);
        return range > 0 && distance <= range + GetCombatRadius(aircraft);
    };
    for (const HostedEntry& hosted : unit.Hosted) {
        if (!hosted.unit || tried.size() == mostTypes) continue;
        UnitType* type = hosted.unit->Type;
        if (std::ranges::find(tried, type) != tried.end() || !IsAvailableToPlayer(*type, unit.Owner) ||
            CanCarryType(*unit.Type, *type))
            continue;
        tried.push_back(type);
        if (canStrike(*hosted.unit)) return type;
    }
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit && canStrike(*away.unit)) return away.unit->Type;
    return nullptr;
}

UnitType* FindStrikeCapableTypeInAttackState(const Unit& unit, const Unit* target, const GlobePoint& point,
                                             const StrikeSearch& search) {
    // Must be a named object: an unnamed temporary would be gone before the search begins.
    AssumeAttackState attacks(unit);
    return FindStrikeCapableType(unit, target, point, search);
}

UnitType* FindStrikeCapableTypeWithApproach(const Unit& unit, const Unit* target, const GlobePoint& point) {
    const bool moves = MovesByItself(*unit.Type);  // what stands can't step back from a target that is too near
    if (UnitType* type = FindStrikeCapableType(unit, target, point, {.checkMinRange = !moves})) return type;
    if (unit.Type->UnitClass > SubwaterClass || !moves) return nullptr;
    AssumeAttackState attacks(unit);
    float nearest = GetMinAttackDistance(unit, target), farthest = GetLoadedRange(unit, target, {});
    if (farthest < nearest) return nullptr;
    // Aims slightly inside the limits so that rounding or a small move doesn't spoil the shot.
    // With limits of 20 and 300 km, a target at 10 km asks for 20.4, and one at 500 km asks for
    // 285.
    float wanted = DistanceKmToLocation(unit, point) < nearest ? nearest * 1.02f : farthest * 0.95f;
    return CanReachWithinRange(unit, wanted, point) ? unit.Type : nullptr;
}

// ---- How long orders take ----

static float GetApproachTime(const Unit& unit, const UnitOrder& order) {
    float speed = GetMarchSpeed(unit);
    // Units that have others aboard or launched count as striking with those, so no approach is
    // added.
    if (!MovesByItself(*unit.Type) || speed <= 0 || !unit.Hosted.empty() || !unit.LaunchedHosted.empty()) return 0;
    float distance = DistanceKmToLocation(unit, order.point);
    float range = GetLoadedRange(unit, order.target, {});
    if (distance > range) {
        const float straight = distance - range;
        if (IsFlyingClass(unit.Type->UnitClass)) return straight / speed;
        // Where no path is found, the straight way still gives a usable estimate.
        return MeasureWayToRange(unit, range, order.point).value_or(straight) / speed;
    }
    // Inside the range, only a target that is too near costs time: the way back to the minimum
    // distance.
    return std::max(0.0f, GetMinAttackDistance(unit, order.target) - distance) / speed;
}

namespace {

// Launchers that are busy make orders wait for one another.
class LaunchQueue {
  public:
    // The list is a copy that the waits below may change. The unit itself is held by reference and
    // must outlive the queue.
    explicit LaunchQueue(const Unit& unit) : unit(unit), delays(unit.Delays) {
        for (WeaponDelay& delay : delays) delay.O = WeaponDelay::NoLaunchPoint;
    }

    // Plays one launch: waits for the slot, lets that time pass for the whole list, then adds the
    // delay that this launch causes. The result is the wait alone, so summing successive calls
    // gives the time until the last launch starts. The slot must be a valid index.
    float WaitForHangar(int slot) {
        int32_t key = WeaponDelay::HostingKey(slot);
        float wait = GetLauncherWait(delays, key, unit.Type->SlotLaunch[slot]).value_or(0);
        AdvanceWeaponDelays(delays, wait);
        delays.insert(delays.begin(),
                      {key, GlobalAircraftLaunchDelayModifier * unit.Type->SlotTime[slot], WeaponDelay::NoLaunchPoint});
        return wait;
    }
    float WaitForWeapon(const Unit* target) {
        int32_t key = 0;
        const MissileLoadEntry* entry = nullptr;
        // Fills in key and entry. When no weapon is chosen, entry stays null and no new delay is
        // added.
        float wait = ChooseReadyWeaponEntry(unit, delays, target, key, entry);
        AdvanceWeaponDelays(delays, wait);
        if (entry)
            delays.insert(delays.begin(), {key, GetLaunchTime(*entry, &unit, target), WeaponDelay::NoLaunchPoint});
        return wait;
    }

  private:
    const Unit& unit;
    WeaponDelayList delays;
};

}  // namespace

float EstimateOrderTime(const Unit& unit, const UnitOrder& order) {
    // Orders already in the list go first and the new one last, so an order that is itself in the
    // list would count twice.
    LaunchQueue queue(unit);
    float time = 0;
    if (order.kind == otLaunchAircraft && order.subject) {
        int slot = GetHangarSlotOfType(unit, *order.subject->Type);
        for (const UnitOrder& other : unit.CurrentOrder)
            if (other.kind == otLaunchAircraft && other.subject &&
                GetHangarSlotOfType(unit, *other.subject->Type) == slot)
                time += queue.WaitForHangar(slot);
        time += queue.WaitForHangar(slot);
    } else if (order.kind == otAttack) {
        time = GetTimeToAttackForm(unit, order.target);
        // Declared outside the condition so that the assumed state lasts for the rest of this
        // branch, where delay, approach and weapons are worked out.
        std::optional<AssumeAttackState> form;
        if (time > 0) form.emplace(unit);
        const UnitType& type = *GetEffectiveType(unit);
        if (!HasAttackOnMove(type, unit.Owner)) time += GetAttackDelayForUnit(type, unit);
        time += GetApproachTime(unit, order);
        // If the new attack replaces the earlier ones, there is no queue to wait for.
        if (!KeepsEarlierAttacks(unit, order)) return time;
        for (const UnitOrder& other : unit.CurrentOrder)
            if (other.kind == otAttack && !other.automatic) time += queue.WaitForWeapon(other.target);
        time += queue.WaitForWeapon(order.target);
    }
    return time;
}

const UnitOrder* FindNearbyWaypoint(const Unit& unit, const GlobePoint& point, float spreadKm) {
    float nearest = (50 + spreadKm) * RadiansPerKm;
    const UnitOrder* found = nullptr;
    const OrderList& orders = GetLatestOrders(unit);
    for (const UnitOrder& order : orders) {
        // The last order is left out, so only stops on the way are found.
        if (&order == &orders.back() || (order.kind != otGoto && order.kind != otDisassemble)) continue;
        float distance = order.point.DistanceTo(point);
        if (distance >= nearest) continue;
        // The limit shrinks with each find, so the nearest waypoint wins and the earlier one on a
        // tie. The result points into the order list and is valid only while that list is
        // unchanged.
        nearest = distance;
        found = &order;
    }
    return found;
}

// ---- Flight curves ----

FlightCurve InitStraightFlightCurve(const GlobePoint& from, const GlobePoint& to) {
    // From height 10 to 2, the curve passes 9 at a tenth of the way and 2.8 at nine tenths.
    float drop = from.height - to.height;
    return {{from, from, to},
            {{0, from.height}, {0.1f, 0.9f * from.height}, {0.9f, to.height + 0.1f * drop}, {1, to.height}}};
}

FlightCurve InitLoftedFlightCurve(const GlobePoint& launcher, const GlobePoint& start, float height,
                                  const GlobePoint& target) {
    // At least as far above the start as the start is above the launcher. A height of 100 gives
    // 135, but a start at 80 over a launcher at 0 raises that to 160.
    float top = std::max(1.35f * height, 2 * start.height - launcher.height);
    float whole = target.DistanceTo(start);
    float ratio = whole > 0 ? launcher.DistanceTo(start) / whole : 0;
    bool level = start.height == launcher.height && ratio == 0;
    // A missile that hasn't left its launcher gets its second point at a fixed tenth of the way.
    // Otherwise the point depends on the way already flown: 10 km flown with 200 to go gives a
    // ratio of 0.05 and puts it at 0.125, at two and a half times the top.
    FlightCurve::Height second = level ? FlightCurve::Height{0.1f, top} : FlightCurve::Height{2.5f * ratio, 2.5f * top};
    return {{launcher, start, target}, {{0, start.height}, second, {0.75f, top}, {1, target.height}}};
}
