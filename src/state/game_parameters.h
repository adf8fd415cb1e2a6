#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/memory/bit_stream.h"
#include "core/memory/deep_ptr.h"
#include "state/map/region.h"
#include "state/map/renames.h"
#include "state/missile_list.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/unit_type_list.h"

class FileStruct;
struct OwnershipMapJob;

// What a side buys with its distribution points, or gets for nothing.
struct DistributionLists {
    UnitTypeCountList units;
    MissileList missiles;
    std::vector<TechnologyLink> technologies;
};

// What the advanced settings edit. Timers count ticks.
struct GameRules {
    static constexpr int Sides = MaxPlayers;
    static constexpr int ObserversTeam = Sides;   // the observers' entry in SideTeams
    static constexpr int32_t Never = 0x3FFFFFFF;  // of a timer
    static constexpr int Difficulties = 6;

    int32_t ScoringMode = 2398;  // number of the mode's UI string
    int32_t AIDifficulty = 2;    // 0 very easy to 5 insane
    bool StartInAlliance = false;
    bool AllowObservers = true;
    bool EqualizePopulation = false;
    bool EqualizeGDP = false;
    bool RandomSide = false;
    bool AllowAlliances = true;
    bool AllowInstantTechSharing = true;
    bool GenevaRequiresConsensus = false;
    bool AggressiveAISettings = false;
    bool PredefinedTeams = false;  // teams come from SideTeams
    bool AllowBuildingOnAlliedTerritory = true;
    bool AutoSlowDownAllowed = true;

    float TotalPointsToDistribute = 415;
    bool PointsGiven = false;  // by "NewGameSettings.txt"
    float MaxPointsToDistribute = 860;
    int32_t PauseTime = 30000;
    int32_t TimeToFinish = 72000;
    int32_t PeaceTimer = 0;
    int32_t NoNukesTimer = 0;
    int32_t CeasefireTimeout = 36000;
    int32_t PeaceTreatyTimeout = 90000;
    int32_t MinPartnershipTimeToPermanentAlliance = 432000;
    int32_t TimeToAutoDeploy = 54000;
    int32_t TimeToFullProductionAfterOccupation = 36000;
    float CountdownTrigger = 0.5f;
    float OccupationThreshold = 1;
    float RegionDestructionThreshold = 0;
    float AutoSurrenderThreshold = 0.15f;
    float GlobalProductionBoost = 1;
    float GlobalScienceBoost = 1;
    float GlobalEspionageBoost = 1;
    float ContaminationSpeed = 1;
    bool ProductionDegradesWithLosses = true;
    bool LimitedProductionBenefitFromExpansion = true;
    int32_t MinAllowedRating = -1;  // online; -1 none
    bool RatedMatch = true;
    bool DisableMaxRangeOptimization = false;

    std::array<uint8_t, Sides + 1> SideTeams{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    std::vector<TechnologyLink> DisabledTechnologies;
    MissileList DisabledMissiles;
};

// A city that takes part in a running game, by its place.
struct CityInGame {
    float mapX = 0, mapY = 0;
    int32_t people = 0;  // at the start
};

// Describes a game before it starts.
struct GameParameters : GameRules {
    std::string MapPath = "Maps/earth_8.txt";
    int32_t SelectedSide = -1;  // the local player's
    PlayerSet SidesInGame = PlayerSet::Everybody;
    PlayerSet ComputerSides = PlayerSet::Everybody;
    std::array<LazyImage*, Sides> SidePortraits{};
    std::array<uint8_t, Sides> SideColourSlots{0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    NamePairList RemapEntries;  // of a multi-country map

    DistributionLists Wanted;   // of the selected side, while it is edited
    DistributionLists Working;  // as much of it as the rules allow
    std::array<DistributionLists, Sides> Side;
    std::vector<TechnologyLink> GrantedTechnologies;  // that the technology level gives every side
    std::vector<int32_t> UnresolvedDisabledMissiles;  // ids, as a stream brought them
    // These three outlast a reset.
    int32_t TechLevel = 0;
    int32_t ScenarioTotalScore = 0;
    float MapTechLevel = 0;

    std::string TournamentId;
    RegionList Regions;                               // of a multi-country map
    DeepPtr<::OwnershipMapJob> OwnershipMapJob;       // started for their layout
    std::vector<CityInGame> Cities;                   // of a game that runs already; else its rules choose them
    std::unique_ptr<BitStream> DistributionSnapshot;  // of all distribution lists

    void ResetToDefaults();
    void LoadNewGameSettings();  // "NewGameSettings.txt", where there is one
    void ApplyMapSettings();     // what the loaded map fixes; needs a world

    // With all that follows from it for the working lists.
    void SetTechLevel(int level);
    // Only the granted technologies and the players' research.
    void ApplyTechLevel(int level);

    void ClearWorkingLists() { Wanted = Working = {}; }
    void ClearDistribution();
    void LoadSideIntoWorking(int side);
    void ChooseForces(DistributionLists lists);  // for the selected side; they fit the rules
    void FitWorkingToRules();                    // anew, after the rules or the technology level changed
    void StoreWorkingIntoSide(int side) { Side.at(side) = Working; }
    void ResetSideToMapDefaults(int side);
    void ValidateSide(int side);

    void LoadMultiCountryDescription();

    // The form in which it travels and is kept. The players' portraits and icons go with it.
    void Write(BitStream& stream, bool withSideLists);
    // False, with the record untouched, for a stream that no game wrote. What a short one lacks has its default.
    bool Read(BitStream& stream);
    void ResolveDisabledMissiles();  // after Read, once the game's data are those of the stream

    void SavePreset(std::string_view name, FileStruct& file);
    bool LoadPreset(FileStruct& file);  // false, with the record untouched, for one that can't be used

    // The lists by ids and names, so that they outlast a reload of the game's data.
    void SaveDistributionSnapshot();
    void RestoreDistributionSnapshot();
};
