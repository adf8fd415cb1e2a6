/*
 * Builds a map from its text form and takes it down again. Both reading constructors make the new
 * object the CurrentMap before they read anything, then let ReadMap do the parsing. The one that
 * is given a reader goes on to settle regions, city owners and script names, in that order,
 * because each step uses what the one before it left.
 */
#include "state/map/map_struct.h"

#include "ai/map/points.h"
#include "core/files/default_map.h"
#include "core/files/mods.h"
#include "core/text/parser.h"
#include "graph/bitmap.h"
#include "nav/border_set.h"
#include "nav/layer_graph.h"
#include "nav/path_workers.h"
#include "script/script_grammar.h"
#include "script/script_steps.h"
#include "seams/scripts.h"
#include "session/map_highlight.h"
#include "state/game_parameters.h"
#include "state/map/terrain_type_map.h"
#include "state/missile_list.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/unit_type_list.h"
#include "state/world_events.h"
#include "world/scenario_info.h"

MapStruct::MapStruct() = default;

// A constructor that throws after another one has finished runs the destructor: no half-read map is left behind.
MapStruct::MapStruct(const char* path, OwnerGrid& ownerGrid, GameParameters* setup, bool loadMapMod) : MapStruct() {
    CurrentMap = this;
    Parser reader;
    if (!reader.OpenFile(path)) return;
    RegisterScriptKeywords(reader);
    Happened.skinChosen(DefaultSkinPath().c_str());
    reader.ExpectKeyword("MAP");
    ReadMap(reader, setup, true, true, ownerGrid, loadMapMod);
    MapContrast = MapContrastAdjustment;
}

MapStruct::MapStruct(Parser& reader, GameParameters* setup, bool newGame) : MapStruct() {
    CurrentMap = this;
    if (reader.Failed()) return;
    Happened.skinChosen(DefaultSkinPath().c_str());
    reader.ExpectKeyword("MAP");
    OwnerGrid unused;
    // Must come before ReadMap, or points of an earlier map would stay in the tables.
    ClearAIPointTables();  // a map may bring none
    ReadMap(reader, setup, newGame, false, unused, true);
    MapContrast = MapContrastAdjustment;
    Happened.mapRead();

    if (!Generated) {
        MarkCityCellsInLayers();
        // Lists of the set-up win over those the map brought. They are moved out, so the caller
        // must not count on finding them in the set-up afterwards.
        if (setup && !setup->Regions.empty()) Regions = std::move(setup->Regions);
        if (setup && !setup->RemapEntries.empty()) RegionRenames = std::move(setup->RemapEntries);
    }
    if (Regions.empty()) {
        ResolveAllScriptNames();
        return;
    }
    // The ownership raster below looks owners up in RegionOwnerTable, so the table has to be
    // rebuilt first.
    RebuildRegionOwnerTable();
    MatchInternalBorderEdges(Regions);
    if (RasterReader regions = RegionRaster.Read()) {
        RasterReader shares = RegionShareRaster.Read();
        ApplyOwnershipRaster(BuildOwnershipRaster(*regions, shares.Get(), RegionOwnerTable));
    }
    // City owners come from one of three places: the set-up's own list, which is left empty; a
    // fresh deal for a new game, open to everybody if there is no set-up; or what was stored.
    if (setup && !setup->Cities.empty())
        KeepCitiesOfGame(std::exchange(setup->Cities, {}));
    else if (newGame)
        AssignCityOwners(false, setup ? setup->SidesInGame : PlayerSet::Everybody, setup && setup->EqualizePopulation,
                         MaxPerPlayer);
    else
        RestoreCityOwners();
    // Runs after the owners are settled, since the graph would otherwise carry the old ones.
    RefreshGraphOwnership(*this);
    ResolveAllScriptNames();
}

MapStruct::~MapStruct() {
    // Comes first, so that no worker is still running while the map is torn down.
    StopPathWorkers();
    Happened.mapCloses(*this);
    UnmountMapMods(this);
    // Cities free their units, which may look at the map.
    Cities.clear();
    // Another map may have become current in the meantime, and that one must stay.
    if (CurrentMap == this) CurrentMap = nullptr;
}
