#include <algorithm>

#include "ai/steps.h"
#include "core/threads/world_slot.h"
#include "net/messages/player_settings.h"
#include "players/awaited_answers.h"
#include "players/player.h"
#include "rules/espionage.h"
#include "rules/level_rules.h"
#include "rules/production.h"
#include "rules/technologies/research.h"
#include "session/simulation_tick.h"
#include "session/statistics.h"
#include "session/world_state.h"
#include "units/hosting/supply.h"
#include "units/unit.h"
#include "world/map_struct.h"

namespace {

constexpr int GrowthPeriod = 60, EspionagePeriod = 200;
constexpr int BonusDifficulty = 2;  // above it computer players research faster

void RepairUnits(const WorldState& world, int player, float amount) {
    for (const UnitNode& node : world.units)
        if (node.unit->Owner == player) Repair(*node.unit, amount);
}

const Technology* GetResearchGoal(const WorldState& world, int player) {
    const std::vector<Technology*>& queue = world.players[player].CurrentResearch;
    return queue.empty() || !queue.front() ? nullptr : FindNextPrerequisite(*queue.front(), player);
}

// What spies and allies have brought in this very step turns the research to something else. The others hear of that
// only when they have paid for the old goal, so they need to know what the new one has got.
void SpendScience(const WorldState& world, int index, float points, const Technology* goal) {
    const bool turned = world.isHead && GetResearchGoal(world, index) != goal;
    AddResearchPoints(index, points);
    if (turned) SendResearchUpdate(index, world.players[index].CurrentResearch, false);
}

void SpendOutput(WorldState& world, int index, const OutputShares& share, int activePlayers,
                 const ByPlayer<float>& espionageRates, const Technology* researchGoal) {
    const Player& player = PlayerTable[index];
    const PlayerWorldState& state = world.players[index];
    if (share.production > 0 && !player.AIProductionSuspended)
        RunConstructionQueue(index, state.productionRate * (player.AI && HasProductionBonus(index) ? 2 : 1));
    RepairUnits(world, index, state.statisticsFactor);
    if (world.isHead && player.Active && share.espionage > 0 && !player.AIEspionageSuspended &&
        HasEndedTickOf(EspionagePeriod))
        RunEspionage(index, state.espionageRate, espionageRates, activePlayers);
    if (share.science > 0 && !player.AIScienceSuspended)
        SpendScience(world, index, state.scienceRate * (player.AI && GetGameDifficulty() > BonusDifficulty ? 1.25f : 1),
                     researchGoal);
}

}  // namespace

void StepPlayerEconomy() {
    WorldState& world = *GetCurrentWorld();
    const AnsweredEconomyScope answered(world);
    if (HasEndedTickOf(GrowthPeriod)) {
        for (int i = 0; i < PlayerCount; i++) Grow(ProductionEfficiencyRules, 1, i, world.players[i].NuclearEfficiency);
        for (int i = 0; i < PlayerCount; i++) Grow(TechLevelRules, 1, i, world.players[i].TechLevel);
    }
    UpdatePlayerStatistics();
    const auto& shares = GetOutputShares();
    ByPlayer<float> espionageRates{};
    for (int i = 0; i < PlayerCount; i++) espionageRates[i] = shares[i].espionage;
    int activePlayers = CountActivePlayers();
    ByPlayer<const Technology*> goals{};
    for (int i = 0; world.isHead && i < PlayerCount; i++) goals[i] = GetResearchGoal(world, i);
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].ReferencePopulation > 0)
            SpendOutput(world, i, shares[i], activePlayers, espionageRates, goals[i]);
}
