/*
 * Gives the steps of units their shared tests and prunes the lists that a unit keeps of others.
 * IsWorldTick and TidyLastAttacked read the current world without asking whether there is one, so
 * it must be set; InHeadWorld just answers no.
 */
#include "units/step_tools.h"

#include <utility>

#include "session/world_state.h"
#include "units/traversal.h"
#include "units/unit_copy.h"
#include "units/unit_queries.h"

bool InHeadWorld() {
    const WorldState* world = GetCurrentWorld();
    return world && world->isHead;
}

// With period 10 and phase 3 this holds at ticks 3, 13 and 23; a phase of 10 or more would never
// match.
bool IsWorldTick(int64_t period, int64_t phase) { return GetCurrentWorld()->tick % period == phase; }

static void TidyGuests(Unit& host, const UnitWalk& seen) {
    std::erase_if(host.Hosted, [&](const HostedEntry& entry) {
        return !entry.unit || entry.unit->Host != &host || IsOperational(*entry.unit) || !seen.Visit(*entry.unit);
    });
    for (const HostedEntry& entry : host.Hosted) TidyGuests(*entry.unit, seen);
}

void TidyHostedLists(Unit& unit) {
    if (unit.LaunchedHosted.empty() && unit.Hosted.empty()) return;
    UnitWalk seen;
    UnitRefList launched;
    // The list is emptied first and walked as a temporary, so registering a unit with its other
    // host can't disturb the loop.
    for (const UnitRefNode& node : std::exchange(unit.LaunchedHosted, {})) {
        if (!node.unit) continue;
        bool isHome = node.unit->Host == &unit;
        if (isHome && IsOperational(*node.unit) && seen.Visit(*node.unit))
            launched.push_back(node);
        else if (!isHome && node.unit->Host && IsAlive(*node.unit))
            RegisterWithHost(*node.unit);
    }
    unit.LaunchedHosted = std::move(launched);
    TidyGuests(unit, seen);
}

void TidyLastAttacked(Unit& unit) {
    constexpr int64_t memory = 4000;
    int64_t now = GetCurrentWorld()->tick;
    std::erase_if(unit.LastAttacked, [&](const UnitRefNode& node) {
        // An attack noted at tick 1000 is dropped from tick 5000 on.
        return !node.unit || now - node.value >= memory || !IsOperational(*node.unit);
    });
}

void TidyBlockers(Unit& unit) {
    std::erase_if(unit.PotentialBlockers,
                  [](const UnitRefNode& node) { return !node.unit || !IsOperational(*node.unit); });
}

bool IsWithinReachOfSiege(const Unit& unit, const Unit* target) {
    // Radii of 10 and 5 give a reach of 9 km.
    return target &&
           DistanceKmToUnit(unit, target) <= 0.6f * (unit.Type->OccupationRadius + target->Type->OccupationRadius);
}
