/*
 * Decides where a player may enter or place units, from the owner of the land and the kind of
 * terrain. CanBePlacedAt joins both: ownership goes by shared bases while the peace timer runs and
 * by relations otherwise, and SuitsTerrainAt has the last word. Relations are read from the
 * calling thread's world, so threads with different worlds can get different answers.
 */
#include "world/access.h"

#include "core/threads/world_slot.h"
#include "rules/units/unit_type.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"

bool SharesBases(int player) {
    return CurrentMap->AllowBuildingOnAlliedTerritory && AllianceHasPolicy(player, PolicyBuildOnTerritory);
}

PlayerSet GetBaseOwners(int player) { return SharesBases(player) ? GetSideMask(player) : PlayerSet(player); }

bool CanPlayerEnterTerritoryAt(int player, float x, float y) {
    if (!CurrentMap) return true;
    int owner = GetTerritoryOwnerAt(x, y);
    // Owner numbers from PlayerCount upwards belong to no player and are open to everyone.
    return owner == player || owner >= PlayerCount || (player >= 0 && GetBaseOwners(player).Has(owner));
}

static int GetTerrainClassAt(float mapX, float mapY, int layer) {
    // Without a map the cell stays 0 and is decoded as such.
    int32_t cell = 0;
    if (CurrentMap) CurrentMap->SampleRaster(mapX, mapY, layer, cell);
    return DecodeCellTerrainClass(cell);
}

bool SuitsTerrainAt(float mapX, float mapY, const UnitType& type) {
    switch (type.UnitClass) {
        case GroundClass:
            return GetTerrainClassAt(mapX, mapY, LandLayer) == TerrainLand;
        case NavalClass:
        case SubwaterClass:
            return GetTerrainClassAt(mapX, mapY, WaterLayer) == TerrainWater;
        case AirborneClass:
        case SatelliteClass:
            return true;
        default:
            return false;
    }
}

// Whether units of the player may stand on the owner's land in the calling thread's world.
static bool MayStandOnLandOf(int player, int owner) {
    if (owner == player) return true;
    const WorldState* world = GetCurrentWorld();
    if (!world || owner < 0 || owner >= PlayerCount) return false;
    // The player is used as an index unchecked, so it must be a valid one.
    const PlayerWorldState& state = world->players[player];
    int relation = state.Relations[owner];
    if (relation >= RelationPartnership) return true;
    // War opens the land unless a cease-fire holds, while relations between war and partnership
    // keep it closed.
    return relation <= RelationWar && !GetCeaseFireMask(state).Has(owner);
}

bool CanBePlacedAt(int player, float mapX, float mapY, const UnitType& type, int extraOwner) {
    if (IsPeaceTimerActive()) {
        if (!CanPlayerEnterTerritoryAt(player, mapX, mapY)) return false;
    } else {
        int owner = GetTerritoryOwnerAt(mapX, mapY);
        // The extra owner's land is accepted whatever the relations.
        if (owner != extraOwner && !MayStandOnLandOf(player, owner)) return false;
    }
    return SuitsTerrainAt(mapX, mapY, type);
}
