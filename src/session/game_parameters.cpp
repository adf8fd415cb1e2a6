/*
 * Turns the settings of a new game into rules and starting lists that fit the map.
 * ApplyMapSettings lays what the map gives over the values already there, such as those read from
 * the settings file, and then refits the sides' lists. Wanted holds what was asked for and Working
 * what the rules leave of it, so a change of rules rebuilds Working from Wanted.
 * GrantedTechnologies, filled by ApplyTechLevel, must be up to date before Working is fitted.
 */
#include "session/game_parameters.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "core/files/file.h"
#include "core/text/definition_format.h"
#include "nav/border_set.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "session/distribution.h"
#include "session/files/region_files.h"
#include "session/rule_editing.h"
#include "session/settings_file.h"
#include "session/setup_rules.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

// Carries four values over into a new object and lets the rest fall back to their initial values.
// TechLevel and GrantedTechnologies have to travel together, since the list was made from the
// level.
void GameParameters::ResetToDefaults() {
    GameParameters fresh;
    fresh.TechLevel = TechLevel;
    fresh.MapTechLevel = MapTechLevel;
    fresh.ScenarioTotalScore = ScenarioTotalScore;
    fresh.GrantedTechnologies = std::move(GrantedTechnologies);
    *this = std::move(fresh);
}

// ---- "NewGameSettings.txt" ----

void ReadRules(Parser& reader, GameRules& rules) {
    using Setup = GameRules;
    // Static, so the table is built on the first call only. A lambda stands where a value needs
    // its own reader or sets a second member.
    static const DefinitionFormat<Setup> format{
        {"ScoringMode", [](Parser& in, Setup& setup) { setup.ScoringMode = ReadScoringMode(in); }},
        {"AIDifficulty", [](Parser& in, Setup& setup) { setup.AIDifficulty = ReadDifficulty(in); }},
        {"StartInAlliance", &Setup::StartInAlliance},
        {"AllowObservers", &Setup::AllowObservers},
        {"AutoSlowDownAllowed", &Setup::AutoSlowDownAllowed},
        {"AllowBuildingOnAlliedTerritory", &Setup::AllowBuildingOnAlliedTerritory},
        {"PredefinedTeams", &Setup::PredefinedTeams},
        {"EqualizePopulation", &Setup::EqualizePopulation},
        {"EqualizeGDP", &Setup::EqualizeGDP},
        {"RandomSide", &Setup::RandomSide},
        {"AllowAlliances", &Setup::AllowAlliances},
        {"AllowInstantTechSharing", &Setup::AllowInstantTechSharing},
        {"GenevaRequiresConsensus", &Setup::GenevaRequiresConsensus},
        {"AggressiveAISettings", &Setup::AggressiveAISettings},
        {"RatedMatch", &Setup::RatedMatch},
        {"DisableMaxRangeOptimization", &Setup::DisableMaxRangeOptimization},
        {"TotalPointsToDistribute",
         [](Parser& in, Setup& setup) {
             setup.TotalPointsToDistribute = in.ReadFloat();
             // Keeps ApplyMapSettings from replacing this total with the cost of the map's default
             // lists. A total that the map itself gives still wins.
             setup.PointsGiven = true;
         }},
        {"MaxPointsToDistribute", &Setup::MaxPointsToDistribute},
        {"MinAllowedRating", &Setup::MinAllowedRating},
        {"PauseTime", &Setup::PauseTime},
        {"TimeToFinish", &Setup::TimeToFinish},
        {"PeaceTimer", &Setup::PeaceTimer},
        {"NoNukesTimer", &Setup::NoNukesTimer},
        {"TimeToAutoDeploy", &Setup::TimeToAutoDeploy},
        {"TimeToFullProductionAfterOccupation", &Setup::TimeToFullProductionAfterOccupation},
        {"CeasefireTimeout", &Setup::CeasefireTimeout},
        {"PeaceTreatyTimeout", &Setup::PeaceTreatyTimeout},
        {"MinPartnershipTimeToPermanentAlliance", &Setup::MinPartnershipTimeToPermanentAlliance},
        {"CountdownTrigger", &Setup::CountdownTrigger},
        {"OccupationThreshold", &Setup::OccupationThreshold},
        {"RegionDestructionThreshold", &Setup::RegionDestructionThreshold},
        {"AutoSurrenderThreshold", &Setup::AutoSurrenderThreshold},
        {"GlobalProductionBoost", &Setup::GlobalProductionBoost},
        {"GlobalScienceBoost", &Setup::GlobalScienceBoost},
        {"GlobalEspionageBoost", &Setup::GlobalEspionageBoost},
        {"ContaminationSpeed", &Setup::ContaminationSpeed},
        {"ProductionDegradesWithLosses", &Setup::ProductionDegradesWithLosses},
        {"LimitedProductionBenefitFromExpansion", &Setup::LimitedProductionBenefitFromExpansion},
    };
    ReadSettingsKeys<Setup>(reader, format, rules);
}

void GameParameters::LoadNewGameSettings() {
    Parser reader;
    if (reader.OpenFile("NewGameSettings.txt")) ReadRules(reader, *this);
}

// ---- What the map fixes ----

static void TakeGivenRules(GameParameters& setup, const MapStruct& map) {
    auto take = []<class Field>(Field& field, const auto& rule) {
        if (rule.Given) field = static_cast<Field>(rule.Value);
    };
    take(setup.AIDifficulty, map.Difficulty);
    take(setup.ContaminationSpeed, map.PollutionSpeedCoeff);
    take(setup.ScoringMode, map.ScoringMode);
    take(setup.TimeToFinish, map.TimeToFinish);
    take(setup.PeaceTimer, map.PeaceTimer);
    take(setup.NoNukesTimer, map.NoNukesTimer);
    take(setup.TimeToFullProductionAfterOccupation, map.TimeToFullProductionAfterOccupation);
    take(setup.TimeToAutoDeploy, map.TimeToAutoDeploy);
    take(setup.CeasefireTimeout, map.CeasefireTimeout);
    take(setup.PeaceTreatyTimeout, map.PeaceTreatyTimeout);
    take(setup.MinPartnershipTimeToPermanentAlliance, map.MinPartnershipTimeToPermanentAlliance);
    take(setup.CountdownTrigger, map.CountdownTrigger);
    take(setup.OccupationThreshold, map.OccupationThreshold);
    take(setup.RegionDestructionThreshold, map.RegionDestructionThreshold);
    take(setup.AutoSurrenderThreshold, map.AutoSurrenderThreshold);
    take(setup.GlobalProductionBoost, map.GlobalProductionBoost);
    take(setup.GlobalScienceBoost, map.GlobalScienceBoost);
    take(setup.GlobalEspionageBoost, map.GlobalEspionageBoost);
    take(setup.ProductionDegradesWithLosses, map.ProductionDegradesWithLosses);
    take(setup.LimitedProductionBenefitFromExpansion, map.LimitedProductionBenefitFromExpansion);
    take(setup.AllowAlliances, map.AllowAlliances);
    take(setup.AllowInstantTechSharing, map.AllowInstantTechSharing);
    take(setup.GenevaRequiresConsensus, map.GenevaRequiresConsensus);
    take(setup.AggressiveAISettings, map.AggressiveAISettings);
    take(setup.PredefinedTeams, map.PredefinedTeams);
    take(setup.AllowBuildingOnAlliedTerritory, map.AllowBuildingOnAlliedTerritory);
    take(setup.AutoSlowDownAllowed, map.AutoSlowDownAllowed);
    take(setup.DisableMaxRangeOptimization, map.DisableMaxRangeOptimization);
}

// A level that the map doesn't give stays as it was chosen. A scenario's players have the research that it says.
static void TakeTechLevel(GameParameters& setup, const MapStruct& map) {
    setup.MapTechLevel = map.TechLevel;
    if (map.ScenarioInfo) {
        // The return below matters: ApplyTechLevel would set every technology's progress anew for
        // all sides and so overwrite the scenario's research.
        for (PlayerWorldState& player : GetCurrentWorld()->players) player.TechLevel = std::trunc(setup.MapTechLevel);
        return;
    }
    // The cast drops a fraction and the maximum keeps the level from going below zero: 2.7 gives
    // 2, and -1 gives 0.
    if (map.TechLevel.Given) setup.TechLevel = std::max(0, int(setup.MapTechLevel));
    setup.ApplyTechLevel(setup.TechLevel);
}

// Starts from empty lists, so that bans left by an earlier map don't add up. The map names
// technologies in two lists, and both end in one here.
static void TakeBans(GameParameters& setup, const MapStruct& map) {
    setup.DisabledTechnologies.clear();
    for (const TechnologyLink& link : map.DisabledTechnologies)
        BanTechnology(setup.DisabledTechnologies, *link.technology);
    for (Technology* technology : map.BannedTechnologies) BanTechnology(setup.DisabledTechnologies, *technology);
    setup.DisabledMissiles = map.LimitedModeDisabledMissiles;
    setup.UnresolvedDisabledMissiles.clear();
    BanMissiles(setup.DisabledMissiles);
}

// The order matters. The technology level comes first, because fitting reads GrantedTechnologies.
// The given rules precede the timer check and EnforceRuleDependencies, which have to see the final
// values. The sides are fitted after all of these. Without a map or a world nothing changes.
void GameParameters::ApplyMapSettings() {
    if (!CurrentMap || !GetCurrentWorld()) return;
    const MapStruct& map = *CurrentMap;
    TakeTechLevel(*this, map);
    // The map's total comes before one given earlier. Only without either is it worked out, as
    // what the map's default lists cost the selected side.
    if (map.AvailablePoints.Given)
        TotalPointsToDistribute = map.AvailablePoints;
    else if (!PointsGiven)
        TotalPointsToDistribute = ComputeDistributionCost(GetMapDefaultLists(), SelectedSide);
    // Raises the upper bound but never lowers it: a total of 1000 needs at least 1500, while a
    // bound of 2000 stays.
    MaxPointsToDistribute = std::max(MaxPointsToDistribute, 1.5f * TotalPointsToDistribute);
    TakeBans(*this, map);
    TakeGivenRules(*this, map);
    ScenarioTotalScore = map.ScenarioTotalScore;
    // NoNukesTimer never ends before PeaceTimer: a peace of 36000 ticks lifts a shorter one to
    // 36000. Done after the map's rules, since either value may come from there.
    NoNukesTimer = std::max(NoNukesTimer, PeaceTimer);
    EnforceRuleDependencies(*this);

    for (int side = 0; side < Sides; side++) {
        ResetSideToMapDefaults(side);
        SidePortraits[side] = PlayerTable[side].Portrait;
    }
    Wanted = GetMapDefaultLists();
    FitWorkingToRules();
}

// ---- The technology level ----

void GameParameters::SetTechLevel(int level) {
    TechLevel = level;
    ApplyTechLevel(level);
    // Technologies granted at the new level leave Working, and wanted ones that are no longer
    // granted become candidates again.
    FitWorkingToRules();
}

// Sets every side's progress anew, to the full points of a granted technology and to zero
// otherwise, so earlier progress is lost. A technology without points is never granted.
void GameParameters::ApplyTechLevel(int level) {
    GrantedTechnologies.clear();
    for (Technology* technology : Technologies.all) {
        bool granted = technology->points > 0 && IsGrantedAtTechLevel(*technology, level);
        if (granted) GrantedTechnologies.push_back({technology, technology->points});
        for (int side = 0; side < Sides; side++)
            SetTechnologyProgress(*technology, side, granted ? technology->points : 0);
    }
    std::ranges::reverse(GrantedTechnologies);
    if (GetCurrentWorld())
        for (int side = 0; side < Sides; side++) SetPlayerTechLevel(side, float(level));
}

// ---- The sides' lists ----

void GameParameters::ClearDistribution() {
    ClearWorkingLists();
    Side.fill({});
}

// The fitting goes by SelectedSide and not by the argument, so the two have to agree for the
// result to suit this side.
void GameParameters::LoadSideIntoWorking(int side) {
    Wanted = Side.at(side);
    FitWorkingToRules();
}

// What the technology level grants isn't bought, but is wanted again at a lower one.
void GameParameters::ChooseForces(DistributionLists lists) {
    // Working takes the choice as it is, without fitting. With A and B wanted, A granted and only
    // C chosen, Working is C, while Wanted becomes C and A. B is dropped, because it could have
    // been chosen and wasn't.
    Working = lists;
    std::ranges::copy_if(Wanted.technologies, std::back_inserter(lists.technologies), [&](const TechnologyLink& link) {
        return IsTechnologyListed(GrantedTechnologies, *link.technology) &&
               !IsTechnologyListed(lists.technologies, *link.technology);
    });
    Wanted = std::move(lists);
}

// Starts again from Wanted each time and leaves it untouched, so what a strict rule took out can
// return when the rule is relaxed.
void GameParameters::FitWorkingToRules() {
    Working = Wanted;
    std::erase_if(Working.technologies, [this](const TechnologyLink& link) {
        return IsTechnologyListed(GrantedTechnologies, *link.technology);
    });
    // SelectedSide may lie outside the table and is brought to the nearest side.
    FitSideDistribution(*this, std::clamp(SelectedSide, 0, Sides - 1), Working);
}

void GameParameters::ResetSideToMapDefaults(int side) {
    Side.at(side) = GetMapDefaultLists();
    ValidateSide(side);
}

// Changes the side's list in place. Unlike Working, it has no unfitted copy to go back to.
void GameParameters::ValidateSide(int side) { FitSideDistribution(*this, side, Side.at(side)); }

// ---- Regions ----

void GameParameters::LoadMultiCountryDescription() {
    Parser reader;
    // A map without this section leaves Regions and RemapEntries as they were.
    if (!reader.OpenFile(MapPath.c_str()) || !reader.SkipTo("MultiCountry")) return;
    auto readName = [&](const char* keyword) {
        reader.ExpectKeyword(keyword);
        return reader.ReadString();
    };
    std::string definitions = reader.ReadString();
    std::string borders = readName("Borders");
    // The value isn't used, but reading it moves the parser on to the next keyword.
    readName("Ownership");
    std::string owners = readName("Default");

    // The borders are read first because the region definitions need them, and the remap in turn
    // needs the finished regions.
    FileStruct file;
    file.Open(borders.c_str(), "rb", true);
    BorderSet lines;
    lines.Read(file);
    Regions.clear();
    ReadRegionDefinitions(definitions.c_str(), lines, Regions);
    RemapEntries.clear();
    std::vector<RegionVariant> variants;
    ReadRegionRemap(owners.c_str(), Regions, RemapEntries, variants);
}
