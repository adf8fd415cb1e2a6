#pragma once

#include "ai/plans/plan.h"

struct AIPlacement;

// Where a plan deploys, waits and attacks from.
void ChoosePoints(AIPlan& plan);
const AIPoint* ChooseDeploymentPoint(AIPlan& plan, int distanceLimit);  // keeps one that it has
const AIPlacement& DrawPatrolType(const AIGroupComposition& composition);
void ClearPoints(AIPlan& plan);
// A random place for a unit near the centre, or else the centre. Region -1: any.
GlobePoint PlacePointNear(const AIPlan& plan, const UnitType& type, const GlobePoint& centre, int region);
