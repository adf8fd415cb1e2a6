/*
 * Answers questions about a player's means in the current world, edits its construction queue,
 * divides its output among three purposes and keeps its score. Population, rates and region sums
 * are read from state and statistics worked out elsewhere, so they are as fresh as the last pass.
 * The queue functions share FindItem and FindMergeCandidate and note an awaited answer before they
 * change the queue. Changes to Score go through AddScore, which also raises an event.
 */
#include "players/economy.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "effects/explosion_type.h"
#include "players/awaited_answers.h"
#include "players/offer_values.h"
#include "players/player.h"
#include "rules/count_limits.h"
#include "session/statistics.h"
#include "session/world_events.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "world/city.h"
#include "world/map_struct.h"
#include "world/region.h"

namespace {

ConstructionQueue::iterator FindItem(ConstructionQueue& queue, int id) {
    return std::ranges::find(queue, id, &ConstructionItem::id);
}

bool SameTypes(const ConstructionItem& a, const ConstructionItem& b) {
    return a.unitType == b.unitType && a.missileType == b.missileType;
}

// 30 left of 120 gives 0.25. An item without a cost has nothing to divide by, so its remaining
// cost stands in.
float RemainingShare(const ConstructionItem& item) {
    return item.totalCost > 0 ? item.remainingCost / item.totalCost : item.remainingCost;
}

// What follows the item when it is more of the same.
ConstructionItem* FindMergeCandidate(ConstructionQueue& queue, ConstructionQueue::iterator item) {
    // The item must be in the queue, as there is nothing after end(). Shares are compared exactly:
    // 30 of 120 and 15 of 60 match at 0.25, while a difference in the last bit keeps two items
    // apart.
    auto next = std::next(item);
    if (next == queue.end() || !SameTypes(*item, *next) || RemainingShare(*item) != RemainingShare(*next))
        return nullptr;
    return &*next;
}

}  // namespace

int64_t GetPopulation(int player) { return StateOf(player).population; }
float GetProductionDegradation(int player) { return StateOf(player).productionDegradation; }
float GetScienceRate(int player) { return StateOf(player).scienceRate; }
int GetTechnologyLevel(int player) { return StateOf(player).techLevelValue; }

float GetReparationTotal(int player) {
    float total = 0;
    for (const Reparation& entry : StateOf(player).Reparations) total += entry.amount;
    return total;
}

ByPlayer<int64_t> GetCityPopulations(bool headWorld) {
    ByPlayer<int64_t> totals{};
    if (!CurrentMap) return totals;
    for (const auto& city : CurrentMap->Cities) {
        const Unit* unit = city->CityUnit[headWorld];
        if (!unit || unit->power > 0) totals[city->Owner] += city->Population[headWorld];
    }
    return totals;
}

float GetAverageStatistic(int player) {
    const StatisticsTable& statistics = CurrentStatistics();
    float sum = 0;
    for (const auto& output : statistics.ownerOutputs) sum += output[player];
    return sum / 3;
}

// The statistics tables go by production, science, espionage, which isn't the order of PointKind,
// where espionage is 1. Regions of other players are skipped, so a list of the whole map will do.
RegionTotals GetRegionTotals(int player, bool byOriginalOwner, const std::vector<Region*>& regions) {
    const StatisticsTable& statistics = CurrentStatistics();
    RegionTotals totals;
    for (const Region* region : regions) {
        if ((byOriginalOwner ? region->OriginalOwner : region->Owner) != player) continue;
        totals.production += statistics.outputs[0][region->Index];
        totals.science += statistics.outputs[1][region->Index];
        totals.espionage += statistics.outputs[2][region->Index];
    }
    return totals;
}

float GetRegionTotalsMean(int player, bool byOriginalOwner, const std::vector<Region*>& regions) {
    RegionTotals totals = GetRegionTotals(player, byOriginalOwner, regions);
    return (totals.production + totals.science + totals.espionage) / 3;
}

bool AppendConstructionItem(int player, ConstructionItem item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    // Tested first, so a refused item leaves no answer to wait for.
    if (queue.size() >= MostConstructionItems) return false;
    AwaitAnswer(player, EconomyChoice::Construction);
    queue.push_back(std::move(item));
    return true;
}

ConstructionItem* RemoveConstructionItem(int player, int item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    auto found = FindItem(queue, item);
    if (found == queue.end()) return nullptr;
    AwaitAnswer(player, EconomyChoice::Construction);
    // Must come before the erase, which ends the iterator's life. The queue is a list, so the
    // pointer to the neighbour stays good afterwards.
    ConstructionItem* candidate = FindMergeCandidate(queue, found);
    queue.erase(found);
    return candidate;
}

ConstructionItem* MoveConstructionItemToFront(int player, int item) {
    ConstructionQueue& queue = StateOf(player).Construction;
    auto found = FindItem(queue, item);
    if (found == queue.end() || found == queue.begin()) return nullptr;
    AwaitAnswer(player, EconomyChoice::Construction);
    // Taken before the splice, since afterwards the item has another neighbour.
    ConstructionItem* candidate = FindMergeCandidate(queue, found);
    // Of the same kind, what is nearer to its completion goes first.
    const ConstructionItem& first = queue.front();
    // With 40 left on the first item, one of the same kind with 60 left goes second, and one with
    // 40 or less goes to the front. An item that stands second already is left there by the
    // splice.
    bool behindFirst = SameTypes(first, *found) && found->remainingCost > first.remainingCost;
    queue.splice(behindFirst ? std::next(queue.begin()) : queue.begin(), queue, found);
    return candidate;
}

// For weights that aren't negative, espionage ends at a third whenever production or science has
// any weight, and these two split the rest by their own ratio. Weights of 3, 0 and 1 have a mean
// of 4/3, which makes 2, 4/3 and 2/3, and after division by their sum of 4 about 0.5, 0.33 and
// 0.17.
void SetAPDistribution(int player, float production, float espionage, float science, bool snap) {
    constexpr float Third = 0.33333334f, Rounding = 1e-5f;
    // What has been worked out already stays as it is to the last bit, so that all worlds have the same.
    if (!snap && std::min(production, science) >= 0 && std::fabs(espionage - Third) < Rounding &&
        std::fabs(production + espionage + science - 1) < Rounding) {
        StateOf(player).APValue = {production, espionage, science};
        return;
    }
    // Compares the weights as given, before any scaling: 0.35, 0.32 and 0.33 become even thirds.
    if (snap && std::fabs(production - espionage) < 0.05f && std::fabs(production - science) < 0.05f)
        production = espionage = science = Third;
    float mean = (production + espionage + science) / 3;
    float others = production + science;
    std::array<float, 3> shares{2 * mean, mean, 2 * mean};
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

void ExchangeOutputShares(BitExchange& form) {
    for (int player = 0; player < PlayerCount; player++)
        for (float& share : StateOf(player).APValue) form(share);
}

void ExchangeReferencePopulations(BitExchange& form) {
    for (int player = 0; player < PlayerCount; player++) form(PlayerTable[player].ReferencePopulation);
}

// 100 points at a rate of 2 give 100 / 10 = 10. Few points can round down to 0, which differs from
// -1, the answer for a rate of zero or an unknown kind.
int EstimateTicksForPoints(int player, int pointKind, float points) {
    const OutputShares rates = GetOutputRates(player);
    float rate = 0;
    if (pointKind == ProductionPoints) rate = rates.production;
    if (pointKind == EspionagePoints) rate = rates.espionage;
    if (pointKind == SciencePoints) rate = rates.science;
    return rate > 0 ? static_cast<int>(std::lround(points / (rate * 5))) : -1;
}

void AddScore(int player, float points) {
    PlayerTable[player].Score += points;
    Happened.scoreChanged(player, points);
}

// Lets the score functions work without a map: they then use the default coefficients of
// MapSettings.
static const MapSettings& ScoreRules() {
    static const MapSettings normal;
    return CurrentMap ? *CurrentMap : normal;
}
void AddKillScore(int player, float share) { AddScore(player, share * 2000 * ScoreRules().ScoreByKillCoeff); }
void AddLossScore(int player, float share) { AddScore(player, -share * 1000 * ScoreRules().ScoreByLossCoeff); }
void AddPollutionScore(int player, float pollution) {
    AddScore(player,
             -pollution * ThePollutionSettings.PollutionMultiplier * 0.0125f * ScoreRules().ScoreByPollutionCoeff);
}
void AddScoreExtra(int player, float points) { PlayerTable[player].ScoreExtra += points; }
// This and GetTerritoryLossScore work out points without booking them, and the loss gets no minus
// sign, unlike in AddLossScore.
float GetOccupationScore(float share) { return share * 2500 * ScoreRules().ScoreByOccupationCoeff; }
float GetTerritoryLossScore(float share) { return share * 1000 * ScoreRules().ScoreByTerritoryLossCoeff; }

int64_t GetConquestScore(int player) { return static_cast<int64_t>(StateOf(player).statisticsSum * 1000); }

bool IsDominating(int player) {
    if (!CurrentMap || GetGameDifficulty() <= 1 || CurrentMap->ScoringMode != ScoringConquest || PlayerTable[player].AI)
        return false;
    int active = CountActivePlayers();
    int64_t total = 0;
    for (int i = 0; i < PlayerCount; i++) total += GetConquestScore(i);
    // The test of active guards the division. A total of 9000 among 3 active players gives 3000,
    // so 6000 is enough; fractions are dropped before the doubling.
    return total > 0 && active > 0 && GetConquestScore(player) >= total / active * 2;
}
