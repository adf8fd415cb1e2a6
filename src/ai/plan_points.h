#pragma once

#include "ai/plan_record.h"

// Where a plan deploys, waits and attacks from.
void ChoosePoints(AIPlan& plan);
const AIPoint* ChooseDeploymentPoint(AIPlan& plan, int distanceLimit);  // keeps one that it has
void ClearPoints(AIPlan& plan);
// A random place for a unit near the centre, which it is itself when the answer is false. Region -1: any.
bool PlacePointNear(const AIPlan& plan, const UnitType& type, const GlobePoint& centre, int region, GlobePoint& point);

// A place of one of the categories that can stand in for this one.
const AIPoint* CollectAIPointsWithFallback(int player, int category, uint32_t players, bool fullCheck, bool perOwner);
