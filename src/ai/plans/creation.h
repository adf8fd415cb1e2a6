#pragma once

#include "ai/plans/plan.h"

// Units that a plan gets from the player's reserve. These wait until the world is lent to them.

// Without `force` only when they complete the plan. The pending types are used up either way.
void CreatePendingUnits(AIPlan& plan, bool force);
// `hosted`: inside a member. False when the plan has no place to deploy.
bool CreateUnitAtDeployment(AIPlan& plan, UnitType& type, bool hosted);

struct SatelliteOrbit {
    GlobePoint over;  // it comes past here
    Vec3 normal{0, 0, 1};
};
struct UnitPlacing {
    GlobePoint point;
    Unit* follow = nullptr;
    Unit* host = nullptr;
    SatelliteOrbit orbit{};  // for a satellite
    std::vector<UnitType*> companions{};
};
// The units as the reference world will get them, the one of the type first; none when they were refused.
std::vector<Unit*> CreateFromReserve(int player, UnitType& type, const UnitPlacing& placing);
