/*
 * Runs one economic step for the calling thread's world. Levels grow at intervals, statistics turn
 * land into rates, and each populated player then pays for construction, repairs and research.
 * Completed research is held back until everybody has spent, and espionage comes last, in the head
 * world only. The order matters, as spending reads the rates, shares and repair factor that
 * UpdatePlayerStatistics has just written.
 */
#include "players/economy/player_economy.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/messages/player_settings.h"
#include "players/economy/espionage_actions.h"
#include "players/economy/production.h"
#include "players/economy/research_effects.h"
#include "players/economy/statistics.h"
#include "rules/espionage.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "seams/leaders.h"
#include "state/awaited_answers.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/hosting/supply.h"

namespace {

constexpr int GrowthPeriod = 60, EspionagePeriod = 200;
constexpr int BonusDifficulty = 2;  // above it computer players research faster

using UnitsByOwner = ByPlayer<std::vector<Unit*>>;
// Sorts once for all players, so that repairs need not search the whole world for each of them.
// Units with a negative owner are left out, since the owner is the index.
UnitsByOwner SortByOwner(const WorldState& world) {
    UnitsByOwner units;
    for (Unit& unit : FetchFronts(world.units))
        if (unit.Owner >= 0) units[unit.Owner].push_back(&unit);
    return units;
}

// Gives the technology that is paid for now, or null.
Technology* SpendOutput(const WorldState& world, int index, const OutputShares& share, const UnitsByOwner& units) {
    const Player& player = PlayerTable[index];
    const PlayerWorldState& state = world.players[index];
    // Suspended production stops only the queue; the repairs below go on.
    if (share.production > 0 && !player.AIProductionSuspended)
        RunConstructionQueue(index, state.productionRate * (player.AI && HasProductionBonus(index) ? 2 : 1));
    for (Unit* unit : units[index]) Repair(*unit, state.statisticsFactor);
    if (share.science <= 0 || player.AIScienceSuspended) return nullptr;
    // A computer player at difficulty 2 still gets the plain rate; from 3 on, 100 points become
    // 125.
    return AddResearchPoints(index,
                             state.scienceRate * (player.AI && GetGameDifficulty() > BonusDifficulty ? 1.25f : 1));
}

void Spy(const WorldState& world, const ByPlayer<OutputShares>& shares) {
    ByPlayer<float> rates{};
    for (int i = 0; i < PlayerCount; i++) rates[i] = world.players[i].espionageRate;
    const int activePlayers = CountActivePlayers();
    for (int i = 0; i < PlayerCount; i++)
        if (world.players[i].population > 0 && PlayerTable[i].Active && shares[i].espionage > 0 &&
            !PlayerTable[i].AIEspionageSuspended)
            RunEspionage(i, rates, activePlayers);
}

}  // namespace

void StepPlayerEconomy() {
    WorldState& world = *GetCurrentWorld();
    const AnsweredEconomyScope answered(world);
    if (HasEndedTickOf(GrowthPeriod)) {
        // Both levels feed the statistics, so they grow before UpdatePlayerStatistics reads them.
        for (int i = 0; i < PlayerCount; i++) Grow(ProductionEfficiencyRules, 1, i, world.players[i].NuclearEfficiency);
        for (int i = 0; i < PlayerCount; i++) Grow(TechLevelRules, 1, i, world.players[i].TechLevel);
    }
    UpdatePlayerStatistics();
    const auto& shares = GetOutputShares();
    const UnitsByOwner units = SortByOwner(world);
    // Two allies may pay for the same technology in one step. In the head world the first
    // completion can hand it to the second, so the loop below asks once more before completing it.
    ByPlayer<Technology*> paid{};
    for (int i = 0; i < PlayerCount; i++)
        if (world.players[i].population > 0) paid[i] = SpendOutput(world, i, shares[i], units);
    // What is learned changes the costs and aims of allies too. The other worlds hear of it after they have spent the
    // same, so it comes when everybody has.
    for (int i = 0; i < PlayerCount; i++)
        if (paid[i] && !IsTechnologyResearched(*paid[i], i)) CompleteResearch(*paid[i], i, false, true);
    if (world.isHead && HasEndedTickOf(EspionagePeriod)) Spy(world, shares);
}
