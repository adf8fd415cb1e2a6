/*
 * Counts the missiles a player has, in stock and loaded on units and on whatever those host, and
 * the missile slots that the unfilled required entries of a computer player's plans would bring.
 * The public functions differ only in the test or the slot counter that they hand to the two
 * shared walks, TallyMissiles and CountMissingSlots.
 */
#include "ai/plans/missile_counts.h"

#include <numeric>

#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "core/threads/world_slot.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/world_state.h"

namespace {

// A loaded weapon counts once, however many missiles it has.
void TallyLoaded(const Unit& unit, MissileList& tally, const auto& counts) {
    for (const MissileLoadEntry& load : unit.Missiles)
        if (counts(*load.type)) AddMissilesToList(tally, load.type, 1);
    for (const HostedEntry& hosted : unit.Hosted) TallyLoaded(*hosted.unit, tally, counts);
}

MissileList TallyMissiles(int player, const auto& counts) {
    MissileList tally;
    // Stock counts in full, a load only once: 5 in stock and two units with one load of 3 each
    // give 5 + 2 = 7.
    for (const MissileLoadEntry& stock : GetCurrentWorld()->players[player].AvailableMissiles)
        if (counts(*stock.type)) AddMissilesToList(tally, stock.type, stock.Count);
    for (const Unit* unit : ListUnitsOf(player)) TallyLoaded(*unit, tally, counts);
    return tally;
}

int32_t Sum(const MissileList& tally) {
    return std::accumulate(tally.begin(), tally.end(), 0,
                           [](int32_t sum, const MissileLoadEntry& entry) { return sum + entry.Count; });
}

int32_t CountSlots(const UnitType& type, const auto& slotsOfConfig) {
    int32_t slots = 0;
    // Configurations are alternatives, so the largest one counts, while hosted types add up.
    // Configurations with 2 and 4 slots and one hosted type with 1 give 5.
    for (const WeaponConfig& config : type.WeaponConfigs) slots = std::max(slots, slotsOfConfig(config));
    for (const UnitType* hosted : ListHostedTypes(type)) slots += CountSlots(*hosted, slotsOfConfig);
    return slots;
}

int32_t CountMissingSlots(int player, const auto& slotsOfConfig) {
    const AIStrategy* strategy = GetStrategy(player);
    // A player without a strategy, or one that the computer does not play, lacks nothing.
    if (!strategy || !PlayerTable[player].AI) return 0;
    int32_t slots = 0;
    for (const auto& plan : strategy->Plans)
        for (const AIGroupMember* entry : ListMissingRequiredEntries(*plan, true))
            slots += CountSlots(*entry->GetPreferredType(player), slotsOfConfig);
    return slots;
}

}  // namespace

MissileList TallyPlayerMissilesSelected(int player) {
    return TallyMissiles(player,
                         [](const MissileType& type) -> bool { return type.ChosenInWorld[CurrentWorldHalf()]; });
}

int32_t CountPlayerMissilesSelected(int player) { return Sum(TallyPlayerMissilesSelected(player)); }

int32_t CountPlayerMissilesOfClass(int player, int category) {
    // One bit for each category: a mask of 6 matches categories 1 and 2, but not 0.
    return Sum(TallyMissiles(player, [&](const MissileType& type) { return type.GenevaCategories >> category & 1; }));
}

int32_t CountPlayerMissilesOfType(int player, const MissileType& type) {
    // Types are compared by address, so the caller has to pass the shared type object and not a
    // copy.
    return Sum(TallyMissiles(player, [&](const MissileType& other) { return &other == &type; }));
}

int32_t CountPlansMissingMissileClass(int player, int category) {
    return CountMissingSlots(player,
                             [&](const WeaponConfig& config) { return CountGenevaCategoryEntries(config, category); });
}

int32_t CountPlansMissingMissileType(int player, const MissileType& type) {
    return CountMissingSlots(player,
                             [&](const WeaponConfig& config) { return CountMissileTypeEntries(config, &type); });
}
