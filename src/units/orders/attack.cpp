/*
 * Carries out one step of an attack order, against a unit or against a place that may hold a city.
 * Both kinds first look for reasons to end the order, then measure the way, take up a fighting
 * distance, build up readiness, fire and move on. The step objects are built anew for each call,
 * so what must last between steps is kept in the unit, its route and the order. Each world moves
 * the unit, but firing, launching and requests to change form are left to the head world.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "nav/path_search.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/models/unit_model.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/contacts/schedule.h"
#include "units/contacts/visibility_records.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/approach.h"
#include "units/orders/steps.h"
#include "units/sieges/siege.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

// How units carry out an order to attack. The head world decides and fires; the reference world goes through the same
// movements.

static bool IsInContact(const Unit& unit, const Unit& target) {
    return unit.Owner < 0 || target.Visibility[unit.Owner].vis != 0;
}

static void FaceTarget(Unit& unit, const GlobePoint& point) {
    unit.TargetHeadingNormal = PerpendicularAxis(unit.Position.vector, point.vector);
}

// ---- Readiness ----

bool StepAttackReadiness(Unit& unit, float dt, const Unit* target, bool build) {
    // Types without a delay are always ready, and the readiness counter isn't touched for them.
    const float delay = GetAttackDelayForUnit(*unit.Type, unit);
    if (delay <= 0) return true;
    if (IsUnderway(unit) && !HasOrderOfKind(unit, otFollow) && !HasOrderOfKind(unit, otGoto)) return false;
    if (!build && !CanFireLoadedWeaponAt(unit, target)) return false;
    // Starts from the base instead of adding to the last value, so stepping several orders in one
    // tick doesn't count dt several times.
    unit.AttackReadiness = unit.AttackReadinessBase + dt;  // the second target isn't ready before the first
    if (const UnitOrder* attack = FindOrderOfKind(std::as_const(unit), otAttack))
        FaceTarget(unit, attack->target ? GetSeenPosition(*attack->target, unit.Owner) : attack->point);
    if (unit.AttackReadiness < delay) return false;
    unit.AttackReadiness = delay;
    return true;
}

bool MustGoNearer(const Unit& unit, const UnitOrder& attack) {
    if (!MovesByItself(*unit.Type)) return false;
    // A city is measured like a plain place, with no target unit.
    const Unit* target = attack.target && !attack.target->City ? attack.target : nullptr;
    const float range = EvaluateWeaponRange(unit, target, ReadyWeapons);
    // A negative range means that no weapon is ready; going nearer wouldn't help then.
    return range >= 0 && DistanceKmToLocation(unit, attack.point) > range;
}

namespace {

constexpr float Unlimited = 2147483648.0f;

// What both kinds of attack share.
class AttackStep {
  public:
    AttackStep(Unit& unit, UnitOrder& order, float dt)
        : unit(unit), order(order), dt(dt), flies(IsFlyingClass(unit.Type->UnitClass)) {}

  protected:
    // False while the unit still packs up its weapons or the order waits.
    bool MayBegin() {
        if (!IsUnderway(unit) && !AimBeforeFiring(unit, dt, order)) return false;
        // Airborne units don't wait for compl_. For others it runs down: 1.0 with steps of 0.4
        // leaves 0.6, then 0.2, and the third step may begin.
        if (unit.Type->UnitClass == AirborneClass || dt >= order.compl_) return true;
        order.compl_ -= dt;
        return false;
    }
    bool CannotReturn() const {
        // The order's own option overrides the check, so a unit can be sent on a flight without
        // return.
        return !order.opt.beyondReturnRange && unit.Type->AutoReturn && !CanReachAndReturnWithExtra(unit, 0);
    }

    // The order waits while it does.
    void TakeAttackForm() {
        // Stops in each world so that they agree on the place; the request that follows is raised
        // in the head world alone.
        Stop();
        if (!decides) return;
        const OrderKind change = GetStateSwitchOrder(*unit.Type, AttackShift);
        unit.NotifyFlags |= change == otStateUp ? NotifyStateUp : NotifyStateDown;
    }

    bool StandsUpAt(float weaponRange, const Unit* target) const {
        if (distance > weaponRange || !MustStandToFire(unit)) return false;
        const float nearest = GetMinAttackDistance(unit, target);
        // A minimum distance of NoWeaponWait or more is taken as no minimum at all.
        return distance >= nearest || nearest >= NoWeaponWait;
    }

    void TurnLauncher() {
        const UnitModel* model = GetModelForUnit(*unit.Type, unit);
        // Only types that take time to pack up and have no turning part are turned as a whole. The
        // heading is set at once, without a gradual turn.
        if (GetDisassembleTime(*unit.Type, unit.Owner) <= 0 || (model && HasTurningPart(*model))) return;
        FaceTarget(unit, order.point);
        unit.HeadingNormal = unit.TargetHeadingNormal;
    }

    void MeasureWay() {
        distance = DistanceKmToLocation(unit, order.point);
        nearestOnWay = distance;
        // Stops at the first leg that comes nearer than the unit is now: at a distance of 100,
        // legs passing at 120, 80 and 30 give 80. Without legs the value stays equal to the
        // distance, which the TakePlace methods read as a need for a new route.
        for (const RouteStep& step : unit.Route->steps) {
            nearestOnWay = step.arc.DistanceToPoint(order.point.vector) * KmPerRadian;
            if (nearestOnWay < distance) break;
        }
    }

    void SetStraightTo(const GlobePoint& point) {
        unit.Route->SetStraight(unit.Position, point);
        AnnounceRoute(unit);
    }
    bool IsAtRest() const { return !IsUnderway(unit) && ArePointsNearlyEqual(unit.Route->start, unit.Position); }
    // It has to stand still to fire.
    bool StopsToFire() const { return unit.Type->UnitClass == GroundClass && !HasAttackOnMove(*unit.Type, unit.Owner); }
    void Stop() {
        if (!IsAtRest()) StopWhereItIs(unit);
    }

    // Keeps the distance within range: not nearer than `nearest`, and not much nearer than `wanted`.
    void HoldDistance(float wanted, float nearest, bool stopsThere) {
        // Far enough away, and the present route doesn't lead too near. An airborne unit that has
        // run out of route is sent on to the target, since it can't stand still.
        if (distance >= 0.9f * wanted && nearestOnWay >= nearest) {
            if (unit.Type->UnitClass != AirborneClass) {
                if (stopsThere) Stop();
            } else if (!IsUnderway(unit)) {
                SetStraightTo(order.point);
            }
            return;
        }
        // A route that already leads away is left alone, unless the unit is below the minimum
        // distance. The test for zero also guards the division below.
        const bool comesNoNearer = nearestOnWay <= distance || distance < nearest;
        if (!comesNoNearer || distance <= 0) return;
        if (nearestOnWay < nearest) wanted = 1.02f * nearest;
        // Goes on along the line from the target through the unit: at a distance of 50 with 100
        // wanted, the factor 2 gives the point twice as far away on the same bearing.
        GlobePoint away(GreatCircleArc(order.point.vector, unit.Position.vector).PointAt(wanted / distance));
        away.height = unit.Position.height;
        if (!flies && CurrentMap) {
            GreatCircleArc retreat(unit.Position.vector, away.vector);
            // With land in the way the unit keeps its present route instead of backing into it.
            if (FindBlockingSegmentForUnit(*CurrentMap, retreat, &unit)) return;
        }
        SetStraightTo(away);
    }

    // What can't move packs up only when the target is out of its reach.
    void RequestFormToMove(float weaponRange) {
        // The distance is measured afresh, because the distance field is filled in only for units
        // that move by themselves.
        if (decides && !MovesByItself(*unit.Type) && DistanceKmToLocation(unit, order.point) > weaponRange)
            RequestMoveStateSwitch(unit);
    }
    // Moves on; true when the way has ended and no other one leads to the target.
    bool MoveOn(float wanted, const ApproachPlan& plan) {
        const bool wasUnderway = IsUnderway(unit), airborne = unit.Type->UnitClass == AirborneClass;
        const Unit* leader = unit.Group ? unit.Group->leader : nullptr;
        const bool groupWaits = leader && IsUnderway(*leader) && HasOrderOfKind(*leader, otAttack);
        StepAlongRoute(unit, dt, groupWaits);
        if (!decides) return false;
        if (leader && !IsAlive(*leader)) AnnounceRoute(unit);  // other worlds may have taken his orders already
        const bool outOfPlace = distance > 1.05f * wanted || airborne;
        // A new way is sought when the route has just run out in this step, or when an airborne
        // unit has none, and the unit is still out of place. The distance used is the one measured
        // before the move. The margin of 5% keeps a unit near the wanted distance from replanning.
        if ((!wasUnderway && !airborne) || IsUnderway(unit) || !MovesByItself(*unit.Type) || !outOfPlace) return false;
        const GlobePoint start = unit.Route->start, end = unit.Route->end;
        if (PlanApproachRoute(unit, order, plan, dt, true)) return GiveUp(order, NoWayThere);
        if (IsUnderway(unit) || !flies) {  // the search may have moved a ship
            AnnounceRoute(unit);
        } else {  // nobody hears of a way that leads nowhere: the next order must not take it for its own
            unit.Route->start = start;
            unit.Route->end = end;
        }
        return false;
    }

    Unit& unit;
    UnitOrder& order;
    const float dt;
    const bool decides = InHeadWorld();
    const bool flies;
    float distance = 0;      // to the order's point, km
    float nearestOnWay = 0;  // the distance to which the present route leads
};

// Attack on a unit. The constructor dereferences order.target, so the order must have one. The
// reference taken there stays valid while Fire clears the pointer in the order for a moment.
class UnitAttackStep : AttackStep {
  public:
    UnitAttackStep(Unit& unit, UnitOrder& order, float dt) : AttackStep(unit, order, dt), target(*order.target) {}

    // True when the order is finished.
    bool Run(bool& withinRange) {
        withinRange = false;
        if (IsPeaceTimerActive() && IsComputerPlayer(unit.Owner)) return true;
        if (IsForbiddenByTreaty(unit, order)) return GiveUp(order, TargetAtPeace);
        // A dead target ends the order without a reason for giving up; one that lives but isn't
        // operational counts as escaped.
        if (!IsOperational(target)) return !IsAlive(target) || GiveUp(order, TargetEscaped);
        if (!MayBegin()) return false;
        // The steps below read and write unit.Route, so this has to come before them.
        UseRoute(unit);

        bool needsPrecise = false;
        const float weaponRange = EvaluateWeaponRange(unit, &target, ReadyWeapons, &needsPrecise);
        // No weapon is ready in the present form, but one would be in the attack form: the unit
        // changes form and keeps its order. Only if that fails too is it out of ammunition.
        if (weaponRange < 0 && IsArmedInAttackForm(unit, &target)) {
            TakeAttackForm();
            return false;
        }
        if (weaponRange < 0) return GiveUp(order, OutOfAmmunition);
        if (HasLostTarget()) return GiveUp(order, TargetEscaped);
        if (decides && CannotReturn()) return GiveUp(order, ShortOfFuel);
        const float detection = GetDetectionLimit(needsPrecise);
        if (detection <= 0 && !HasRangedWeapon(unit)) return GiveUp(order, TargetEscaped);
        // Has to run before the way is measured, since it moves order.point to where the target is
        // seen now.
        FollowTarget();

        if (!MovesByItself(*unit.Type)) {
            // Counts as within range at any distance; whether the target is really out of reach is
            // tested later, in RequestFormToMove.
            withinRange = true;
            TurnLauncher();
        } else {
            MeasureWay();
            withinRange = distance <= weaponRange;
            if (StandsUpAt(weaponRange, &target)) {
                TakeAttackForm();
                return false;
            }
            float enemyRange = 0;
            wanted = GetStandoffDistance(unit, target, outerLimit, enemyRange, distance, weaponRange);
            constexpr float leastDetection = 40;
            // A unit that relies on its own detection comes close enough to keep the target in
            // sight: 200 wanted and a detection of 120 give 120. At 40 or less the wanted distance
            // stays as it was.
            if (detection < wanted && detection > leastDetection) wanted = detection;
            plan.stopMargin = wanted * RadiansPerKm;
            plan.tolerance = distance;
            plan.toleranceLimit = weaponRange;
            plan.stopWhenUnchanged = true;
            if (TakePlace()) return GiveUp(order, NoWayThere);
            // Turns a standing unit whose loaded weapon doesn't bear; otherwise it could wait
            // within range without firing.
            if (withinRange && !flies && !IsUnderway(unit) && HasWeaponOutOfAim()) FaceTarget(unit, order.point);
        }

        if (StepAttackReadiness(unit, dt, &target, false)) {
            if (decides && Fire(detection)) return true;
        } else if (!IsUnderway(unit) && !HasAttackOnMove(*unit.Type, unit.Owner)) {
            // Stands still while its weapons get ready. Moving on would interrupt that, as
            // StepAttackReadiness refuses a unit that is underway.
            return false;
        }
        if (decides && LaunchHostedForOrder(unit, order) && order.opt.once) return true;
        RequestFormToMove(weaponRange);
        return MoveOn(wanted, plan);
    }

  private:
    // The attack goes on when the target shows up again.
    bool HasLostTarget() {
        if (unit.Owner < 0) return false;
        VisibilityRecord& known = target.Visibility[unit.Owner];
        if (known.ghost) return false;
        // Registers the unit with the record of the lost target until TicksToResume have passed.
        // This has to happen here, because the order itself is given up right after.
        AddAttacker(known, &unit, CurrentWorldTick() + TicksToResume);
        Unsettle(target);
        return true;
    }

    // Who sees the target by itself alone must keep it in sight.
    float GetDetectionLimit(bool needsPrecise) const {
        constexpr float everywhere = 4096;
        // Units without an owner have no visibility record to look into, so nothing limits them.
        if (unit.Owner < 0) return everywhere;
        const VisibilityRecord& known = target.Visibility[unit.Owner];
        // A record whose vis holds this unit's own UID doesn't count as seen by others: the sight
        // would be lost if the unit fell back.
        const bool seenByOthers = known.vis != 0 && uint32_t(known.vis) != unit.UID;
        const bool seen = needsPrecise ? known.vis != 0 && known.precise : seenByOthers;
        // Stays 10% inside its own range: with a detection range of 100 the limit is 90.
        return seen ? everywhere : 0.9f * GetDetectionRangeAgainst(unit, target, false);
    }

    void FollowTarget() {
        const GlobePoint& place = GetSeenPosition(target, unit.Owner);
        if (ArePointsNearlyEqual(place, order.point)) return;
        // Seen again after a while: the other worlds may have turned a moment sooner.
        if (flies && AngularDistance(place.vector, order.point.vector) > 2 * GetSpeed(target) * dt * RadiansPerKm)
            AnnounceRoute(unit);
        order.point = place;
        constexpr int64_t aimsAgainAfter = 120;
        const int64_t now = CurrentWorldTick();
        // The point follows the target in each step, but the route is renewed only when more than
        // 120 ticks have gone by, which limits the number of path searches.
        if (now - order.TimeToRecalc <= aimsAgainAfter) return;
        order.created = order.TimeToRecalc = now;
        if (unit.Route->stale || (!flies && !decides)) return;
        // Empties the route. MeasureWay then finds no leg that comes nearer, and TakePlace plans a
        // new one in the same step.
        unit.Route->ResetToPoint(unit.Position);
        if (!flies) AnnounceRoute(unit);
    }

    bool TakePlace() {
        if (distance <= wanted) {
            // Land blocks the line of fire, which matters when no aircraft is aboard or launched
            // to do the attacking. GoRoundLand answers whether there is a way, hence the negation:
            // true here ends the order.
            if (HasNoAircraft() && IsLandInLineOfFire(unit, target, order.point)) return !GoRoundLand();
            float nearest = GetMinAttackDistance(unit, &target);
            if (nearest >= NoWeaponWait) nearest = 0;
            if (StopsToFire() && distance >= nearest)
                Stop();
            else
                HoldDistance(wanted, nearest, false);
            return false;
        }
        // Between the wanted distance and 5% beyond it nothing changes: with 100 wanted, a unit at
        // 103 neither closes in nor backs off. This keeps it from swinging around the limit.
        if (distance <= 1.05f * wanted && distance <= outerLimit) return false;
        if (StopsToFire() && distance <= outerLimit) {
            Stop();
            return false;
        }
        // A search depends on the moment: the others are told what it found.
        if (distance > nearestOnWay || (!flies && !decides)) return false;
        const bool over = PlanApproachRoute(unit, order, plan, dt, decides);
        if (!flies) AnnounceRoute(unit);
        return over;
    }

    // Torpedoes leave only ahead. Who needs time to aim turns while it does.
    bool HasWeaponOutOfAim() const {
        if (GetAttackDelayForUnit(*unit.Type, unit) > 0) return false;
        // Cosines are compared, so a smaller value means further off: a half angle of 60 degrees
        // gives 0.5, and a target abeam at 0 is out of aim. Clamping at -1 means that a weapon
        // with a limit of -1 can bear in any direction.
        const float aim = std::max(-1.0f, GetHeadingCosineTo(unit, target));
        return std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
            return aim < entry.type->AttackAngleHalfCos && entry.Count > 0 &&
                   CanBeUsedAgainstUnit(*entry.type, unit, &target);
        });
    }

    bool HasNoAircraft() const {
        return unit.LaunchedHosted.empty() && std::ranges::none_of(unit.Hosted, [](const HostedEntry& guest) {
                   return guest.unit && IsFlyingClass(guest.unit->Type->UnitClass);
               });
    }

    // False when there is no way.
    bool GoRoundLand() {
        // While underway, or outside the head world, the answer is that a way exists, so the order
        // goes on.
        if (!decides || IsUnderway(unit)) return true;
        if (!PlanWayRoundLand(unit, order.point, plan.stopMargin)) return false;
        AnnounceRoute(unit);
        return true;
    }

    // At what the owner sees, or at the place where a slow target was last seen.
    bool Fire(float detection) {
        const bool checkPermission = order.automatic && !order.wp;
        bool finished = false;
        float wait = 0;
        if (IsInContact(unit, target))
            return FireAtOrderTarget(unit, order, finished, nullptr, checkPermission, wait) && finished;
        const int unitClass = target.Type->UnitClass;
        const bool onSurface =
            unitClass <= SubwaterClass || unitClass == CityClass || unitClass == AbstractPositionClass;
        const bool isImmobile = !MovesByItself(*target.Type);
        // Only what stays on the surface can be hit at a remembered place; a target that counts as
        // submerged or flying can't.
        if (!onSurface || GetEffectiveClass(target) == SubwaterClass) return false;
        // An airborne unit holds its fire at a place where a mobile target was last seen if twice
        // its detection reaches the outer limit: 100 against 150 holds fire, 100 against 250
        // doesn't.
        if (unit.Type->UnitClass == AirborneClass && !isImmobile && 2 * detection >= outerLimit) return false;
        // Without a target the shot goes to order.point, the last seen place. The pointer has to
        // be put back right after the call, as the order still belongs to this target.
        if (!isImmobile) order.target = nullptr;
        const bool fired = FireAtOrderTarget(unit, order, finished, nullptr, checkPermission, wait);
        order.target = &target;
        return fired && (finished || order.opt.once);
    }

    Unit& target;
    float wanted = 0;  // the distance from which it fights
    float outerLimit = Unlimited;
    ApproachPlan plan;
};

// Attack on a place. Here order.target is either null, for a bare point, or the city that stands
// there.
class PlaceAttackStep : AttackStep {
  public:
    using AttackStep::AttackStep;

    bool Run(bool& withinRange) {
        withinRange = false;
        if (IsForbiddenByTreaty(unit, order)) return GiveUp(order, TargetAtPeace);
        UseRoute(unit);
        Unit* city = order.target;
        const bool moves = MovesByItself(*unit.Type);
        const float weaponRange = EvaluateWeaponRange(unit, nullptr, ReadyWeapons);
        if (weaponRange < 0 && moves && IsArmedInAttackForm(unit, nullptr)) {
            TakeAttackForm();
            return false;
        }
        // A unit that can't move keeps its order against a city even when no weapon is ready.
        if (weaponRange < 0 && (!city || moves)) return GiveUp(order, OutOfAmmunition);
        if (city && moves && HasSpentWhatHarms(unit, *city)) return GiveUp(order, OutOfAmmunition);
        if (!MayBegin()) return false;
        if (const auto end = city ? FindSettlement(*city) : std::nullopt) return GiveUp(order, *end);
        if (decides && CannotReturn()) return GiveUp(order, ShortOfFuel);
        if (city && IsShutOff(*city)) return GiveUp(order, TargetShutOff);

        if (!moves) {
            withinRange = true;
            TurnLauncher();
        } else {
            MeasureWay();
            withinRange = distance <= weaponRange;
            if (StandsUpAt(weaponRange, city)) {
                TakeAttackForm();
                return false;
            }
            // Stays a little inside the range, and further inside with units aboard: a range of
            // 100 gives 95 or 85.
            wanted = weaponRange * (unit.Hosted.empty() ? 0.95f : 0.85f);
            if (TakePlace(weaponRange)) return GiveUp(order, NoWayThere);
        }

        if (StepAttackReadiness(unit, dt, city, false)) {
            if (decides && Fire(city)) return true;
        } else if (!IsUnderway(unit) && !HasAttackOnMove(*unit.Type, unit.Owner)) {
            return false;
        }
        // Against a bare point one launch finishes the order; against a city it goes on unless it
        // was given for one strike.
        if (decides && LaunchHostedForOrder(unit, order) && (!city || order.opt.once)) return true;
        RequestFormToMove(weaponRange);
        // This plan leaves stopWhenUnchanged off, so MoveOn never gives up for want of a way. For
        // places that decision is made in Approach.
        ApproachPlan plan;
        plan.stopMargin = wanted * RadiansPerKm;
        return MoveOn(wanted, plan);
    }

  private:
    // Nobody's, taken by one's own side since the order was given, or a friend's.
    std::optional<OrdersEnd> FindSettlement(const Unit& city) const {
        if (city.City && city.City->IsInUnownedRegion()) return TargetAbandoned;
        if (unit.Owner < 0 || city.Owner < 0) return std::nullopt;
        // Measured from the order's creation. For a unit that besieges, the capture is what it
        // came for, so the order counts as carried out.
        if (HasBeenTakenSince(city, order.created, unit.Owner)) return Besieges(unit) ? CarriedOut : TargetTaken;
        if (IsPermanentAllyOf(unit.Owner, city.Owner)) return TargetAtPeace;
        return std::nullopt;
    }
    bool IsShutOff(const Unit& city) const {
        return unit.Owner >= 0 && city.Owner >= 0 && IsAttackBlockedWith(unit.Owner, city.Owner);
    }

    bool TakePlace(float weaponRange) {
        if (distance <= wanted) {
            float nearest = 0;
            if (unit.Hosted.empty()) {
                nearest = GetMinAttackDistance(unit, order.target);
                // The present route stays outside the minimum distance, or there is no minimum, so
                // the unit may go on as it is. Units with others aboard skip this and keep their
                // distance.
                if (nearest >= NoWeaponWait || nearest <= nearestOnWay) return false;
            }
            if (StopsToFire() && distance >= nearest)
                Stop();
            else
                HoldDistance(wanted, nearest, true);
            return false;
        }
        if (distance <= 1.05f * wanted && distance <= weaponRange) return false;
        if (StopsToFire() && distance <= weaponRange) {
            Stop();
            return false;
        }
        constexpr float tolerance = 0.01f;
        // Plans anew only if the present route comes no nearer; the tolerance absorbs rounding
        // between the two measurements.
        return distance <= nearestOnWay + tolerance && (flies || decides) && Approach(weaponRange);
    }

    // True when the place can't be reached.
    bool Approach(float weaponRange) {
        Route& route = *unit.Route;
        const float margin = wanted * RadiansPerKm;
        route.SetStraight(unit.Position, order.point);
        route.TruncateToLength(std::max(0.0f, route.total - margin));
        // For flying units the straight way is final. For others it supplies the stop that the
        // searches below aim at.
        AnnounceRoute(unit);
        if (flies || !CurrentMap) return false;

        const GlobePoint stop = route.end;
        Route near;
        auto search = [&](const GlobePoint& to, Route& way) {
            FindPathForUnit(way, *CurrentMap, unit.Position, to, &unit, true, true);
        };
        search(stop, near);
        if (near.steps.empty()) {
            // Moves a ship that lies on land onto water and tries again, as PlanOnSurface does.
            SnapToWater(unit);
            search(stop, near);
        }
        search(order.point, route);
        route.TruncateToLength(std::max(0.0f, route.total - margin));
        // With neither way found, the place is out of reach only if the weapons don't carry that
        // far from here.
        if (near.steps.empty()) return route.steps.empty() && weaponRange < distance;
        if (route.steps.empty() || near.total < route.total) route = near;
        return false;
    }

    // Who fires shells goes on until he is sent against what he can't hit from here.
    bool IsAwaitedElsewhere() const {
        return std::ranges::any_of(unit.CurrentOrder, [&](const UnitOrder& other) {
            // Looks for another attack order that would make the unit move; one it can serve from
            // where it stands is no reason to leave.
            return &other != &order && other.kind == otAttack && MustGoNearer(unit, other);
        });
    }

    bool Fire(Unit* city) {
        bool finished = false;
        float wait = 0;
        // The city is handed over as a separate argument while the order's target is empty, and is
        // put back afterwards.
        order.target = nullptr;
        const bool fired = FireAtOrderTarget(unit, order, finished, city, order.automatic && !order.wp, wait);
        order.target = city;
        if (!fired || (city && !finished && !order.opt.once)) return false;
        // A shot at a bare point ends the order. Against a city that isn't finished, an order for
        // one strike ends for computer players, while others keep firing until another attack
        // needs the unit nearer.
        return finished || !city || IsComputerPlayer(unit.Owner) || IsAwaitedElsewhere();
    }

    float wanted = 0;
};

}  // namespace

bool StepAttackOnUnit(Unit& unit, UnitOrder& order, float dt, bool& withinRange) {
    return UnitAttackStep(unit, order, dt).Run(withinRange);
}

bool StepAttackOnPlace(Unit& unit, UnitOrder& order, float dt, bool& withinRange) {
    return PlaceAttackStep(unit, order, dt).Run(withinRange);
}
