#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <vector>

#include "core/color.h"
#include "core/geometry/globe.h"
#include "state/units/questions.h"
#include "state/units/unit.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"

struct ExplosionType;
struct MissileType;
struct Region;
struct Route;
struct Technology;
struct Unit;
struct UnitType;
struct WeaponConfig;

// For all that shows orders or asks for more: what is asked for, if not yet confirmed. A tick reads `CurrentOrder`.
inline const OrderList& GetLatestOrders(const Unit& unit) {
    return unit.PendingOrders ? *unit.PendingOrders : unit.CurrentOrder;
}

Unit* FindUnitAtMapPoint(float mapX, float mapY);  // within a kilometre

std::string GetDisplayName(const Unit& unit);
std::string GetNameKey(const Unit& unit);

bool IsShip(const Unit& unit);             // or submarine
bool MovesByItself(const UnitType& type);  // in this form, and keeps to no orbit
// The points of its patrols are then told from the host.
bool PatrolTravelsWith(const Unit& unit, const Unit* host);
inline const Unit* GetPatrolBase(const Unit& unit, const Unit* host) {
    return PatrolTravelsWith(unit, host) ? host : nullptr;
}

float GetFullPower(const Unit& unit);
float GetFullRange(const Unit& unit);
float GetSpeed(const Unit& unit);       // of a satellite that of its orbit
float GetMarchSpeed(const Unit& unit);  // a leader keeps to the slowest of its group
float GetBoardTolerance(const Unit& unit, const Unit& other);
float GetBoardTolerance(const UnitType& type, const UnitType& other);

float GetSignedHeadingAngleTo(const Unit& unit, const Vec3& vector);  // negative on the left
float GetHeadingCosineTo(const Unit& unit, const Unit& other);
float GetDistancePerTime(const Unit& unit, float time);  // an angle

constexpr float TickTime = 0.0025f;  // the game time of a tick
int32_t TimeToTicks(float time);
bool IsTickOfPhase(int phase);  // one tick of 17, to spread work

// ---- Orders and where they lead ----
Unit* GetAttackTarget(const Unit& unit);
const UnitOrder* GetDestination(const Unit& unit, GlobePoint& point);
const UnitOrder* GetPlannedDestination(const Unit& unit, GlobePoint& point);
const UnitOrder* GetNextWaypoint(const Unit& unit, GlobePoint& point);
int GetDestinationTerritoryOwner(const Unit& unit);
Region* GetDestinationRegion(const Unit& unit);
Region* GetLaunchTargetRegion(const Unit& unit);
const PatrolPoint* FindNearestPatrolPoint(const Unit& unit);
const PatrolPoint* GetNextPatrolPoint(const Unit& unit);
bool IsOnPatrolRoute(const Unit& unit);

bool MayBeDestroyedByOwner(const Unit& unit);  // at once, or by an order that takes its time
bool IsNavalAgainstGround(const Unit& unit, const Unit& other);
bool HidesOwnershipFrom(const Unit& unit, int player);  // the player can't tell whose it is

Color GetDrawColor(const Unit& unit);  // the owner's, turning into the besieger's during a siege

// ---- Estimates ----
Unit* ChooseBestAttacker(const Unit* target, const std::vector<Unit*>& candidates, bool checkReach,
                         bool checkEngageRange);
float EstimateTimeToStrike(const Unit& unit, const Unit& target, const MissileType& missile, float range, float delay);
// Of a landing, or of a meeting at the shore. A ship goes no further than to where the shore comes within its reach.
struct WayOverShore {
    float atSea = 0, ashore = 0;  // radians
};
WayOverShore MeasureWayOverShore(const Route& route);
int32_t EstimateRendezvousTicks(const Unit& unit, const Unit& other, const Route& route);  // the other comes
int32_t EstimateFlightTicks(const Unit& unit, const Unit& other, const Route& route);      // the other's part
int32_t EstimateRouteTicks(const Unit& unit, const Unit& other, const Route& route);
// Places on both sides of a course, the outermost ones first, one in the middle if their count is odd.
float GetSpreadOffset(int32_t place, int32_t count, float width);
