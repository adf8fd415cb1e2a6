#pragma once

#include "ai/missions/mission_set.h"

// A new mission with its opponent, its weight and the units of both sides, out of the strategy's unit trees.
std::unique_ptr<AIRegionMission> EvaluateRegionMission(const AIMissionSet& set, const AIStrategy& strategy,
                                                       Region& region, bool reachable);
