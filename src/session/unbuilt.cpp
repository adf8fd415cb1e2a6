#include "core/unbuilt.h"

#include "session/camera_focus.h"
#include "session/game_end.h"
#include "session/loading.h"
#include "session/map_highlight.h"
#include "session/music_queries.h"
#include "session/placement.h"
#include "session/unit_responses.h"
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

void ResetScrollInput() { UNBUILT(); }

void ShowLoadingProgress(const char*, const char*) { UNBUILT(); }
void PumpSteamCallbacksWhileLoading() { UNBUILT(); }

MapHighlight ReadHighlight(Parser&) {
    UNBUILT();
    return {};
}
void WriteHighlight(const MapHighlight&, FileStruct&) { UNBUILT(); }

bool IsGameLoading() {
    UNBUILT();
    return false;
}

void CheckRegionControl() { UNBUILT(); }
void CheckRegionInvasions() { UNBUILT(); }
void CheckGameEnd() { UNBUILT(); }
void SelectUnitAndShow(Unit&, bool, bool) { UNBUILT(); }
void ShowUnitResponse(const Unit&, int, bool) { UNBUILT(); }
