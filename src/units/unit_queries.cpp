/*
 * Answers questions about units from their present state: where they head and how fast, who may
 * see their owner, and in which colour and under which name they are shown. Directions are
 * compared as normals of great circles, so angles between normals are angles of turning. The
 * colour asks first whether the owner is hidden, so that it doesn't give him away.
 */
#include "units/unit_queries.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/movement/motion.h"
#include "units/sieges/siege.h"

bool IsShip(const Unit& unit) { return IsShipClass(unit.Type->UnitClass); }

// A heading is the normal of the great circle along which the unit moves.
static Vec3 HeadingToward(const Unit& unit, const Vec3& vector) {
    // Needs a target neither at the unit's own place nor opposite it on the globe, where the cross
    // product vanishes.
    return NormalizeVec3(CrossVec3(unit.Position.vector, vector));
}

float GetSignedHeadingAngleTo(const Unit& unit, const Vec3& vector) {
    Vec3 wanted = HeadingToward(unit, vector);
    float angle = AngularDistance(unit.HeadingNormal, wanted);
    // At (0,0,1), heading for +x gives the normal +y, and a target toward +y gives -x. Their cross
    // product points outward along the position, so this quarter turn to the left comes out
    // negative.
    return DotVec3(CrossVec3(unit.HeadingNormal, wanted), unit.Position.vector) > 0 ? -angle : angle;
}

float GetHeadingCosineTo(const Unit& unit, const Unit& other) {
    return DotVec3(unit.HeadingNormal, HeadingToward(unit, other.Position.vector));
}

float GetDistancePerTime(const Unit& unit, float time) {
    return unit.Type->CanHangInTheAir ? 0 : GetSpeed(*unit.Type, unit.Owner) * time * RadiansPerKm;
}

int32_t TimeToTicks(float time) { return int32_t(std::lround(time * 400)); }

bool IsTickOfPhase(int phase) {
    constexpr int phases = 17;
    // Phases run from 0 to 16. Phase 3 has its turn at ticks 3, 20, 37 and so on.
    return CurrentWorldTick() % phases == phase;
}

bool MovesByItself(const UnitType& type) { return type.Speed > 0 && type.UnitClass != SatelliteClass; }

bool PatrolTravelsWith(const Unit& unit, const Unit* host) {
    return (unit.AutoFlags & PatrolFollowsCarrier) && host && MovesByItself(*host->Type);
}

float GetFullPower(const Unit& unit) { return GetPowerForUnit(*unit.Type, unit); }
float GetFullRange(const Unit& unit) { return GetRangeForUnit(*unit.Type, unit); }

constexpr float GeostationaryHeight = 35786;
bool IsGeostationaryHeight(const GlobePoint& point) { return point.height >= GeostationaryHeight; }
bool IsSatellite(const Unit& unit) { return unit.Type->UnitClass == SatelliteClass; }
bool IsGeostationary(const Unit& unit) { return IsGeostationaryHeight(unit.Position); }

float GetSpeed(const Unit& unit) {
    if (unit.Type->UnitClass != SatelliteClass) return GetSpeed(*unit.Type, unit.Owner);
    if (IsGeostationary(unit)) return 0;
    constexpr float earthRadius = 6400;
    float radius = unit.Position.height + earthRadius;
    // The closing earthRadius / radius brings the speed in orbit down to that of the point
    // beneath. At a height of 400 the radius is 6800 and the result about 6444.
    return std::sqrt(39.353f / radius) * 0.25f * 100000 * 3.6f / radius * earthRadius;
}

float GetMarchSpeed(const Unit& unit) {
    // Followers keep their own speed, so one that is faster than the group can catch up.
    return unit.Group && unit.Group->leader == &unit ? unit.Group->speed : GetSpeed(unit);
}

float GetBoardTolerance(const UnitType& type, const UnitType& other) {
    if (!CurrentMap) return MapSettings().BOARD_TOLERANCE;
    bool onGround = type.UnitClass == GroundClass && other.UnitClass == GroundClass;
    return onGround ? CurrentMap->GROUND_BOARD_TOLERANCE : CurrentMap->BOARD_TOLERANCE;
}
float GetBoardTolerance(const Unit& unit, const Unit& other) { return GetBoardTolerance(*unit.Type, *other.Type); }

bool MayBeDestroyedByOwner(const Unit& unit) {
    // A negative BesiegedSince means no siege. A SelfDestructTime of 0 still allows destruction,
    // only a negative one forbids it.
    return !unit.City && unit.BesiegedSince < 0 && unit.Type->SelfDestructTime >= 0;
}

bool IsNavalAgainstGround(const Unit& unit, const Unit& other) {
    int unitClass = unit.Type->UnitClass;
    return IsShipClass(unitClass) && other.Type->UnitClass == GroundClass;
}

bool HidesOwnershipFrom(const Unit& unit, int player) {
    if (!unit.Type || !unit.Type->HideOwnership || player < 0 || player == unit.Owner || unit.power <= 0) return false;
    // Permanent allies see the owner even where the type hides from allies; other allies only
    // where it doesn't.
    if (IsPermanentAllyOf(player, unit.Owner)) return false;
    return unit.Type->HiddenFromAllies || !IsAlliedWith(player, unit.Owner);
}

Color GetDrawColor(const Unit& unit) {
    constexpr Color neutral{0.75f, 0.75f, 0.75f, 1}, besiegedByNobody = Rgb(149, 149, 149);
    if (unit.Owner < 0 || HidesOwnershipFrom(unit, LocalPlayer)) return neutral;
    const Color& own = PlayerTable[unit.Owner].CurrentColor;
    if (unit.BesiegedSince < 0) return own;
    int besieger = FirstPlayerOfMask(GetBesiegerMask(unit, false));
    if (unit.City && IsTaken(unit)) return besieger < 0 ? neutral : PlayerTable[besieger].CurrentColor;
    float turn = float(UITick % 360) / 360;
    // The fourth power makes the colour turn slowly at first, then quickly: at tick 180 of 360 it
    // is about a fifth of the way, near tick 303 wholly the besieger's, and at 360 the owner's
    // again.
    return LerpColor(own, besieger < 0 ? besiegedByNobody : PlayerTable[besieger].CurrentColor,
                     std::fabs(std::sin(turn * turn * turn * turn * Pi)));
}

std::string GetDisplayName(const Unit& unit) {
    if (unit.City) return unit.City->ShownName;
    if (!unit.OwnName.Empty()) return unit.OwnName.c_str();
    return unit.Type->Tech ? unit.Type->Tech->localizedName : unit.Type->Name;
}

// Taken from the base state, so that the key stays the same when the unit changes its state.
std::string GetNameKey(const Unit& unit) { return unit.City ? unit.City->Name : GetBaseStateType(*unit.Type)->Name; }
