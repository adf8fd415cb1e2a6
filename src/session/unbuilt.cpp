#include "core/unbuilt.h"

#include "session/head_world.h"
#include "session/loading.h"
#include "session/map_highlight.h"
#include "session/music_queries.h"
#include "session/placement.h"
#include "session/simulation_speed.h"
#include "session/statistics.h"
#include "session/view_input.h"
#include "session/world_state.h"

bool CanPlayerEnterTerritoryAt(int, float, float) {
    UNBUILT();
    return true;
}
bool FindRandomPlacementPoint(const GlobePoint&, float, float, const UnitType*, int, int, GlobePoint&) {
    UNBUILT();
    return false;
}
std::vector<Vec2> ScatterPlacementPoints(const GlobePoint&, float, float, int, int, int, int) {
    UNBUILT();
    return {};
}

bool IsWarNearLocalPlayer(bool&) {
    UNBUILT();
    return false;
}

void CountResponseMissiles(int&, float&, int&, float&) { UNBUILT(); }

bool GetSimulationSpeed(SimulationSpeed&) { return false; }
void ResetScrollInput() { UNBUILT(); }

void ShowLoadingProgress(const char*, const char*) { UNBUILT(); }
void PumpSteamCallbacksWhileLoading() { UNBUILT(); }

MapHighlight ReadHighlight(Parser&) {
    UNBUILT();
    return {};
}
void WriteHighlight(const MapHighlight&, FileStruct&) { UNBUILT(); }

const StatisticsTable& GetStatistics(bool) {
    UNBUILT();
    static const StatisticsTable none;
    return none;
}
bool IsGameLoading() {
    UNBUILT();
    return false;
}

WorldState* CloneWorldState(const WorldState&, bool) {
    UNBUILT();
    return nullptr;
}
void CopyPlayerWorldState(PlayerWorldState&, const PlayerWorldState&) { UNBUILT(); }
void PublishCoverageTables(WorldState&) { UNBUILT(); }
void RollbackHeadWorld(int64_t) { UNBUILT(); }
void RewindHeadWorldIfPaused() { UNBUILT(); }
