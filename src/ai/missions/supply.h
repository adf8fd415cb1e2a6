#pragma once

#include "ai/missions/forces.h"
#include "state/unit_type_list.h"

// Leaves in every mission the requests for the members that it can get. Gives the types that could produce what waits
// in the reserve for lack of a producer.
UnitTypeCountList MatchMissionSupplies(AIMissionSet& set, const AIStrategy& strategy, const AvailableForces& forces);
