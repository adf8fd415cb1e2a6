#include <cmath>
#include <limits>

#include "core/threads/world_slot.h"
#include "players/economy/economy.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/hosting/unit_stock.h"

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

struct UnitTotals {
    int64_t warheads = 0;
    double value = 0;
};
ByPlayer<UnitTotals> SumUnits() {
    ByPlayer<UnitTotals> totals;
    for (const Unit& unit : FetchFronts(GetCurrentWorld()->units)) {
        if (!IsPlayer(unit.Owner)) continue;
        totals[unit.Owner].warheads += CountCarriedWarheads(unit);
        totals[unit.Owner].value += GetValueWithHosted(unit, unit.Owner);
    }
    return totals;
}

int32_t GetPopulationPercentage(int player) {
    int32_t reference = PlayerTable[player].ReferencePopulation;
    return reference < 1 ? 1 : Round(static_cast<double>(GetPopulation(player)) * 100 / reference);
}

// Where a nation left the war, its last figures stand a second time.
bool HasEnded(const std::vector<HistoryPoint>& history) {
    return history.size() > 1 && history.end()[-2].value == history.back().value;
}

void NoteFigures(int player, const UnitTotals& units) {
    Player& record = PlayerTable[player];
    const std::array<int32_t, Player::HistorySeries> values = {
        CurrentMap ? Round(CurrentMap->GlobalPollution * 100) : 0,
        Round(record.Score + record.ScoreExtra),
        GetPopulationPercentage(player),
        record.Stats.launched,
        record.Stats.warheads,
        Round(static_cast<double>(CountWarheads(StateOf(player).AvailableMissiles, player) + units.warheads)),
        record.Stats.megatons,
        SumResearch(player),
        Round(units.value),
    };
    for (int series = 0; series < Player::HistorySeries; series++) {
        std::vector<HistoryPoint>& history = record.History[series];
        if (HasEnded(history)) history.pop_back();
        if (history.empty() || history.back().value != values[series])
            history.push_back({CurrentWorldTick(), values[series]});
    }
}

void EndHistories(Player& nation) {
    for (std::vector<HistoryPoint>& history : nation.History)
        if (!history.empty() && !HasEnded(history)) history.push_back({CurrentWorldTick(), history.back().value});
}

}  // namespace

void UpdateStatHistories() {
    if (!GetCurrentWorld()) return;
    const ByPlayer<UnitTotals> units = SumUnits();
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active)
            NoteFigures(player, units[player]);
        else
            EndHistories(PlayerTable[player]);
}
