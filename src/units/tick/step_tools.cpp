#include "units/tick/step_tools.h"

#include <algorithm>
#include <utility>

#include "state/units/guest_changes.h"
#include "state/units/unit_fetch.h"
#include "state/units/unit_group.h"
#include "state/world_state.h"
#include "units/tick/outlook.h"
#include "units/unit_copy.h"
#include "units/unit_group.h"
#include "units/unit_queries.h"

bool IsWorldTick(int64_t period, int64_t phase) { return GetCurrentWorld()->tick % period == phase; }

void AnnounceRoute(Unit& unit) {
    if (InHeadWorld()) unit.NotifyFlags |= NotifyRoute;
}

bool IsOnWater(const GlobePoint& point) {
    int32_t cell = 0;
    if (CurrentMap) CurrentMap->SampleRaster(point.mapX, point.mapY, WaterLayer, cell);
    return DecodeCellTerrainClass(cell) == TerrainWater;
}

// False for a unit that belongs to another host, in whose lists it is put.
static bool BelongsTo(Unit* unit, const Unit& host) {
    if (unit && unit->Host != &host && IsAlive(*unit)) RegisterWithHost(*unit);
    return unit && unit->Host == &host;
}

// Out of a host's list go those that are somewhere else, have died, or stand in it twice.
template <class List, class IsRight>
static void TidyList(Unit& host, List& list, IsRight&& isRight) {
    FetchListed(list);
    uint32_t highest = 0;  // number so far: whoever has a higher one comes for the first time
    erase_if(list, [&](const auto& entry) {
        if (!BelongsTo(entry.unit, host) || !isRight(*entry.unit)) return true;
        const uint32_t number = entry.unit->UID;
        if (number <= highest)
            return std::any_of(std::as_const(list).data(), &entry,
                               [&](const auto& other) { return other.unit == entry.unit; });
        highest = number;
        return false;
    });
}

static void TidyGuests(Unit& host) {
    TidyList(host, host.Hosted, [](const Unit& guest) { return IsAlive(guest) && !guest.OnMap; });
    for (const HostedEntry& entry : host.Hosted)
        if (!entry.unit->Hosted.empty()) TidyGuests(*entry.unit);
}

void TidyHostedLists(Unit& unit) {
    if (!unit.LaunchedHosted.empty())
        TidyList(unit, unit.LaunchedHosted, [](const Unit& guest) { return IsOperational(guest); });
    constexpr int64_t longest = 16;  // for what nobody has noted
    if (unit.Hosted.empty() || (AreGuestsAsTidied(unit) && !IsWorldTick(longest, 0))) return;
    const uint32_t changes = GetCurrentWorld()->guestChanges;  // tidying may note more
    TidyGuests(unit);
    unit.CarriesFollowers = AreFollowersAboard(unit);
    unit.GuestsTidiedAt = changes;
}

void TidyLastAttacked(Unit& unit) {
    if (unit.LastAttacked.empty()) return;
    constexpr int64_t memory = 4000;
    const int64_t now = GetCurrentWorld()->tick;
    const UnitBits leavers = GetLeavers();
    erase_if(unit.LastAttacked, [&](const UnitRefNode& node) {
        return !node.unit || now - node.value >= memory || (leavers.MayHold(node.unit) && !IsOperational(*node.unit));
    });
}

void TidyBlockers(Unit& unit) {
    if (unit.PotentialBlockers.empty()) return;
    FetchListed(unit.PotentialBlockers);
    erase_if(unit.PotentialBlockers, [](const UnitRefNode& node) { return !node.unit || !IsOperational(*node.unit); });
}
