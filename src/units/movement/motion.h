#pragma once

#include "core/geometry/globe.h"

struct Unit;
struct UnitType;

// How units move. Times are game time, distances km unless they say otherwise.
void SetPosition(Unit& unit, const GlobePoint& place);  // at the height that it has
void SetPositionFromVector(Unit& unit, const Vec3& vector);
// One step along the route. With groupHold a unit that leads its group waits for the others.
void StepAlongRoute(Unit& unit, float dt, bool groupHold);
// Puts a ballistic missile that is underway where its curve is after what it has flown.
void PlaceOnFlightCurve(Unit& missile);
void StepHeadingTurn(Unit& unit, float dt);
void StepAimAngles(Unit& unit, float dt);
// The height after a step; false while a missile that follows its route has none.
bool StepElevation(const Unit& unit, float dt, float speed, float& height);

// Where the unit will be.
void PredictPosition(const Unit& unit, float time, Vec3& vector, float& height);
void PredictPositionAtSpeed(const Unit& unit, float speed, float time, Vec3& vector, float& height);  // its own, known
void PredictPositionVector(const Unit& unit, float time, Vec3& vector);
// The same for a longer while: who follows in formation goes where its leader goes, and a leader waits for the others.
Vec3 PredictMarch(const Unit& unit, float time);
const Unit& GetPathfinder(const Unit& unit);  // that leader, or the unit itself
void PredictHeading(const Unit& unit, float time, Vec3& heading, float& tilt);

// Points that the unit can't turn onto, because they lie inside one of its turning circles.
bool IsInTurnCircle(const Unit& unit, const Vec3& point, float distance);
bool IsInTurnCircleWithRate(const Unit& unit, const Vec3& point, float distance, float turnRate);

// ---- What the handlers of orders use ----
float GetElevationAhead(const Unit& unit, float distanceAhead);
float GetDesiredElevation(const Unit& unit);
void SnapToWater(Unit& unit);
// Ships that came onto land go to the nearest water that doesn't lie behind the place on the map.
void MoveToNearestWater(Unit& unit, float mapX, float mapY);
void UpdateMedium(Unit& unit);
bool IsSatellite(const Unit& unit);
bool IsGeostationary(const Unit& unit);
bool IsGeostationaryHeight(const GlobePoint& point);
void ChangeType(Unit& unit, UnitType* type);  // keeps hit points and stock in proportion
// Where a missile leaves the launcher; true when the model told it.
bool GetLaunchPoint(const Unit& launcher, int launchIndex, const GlobePoint& target, GlobePoint& point);
