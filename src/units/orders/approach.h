#pragma once

struct GlobePoint;
struct MissileType;
struct Unit;
struct UnitOrder;
struct UnitType;

// What the handlers of orders use to bring a unit to its target.

struct ApproachPlan {
    float stopMargin = 0;  // angles
    float tolerance = 0;
    float toleranceLimit = 0;
    bool stopWhenUnchanged = false;
};
// Plans the way to an order's point; true when the order is finished.
bool PlanApproachRoute(Unit& unit, UnitOrder& order, const ApproachPlan& plan, float dt, bool notify);
// Leads a ship to where nothing but water lies between it and the point; false when there is no such way.
bool PlanWayRoundLand(Unit& unit, const GlobePoint& point, float stopMargin);

bool AimBeforeFiring(Unit& unit, float dt, const UnitOrder& order);  // true when ready
bool RequestMoveStateSwitch(Unit& unit);                             // into a form that moves

bool IsStraightMoveConnected(const Unit& unit, const GlobePoint& destination, const MissileType& missile);
bool TryMissileSplit(Unit& missile, float dt);  // true when it split
bool CanFollow(const Unit& unit, const Unit& other);
bool IsImmobileSurfaceType(const UnitType& type);
bool HasProducer(const UnitType& type);
