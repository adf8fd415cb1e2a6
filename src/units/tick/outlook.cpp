#include "units/tick/outlook.h"

#include <algorithm>
#include <vector>

#include "core/threads/world_slot.h"
#include "rules/units/unit_type.h"
#include "state/relations.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"

namespace {

constexpr size_t FewLeavers = 64;

// Of the head world. It knows them once it has gone on by a tick: not after a load, nor when it was made anew.
struct {
    const WorldState* world = nullptr;
    int64_t tick = -1;
    UnitBits before = UnitBits::Everybody(), now;  // in the last tick, and in this one
    std::vector<const Unit*> ofNow;                // some twice; more than a few aren't listed
} leavers;

// Friends, or enemies already and nobody who could take the unit.
bool IsHarmless(const Unit& unit, const Unit& other) {
    return other.Owner == unit.Owner || IsAlliedWith(unit.Owner, other.Owner) ||
           (unit.Type->TimeToOccupyMult <= 0 && IsAtWarWith(unit.Owner, other.Owner));
}

}  // namespace

UnitBits GetLeavers() { return InHeadWorld() ? leavers.before | leavers.now : UnitBits::Everybody(); }

bool KnowsLeaversOfTick() {
    const WorldState* world = GetCurrentWorld();
    return world->isHead && leavers.world == world && leavers.tick == world->tick && leavers.ofNow.size() <= FewLeavers;
}

bool HasLeftInTick(const Unit& unit) {
    return leavers.now.MayHold(&unit) && std::ranges::find(leavers.ofNow, &unit) != leavers.ofNow.end();
}

void NoteLeaver(const Unit& unit) {
    if (!InHeadWorld()) return;
    if (unit.MissileType) {
        if (unit.ContactSubject) unit.ContactSubject->hasEnded = true;
        return;
    }
    leavers.now.Add(&unit);
    if (leavers.ofNow.size() <= FewLeavers) leavers.ofNow.push_back(&unit);
}

void ForgetOldLeavers() {
    const WorldState* world = GetCurrentWorld();
    const bool goesOn = leavers.world == world && leavers.tick == world->tick - 1;
    leavers = {world, world->tick, goesOn ? leavers.now : UnitBits::Everybody(), {}, {}};
}

bool KeepsNeighbours(const Unit& unit, const StepOutlook& outlook) {
    if (!outlook.hasHarmlessNeighbours) return false;
    return leavers.now.IsEmpty() || std::ranges::none_of(unit.PotentialBlockers, [&](const UnitRefNode& node) {
               return leavers.now.MayHold(node.unit);
           });
}

bool IsAmongFriends(const StepOutlook& outlook) { return outlook.isAmongFriends && leavers.now.IsEmpty(); }

StepOutlook LookAhead(const Unit& unit) {
    StepOutlook outlook{.isAtRest = IsAtRest(unit)};
    FetchListed(unit.PotentialBlockers);
    outlook.hasHarmlessNeighbours = std::ranges::all_of(unit.PotentialBlockers, [&](const UnitRefNode& node) {
        return node.unit && IsOperational(*node.unit) && IsHarmless(unit, *node.unit);
    });
    outlook.isAmongFriends = std::ranges::all_of(unit.PotentialBlockers, [&](const UnitRefNode& node) {
        return !node.unit || node.unit->Owner == unit.Owner || IsAlliedWith(node.unit->Owner, unit.Owner);
    });
    return outlook;
}
