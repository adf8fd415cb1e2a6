#pragma once

#include <algorithm>
#include <array>
#include <bitset>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/geometry/arc_polygon.h"
#include "core/memory/by_player.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"
#include "state/map/city.h"
#include "state/map/ground_lights.h"
#include "state/map/landing.h"
#include "state/map/map_settings.h"
#include "state/map/map_view.h"
#include "state/map/published_raster.h"
#include "state/map/region.h"
#include "state/map/renames.h"

class BitExchange;
class BitStream;
class FileStruct;
class Parser;
struct BigTexture;
struct BorderSet;
struct ConnectionGrid;
struct CPGraph;
struct CityInGame;
struct GameParameters;
struct LazyImage;
struct MapHighlight;
struct MapRenderState;
struct MissileLoadEntry;
struct ScenarioInfo;
struct Shader;
struct Technology;
struct TechnologyLink;
struct TerrainTypeMap;
struct Unit;
struct UnitType;
struct UnitTypeCountNode;

// Movement layers. Ships use the water, ground units and cities the land, submarines the submerged layer.
enum MovementLayer { WaterLayer = 0, LandLayer = 1, SubmergedLayer = 2, MovementLayerCount = 3 };

constexpr int MaxMapPlayers = 10;

// An edit of one cell of a movement layer, kept so that saves and peers can repeat it.
struct MapModification {
    int32_t column, row;
    int32_t terrainClass;
    int32_t area;
    int32_t layer;

    void Apply(MapStruct& map) const;
    void Apply(EncodedMapRaster& raster) const;
};

// The owner of each region, NoOwner for none.
using OwnerTable = std::array<uint8_t, MaxRegions>;
// The map's own, which any thread reads while the main thread renews it.
class LiveOwnerTable {
  public:
    LiveOwnerTable() { owners.fill(NoOwner); }
    uint8_t operator[](int region) const {
        return region >= 0 && region < MaxRegions ? uint8_t(owners[region]) : uint8_t(NoOwner);
    }
    LiveOwnerTable& operator=(const OwnerTable& table) {
        std::ranges::copy(table, owners.begin());
        return *this;
    }
    operator OwnerTable() const {
        OwnerTable table;
        std::ranges::copy(owners, table.begin());
        return table;
    }

  private:
    std::array<Relaxed<uint8_t>, MaxRegions> owners;
};

// Which unit types the map shows.
struct UnitFilter {
    static constexpr int TypeCount = 800;

    int32_t FilterBitscale = 0x1FFF;
    PlayerSet FactionBitscale = PlayerSet::Everybody;  // whom the filter leaves alone
    int64_t Generation = 0;
    std::bitset<TypeCount> Allowed;  // by the types' place in their pool
    bool Active = false;             // some player and some type are concerned

    void Read(Parser& parser);
    void Write(FileStruct& file) const;
    void UpdateActive();
    bool IsRestricting() const { return Active; }
};

// Owners by column and row, read from a picture for the set-up screens.
struct OwnerGrid {
    int width = 0, height = 0;
    std::vector<uint8_t> owners;
    uint8_t At(int column, int row) const { return owners[static_cast<size_t>(column) * height + row]; }
};

// The loaded map. There is one at a time, CurrentMap.
struct MapStruct : MapSettings, MapFileNames, MapView {
    // For set-up screens, lobby and previews: opens the map file and reads what they need.
    MapStruct(const char* path, OwnerGrid& ownerGrid, GameParameters* setup, bool loadMapMod);
    // For play, from a reader on a map, a scenario or the world text of a save, before the word MAP. A new game gives
    // the cities to the players who take part; a save keeps every city with its id.
    MapStruct(Parser& reader, GameParameters* setup, bool newGame);
    // Empty, with every setting at its normal value.
    MapStruct();
    ~MapStruct();
    MapStruct(const MapStruct&) = delete;
    MapStruct& operator=(const MapStruct&) = delete;

    // ---- Rasters ----
    PublishedRaster OwnershipRaster;  // players
    PublishedRaster MovementRasters[MovementLayerCount];
    PublishedRaster BaseWaterRaster;  // the water layer as it was read
    PublishedRaster HeightRaster;
    PublishedRaster RegionRaster;       // region indexes, NoRegion outside
    PublishedRaster RegionShareRaster;  // up to three region indexes + 1, in bytes 0 to 2
    PublishedRaster RegionSetRaster;    // packed sets of regions, see GetRegionSet
    std::vector<std::vector<uint8_t>> RegionSets;
    std::unique_ptr<::TerrainTypeMap> TerrainTypeMap;

    // The value is left alone when the map has neither that layer nor the water layer.
    void SampleRaster(float x, float y, int layer, int32_t& value) const;
    void SampleRasterWithCell(float x, float y, int layer, int32_t& value, int& column, int& row) const;
    void SampleRasterCell(int column, int row, int layer, int32_t& value) const;
    void SampleOwnershipRaster(float x, float y, int32_t& value) const;
    int GetRasterLayer(int layer) const;  // the layer itself if it has a raster, else the water layer
    const PublishedRaster& GetLayerRaster(int layer) const { return MovementRasters[GetRasterLayer(layer)]; }

    // ---- Ways ----
    std::array<std::shared_ptr<CPGraph>, MovementLayerCount> CPGraphSlots;
    std::shared_ptr<::ConnectionGrid> ConnectionGrid;                  // while a map is made
    std::array<std::vector<CoastSegment>, MovementLayerCount> Coasts;  // the same
    std::vector<MapModification> Modifications;

    // Each gives the layer number; `raster` is what to sample.
    int SelectWaterRasterForUnit(const Unit* unit, const PublishedRaster*& raster) const;
    int SelectWaterRasterForUnitType(const UnitType* type, const PublishedRaster*& raster) const;
    int SelectWaterRasterForType(const UnitType* type, const PublishedRaster*& raster) const;
    // Gives the target cell the terrain class and area of the source cell, and remembers it.
    const MapModification& AddModification(int sourceColumn, int sourceRow, int targetColumn, int targetRow, int layer);
    void ApplyModifications();

    // ---- Cities ----
    CityList Cities;
    static constexpr int BucketColumns = 64, BucketRows = 32;
    std::array<std::vector<Unit*>, BucketColumns * BucketRows> UnitBuckets;  // the reference world's, by place

    void AddToUnitBucket(Unit* unit, float x, float y);
    // City units of the players that are nearer than this.
    std::vector<Unit*> CollectUnitsNear(const GlobePoint& point, float km, PlayerSet players) const;
    void AssignCitiesToRegions();
    void AssignCityOwners(bool giveUnowned, PlayerSet allowedPlayers, bool equalise, int maxPerPlayer);
    void KeepCitiesOfGame(const std::vector<CityInGame>& game);  // whatever owners its land has had
    // For a save: every city stays, with its id.
    void RestoreCityOwners();
    void UpdateOccupationScores();
    void MarkCityCellsInLayers();

    // ---- Regions ----
    RegionList Regions;
    NamePairList RegionRenames;
    std::vector<RegionVariant> RegionVariants;
    LiveOwnerTable RegionOwnerTable;
    std::array<std::array<uint8_t, MaxRegions>, MaxRegions> RegionAdjacency{};  // [a][b]: they touch
    ByPlayer<PlayerSet> PlayerNeighbourMasks{};                                 // owners of a touching region
    ByPlayer<std::shared_ptr<BorderSet>> PlayerBorderSets;

    // Owners of the regions that share the point. Like IsNonAlliedRegionAt it needs border zones, which no shipped map
    // has: there nobody shares a point.
    PlayerSet GetRegionOwnerMaskAt(float x, float y) const;
    // Regions of some players that touch one of the others. Each adds to the list what it lacks.
    void CollectFrontRegions(PlayerSet some, PlayerSet others, std::vector<Region*>& out) const;
    void CollectFrontRegionsOfPlayers(int playerA, int playerB, std::vector<Region*>& out) const;
    void CollectIsolatedRegions(int player, std::vector<Region*>& out) const;
    void CollectRegionsWithFlag(int player, int other, std::vector<Region*>& out) const;
    int GetPlayerBorderKind() const;
    bool IsNonAlliedRegionAt(float x, float y, int player) const;

    OwnerTable MakeRegionOwnerTable() const;
    void RebuildRegionOwnerTable();
    MapRaster BuildOwnershipRasterFromImage(const char* image, bool showProgress);
    std::unique_ptr<EncodedMapRaster> BuildOwnershipRaster(const EncodedMapRaster& regions,
                                                           const EncodedMapRaster* shares,
                                                           const OwnerTable& owners) const;
    // Publishes it and renews the players' borders and neighbours.
    void ApplyOwnershipRaster(std::unique_ptr<const EncodedMapRaster> raster);
    void BuildPlayerBorderSets(const RegionList& regions);
    void PaintOwnershipImage(int player);  // -1: all
    void PaintOwnerGridImage(const OwnerGrid& grid, int player);
    // The one owner among a pixel's four neighbours, or NoOwner; how many carry it.
    int GetNeighbourOwner(int pixelX, int pixelY, int imageWidth, int imageHeight, int& count) const;
    void AddRegionVariant(const char* name, const RegionList& regions, const NamePairList& renames);

    // ---- Landing ----
    ::LandingGrid LandingGrid;
    std::vector<LandCrossingPair> LandCrossings;  // by the first point's region, until BuildRegionLinks hands them out

    // Each gives the pair's id, or -1. With checkOwner the land point's owner must be the destination's or nobody.
    int FindLandingPair(const Unit& unit, const GlobePoint& destination, const LandingPair*& out, bool checkOwner,
                        bool aroundUnit) const;
    int FindLandingPairNearTarget(const Unit& unit, const GlobePoint& destination, const LandingPair*& out,
                                  bool checkOwner) const {
        return FindLandingPair(unit, destination, out, checkOwner, false);
    }
    int FindLandingPairFromPoint(const GlobePoint& start, int waterArea, const GlobePoint& destination,
                                 const LandingPair*& out, bool checkOwner, bool aroundStart) const;
    int FindNearestLandingPairForUnit(const Unit& unit, bool byLandPoint, const LandingPair*& out) const;
    int FindBoardingPair(const Unit& unit, const GlobePoint& destination, PlayerSet owners,
                         const LandingPair*& out) const;

    // ---- What the players may have ----
    std::unique_ptr<::UnitFilter> UnitFilter;
    std::vector<UnitTypeCountNode> AvailableUnits;
    std::vector<MissileLoadEntry> AvailableMissiles;
    std::vector<TechnologyLink> AvailableTechnologies;
    std::vector<TechnologyLink> DisabledTechnologies;
    std::vector<MissileLoadEntry> LimitedModeDisabledMissiles;
    std::vector<Technology*> BannedTechnologies;
    MapRule<float> TechLevel = 0;
    MapRule<float> AvailablePoints = 0;  // what the lists cost, unless the map gives it
    int32_t AvailablePointsLeft = 0;
    float StrongestHome = 1;  // the economy that the map gives its strongest nation; for set-up screens

    // ---- Scenario and time ----
    std::unique_ptr<::ScenarioInfo> ScenarioInfo;
    std::vector<MapHighlight> Highlights;

    bool IsScenarioEndDue();
    void UpdateNuclearWarning();  // once a tick
    bool IsProductionFullyDegraded(int player) const;

    // ---- Images and shaders; the image cache and the renderer own them ----
    GroundLights Lights;
    BigTexture* Texture = nullptr;
    LazyImage* TextureImage = nullptr;
    LazyImage* AbstractTextureImage = nullptr;
    LazyImage* OwnershipImage = nullptr;
    LazyImage* OnePlayerOwnershipImage = nullptr;
    LazyImage* OwnershipSourceImage = nullptr;
    LazyImage* AIMapImage = nullptr;
    Shader* MapShader = nullptr;
    Shader* TerrainShader = nullptr;
    Shader* UnitShader = nullptr;
    Shader* SilhouetteShader = nullptr;
    std::shared_ptr<MapRenderState> Render;
    bool Generated = false;     // countries or layers were made from pictures at load
    int32_t AICacheState = -1;  // 0 once the computer players' map was read

    // ---- Files ----
    void ReadMap(Parser& reader, GameParameters* setup, bool newGame, bool setupRead, OwnerGrid& ownerGrid,
                 bool loadMapMod);
    void ReadWaterMapKey(Parser& reader, bool setupRead, int layer);
    void ReadDefaultLists(Parser& reader, bool setupRead);
    // The side order names for each player the one whose colours it shows.
    void ReadCountries(Parser& reader, PlayerSet activePlayers, std::array<uint8_t, MaxMapPlayers>& sideOrder,
                       int scoringMode);
    void ReadSetupOwnership(Parser& reader, OwnerGrid& grid);
    void ReadPlayerBorderSets(FileStruct& file);
    void ReadCities(Parser& reader, PlayerSet allowedPlayers, bool equalise, bool setupRead, bool newGame);
    void ReadAICache(Parser& reader);
    void ReadHeightMap(const char* name);
    void ReadHighlights(Parser& reader, bool discard);
    void WriteHighlights(FileStruct& file) const;
    // Into the world text of a save. The regions' owners go to the file beside it, which the path names; null for none.
    void WriteMapSection(FileStruct& file, const char* remapPath) const;
    void WriteLayerRasterCache(std::unique_ptr<EncodedMapRaster> raster, int layer);
    void ReloadMovementLayer(int layer);

    struct LayerSource {  // a picture from which a movement layer is made
        std::string picture;
        std::string outlines;
        float smooth = 36000;
        float filter = 25000;
        int mapSize = -1;
        int shiftX = 0, shiftY = 0;
        bool black = false;
    };
    void GenerateWaterLayer(int layer, const LayerSource& source);

    // The map's part of a binary snapshot.
    void WriteCityChanges(BitStream& stream) const;
    void ReadSnapshotState(BitStream& stream);
    // What happened to its land, and to the times that its set-up gave.
    void ExchangeHistory(BitExchange& form);
};

// Null while no map is loaded.
extern MapStruct* CurrentMap;

int GetGameDifficulty();
float GetDegradedCostFactor(int player);  // in the calling thread's world

// Of the current map; 0 where it has no such raster.
int GetTerritoryOwnerAt(float x, float y);
int GetRegionIndexAt(float x, float y);  // NoRegion outside all regions
int GetRegionIndexAtPoint(const GlobePoint& point);
int GetConnectionAreaAt(float x, float y, int layer);
int GetConnectionAreaAtPoint(const GlobePoint& point, int layer);

// The map names a mod that isn't loaded: look-ups by name that must succeed give a substitute.
extern bool MissingNamesTolerated;
// The map's switch for the way that computer players invade.
extern bool UseIntermediatePointForInvasion;
extern bool UnitMips;
