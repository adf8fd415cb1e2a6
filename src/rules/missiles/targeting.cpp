/*
 * Decides what a missile may be fired at, what it affects and how far it usefully reaches. The
 * fitness tests look at a bit mask of unit classes first and then at the listed target types; a
 * null target is a point on the map and is judged by PointBit. CanBeUsedAgainstUnit adds the
 * launch and elevation rules, GetValueAgainstTarget builds on it, and GetEngagementRange takes the
 * way flown while turning off the range it gets from there. The elevation rule hangs on a switch
 * held per thread, which AnyElevation turns off while it lives.
 */
#include "rules/missiles/targeting.h"

#include <algorithm>
#include <cmath>

#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"

constexpr uint32_t PointBit = ClassBit(AbstractPositionClass);
// What a missile against points can't hit: it isn't on the surface.
constexpr uint32_t AwayFromSurface = ClassBit(SubwaterClass) | ClassBit(AirborneClass) | ClassBit(MissileClass) |
                                     ClassBit(HighMissileClass) | ClassBit(SatelliteClass);

// Specific targets add their classes, so a class test says yes as soon as one type of that class
// can be attacked. With an empty mask and one airborne type listed, CanHitAirborne is true, yet
// CanBeUsedAgainstType still refuses other airborne types.
static uint32_t ClassesOf(const MissileType& type) {
    uint32_t classes = type.CanBeUsedAgainst;
    for (const UnitTypeCountNode& target : type.SpecificTargets) classes |= ClassBit(target.type->UnitClass);
    return classes;
}

bool CanBeUsedAgainstClass(const MissileType& type, int unitClass) { return ClassesOf(type) & ClassBit(unitClass); }
bool CanBeUsedAgainstClassMask(const MissileType& type, uint32_t classes) { return ClassesOf(type) & classes; }
bool CanHitAirborne(const MissileType& type) { return CanBeUsedAgainstClass(type, AirborneClass); }
bool CanHitMissiles(const MissileType& type) {
    return CanBeUsedAgainstClassMask(type, ClassBit(MissileClass) | ClassBit(HighMissileClass));
}

// Reads the bits, while ClassesOf walks the list; the two must describe the same targets or the
// class and type tests disagree.
static bool IsSpecificTarget(const MissileType& type, const UnitType& target) {
    return type.SpecificTargetBits[GetGlobalTypeIndex(target)];
}

// The class is the target's present one; its type tells whether it belongs to the surface.
static bool CanBeUsedAgainst(const MissileType& type, int unitClass, const UnitType& target) {
    if (type.CanBeUsedAgainst & ClassBit(unitClass)) return true;
    // A missile against points also takes units that stand on the surface, without a bit for their
    // class. The type's own class counts here, so an airborne type is refused by this line even
    // while its present class is another.
    if (type.CanBeUsedAgainst & PointBit && !(AwayFromSurface & ClassBit(target.UnitClass))) return true;
    return IsSpecificTarget(type, target);
}

bool CanBeUsedAgainstType(const MissileType& type, const UnitType* target) {
    return target ? CanBeUsedAgainst(type, target->UnitClass, *target) : type.CanBeUsedAgainst & PointBit;
}

bool CanBeUsedAgainstUnit(const MissileType& type, const Unit& launcher, const Unit* target) {
    const bool fits =
        target ? CanBeUsedAgainst(type, GetEffectiveClass(*target), *target->Type) : type.CanBeUsedAgainst & PointBit;
    // A point counts as height 0, so a minimum elevation above 0 rules points out unless the
    // elevation check is off.
    return fits && IsWithinElevation(type, launcher, target, target ? target->Position.height : 0);
}

// Tests Affects, not CanBeUsedAgainst, and ignores elevation. PointBit doesn't extend to surface
// units here: they need their own class bit or a place among the specific targets.
bool CanAffectUnit(const MissileType& type, const Unit* target) {
    if (!target) return type.Affects & PointBit;
    return type.Affects & ClassBit(GetEffectiveClass(*target)) || IsSpecificTarget(type, *target->Type);
}

static thread_local bool ElevationCheckEnabled = true;

// Keeping the outer value makes nesting work: an inner object puts back false, and the outermost
// puts back true. They must end in reverse order on the thread that made them.
AnyElevation::AnyElevation() : m_outer(ElevationCheckEnabled) { ElevationCheckEnabled = false; }
AnyElevation::~AnyElevation() { ElevationCheckEnabled = m_outer; }

static const Unit* LauncherOf(const Unit& missile) { return missile.MissileType ? missile.Host : nullptr; }

// A missile in flight has left the water already.
static bool CanLeaveWater(const MissileType& type, const Unit& launcher) {
    return LauncherOf(launcher) || type.SubwaterLaunch || GetEffectiveClass(launcher) != SubwaterClass;
}

bool IsWithinElevation(const MissileType& type, const Unit& launcher, const Unit* target, float height) {
    // Turned off, this skips the water rule too. GetValueAgainstTarget therefore asks
    // CanLeaveWater itself and still gives -1 for a submerged launcher whose missile can't start
    // there.
    if (!ElevationCheckEnabled) return true;
    if (!CanLeaveWater(type, launcher)) return false;
    return height <= GetProjectedValue(type, MaxElevationProperty, launcher, target) &&
           height >= GetProjectedValue(type, MinElevationProperty, launcher, target);
}

float GetValueAgainstTarget(const MissileType& type, int property, const Unit& launcher, const Unit* target,
                            bool check) {
    if (check && !CanBeUsedAgainstUnit(type, launcher, target)) return -1;
    return CanLeaveWater(type, launcher) ? GetProjectedValue(type, property, launcher, target) : -1;
}

// A moving launcher gives up the way that the missile flies while it turns towards its target.
static bool PaysForTurn(const UnitType& launcher) {
    return launcher.UnitClass != GroundClass && launcher.UnitClass != SatelliteClass && launcher.Speed > 0;
}

static bool FliesToTarget(const MissileType& type) {
    return type.DrawStyle != MissileType::DrawLaser && type.DrawStyle != MissileType::DrawWave &&
           type.DrawStyle != MissileType::DrawPassiveWave;
}

// The way flown while turning through the attack angle, plus 5%: speed 2, angle 90 and turn speed
// 30 give 2 * 3 * 1.05 = 6.3. A turn speed of 0 costs nothing and would otherwise divide by zero.
static float TurnAllowance(const MissileType& type, float speed) {
    return type.TurnSpeed > 0 ? speed * (type.AttackAngle / type.TurnSpeed) * 1.05f : 0;
}

// Given both units, `force` has no effect and `check` decides whether the target is tested. If
// either is missing, the range against a point is used, which needs `force` or a launcher that may
// fire at points.
float GetEngagementRange(const MissileType& type, const Unit* launcher, const Unit* target, bool force, bool check) {
    float range = -1;
    if (target && launcher) {
        range = GetValueAgainstTarget(type, RangeProperty, *launcher, target, check);
        if (range <= 0) return range;
    } else if (force || (launcher && CanBeUsedAgainstUnit(type, *launcher, nullptr))) {
        range = GetProjectedValue(type, RangeProperty, launcher);
    } else {
        return -1;
    }
    if (type.Ballistic || !FliesToTarget(type) || (launcher && !PaysForTurn(*launcher->Type))) return range;
    // The target needs no second test here. The allowance may exceed the range, so results below 0
    // other than -1 occur.
    float speed = target && launcher ? GetValueAgainstTarget(type, SpeedProperty, *launcher, target, false)
                                     : GetProjectedValue(type, SpeedProperty, launcher);
    return range - TurnAllowance(type, speed);
}

float GetEngagementRangeForUnitType(const MissileType& type, int player, const UnitType& unitType, const Unit* target,
                                    bool force) {
    // With a type instead of a unit there is no depth or height to test, and a given target isn't
    // checked for fitness; just a point needs its bit.
    if (!target && !force && !(type.CanBeUsedAgainst & PointBit)) return -1;
    auto valueOf = [&](int property) {
        return target ? GetProjectedValue(type, property, &unitType, player, target)
                      : GetProjectedValue(type, property, &unitType, player);
    };
    float range = valueOf(RangeProperty);
    if ((target && range <= 0) || type.Ballistic || !FliesToTarget(type) || !PaysForTurn(unitType)) return range;
    return range - TurnAllowance(type, valueOf(SpeedProperty));
}

float GetEffectiveRange(const MissileType& type, const UnitType* unitType) {
    float range = GetFullyImprovedValue(type, RangeProperty, unitType);
    if (type.Ballistic || (unitType && !PaysForTurn(*unitType))) return range;
    return range - TurnAllowance(type, GetFullyImprovedValue(type, SpeedProperty, nullptr));
}

void GetFlightProgress(const MissileType& type, float fraction, const FlightCurve* profile, float& progress,
                       float& share) {
    // Here `share` is scaled, not replaced: 0.8 at a quarter of the way becomes 0.6. The plain
    // ballistic case below squares the factor and gives 0.45.
    if (!type.Ballistic) {
        progress = fraction;
        share *= 1 - fraction;
        return;
    }
    float flown = std::min(fraction, 1.0f);
    if (!profile) {
        progress = flown;
        share *= (1 - flown) * (1 - flown);
        return;
    }
    // A cubic Bezier curve through the profile's four control points. The weights add up to 1, so
    // the flight begins at the first point and ends at the last. The power slows the start:
    // halfway, u is about 0.42.
    float u = std::pow(flown, 1.25f), v = 1 - u;
    float weights[4] = {v * v * v, 3 * v * v * u, 3 * v * u * u, u * u * u};
    progress = share = 0;
    for (int i = 0; i < 4; i++) {
        progress += weights[i] * profile->heights[i].t;
        share += weights[i] * profile->heights[i].height;
    }
}
