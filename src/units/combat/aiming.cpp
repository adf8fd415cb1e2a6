/*
 * Works out where a unit's head and turret should point and turns them there step by step.
 * Launches are recorded with their tick and point; drawing takes the next one due, or else the
 * attack order, as its aim. One mutex guards the launch lists of all units.
 */
#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/threads/world_slot.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/movement/launch_animation.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

// Heads and turrets of models turn toward what the unit shoots at.

// Shots are noted while others are drawn.
static std::mutex LaunchesInUse;

// Past launches are dropped from the front, so records are expected in order of their ticks. The
// point is copied while the lock is held, because the record may be gone afterwards.
static bool FindNextLaunch(Unit& unit, int64_t tick, GlobePoint& point, int64_t& due) {
    const std::scoped_lock lock(LaunchesInUse);
    std::list<LaunchRecord>& launches = unit.DrawState.launches;
    while (!launches.empty() && launches.front().key < tick) launches.pop_front();
    if (launches.empty()) return false;
    point = launches.front().point;
    due = launches.front().key;
    return true;
}

static bool FindAimPoint(Unit& unit, GlobePoint& point, int64_t& due) {
    const int64_t tick = CurrentWorldTick();
    if (FindNextLaunch(unit, tick, point, due)) return true;
    const UnitOrder* attack = FindOrderOfKindAnyList(unit, otAttack);
    if (!attack) return false;
    // An owned unit aims at where its owner sees the target, not at where it really is.
    point = attack->target && unit.Owner >= 0 ? GetSeenPosition(*attack->target, unit.Owner) : attack->point;
    constexpr int64_t inNoHurry = 10000;
    // So far off that the time left doesn't speed up the turn in StepAimAngles.
    due = tick + inNoHurry;
    return true;
}

int64_t ComputeAimAngles(Unit& unit, float& headAngle, float& turretAngle, float dt) {
    GlobePoint point;
    int64_t due = CurrentWorldTick();
    headAngle = unit.DrawState.HeadTurnAngle;
    turretAngle = unit.DrawState.TurrelTurnAngle;
    if (!FindAimPoint(unit, point, due)) {
        const WorldState* world = GetCurrentWorld();
        if (world && !world->isHead && unit.Route && !unit.Route->steps.empty()) {
            // With nothing to aim at, a unit under way eases back toward zero. The power makes
            // this independent of the step length: a dt of 100 leaves about 0.905 of the angle, in
            // one step or in many.
            headAngle *= std::pow(0.999f, dt);
            turretAngle *= std::pow(0.999f, dt);
        }
        return due;
    }
    if (unit.Type->FixedRotationAngle) {
        const Vec3 north{0, 0, 1}, course = NormalizeVec3(CrossVec3(unit.Position.vector, point.vector));
        headAngle = AngularDistance(north, course);
        // The angle has no side of its own; the unit's position tells which way round it goes.
        if (DotVec3(CrossVec3(north, course), unit.Position.vector) < 0) headAngle = -headAngle;
    } else {
        headAngle = GetSignedHeadingAngleTo(unit, point.vector);
    }
    float distance = DistanceKmToLocation(unit, point);
    // Positive when the unit is the higher one; at distance 0 the turret stays level instead of
    // dividing by zero.
    turretAngle = distance > 0 ? std::atan((unit.Position.height - point.height) / distance) : 0;
    return due;
}

// The remainder picks the shorter way round: from 3 to -3 the gap is 0.28, not -6, so a step of
// 0.1 gives 3.1.
static float TurnToward(float angle, float target, float step) {
    float gap = std::remainder(target - angle, 2 * Pi);
    return std::remainder(std::fabs(gap) <= step ? target : angle + std::copysign(step, gap), 2 * Pi);
}

void StepAimAngles(Unit& unit, float dt) {
    float head, turret;
    const int64_t left = ComputeAimAngles(unit, head, turret, dt) - CurrentWorldTick();
    float& headNow = unit.DrawState.HeadTurnAngle;
    float& turretNow = unit.DrawState.TurrelTurnAngle;
    // When nothing is pending, 2 * Pi exceeds each possible gap, so the angles are taken over at
    // once.
    float step = left > 0 ? 10 * Pi * dt : 2 * Pi;
    // Faster if need be: a gap of 3 with 10 ticks left asks for at least 0.3. The turret shares
    // the step found for the head.
    if (left > 0) step = std::max(step, std::fabs(std::remainder(head - headNow, 2 * Pi)) / float(left));
    headNow = TurnToward(headNow, head, step);
    turretNow = TurnToward(turretNow, turret, step);
}

// False means that the point is only the unit's own position, raised by the terrain height.
bool GetLaunchPoint(const Unit& launcher, int launchIndex, const GlobePoint& target, GlobePoint& point) {
    if (launchIndex >= 0 && FindModelLaunchPoint(launcher, launchIndex, target, point)) return true;
    point = launcher.Position;
    point.height += GetTerrainHeight(launcher);
    return false;
}

void RecordLaunchAtPoint(Unit& launcher, int64_t tick, const GlobePoint& point) {
    const std::scoped_lock lock(LaunchesInUse);
    std::list<LaunchRecord>& launches = launcher.DrawState.launches;
    // Only drawing takes them out, and not every unit is drawn.
    constexpr size_t most = 32;
    // The oldest record gives way.
    if (launches.size() >= most) launches.pop_front();
    launches.push_back({tick, point});
}

// Aims at the point in the missile's own attack order; without one nothing is recorded. The lock
// is left to RecordLaunchAtPoint, as a std::mutex must not be taken twice by one thread.
void RecordLaunchFromOrder(Unit& launcher, int64_t tick, const Unit& missile) {
    if (const UnitOrder* attack = FindOrderOfKind(missile, otAttack))
        RecordLaunchAtPoint(launcher, tick, attack->point);
}
