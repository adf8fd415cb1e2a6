/*
 * Looks up game statistics by name and reads them as whole numbers. GetRegionStatId turns a name
 * into its row in `stats`, and GetRegionStatValue calls that row's reader on a given table with
 * the index of a region or a player. GetWorldPopulationRatio stands apart and sums the reference
 * statistics over the active players.
 */
#include "players/land/region_statistics.h"

#include <algorithm>
#include <cstring>

#include "players/economy/statistics.h"
#include "state/map/region.h"
#include "state/player.h"

namespace {

// A row's position in `stats` is its id. The first eight rows must stay those indexed by region,
// as IsRegionStatId tells the two kinds apart by number alone.
struct RegionStat {
    const char* name;
    int64_t (*value)(const StatisticsTable&, int index);
};

// Fractions are given in thousandths.
template <class Array>
int64_t Thousandths(const Array& values, int index) {
    // Cut towards zero, not rounded: 2.5 becomes 2500, 0.0007 becomes 0.
    return static_cast<int64_t>(values[index] * 1000);
}

constexpr int ProductionOutput = 0, ScienceOutput = 1, EspionageOutput = 2;

// clang-format off
const RegionStat stats[RegionStatCount] = {
    {"REGION_PRODUCTION", [](const StatisticsTable& t, int i) { return Thousandths(t.outputs[ProductionOutput], i); }},
    {"REGION_SCIENCE", [](const StatisticsTable& t, int i) { return Thousandths(t.outputs[ScienceOutput], i); }},
    {"REGION_ESPIONAGE", [](const StatisticsTable& t, int i) { return Thousandths(t.outputs[EspionageOutput], i); }},
    {"REGION_POPULATION", [](const StatisticsTable& t, int i) { return t.population[i]; }},
    {"REGION_INITIAL_PRODUCTION", [](const StatisticsTable& t, int i) { return Thousandths(t.initialOutputs[ProductionOutput], i); }},
    {"REGION_INITIAL_SCIENCE", [](const StatisticsTable& t, int i) { return Thousandths(t.initialOutputs[ScienceOutput], i); }},
    {"REGION_INITIAL_ESPIONAGE", [](const StatisticsTable& t, int i) { return Thousandths(t.initialOutputs[EspionageOutput], i); }},
    {"REGION_INITIAL_POPULATION", [](const StatisticsTable& t, int i) { return t.initialPopulation[i]; }},
    {"PRODUCTION", [](const StatisticsTable& t, int i) { return Thousandths(t.ownerOutputs[ProductionOutput], i); }},
    {"SCIENCE", [](const StatisticsTable& t, int i) { return Thousandths(t.ownerOutputs[ScienceOutput], i); }},
    {"ESPIONAGE", [](const StatisticsTable& t, int i) { return Thousandths(t.ownerOutputs[EspionageOutput], i); }},
    {"POPULATION", [](const StatisticsTable& t, int i) { return t.ownerPopulation[i]; }},
    {"INITIAL_POPULATION", [](const StatisticsTable& t, int i) { return t.ownerInitialPopulation[i]; }},
    {"INITIAL_ORIGINAL_POPULATION", [](const StatisticsTable& t, int i) { return t.originInitialPopulation[i]; }},
    {"ORIGINAL_POPULATION", [](const StatisticsTable& t, int i) { return t.originPopulation[i]; }},
    {"NUM_REGIONS", [](const StatisticsTable& t, int i) { return static_cast<int64_t>(t.ownedRegions[i]); }},
    // What the owner's regions bring, and what the home regions brought at the start.
    {"GDP_POTENTIAL", [](const StatisticsTable& t, int i) { return static_cast<int64_t>((t.ownerOutputs[ProductionOutput][i] + t.ownerOutputs[ScienceOutput][i]) / 2 * 1000); }},
    {"GDP_INITIAL", [](const StatisticsTable& t, int i) { return Thousandths(t.homeBaseline, i); }},
};
// clang-format on

}  // namespace

int GetRegionStatId(const char* name) {
    // A name that isn't found leaves the search at the end, whose distance from the start is
    // RegionStatCount; GetRegionStatValue answers that id with 0.
    return static_cast<int>(
        std::ranges::find_if(stats, [&](const RegionStat& stat) { return std::strcmp(stat.name, name) == 0; }) - stats);
}

int64_t GetRegionStatValue(const StatisticsTable& statistics, int id, int index) {
    // The limit for `index` depends on the id: regions for 0 to 7, players from 8 on. Anything
    // outside gives 0 instead of reading past the arrays.
    if (id < 0 || id >= RegionStatCount || index < 0 || index >= (IsRegionStatId(id) ? MaxRegions : MaxPlayers))
        return 0;
    return stats[id].value(statistics, index);
}

float GetWorldPopulationRatio() {
    const StatisticsTable& statistics = ReferenceStatistics();
    int64_t people = 0, initial = 0;
    for (int player = 0; player < PlayerCount; player++) {
        // Left out of both sums, so a player who is out of the game doesn't pull the ratio down.
        if (!PlayerTable[player].Active) continue;
        people += statistics.ownerPopulation[player];
        initial += statistics.ownerInitialPopulation[player];
    }
    // With 300 and 100 people left of 400 each this is 0.5; with nobody at the start it is 0.
    return initial > 0 ? static_cast<float>(static_cast<double>(people) / static_cast<double>(initial)) : 0;
}
