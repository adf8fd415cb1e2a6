#include "session/rule_editing.h"

#include <algorithm>
#include <set>

#include "core/files/file.h"
#include "players/player_names.h"
#include "rules/technologies/research.h"
#include "session/distribution.h"
#include "session/game_limits.h"
#include "session/setup_rules.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"

bool IsTechnologyListed(const TechnologyLinkList& list, const Technology& technology) {
    return std::ranges::find(list, &technology, &TechnologyLink::technology) != list.end();
}

void BanTechnology(TechnologyLinkList& banned, Technology& technology) {
    auto ban = [&](Technology& added) {
        if (added.points > 0 && !IsTechnologyListed(banned, added)) banned.push_back({&added, added.points});
    };
    ban(technology);
    for (Technology* other : Technologies.all)
        if (DependsOn(other, &technology)) ban(*other);
}

void UnbanTechnology(TechnologyLinkList& banned, const Technology& technology) {
    std::erase_if(banned, [&](const TechnologyLink& link) {
        return link.technology == &technology || DependsOn(&technology, link.technology);
    });
}

void EnforceRuleDependencies(GameRules& rules) {
    if (rules.PredefinedTeams) rules.RandomSide = false;
    if (rules.PredefinedTeams || !rules.AllowAlliances) rules.StartInAlliance = false;
}

static void RoundTimes(GameRules& rules) {
    auto roundDown = [](int32_t& ticks) { ticks = ticks / TimerStepTicks * TimerStepTicks; };
    auto roundOrNever = [&](int32_t& ticks, float longest) {
        float(ticks) < longest ? roundDown(ticks) : void(ticks = GameRules::Never);
    };
    for (int32_t* ticks : {&rules.TimeToFinish, &rules.PeaceTimer, &rules.NoNukesTimer, &rules.CeasefireTimeout,
                           &rules.PeaceTreatyTimeout, &rules.MinPartnershipTimeToPermanentAlliance})
        roundDown(*ticks);
    roundOrNever(rules.TimeToAutoDeploy, GameLimits.MaxAutoDeployTime);
    roundOrNever(rules.TimeToFullProductionAfterOccupation, GameLimits.MaxFullProductionAfterOccupation);
}

void ChooseTechLevel(GameParameters& setup, int level) {
    setup.ApplyTechLevel(setup.TechLevel = level);
    setup.TotalPointsToDistribute = ComputeDistributionCost(GetMapDefaultLists(), setup.SelectedSide);
    setup.MaxPointsToDistribute = std::max(setup.MaxPointsToDistribute, 1.5f * setup.TotalPointsToDistribute);
    setup.FitWorkingToRules();
}

void ApplyAdvancedSettings(const GameRules& rules, GameParameters& setup) {
    static_cast<GameRules&>(setup) = rules;
    RoundTimes(setup);
    if (!setup.PredefinedTeams) setup.SideTeams = GameRules().SideTeams;
    BanMissiles(setup.DisabledMissiles);
    setup.FitWorkingToRules();
}

void DealForces(GameParameters& setup) {
    for (int side = 0; side < GameRules::Sides; side++) setup.ResetSideToMapDefaults(side);
    if (setup.SelectedSide >= 0) setup.StoreWorkingIntoSide(setup.SelectedSide);
}

void LoadStandardSettings(GameParameters& setup) {
    const DistributionLists chosen = setup.Wanted;
    static_cast<GameRules&>(setup) = {};
    setup.LoadNewGameSettings();
    setup.ApplyMapSettings();
    setup.Wanted = chosen;
    setup.SetTechLevel(setup.TechLevel);
}

void ShowRegionLayout(const RegionList& regions, const NamePairList& renames) {
    if (CurrentMap && !regions.empty()) CurrentMap->BuildPlayerBorderSets(regions);
    for (int side = 0; side < PlayerCount; side++) {
        ResolveDisplayName(PlayerTable[side], renames);
        UpdateDisplayName(PlayerTable[side]);
    }
}

// A preset knows the teams of all nations, also of those that aren't in the game.
static bool IsOneTeam(const decltype(GameRules::SideTeams)& teams, PlayerSet sides) {
    std::set<uint8_t> inGame;
    for (int side : sides) inGame.insert(teams[side]);
    return inGame.size() == 1;
}

void KeepOpponents(GameParameters& setup, PlayerSet sides) {
    PlayerSet owners;
    for (const auto& region : setup.Regions)
        if (IsPlayer(region->Owner)) owners.Add(region->Owner);
    if (!setup.Regions.empty()) sides &= owners;
    if (IsOneTeam(setup.SideTeams, sides)) setup.SideTeams = GameRules().SideTeams;
}

bool LoadSettingsPreset(GameParameters& setup, const std::string& path) {
    FileStruct file;
    GameParameters preset;
    if (!file.Open(path.c_str(), "rb") || !preset.LoadPreset(file)) return false;
    preset.ResolveDisabledMissiles();
    static_cast<GameRules&>(setup) = preset;
    setup.SetTechLevel(preset.TechLevel);
    CopyRegionOwners(setup.Regions, preset.Regions);
    KeepOpponents(setup, GetActivePlayerMask());
    setup.RemapEntries = preset.RemapEntries;
    ShowRegionLayout(setup.Regions, setup.RemapEntries);
    return true;
}
