#pragma once

#include <cstdint>

struct GlobePoint;
struct Unit;
struct UnitOrder;
struct UnitType;
struct Vec3;

// From the outermost carrier. A satellite that circles the earth measures from the track that it passes over.
float AngleToPointFromTop(const Unit& unit, const GlobePoint& point);
float DistanceKmToPointFromTop(const Unit& unit, const GlobePoint& point);

// How far units get, and how long it takes.
float GetUsableFlightRange(const Unit& unit);
float GetCombatRadius(const Unit& unit);
bool CanReachAndReturnToHost(const Unit& unit, const Vec3& point);
bool CanReachAndReturnWithExtra(const Unit& unit, float extraKm);
// With the last of its fuel.
bool CanReachHost(const Unit& aircraft);
bool CanFlyTo(const Unit& aircraft, const Unit& host);
bool CanReachWithinRange(const Unit& unit, float rangeKm, const GlobePoint& target);
int32_t GetTicksToCover(const Unit& unit, float leg);
float EstimateOrderTime(const Unit& unit, const UnitOrder& order);

// Which type can strike the target, or the point without one: the unit's own or that of something aboard.
struct StrikeSearch {
    bool includeHosted = true;
    bool requireStock = true;
    bool checkMinRange = false;
    bool tryOtherConfigs = false;
};
UnitType* FindStrikeCapableType(const Unit& unit, const Unit* target, const GlobePoint& point,
                                const StrikeSearch& search);
UnitType* FindStrikeCapableTypeInAttackState(const Unit& unit, const Unit* target, const GlobePoint& point,
                                             const StrikeSearch& search);
UnitType* FindStrikeCapableTypeWithApproach(const Unit& unit, const Unit* target, const GlobePoint& point);

// Where head and turret should point, and the tick by which they should.
int64_t ComputeAimAngles(Unit& unit, float& headAngle, float& turretAngle, float dt);
// Whoever was sent there with others had a place of his own, up to so far away.
const UnitOrder* FindNearbyWaypoint(const Unit& unit, const GlobePoint& point, float spreadKm = 0);

struct FlightCurve;
FlightCurve InitStraightFlightCurve(const GlobePoint& from, const GlobePoint& to);
// The missile has come from its launcher to `start`, where the curve begins.
FlightCurve InitLoftedFlightCurve(const GlobePoint& launcher, const GlobePoint& start, float height,
                                  const GlobePoint& target);
