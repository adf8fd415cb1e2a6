#include "session/setup_rules.h"

#include <algorithm>
#include <set>

#include "players/alliance_members.h"
#include "players/economy/research_effects.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "session/distribution.h"
#include "session/files/saved_games.h"
#include "session/rule_editing.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

struct ScoringRule {
    int mode;
    float kill, loss, pollution, occupation, territoryLoss;
};
constexpr ScoringRule ScoringRules[] = {
    {ScoringDefault, 1, 1, 1, 1, 1},
    {ScoringSurvival, 0, 1, 0, 0, 1},
    {ScoringGenocide, 0.5f, 0, 0, 0, 0},
    {ScoringConquest, 0, 0.5f, 1, 1.5f, 1.5f},
};
constexpr float SurvivalStartScore = 1000;

void Ally(int player, int other, PlayerRelation relation, std::initializer_list<int> agreements) {
    WorldState& world = *GetCurrentWorld();
    PlayerWorldState& state = world.players[player];
    state.Relations[other] = relation;
    state.PartnershipFrom[other] = relation == RelationPartnership ? world.tick + 1 : PlayerWorldState::NoPartnership;
    for (int kind : agreements) SetAgreement(state, other, kind, true);
}

// The teams of a set-up take the place of the map's partnerships. They are made of those who take part.
bool HasTeams(const GameParameters& setup) {
    std::set<uint8_t> teams;
    for (int player : GetActivePlayerMask()) teams.insert(setup.SideTeams[player]);
    return setup.PredefinedTeams && std::ssize(teams) < CountActivePlayers();
}

// Partners of the map are so from this tick, and whoever doesn't take part is nobody's partner or enemy.
void BeginRelationsOfMap(bool withPartnerships) {
    WorldState& world = *GetCurrentWorld();
    for (int player = 0; player < PlayerCount; player++) {
        PlayerWorldState& state = world.players[player];
        for (int other = 0; other < PlayerCount; other++) {
            if (player == other) continue;
            const bool bothPlay = PlayerTable[player].Active && PlayerTable[other].Active;
            if (!bothPlay || (IsAlliedWith(player, other) && !withPartnerships)) {
                state.Relations[other] = RelationPeace;
                ClearAgreementsWith(state, other);
            } else if (state.Relations[other] == RelationPartnership &&
                       state.PartnershipFrom[other] == PlayerWorldState::NoPartnership) {
                state.PartnershipFrom[other] = world.tick + 1;
            }
        }
        if (!PlayerTable[player].Active || !withPartnerships) DropFromAlliance(player);
    }
}

}  // namespace

// What the map itself says of the scores holds, unless its own mode has given way to another one.
static void ApplyScoringMode(int mode, MapStruct& map) {
    const bool keepsScores = !map.ScoringMode.Given || map.ScoringMode == mode;
    auto take = [&](MapRule<float>& score, float ofMode) {
        if (!score.Given || !keepsScores) score = ofMode;
    };
    for (const ScoringRule& rule : ScoringRules) {
        if (rule.mode != mode) continue;
        take(map.ScoreByKillCoeff, rule.kill);
        take(map.ScoreByLossCoeff, rule.loss);
        take(map.ScoreByPollutionCoeff, rule.pollution);
        take(map.ScoreByOccupationCoeff, rule.occupation);
        take(map.ScoreByTerritoryLossCoeff, rule.territoryLoss);
    }
    if (mode == ScoringSurvival)
        for (int i = 0; i < PlayerCount; i++) PlayerTable[i].Score = SurvivalStartScore;
}

// Computer players buy no forces: what theirs leave of the points goes into research. What the level grants is free.
static int32_t FindPointsLeft(const GameParameters& setup) {
    const int side = setup.ComputerSides.First();
    if (side < 0) return 0;
    DistributionLists forces = setup.Side.at(side);
    std::erase_if(forces.technologies, [&](const TechnologyLink& link) {
        return IsTechnologyListed(setup.GrantedTechnologies, *link.technology);
    });
    const float left = setup.TotalPointsToDistribute - ComputeDistributionCost(forces, side);
    return static_cast<int32_t>(std::clamp(left, 0.0f, 1e9f));
}

void ApplySetupOptions(const GameParameters& setup, MapStruct& map) {
    if (!map.ScenarioInfo) map.AvailablePointsLeft = FindPointsLeft(setup);
    ApplyScoringMode(setup.ScoringMode, map);
    map.ScoringMode.Give(setup.ScoringMode);
    map.Difficulty.Give(setup.AIDifficulty);
    map.PollutionSpeedCoeff.Give(setup.ContaminationSpeed);
    map.TimeToFinish.Give(setup.TimeToFinish);
    map.TimeToAutoDeploy.Give(setup.TimeToAutoDeploy);
    map.TimeToFullProductionAfterOccupation.Give(setup.TimeToFullProductionAfterOccupation);
    map.CountdownTrigger.Give(setup.CountdownTrigger);
    map.OccupationThreshold.Give(setup.OccupationThreshold);
    map.RegionDestructionThreshold.Give(setup.RegionDestructionThreshold);
    map.AutoSurrenderThreshold.Give(setup.AutoSurrenderThreshold);
    map.GlobalProductionBoost.Give(setup.GlobalProductionBoost);
    map.GlobalScienceBoost.Give(setup.GlobalScienceBoost);
    map.GlobalEspionageBoost.Give(setup.GlobalEspionageBoost);
    map.ProductionDegradesWithLosses.Give(setup.ProductionDegradesWithLosses);
    map.LimitedProductionBenefitFromExpansion.Give(setup.LimitedProductionBenefitFromExpansion);
    map.AllowAlliances.Give(setup.AllowAlliances);
    map.AllowInstantTechSharing.Give(setup.AllowInstantTechSharing);
    map.GenevaRequiresConsensus.Give(setup.GenevaRequiresConsensus);
    map.AggressiveAISettings.Give(setup.AggressiveAISettings);
    map.PredefinedTeams.Give(setup.PredefinedTeams);
    map.AllowBuildingOnAlliedTerritory.Give(setup.AllowBuildingOnAlliedTerritory);
    map.AutoSlowDownAllowed.Give(setup.AutoSlowDownAllowed);
    map.CeasefireTimeout.Give(setup.CeasefireTimeout);
    map.PeaceTreatyTimeout.Give(setup.PeaceTreatyTimeout);
    map.MinPartnershipTimeToPermanentAlliance.Give(setup.MinPartnershipTimeToPermanentAlliance);
    map.ScenarioTotalScore = setup.ScenarioTotalScore;
    map.DisableMaxRangeOptimization.Give(setup.DisableMaxRangeOptimization);

    map.PeaceTimer.Give(setup.PeaceTimer);
    map.NoNukesTimer.Give(setup.NoNukesTimer);
    WorldState& world = *GetCurrentWorld();
    world.peaceTimer = setup.PeaceTimer;
    world.noNukesTimer = setup.NoNukesTimer;
}

void ApplyStartingRelations(const GameParameters& setup) {
    BeginRelationsOfMap(!HasTeams(setup));
    for (int player = 0; player < PlayerCount; player++)
        for (int other = 0; other < PlayerCount; other++) {
            if (player == other || !PlayerTable[player].Active || !PlayerTable[other].Active) continue;
            if (setup.StartInAlliance)
                Ally(player, other, RelationPartnership, {RadarDataAgreementKind, NuclearAssetsAgreementKind});
            if (setup.PredefinedTeams && setup.SideTeams[player] == setup.SideTeams[other])
                Ally(player, other, RelationAlliance,
                     {TradeAgreementKind, IntelligenceAgreementKind, ResearchAgreementKind, RadarDataAgreementKind,
                      NuclearAssetsAgreementKind});
        }
    for (int player = 0; player < PlayerCount; player++)
        if (CountPartners(player) > 1) JoinOrCreateAlliance(player);
}

void GiveStartingForces(const GameParameters& setup) {
    for (int player = 0; player < PlayerCount; player++) {
        const DistributionLists& side = setup.Side[player];
        PlayerWorldState& state = GetCurrentWorld()->players[player];
        AddUnitTypeCounts(state.AvailableUnits, side.units);
        AddMissileListCounts(state.AvailableMissiles, side.missiles);
        for (const TechnologyLink& link : side.technologies) {
            SetTechnologyProgress(*link.technology, player, link.value);
            if (IsTechnologyResearched(*link.technology, player)) ApplyResearchedTechnology(*link.technology, player);
        }
    }
}

void TakeBansFromSetup(const GameParameters& setup, MapStruct& map) {
    map.BannedTechnologies.clear();
    for (const TechnologyLink& link : setup.DisabledTechnologies) map.BannedTechnologies.push_back(link.technology);
    map.LimitedModeDisabledMissiles = setup.DisabledMissiles;
}

void ClearMissileBans() { BanMissiles({}); }

void BanMissiles(const MissileList& banned) {
    for (MissileType* type : MissileTypes()) type->ChosenInWorld.fill(false);
    for (const MissileLoadEntry& entry : banned)
        if (entry.type) entry.type->ChosenInWorld.fill(true);
}

void ApplyBans(const MapStruct& map) {
    for (Technology* technology : Technologies.all) technology->banned.fill(0);
    for (Technology* technology : map.BannedTechnologies)
        for (WorldHalf half : BothWorlds) BanWithSuccessors(*technology, half);
    BanMissiles(map.LimitedModeDisabledMissiles);
}
