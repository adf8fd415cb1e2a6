/*
 * Sums up a player's reparations, city populations and outputs, divides its output among three
 * purposes, and judges how far it leads in a war of conquest. The figures come from the current
 * world's state and statistics, apart from the reference populations in PlayerTable.
 * GetConquestScore feeds GetConquestLead, and IsDominating holds that lead against RunawayLead.
 */
#include "players/economy/economy.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "players/economy/statistics.h"
#include "rules/explosions/explosion_type.h"
#include "state/awaited_answers.h"
#include "state/count_limits.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"

float GetReparationTotal(int player) {
    float total = 0;
    for (const Reparation& entry : StateOf(player).Reparations) total += entry.amount;
    return total;
}

ByPlayer<int64_t> GetCityPopulations(WorldHalf half) {
    ByPlayer<int64_t> totals{};
    if (!CurrentMap) return totals;
    for (const auto& city : CurrentMap->Cities) {
        // A city without a unit in this world counts as standing; only a unit without power takes
        // its people out of the total.
        const Unit* unit = city->CityUnit[half];
        if (!unit || unit->power > 0) totals[city->Owner] += city->Population[half];
    }
    return totals;
}

float GetAverageStatistic(int player) {
    const StatisticsTable& statistics = CurrentStatistics();
    float sum = 0;
    for (const auto& output : statistics.ownerOutputs) sum += output[player];
    return sum / 3;
}

void SetAPDistribution(int player, float production, float espionage, float science, bool snap) {
    constexpr float Third = 0.33333334f, Rounding = 1e-5f;
    // What has been worked out already stays as it is to the last bit, so that all worlds have the same.
    if (!snap && std::min(production, science) >= 0 && std::fabs(espionage - Third) < Rounding &&
        std::fabs(production + espionage + science - 1) < Rounding) {
        StateOf(player).APValue = {production, espionage, science};
        return;
    }
    if (snap && std::fabs(production - espionage) < 0.05f && std::fabs(production - science) < 0.05f)
        production = espionage = science = Third;
    float mean = (production + espionage + science) / 3;
    float others = production + science;
    std::array<float, 3> shares{2 * mean, mean, 2 * mean};
    // Without production or science there is no ratio to split by, so the starting values stay:
    // weights of 0, 1 and 0 end as 0.4, 0.2 and 0.4. Three zeros give a sum of 0 and shares of 0.
    if (others > 0) {
        shares[0] *= production / others;
        shares[2] *= science / others;
    }
    float sum = shares[0] + shares[1] + shares[2];
    for (float& share : shares) share = sum > 0 ? share / sum : 0;
    if (snap)
        for (int i = 0; i < 3; i++)
            if (shares[i] > 0.95f) {
                shares = {};
                shares[i] = 1;
            }
    StateOf(player).APValue = shares;
}

// The values go without player numbers, so their order alone tells whose they are, and both ends
// must keep to it.
void ExchangeOutputShares(BitExchange& form) {
    for (int player = 0; player < PlayerCount; player++)
        for (float& share : StateOf(player).APValue) form(share);
}

void ExchangeReferencePopulations(BitExchange& form) {
    for (int player = 0; player < PlayerCount; player++) form(PlayerTable[player].ReferencePopulation);
}

int EstimateTicksForPoints(int player, int pointKind, float points) {
    const OutputShares rates = GetOutputRates(player);
    float rate = 0;
    if (pointKind == ProductionPoints) rate = rates.production;
    if (pointKind == EspionagePoints) rate = rates.espionage;
    if (pointKind == SciencePoints) rate = rates.science;
    // The result can be 0 when few points are wanted; -1 also answers an unknown kind.
    return rate > 0 ? static_cast<int>(std::lround(points / (rate * 5))) : -1;
}

int64_t GetConquestScore(int player) { return static_cast<int64_t>(StateOf(player).statisticsSum * 1000); }

float GetConquestLead(int player) {
    int64_t total = 0;
    for (int i = 0; i < PlayerCount; i++) total += GetConquestScore(i);
    // Multiplied by the number of players first, so that one division gives the score over the
    // average: 6000 of 9000 with 3 active players is 18000 / 9000 = 2.
    const int64_t score = GetConquestScore(player) * CountActivePlayers();
    return total > 0 ? static_cast<float>(score) / static_cast<float>(total) : 0;
}

bool IsDominating(int player) {
    // CurrentMap is tested first because ScoringMode is read through it. A lead of exactly
    // RunawayLead is enough.
    return CurrentMap && GetGameDifficulty() > 1 && CurrentMap->ScoringMode == ScoringConquest &&
           !PlayerTable[player].AI && GetConquestLead(player) >= RunawayLead;
}
