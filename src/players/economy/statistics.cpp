/*
 * Works out what each player's land yields and turns it into rates per tick. A Pass over one world
 * gathers cities into regions and regions into players, then applies the expansion limit,
 * reparations and agreements. UpdatePlayerStatistics stores the table and the undivided outputs by
 * world and multiplies these with each player's shares into the rates that are spent. Previews
 * divide the stored outputs anew without another pass, while the displayed table comes from a pass
 * of its own.
 */
#include "players/economy/statistics.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <optional>

#include "core/threads/world_slot.h"
#include "players/economy/city_outputs.h"
#include "players/economy/research_effects.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "rules/technologies/research_supposition.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player_kind.h"
#include "state/technology.h"
#include "state/world_state.h"

namespace {

// Index of the output arrays. Rates, the weights in AddRegion and the result of GetRateFactors
// have to keep this order.
enum Output { Production, Science, Espionage, Outputs };
constexpr std::array<float PlayerWorldState::*, Outputs> Rates{
    &PlayerWorldState::productionRate, &PlayerWorldState::scienceRate, &PlayerWorldState::espionageRate};
constexpr float AgreementGain = 0.03f;

StatisticsTable Tables[2], DisplayedTable;
std::mutex PassLock;  // the two worlds' passes share the tables of the map
// Each thread has the shares of its own last update, so GetOutputShares has to be called on the
// thread that ran UpdatePlayerStatistics.
thread_local ByPlayer<OutputShares> Shares;
thread_local std::optional<StatisticsMode> PreviewMode;
// By world, before the output is divided.
ByPlayer<std::array<float, Outputs>> WholeOutputs[2];
std::atomic<bool> DisplayedTableIsCurrent;  // no pass over the reference world since it was made

struct Difficulty {
    float output, science, repair;
};
constexpr Difficulty Human{1, 1, 0.5f};
// By difficulty, 0 to 5. Science is 1.075 times the output throughout, as with 0.8 and 0.86.
constexpr std::array<Difficulty, 6> ComputerPlayers{{{0.65f, 0.69875f, 0.5f},
                                                     {0.8f, 0.86f, 0.5f},
                                                     {1, 1.075f, 0.7f},
                                                     {1.2f, 1.29f, 0.75f},
                                                     {1.45f, 1.55875f, 0.85f},
                                                     {1.75f, 1.88125f, 1}}};

// For computer players a difficulty beyond the table takes its nearest end.
const Difficulty& GetDifficulty(int player) {
    return PlayerTable[player].AI ? ComputerPlayers[std::clamp<int>(GetGameDifficulty(), 0, ComputerPlayers.size() - 1)]
                                  : Human;
}

// What has nothing to pay for leaves its share to the others; espionage always has.
OutputShares ComputeShares(int player, const PlayerWorldState& state, StatisticsMode mode) {
    const Player& nation = PlayerTable[player];
    if (!nation.Active) return {};
    // Filled in the order of the fields, which is production, espionage, science and not that of
    // Output.
    OutputShares share{state.APValue[0], state.APValue[1], state.APValue[2]};
    if (mode != AllShares) {
        // The freed share goes to the others in proportion. With 0.5, 0.2 and 0.3 for production,
        // espionage and science and an empty queue, 0.5 is freed and 0.5 used, so espionage gets
        // 0.4 and science 0.6. If nothing else has a share, the freed one is lost.
        float freed = 0;
        if (mode != ProductionAlways && state.Construction.empty()) freed += std::exchange(share.production, 0);
        if (mode != ScienceAlways && !FindResearchUnderWay(player)) freed += std::exchange(share.science, 0);
        float used = share.production + share.espionage + share.science;
        if (freed > 0 && used > 0)
            for (float* part : {&share.production, &share.espionage, &share.science}) *part += *part * freed / used;
    }
    // Boosts come after the division and act on its result, so the shares need not add up to 1 any
    // more.
    share.production *= nation.ProductionBoost * CurrentMap->GlobalProductionBoost;
    share.science *= nation.ScienceBoost * CurrentMap->GlobalScienceBoost;
    share.espionage *= nation.EspionageBoost * CurrentMap->GlobalEspionageBoost;
    return share;
}

// From the whole output, 1 for a nation's home, to the points of a tick. What things cost is made for PointsOfHome.
std::array<float, Outputs> GetRateFactors(int player, const OutputShares& share) {
    // A human player with an output of 1 and the full share gets 10 / 60, about 0.167 production,
    // or 10 / 180, about 0.056 science.
    constexpr float PointsOfHome = 10;
    const Difficulty& level = GetDifficulty(player);
    return {level.output * share.production * PointsOfHome / 60, level.science * share.science * PointsOfHome / 180,
            level.output * share.espionage * 0.0005f};
}

// What one world's land yields.
class Pass {
  public:
    // The steps build on each other: regions need the city sums, the limit needs the home outputs
    // of all regions, ownLand is taken before treaties shift anything, and agreements gain from
    // rates that reparations have already changed.
    explicit Pass(const WorldState& world) : world(world), map(*CurrentMap) {
        table.tick = world.tick;
        AddCities();
        for (const auto& region : map.Regions) AddRegion(*region);
        if (map.LimitedProductionBenefitFromExpansion) LimitExpansion();
        ownLand = sums;
        PayReparations();
        GainFromAgreements();
    }

    // Writes into the map's regions although the pass itself is const. A region is measured
    // against its owner's land after the limit; where that is zero, the mean of its production and
    // science weights stands in.
    void ShareRegions() const {
        for (const auto& region : map.Regions) {
            int index = region->Index, owner = region->Owner;
            if (index < 0 || index >= StatisticsTable::Regions || !IsPlayer(owner)) continue;
            if (table.initialPopulation[index] < 1) {
                region->ProductionShare = region->GdpShare = 0;
                continue;
            }
            float mean = (region->Production + region->Science) / 2;
            float total = ownLand[owner];
            float output = (table.outputs[Production][index] + table.outputs[Science][index]) / 2;
            region->ProductionShare = total > 0 ? output / total : mean;
            region->GdpShare = regionScore[owner] > 0 ? scores[index] / regionScore[owner] : mean;
        }
    }

    StatisticsTable table{};
    ByPlayer<std::array<float, Outputs>> rates{};
    ByPlayer<float> sums{};  // of production and science

  private:
    void AddCities() {
        int slot = world.isHead;
        // The results run parallel to map.Cities, so one index serves both.
        const std::vector<CityOutputs> outputs = GetCityOutputs(map.Cities, slot);
        for (size_t i = 0; i < outputs.size(); i++) {
            const auto& city = map.Cities[i];
            int region = city->RegionIndex;
            if (region < 0 || region >= StatisticsTable::Regions) continue;
            table.initialPopulation[region] += city->OriginalPopulation;
            table.population[region] += city->Population[slot];
            for (int output = 0; output < Outputs; output++) {
                const auto [whole, left] = outputs[i][output];
                table.initialOutputs[output][region] += whole;
                // Losses reach the present outputs only if the map wants them; otherwise the whole
                // output counts.
                table.outputs[output][region] += map.ProductionDegradesWithLosses ? left : whole;
            }
        }
    }

    void AddRegion(const Region& region) {
        int index = region.Index;
        if (index < 0 || index >= StatisticsTable::Regions || table.initialPopulation[index] <= 0) return;
        const std::array<float, Outputs> weights{region.Production, region.Science, region.Espionage};
        float people = static_cast<float>(table.initialPopulation[index]);
        float left = static_cast<float>(table.population[index]);
        int origin = region.OriginalOwner, owner = region.Owner;

        std::array<float, Outputs> whole, final;
        for (int output = 0; output < Outputs; output++) {
            whole[output] = table.initialOutputs[output][index] * weights[output];
            final[output] = table.outputs[output][index] * weights[output];
        }

        // Half the people make more than half of what all made.
        float survival = std::sqrt(left / people);
        bool produces = left > 0 && region.IsProductionSettled();
        // With 25 of 100 people left, survival is 0.5 and the scale 0.5 / 25 = 0.02, so cities
        // that add up to 25 give 0.5 and not 0.25. Without degradation the full output stays while
        // anybody is left. An empty or unsettled region gives none.
        float scale = !produces ? 0 : map.ProductionDegradesWithLosses ? survival / left : 1 / people;
        // The score follows the population but not the settling, so a region that does not produce
        // yet can still score.
        float score = (whole[Production] + whole[Science]) * 0.5f * survival / people;
        for (int output = 0; output < Outputs; output++) {
            table.outputs[output][index] = final[output] *= scale;
            table.initialOutputs[output][index] = whole[output] /= people;
        }
        scores[index] = score;

        // A conquered region counts on both sides: its present yield for the owner, its undamaged
        // yield for the original owner. Losing land or people therefore does not lower the home
        // value that LimitExpansion measures by.
        if (IsPlayer(owner)) {
            regionScore[owner] += score;
            for (int output = 0; output < Outputs; output++) {
                rates[owner][output] += final[output];
                table.ownerOutputs[output][owner] += final[output];
            }
            sums[owner] += (final[Production] + final[Science]) / 2;
            table.ownerPopulation[owner] += table.population[index];
            table.ownerInitialPopulation[owner] += table.initialPopulation[index];
            table.ownedRegions[owner]++;
        }
        if (IsPlayer(origin)) {
            table.homeBaseline[origin] += (whole[Production] + whole[Science]) / 2;
            for (int output = 0; output < Outputs; output++) table.homeOutputs[output][origin] += whole[output];
            table.originPopulation[origin] += table.population[index];
            table.originInitialPopulation[origin] += table.initialPopulation[index];
        }
    }

    // Conquest counts in full up to what the own home yields, and less beyond.
    static float Damping(float value, float home, float total) {
        // Gives a factor, not a value. With home 1 and total 5, a value of 3 gives (2 * 2 / 4 + 1)
        // / 3 = 2 / 3 and so counts as 2. The result rises evenly from one home to three, which is
        // reached at the total.
        if (value <= home || home <= 0 || total <= home) return 1;
        if (value >= total) return 3 * home / value;
        return ((value - home) * 2 / (total - home) + 1) * home / value;
    }

    void LimitExpansion() {
        auto sum = [](const auto& values) {
            float total = 0;
            for (float value : values) total += value;
            return total;
        };
        float baseline = sum(table.homeBaseline);
        std::array<float, Outputs> totals;
        for (int output = 0; output < Outputs; output++) totals[output] = sum(table.homeOutputs[output]);
        for (int player = 0; player < PlayerCount; player++) {
            float damping = Damping(sums[player], table.homeBaseline[player], baseline);
            sums[player] *= damping;
            regionScore[player] *= damping;
            for (int output = 0; output < Outputs; output++) {
                float& rate = rates[player][output];
                // Each output is damped by its own measure, so production may shrink where science
                // does not.
                float part = Damping(rate, table.homeOutputs[output][player], totals[output]);
                rate *= part;
                table.ownerOutputs[output][player] *= part;
            }
        }
    }

    void PayReparations() {
        // Debts are added up before any rate changes, or the result would depend on the order of
        // the players. A rate of 2 with a debt of 0.1 brings the creditor 0.2 and leaves 1.8.
        ByPlayer<float> received{}, paid{};
        for (int player = 0; player < PlayerCount; player++) {
            if (!PlayerTable[player].Active) continue;
            for (const Reparation& debt : world.players[player].Reparations) {
                if (!IsPlayer(debt.creditor) || !PlayerTable[debt.creditor].Active) continue;
                received[debt.creditor] += rates[player][Production] * debt.amount;
                paid[player] += debt.amount;
            }
        }
        for (int player = 0; player < PlayerCount; player++) {
            float& own = rates[player][Production];
            float rate = own * (1 - paid[player]) + received[player];
            // Half of the change, since the sum is the mean of production and science.
            sums[player] += (rate - own) / 2;
            own = table.ownerOutputs[Production][player] = rate;
        }
    }

    void GainFromAgreements() {
        // The copy keeps gains from feeding further gains. A partner with a production of 2 brings
        // 0.06 and loses nothing himself.
        const ByPlayer<std::array<float, Outputs>> before = rates;
        for (int player = 0; player < PlayerCount; player++) {
            if (!PlayerTable[player].Active) continue;
            const Agreements& agreements = world.players[player].Agreements;
            for (int other = 0; other < PlayerCount; other++) {
                if (other == player || !PlayerTable[other].Active) continue;
                auto gain = [&](PlayerSet partners, Output output) {
                    return partners.Has(other) ? before[other][output] * AgreementGain : 0;
                };
                float trade = gain(agreements.TradeAgreement, Production);
                float research = gain(agreements.ResearchAgreement, Science);
                rates[player][Production] += trade;
                table.ownerOutputs[Production][player] += trade;
                rates[player][Science] += research;
                sums[player] += (trade + research) / 2;
                rates[player][Espionage] += gain(agreements.IntelligenceAgreement, Espionage);
            }
        }
    }

    const WorldState& world;
    const MapStruct& map;
    std::array<float, StatisticsTable::Regions> scores{};
    ByPlayer<float> regionScore{};
    ByPlayer<float> ownLand{};  // the sums before treaties
};

void UpdatePlayer(int player, PlayerWorldState& state, const Pass& pass, StatisticsMode mode) {
    state.population = pass.table.ownerPopulation[player];
    state.statisticsSum = pass.sums[player];
    // About 0.000167 for human players and 0.000333 at the highest computer level; the economy
    // step hands it to Repair.
    state.statisticsFactor = 0.0005f * 2 / 3 * GetDifficulty(player).repair;
    state.productionDegradation = GetEffectiveLevel(ProductionEfficiencyRules, state.NuclearEfficiency, player);
    state.techLevelValue = GetLevelIndex(TechLevelRules, state.TechLevel, player);
    Shares[player] = ComputeShares(player, state, mode);
    const std::array<float, Outputs> factors = GetRateFactors(player, Shares[player]);
    for (int output = 0; output < Outputs; output++)
        state.*Rates[output] = pass.rates[player][output] * factors[output];
}

}  // namespace

const StatisticsTable& GetStatistics(bool headWorld) { return Tables[headWorld]; }
const StatisticsTable& CurrentStatistics() { return Tables[InHeadWorld()]; }
const StatisticsTable& GetDisplayedStatistics() { return DisplayedTable; }
const ByPlayer<OutputShares>& GetOutputShares() { return Shares; }

void UpdatePlayerStatistics(StatisticsMode mode) {
    if (!CurrentMap) return;
    WorldState& world = *GetCurrentWorld();
    // Both are taken in one go, so that two worlds' updates cannot block each other. The world's
    // own lock also keeps GetOutputRates from reading half-written rates.
    std::scoped_lock hold(world.statisticsLock, PassLock);
    const Pass pass(world);
    world.lastStatisticsTick = world.tick;
    Tables[world.isHead] = pass.table;
    WholeOutputs[world.isHead] = pass.rates;
    Shares = {};
    for (int player = 0; player < PlayerCount; player++) UpdatePlayer(player, world.players[player], pass, mode);
    if (world.isHead) return;
    pass.ShareRegions();  // what the screen shows
    DisplayedTableIsCurrent = false;
}

RatePreview::RatePreview(StatisticsMode mode) { PreviewMode = mode; }
// Clears the mode instead of restoring an earlier one, so previews on one thread must not be
// nested.
RatePreview::~RatePreview() { PreviewMode.reset(); }

OutputShares GetOutputRates(int player) {
    WorldState& world = *GetCurrentWorld();
    const PlayerWorldState& state = world.players[player];
    std::lock_guard hold(world.statisticsLock);
    if (!PreviewMode)
        return {.production = state.productionRate, .espionage = state.espionageRate, .science = state.scienceRate};
    // The undivided outputs of the last update are shared out anew; the player's state stays as it
    // is.
    const std::array<float, Outputs>& whole = WholeOutputs[world.isHead][player];
    const std::array<float, Outputs> factors = GetRateFactors(player, ComputeShares(player, state, *PreviewMode));
    return {.production = whole[Production] * factors[Production],
            .espionage = whole[Espionage] * factors[Espionage],
            .science = whole[Science] * factors[Science]};
}

void RefreshStatisticsDisplayCopy() {
    const WorldState& world = *GetCurrentWorld();
    if (!CurrentMap || (DisplayedTableIsCurrent && DisplayedTable.tick == world.tick)) return;
    // These technologies count as missing for this pass, so the displayed table can differ from
    // the one in Tables.
    const ResearchSupposition relaxed{.missing = {Technologies.defcon.begin(), Technologies.defcon.end()}};
    const SupposeResearch suppose(relaxed);
    // Set before the pass: an update that ends meanwhile clears it again, and the next call makes
    // the table anew.
    DisplayedTableIsCurrent = true;
    DisplayedTable = Pass(world).table;
}

MapStatistics SumMapStatistics(const RegionList& regions) {
    MapStatistics sums;
    // Land without a player goes into one extra place behind the players.
    auto placeOf = [](const Region& region) { return IsPlayer(region.Owner) ? region.Owner : PlayerCount; };
    for (const auto& region : regions) {
        int owner = placeOf(*region);
        sums.economy[owner] += region->GetEconomy() / (CurrentMap ? CurrentMap->StrongestHome : 1);
        sums.regions[owner]++;
    }
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities) {
            // RegionIndex is used as the position in the given list, so cities that point outside
            // it are left out.
            if (city->RegionIndex < 0 || city->RegionIndex >= static_cast<int>(regions.size())) continue;
            int owner = placeOf(*regions[city->RegionIndex]);
            sums.population[owner] += city->OriginalPopulation;
            sums.cities[owner]++;
        }
    return sums;
}
