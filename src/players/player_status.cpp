/*
 * Moves players from one DEFCON level to another and answers what they have queued or available.
 * Each level stands for a technology. SetTargetDefcon notes the wanted level and the wait;
 * StepDefcon counts the wait down, then changes the level and what depends on it.
 */
#include "players/player_status.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/threads/world_slot.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/contacts.h"
#include "units/unit_queries.h"

namespace {

// Null for a level outside the list, which callers use to test whether a level is valid.
Technology* DefconTechnology(int level) {
    bool valid = level >= 0 && level < static_cast<int>(Technologies.defcon.size());
    return valid ? Technologies.defcon[level] : nullptr;
}

// A player has researched the technology of his level and of no other.
void ResearchDefconLevel(const PlayerWorldState& state) {
    const Technology* own = DefconTechnology(state.DEFCONLevel);
    // If the level has no technology, all of them go to 0.
    for (Technology* technology : Technologies.defcon)
        SetTechnologyProgress(*technology, state.playerIndex, technology == own ? technology->points : 0);
}

template <class Test>
bool AnyQueued(const WorldState& world, int player, Test&& test) {
    // The range is tested first, as the player is used as an index.
    return player >= 0 && player < PlayerCount && std::ranges::any_of(world.players[player].Construction, test);
}

}  // namespace

void StepDefcon(PlayerWorldState& state) {
    if (state.TargetDEFCONLevel == state.DEFCONLevel) return;
    // With 3 ticks left, three calls count down and the fourth changes the level.
    if (state.TicksLeft > 0) {
        state.TicksLeft--;
        return;
    }
    if (!DefconTechnology(state.TargetDEFCONLevel)) state.TargetDEFCONLevel = 0;
    const int before = std::exchange(state.DEFCONLevel, state.TargetDEFCONLevel);
    // Reads the new level from the state, so it must follow the exchange, and the projected values
    // must follow it.
    ResearchDefconLevel(state);
    RecomputeProjectedValues(state.playerIndex);
    // Both levels matter: the technology of the old one is lost and that of the new one gained.
    for (int level : {before, state.DEFCONLevel})
        ResetContactsAfterResearch(DefconTechnology(level), state.playerIndex);
    if (!InHeadWorld()) Happened.alertChanged(state.playerIndex, state.DEFCONLevel);
}

void ResearchDefconLevels(const WorldState& world) {
    for (int player = 0; player < PlayerCount; player++) ResearchDefconLevel(world.players[player]);
}

void SetTargetDefcon(PlayerWorldState& state, int level) {
    if (!DefconTechnology(level)) return;
    state.TargetDEFCONLevel = level;
    const Technology* now = DefconTechnology(state.DEFCONLevel);
    // The wait depends on the level that is left, not on the target. Choosing the present level
    // again ends a pending change; choosing another starts the wait anew.
    state.TicksLeft = now && level != state.DEFCONLevel ? static_cast<int32_t>(std::lround(now->points)) : 0;
}

bool CanSetDefcon(const PlayerWorldState& state) {
    // Searches the units of the calling thread's world, so the state should belong to that world
    // too.
    return std::ranges::any_of(GetCurrentWorld()->units, [&](const UnitNode& node) {
        return node.unit->Owner == state.playerIndex && node.unit->Type->CanSetDEFCON && IsOperational(*node.unit);
    });
}

bool IsInConstructionQueue(const WorldState& world, int player, const UnitType* type) {
    return AnyQueued(world, player, [&](const ConstructionItem& item) { return item.unitType == type; });
}

bool IsInConstructionQueue(const WorldState& world, int player, const MissileType* type) {
    return AnyQueued(world, player, [&](const ConstructionItem& item) { return item.missileType == type; });
}

// Asks only whether the type is listed, not how many there are.
bool IsUnitTypeAvailableToPlayer(const WorldState& world, int player, const UnitType* type) {
    return player >= 0 && player < PlayerCount &&
           std::ranges::any_of(world.players[player].AvailableUnits,
                               [&](const UnitTypeCountNode& node) { return node.type == type; });
}
