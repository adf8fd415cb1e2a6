#include <algorithm>
#include <cmath>
#include <utility>

#include "effects/trail.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "state/world_state.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/launch.h"
#include "units/movement/launch_animation.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/orders/steps.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// The flight of a missile, from its launcher to its target.

namespace {

class FlightStep {
  public:
    FlightStep(Unit& missile, UnitOrder& order, float dt)
        : missile(missile), order(order), type(*missile.MissileType), dt(dt) {}

    // True when the flight is over.
    bool Run() {
        if (type.RequiresPreciseTargeting && !SeesTarget() &&
            !(InHeadWorld() && type.CanRetarget && RetargetMissile(missile, order)))
            return true;
        if (missile.MissileAnimationData && !LeaveLauncher()) return false;
        if (type.Ballistic && !missile.BBez) StartCurve(missile.Position);
        const bool arrives = !GoOn();
        if (!InHeadWorld()) ExtendTrail(missile);
        if (arrives) Arrive();
        return arrives;
    }

    // See FliesOn.
    bool OnlyGoesOn() {
        const bool staysWhole = GetProjectedValue(type, HeadsProperty, &missile) <= 0;
        const bool keepsTarget = !type.RequiresPreciseTargeting || SeesTarget();
        return staysWhole && keepsTarget && !type.Ballistic && IsUnderway(missile) && GoOn();
    }

  private:
    bool SeesTarget() const {
        return order.target && IsAlive(*order.target) &&
               (missile.Owner < 0 || order.target->Visibility[size_t(missile.Owner)].ghost);
    }

    // False at the end of its way.
    bool GoOn() {
        Route& route = UseRoute(missile);
        const bool hadWay = IsUnderway(missile);
        if (!type.Ballistic) FollowTarget();
        if (!IsUnderway(missile)) {
            route.SetStraight(missile.Position, order.point);
            if (!hadWay) AnnounceRoute(missile);
        }
        Move();
        return IsUnderway(missile) || IsAheadOfTarget();
    }

    // It is where it thought to meet one that still comes.
    bool IsAheadOfTarget() const {
        constexpr float close = 30;
        const Unit* target = order.target;
        return !type.Ballistic && target && IsOperational(*target) && target->MissileType &&
               target->MissileType->Ballistic && DistanceKm3DToLocation(missile, target->Position) > close;
    }

    // While it is shown with its launcher. True with what is left of the step when it is off.
    bool LeaveLauncher() {
        const bool off = missile.MissileAnimationData->Advance(dt, missile.Position);
        ResetPlaceCache(missile);
        if (!off) return false;
        if (type.Ballistic) StartCurve(missile.MissileAnimationData->GetMapPositionAt(0));
        missile.MissileAnimationData.reset();
        missile.Route.reset();
        return true;
    }

    void StartCurve(const GlobePoint& from) {
        const float top = GetProjectedValue(type, MaxElevationProperty, missile.Owner);
        missile.BBez =
            MakeDeep<FlightCurve>(type.FreeFalling ? InitStraightFlightCurve(missile.Position, order.point)
                                                   : InitLoftedFlightCurve(from, missile.Position, top, order.point));
    }

    void FollowTarget() {
        if (order.target && !IsOperational(*order.target)) {
            order.target = nullptr;
            missile.IsPardoned = true;  // who else is there was never its target
            AnnounceRoute(missile);     // the others learn of the loss later in their tick
        }
        if (!order.target || StaysAt(*order.target, order.point)) return;
        const GlobePoint aim = LeadTarget(*order.target);
        if (ArePointsNearlyEqual(aim, order.point)) return;
        order.point = aim;
        missile.Route->ResetToPoint(missile.Position);
    }

    // There is nowhere else to meet it then.
    static bool StaysAt(const Unit& target, const GlobePoint& place) {
        return target.Position.vector == place.vector && !IsUnderway(target) &&
               !IsFlyingClass(target.Type->UnitClass) && target.Type->UnitClass != SatelliteClass &&
               !target.MissileAnimationData;
    }

    // Where it will meet the target, unless that way is longer than the one to the target itself.
    GlobePoint LeadTarget(const Unit& target) const {
        auto valueOf = [&](int property) { return GetValueAgainstTarget(type, property, missile, &target, false); };
        const float guidance = valueOf(LeadGuidanceProperty);
        if (guidance <= 0) return target.Position;
        const float speed = std::max(valueOf(SpeedProperty), GetSpeed(*target.Type, target.Owner));
        if (speed <= 0) return target.Position;
        const float targetSpeed = GetSpeed(target);
        GlobePoint aim = target.Position;
        auto predict = [&](float distance) {
            PredictPositionAtSpeed(target, targetSpeed, distance / speed * guidance, aim.vector, aim.height);
        };
        // Mostly the target has gone on as it did when the missile took aim.
        float distance = DistanceKm3DToLocation(missile, order.point);
        predict(distance);
        constexpr float samePlace = 1e-6f;
        if (IsWithinManhattanDistance(aim.vector, order.point.vector, samePlace)) return order.point;

        const float direct = DistanceKm3DToLocation(missile, target.Position);
        constexpr float sameDistance = 0.001f;
        for (int left = 10; left > 0; left--) {
            const float before = std::exchange(distance, DistanceKm3DToLocation(missile, aim));
            if (std::fabs(distance - before) < sameDistance) break;
            if (distance > before && before >= direct) return target.Position;  // it gets away
            predict(distance);
        }
        // Before one that comes at least as fast as a missile flies the guess never settles, but leaps back and forth
        // between the target and the missile: they meet half way.
        const float next = DistanceKm3DToLocation(missile, aim);
        if (next < distance - sameDistance) {
            distance = (distance + next) / 2;
            predict(distance);
        }
        if (distance > direct) return target.Position;
        aim.UpdateMapCoords();
        return aim;
    }

    void Move() {
        if (type.Ballistic) return StepAlongRoute(missile, dt, false);
        // A warhead falls faster than an interceptor flies, which therefore has to go straight to where they meet.
        const Unit* target = order.target;
        const bool falls = target && target->MissileType && target->MissileType->Ballistic;
        const float targetHeight = target && !falls ? target->Position.height : order.point.height;
        float height = missile.Position.height, time = dt;
        if (const float climb = targetHeight - height; climb != 0) {
            const float way = missile.Route->total * KmPerRadian;
            const float flight = Hypotenuse(way, climb);
            time *= way / flight;
            if (type.FreeFalling) time = std::pow(time, 0.75f);
            const float speed = GetProjectedValue(type, SpeedProperty, &missile);
            const float climbed = way > 0 ? speed * time * climb / way : climb;
            height = std::abs(climbed) < std::abs(climb) ? height + climbed : targetHeight;
        }
        StepAlongRoute(missile, time, false);
        missile.Position.height = missile.Route->start.height = height;  // who is told of the route begins there
    }

    void Arrive() {
        if (type.Ballistic) return Detonate(nullptr);
        if (Unit* target = order.target) {
            missile.Position = target->Position;
            ResetPlaceCache(missile);
            constexpr float direct = 1;
            const bool hits = std::ranges::any_of(type.Explosions, [&](const ExplosionType* explosion) {
                return explosion && GetExplosionAffectedRange(type, missile, target, *explosion) <= direct;
            });
            return hits ? ResolveDirectHit(*target, missile) : Detonate(target);
        }
        // Its explosion comes from the head world, which knows where it went off.
        if (!InHeadWorld()) return;
        const float precision = GetProjectedValue(type, PrecisionProperty, &missile);
        if (precision > 0)
            RandomGlobePointNear(precision, Vec3(missile.Position.vector), missile.HeadingNormal, missile.Position);
        ResetPlaceCache(missile);
        Detonate(nullptr);
    }

    void Detonate(Unit* target) { ResolveExplosionDamage(missile, target); }

    Unit& missile;
    UnitOrder& order;
    const MissileType& type;
    float dt;
};

}  // namespace

bool StepMissileFlight(Unit& missile, UnitOrder& order, float dt) { return FlightStep(missile, order, dt).Run(); }

bool FliesOn(Unit& missile, UnitOrder& order, float dt) { return FlightStep(missile, order, dt).OnlyGoesOn(); }
