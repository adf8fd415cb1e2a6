/*
 * Puts a launched missile into the current world and decides where it flies. LaunchMissile first
 * notes the attack on the target, then fixes the aim, constructs the missile, builds its
 * trajectory and enters it in the world's list and hash. For ballistic types the aim runs through
 * AimBallistic, which leads a target that gets away and then scatters the point by precision;
 * others fly at the point they were given. Counting the target and posting the event happen in the
 * head world alone.
 */
#include "units/hosting/launch.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/scripts.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/movement/motion.h"
#include "units/tick/reactions.h"
#include "units/tick/step_tools.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

// The leader's movement counts if it is underway, otherwise the target's own. A mover that may be
// stopped and is blocked on the way to its route's end counts as staying.
static bool GetsAway(const Unit& target) {
    const Unit& leader = GetPathfinder(target);
    const Unit& goes = IsUnderway(leader) ? leader : target;
    return IsUnderway(goes) && (!MayBeStopped(goes) || !IsMoveBlocked(goes, goes.Position, goes.Route->end));
}

// Where a ballistic missile meets a target that moves: the last place on its way that is in range.
static Vec3 LeadTarget(const Unit& launcher, const MissileType& type, const Unit& target, const Vec3& place,
                       float distance, float delay) {
    const float speed = GetProjectedValue(type, SpeedProperty, &launcher);
    if (speed <= 0 || !GetsAway(target)) return place;
    const float range = GetProjectedValue(type, RangeProperty, &launcher);
    const float targetSpeed = GetSpeedForUnit(*target.Type, target);
    Vec3 met = place;
    for (int i = 0; i < 10; i++) {
        // Each pass turns the last distance into a flight time: distance 1000, speed 500 and delay
        // 1 look 3 ahead. Dividing by the greater speed keeps a target that outruns the missile
        // from stretching that time.
        const Vec3 predicted = PredictMarch(target, delay + distance / std::max(speed, targetSpeed));
        distance = DistanceKmToPoint(launcher, predicted);
        // An out-of-range prediction ends the search, and met keeps the last one in range, or the
        // given place if the first fails already.
        if (range < distance) break;
        met = predicted;
    }
    return met;
}

static GlobePoint AimBallistic(const Unit& launcher, const MissileType& type, const GlobePoint& point,
                               const Unit* target, float distance, float delay) {
    GlobePoint aim = point;
    if (target) aim.SetFromVector(LeadTarget(launcher, type, *target, point.vector, distance, delay));
    const Unit& shooter = launcher.MissileType && launcher.Host ? *launcher.Host : launcher;
    const bool leavesWater =
        &shooter != &launcher || type.SubwaterLaunch || GetEffectiveClass(shooter) != SubwaterClass;
    const float precision = leavesWater ? GetProjectedValue(type, PrecisionProperty, shooter, target) : -1;
    constexpr float hitsMissiles = 2;
    // A precision of 1.5 scatters the aim around a ship but leaves it exact against a missile;
    // zero and -1 leave it exact for both.
    if ((target && target->MissileType && precision < hitsMissiles) || precision <= 0) return aim;
    RandomGlobePointNear(precision, Vec3(aim.vector), launcher.HeadingNormal, aim);
    return aim;
}

Unit* LaunchMissile(Unit* launcher, MissileType* type, const GlobePoint& target, Unit* targetUnit, Unit* aimedUnit,
                    float distance, int missileNumber, int launchMode) {
    if (!launcher) return nullptr;
    launcher->InactiveTime = 0;
    if (targetUnit) {
        if (launcher->Type->UnitClass != GroundClass)
            SpreadAttackNotice(*launcher, *targetUnit, targetUnit);
        else if (!targetUnit->MissileType)
            NoteAttacker(*targetUnit, *launcher, nullptr);
    }
    const GlobePoint aim = type->Ballistic ? AimBallistic(*launcher, *type, target, targetUnit, distance,
                                                          GetTimeOnLauncher(*launcher, missileNumber))
                                           : target;
    Unit* missile = ConstructMissile(type, launcher, launchMode, aim, targetUnit, aimedUnit, nullptr);
    // The missile may resolve to a unit that is known already, and the steps below have to work on
    // that one.
    if (Unit* known = ResolveDummyUnit(missile)) missile = known;
    BuildLaunchTrajectory(*missile, missileNumber);

    WorldState& world = *GetCurrentWorld();
    world.missiles.push_front({missile, 0});
    HashMissile(world, missile);
    if (!world.isHead) return missile;
    if (targetUnit) CountAsTarget(*targetUnit);
    if (!launcher->MissileType) PostLaunchEvent(*launcher, *missile, targetUnit, aim.mapX, aim.mapY);
    return missile;
}
