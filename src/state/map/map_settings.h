#pragma once

#include <climits>
#include <cstdint>
#include <string>
#include <vector>

class Parser;

// A rule that the set-up of a new game decides unless the map file gives it.
template <class T>
struct MapRule {
    T Value;
    bool Given = false;  // by the map file

    MapRule(T normal) : Value(normal) {}
    operator T() const { return Value; }
    MapRule& operator=(T value) {
        Value = value;
        return *this;
    }
    void Give(T value) {
        Value = value;
        Given = true;
    }
};

// UI string numbers of the scoring modes.
enum ScoringModes { ScoringDefault = 2398, ScoringSurvival = 2399, ScoringGenocide = 2400, ScoringConquest = 3361 };

// Each a number, or a name that maps and settings have for it; the normal one for any other word.
int ReadScoringMode(Parser& reader);
int ReadDifficulty(Parser& reader);

// The settings that a map or scenario fixes for a game. Times are ticks.
struct MapSettings {
    // Distances in range units.
    float MIN_POSITIONING_DISTANCE = 100;
    float BOARD_TOLERANCE = 200;
    float AIR_BOARD_TOLERANCE = 200;  // kept in files alone: BOARD_TOLERANCE holds for aircraft too
    float GROUND_BOARD_TOLERANCE = 25;
    float HOST_TOLERANCE = 25;
    float MIN_SHORE_DIST = 3;
    float MIN_BORDER_DIST = 7;
    float SHORE_VERTICAL_SHIFT = 0;
    float BORDER_VERTICAL_SHIFT = 0;

    int MaxPerPlayer = INT_MAX;  // most cities that one player gets

    float GlobalPollution = 0;
    int64_t TicksWithoutWarheads = 0;
    int64_t TicksWithoutWarheadsForPlayer = 0;
    bool NuclearWarningPlayed = false;
    int MinKilledToReport = 100;

    MapRule<int> ScoringMode = ScoringDefault;
    MapRule<int> Difficulty = 2;  // 0 very easy to 5 insane
    MapRule<float> ScoreByKillCoeff = 1;
    MapRule<float> ScoreByLossCoeff = 1;
    MapRule<float> ScoreByPollutionCoeff = 1;
    MapRule<float> ScoreByOccupationCoeff = 1;
    MapRule<float> ScoreByTerritoryLossCoeff = 1;
    MapRule<float> PollutionSpeedCoeff = 1;
    MapRule<int> TimeToFinish = 72000;
    int ScenarioTotalScore = 0;
    MapRule<int> TimeToAutoDeploy = 54000;
    MapRule<int64_t> PeaceTimer = 0;
    MapRule<int64_t> NoNukesTimer = 0;
    int PeaceTimerAddedNum = 0;
    int NoNukeTimerAddedNum = 0;
    MapRule<int> CeasefireTimeout = 36000;
    MapRule<int> PeaceTreatyTimeout = 90000;
    MapRule<int> MinPartnershipTimeToPermanentAlliance = 432000;
    MapRule<float> CountdownTrigger = 0.5f;
    MapRule<float> OccupationThreshold = 1;
    MapRule<float> RegionDestructionThreshold = 0;
    MapRule<float> AutoSurrenderThreshold = 0.15f;
    MapRule<float> GlobalProductionBoost = 1;
    MapRule<float> GlobalScienceBoost = 1;
    MapRule<float> GlobalEspionageBoost = 1;
    MapRule<int> TimeToFullProductionAfterOccupation = 36000;
    int NoPlayerGameSpeed = 3;
    MapRule<bool> ProductionDegradesWithLosses = true;
    MapRule<bool> LimitedProductionBenefitFromExpansion = true;
    MapRule<bool> AllowAlliances = true;
    MapRule<bool> AllowInstantTechSharing = true;
    MapRule<bool> GenevaRequiresConsensus = false;
    MapRule<bool> PredefinedTeams = false;
    MapRule<bool> AllowBuildingOnAlliedTerritory = true;
    MapRule<bool> AutoSlowDownAllowed = true;
    MapRule<bool> AggressiveAISettings = false;
    MapRule<bool> DisableMaxRangeOptimization = false;
    bool SetTotalInitialPopulation = false;  // the map set the players' initial populations
    bool AIDisabled = false;

    bool AllowsConquest() const { return OccupationThreshold > 0.5f; }  // else land stays with its owners
};

// The names that the map file gives to itself, its data files and its shaders.
struct MapFileNames {
    std::string MapPath;
    std::string Name;
    int NameTextId = -1;
    std::string Description;
    int DescriptionTextId = -1;
    std::string MapSpecificMod;

    // By movement layer: the path graph's file, the raster (the same name with ".cmap") and the kept cache name.
    std::string VectorMapNames[3];
    std::string LayerRasterNames[3];
    std::string PathCacheNames[3];
    std::string ConditionalWaterMap;
    bool GenerateLandingPairs = false;
    std::string LandingPairs;
    std::string HeightMap;
    std::string TextureMap;
    std::string EdgesMap;

    std::string OwnershipName;  // the players' borders; with ".cmap" the ownership raster
    std::string OwnershipRasterName;
    std::string MultiCountryFile;
    std::string BordersFile;
    std::string RegionRasterFile;
    std::string RegionRemapFile;
    std::string GDPInfo;

    std::vector<std::string> ModelsPath;  // folders of city models
    std::string AICache;
    std::string UIToUse;

    struct ShaderNames {
        std::string Vertex, Pixel;
    };
    ShaderNames MapShaderNames, TerrainShaderNames, UnitShaderNames, SilhouetteShaderNames;
};
