#include "players/economy.h"

#include <cmath>
#include <mutex>

#include "core/world_slot.h"
#include "session/world_state.h"

namespace {
PlayerWorldState& StateOf(int player) { return GetCurrentWorld()->players[player]; }
}  // namespace

int64_t GetPopulation(int player) { return StateOf(player).population; }
float GetProductionDegradation(int player) { return StateOf(player).productionDegradation; }
float GetScienceRate(int player) { return StateOf(player).scienceRate; }
int GetTechnologyLevel(int player) { return StateOf(player).techLevelValue; }

void AppendConstructionItem(int player, ConstructionItem item) {
    StateOf(player).Construction.push_back(std::move(item));
}

int EstimateTicksForPoints(int player, int pointKind, float points) {
    WorldState& world = *GetCurrentWorld();
    const PlayerWorldState& state = world.players[player];
    std::lock_guard hold(world.statisticsLock);
    float rate = 0;
    if (pointKind == ProductionPoints) rate = state.productionRate;
    if (pointKind == EspionagePoints) rate = state.espionageRate;
    if (pointKind == SciencePoints) rate = state.scienceRate;
    return rate > 0 ? static_cast<int>(std::lround(points / (rate * 5))) : -1;
}
