#include <algorithm>

#include "ai/ai_steps.h"
#include "core/world_slot.h"
#include "players/player.h"
#include "rules/espionage.h"
#include "rules/level_rules.h"
#include "rules/production.h"
#include "rules/research.h"
#include "session/simulation_tick.h"
#include "session/statistics.h"
#include "session/world_state.h"
#include "units/supply.h"
#include "units/unit.h"
#include "world/map_struct.h"

namespace {

constexpr int GrowthPeriod = 60, EspionagePeriod = 200;
constexpr int BonusDifficulty = 2;  // above it computer players research faster

void RepairUnits(const WorldState& world, int player, float amount) {
    for (const UnitNode& node : world.units)
        if (node.unit->Owner == player) Repair(*node.unit, amount);
}

void SpendOutput(WorldState& world, int index, const OutputShares& share, int activePlayers,
                 const std::array<float, MaxPlayers>& espionageRates) {
    const Player& player = PlayerTable[index];
    const PlayerWorldState& state = world.players[index];
    if (share.production > 0 && !player.AIProductionSuspended)
        RunConstructionQueue(index, state.productionRate * (player.AI && HasProductionBonus(index) ? 2 : 1));
    RepairUnits(world, index, state.statisticsFactor);
    if (world.isHead && player.Active && share.espionage > 0 && !player.AIEspionageSuspended &&
        IsTickPhase(EspionagePeriod, 0))
        RunEspionage(index, state.espionageRate, espionageRates, activePlayers);
    if (share.science > 0 && !player.AIScienceSuspended)
        AddResearchPoints(index, state.scienceRate * (player.AI && GetGameDifficulty() > BonusDifficulty ? 1.25f : 1));
}

}  // namespace

void StepPlayerEconomy() {
    WorldState& world = *GetCurrentWorld();
    if (IsTickPhase(GrowthPeriod, 0)) {
        for (int i = 0; i < PlayerCount; i++) Grow(ProductionEfficiencyRules, 1, i, world.players[i].NuclearEfficiency);
        for (int i = 0; i < PlayerCount; i++) Grow(TechLevelRules, 1, i, world.players[i].TechLevel);
    }
    UpdatePlayerStatistics();
    const auto& shares = GetOutputShares();
    std::array<float, MaxPlayers> espionageRates{};
    for (int i = 0; i < PlayerCount; i++) espionageRates[i] = shares[i].espionage;
    int activePlayers = CountActivePlayers();
    for (int i = 0; i < PlayerCount; i++)
        if (world.players[i].population > 0) SpendOutput(world, i, shares[i], activePlayers, espionageRates);
}
