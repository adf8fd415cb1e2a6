#include <cmath>
#include <limits>

#include "core/threads/world_slot.h"
#include "players/economy.h"
#include "players/player.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "session/world_state.h"
#include "units/hosting/unit_stock.h"
#include "units/unit.h"
#include "units/unit_fetch.h"
#include "world/map_struct.h"

namespace {

int32_t Round(double value) {
    constexpr double Limit = std::numeric_limits<int32_t>::max();
    return std::fabs(value) < Limit ? static_cast<int32_t>(std::lround(value)) : std::numeric_limits<int32_t>::min();
}

// Only missiles that cost something count.
int64_t CountWarheads(const MissileList& missiles, int player) {
    int64_t total = 0;
    for (const MissileLoadEntry& entry : missiles) {
        if (!entry.type || entry.Count <= 0 || GetProjectedValue(*entry.type, ProductionCostProperty, player) <= 0)
            continue;
        int heads = std::max(1, static_cast<int>(GetProjectedValue(*entry.type, HeadsProperty, player)));
        total += static_cast<int64_t>(heads) * entry.Count;
    }
    return total;
}

int32_t CountWarheadStock(int player) {
    const WorldState& world = *GetCurrentWorld();
    const PlayerWorldState& state = world.players[player];
    int64_t total = CountWarheads(state.AvailableMissiles, player);
    for (const UnitTypeCountNode& node : state.AvailableUnits)
        if (const WeaponConfig* config = node.type ? GetPreferredWeaponConfig(*node.type, player, nullptr) : nullptr)
            total += CountWarheads(GetMissilesForUnitType(*config, player, *node.type), player) * node.count;
    for (const Unit& unit : FetchFronts(world.units))
        if (unit.Owner == player) total += CountCarriedWarheads(unit);
    return Round(static_cast<double>(total));
}

int32_t SumResearch(int player) {
    double total = 0;
    for (const Technology* technology : Technologies.all)
        if (technology->points > 0 && IsTechnologyResearched(*technology, player))
            total += std::round(technology->points * 100);
    return Round(total);
}

double GetValueWithHosted(const Unit& unit, int player) {
    double total = unit.Type ? std::round(GetProductionCost(*unit.Type, player) * 10) : 0;
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) total += GetValueWithHosted(*hosted.unit, player);
    return total;
}

int32_t SumUnitValues(int player) {
    double total = 0;
    for (const Unit& unit : FetchFronts(GetCurrentWorld()->units))
        if (unit.Owner == player) total += GetValueWithHosted(unit, player);
    return Round(total);
}

int32_t GetPopulationPercentage(int player) {
    int32_t reference = PlayerTable[player].ReferencePopulation;
    return reference < 1 ? 1 : Round(static_cast<double>(GetPopulation(player)) * 100 / reference);
}

}  // namespace

void UpdateStatHistory(int player) {
    Player& record = PlayerTable[player];
    const WorldState* world = GetCurrentWorld();
    if (!world) return;
    const std::array<int32_t, Player::HistorySeries> values = {
        CurrentMap ? Round(CurrentMap->GlobalPollution * 100) : 0,
        Round(record.Score + record.ScoreExtra),
        GetPopulationPercentage(player),
        record.Stats.launched,
        record.Stats.warheads,
        CountWarheadStock(player),
        record.Stats.megatons,
        SumResearch(player),
        SumUnitValues(player),
    };
    for (int series = 0; series < Player::HistorySeries; series++) {
        std::vector<HistoryPoint>& history = record.History[series];
        if (history.empty() || history.back().value != values[series]) history.push_back({world->tick, values[series]});
    }
}
