#pragma once

#include <optional>

#include "ai/plans/plan.h"

// From the candidates: as many primary ones as the composition allows, and one more.
void DrawTargets(AIPlan& plan);
// Turns the chosen targets into orders; true when one was given.
bool EngageChosenTargets(AIPlan& plan);
// A place on the unit's way to the target from which it can open fire.
std::optional<GlobePoint> FindApproachPoint(const Unit& unit, float rangeKm, const Unit& target);
// Those who shoot at the leader from beyond its reach become targets of the whole strategy.
void ReactToAttackers(AIPlan& plan);
// Keeps the specific target for as long as there is a way to get at it.
void ReviewSpecificTarget(AIPlan& plan);
