#pragma once

#include <optional>

#include "ai/missions/mission.h"

struct MissionPoint {
    GlobePoint point;
    int region = -1;
    Vec3 orbitNormal{0, 0, 1};  // for a satellite
};

// Where the requested unit is to serve the mission as a member of the plan. Notes in the request which asset it would
// defend there.
std::optional<MissionPoint> ChooseMissionPlanPoint(MemberRequest& request, int supportType, AIRegionMission& mission,
                                                   const AIPlan& plan);
