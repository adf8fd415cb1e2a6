#pragma once

#include "ai/missions/mission.h"

// Tell the plans in a region that is fought over which city to hold or take, whom to attack, or where to fall back.
void PlaceDefencePlans(AIRegionMission& mission, AIStrategy& strategy);
void PlaceInvasionPlans(AIRegionMission& mission, AIStrategy& strategy);
