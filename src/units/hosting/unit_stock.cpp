/*
 * Answers what a host has aboard, what it could launch or still take in, and which missiles it and
 * its guests lack. Most questions about types run through one walk over the hosting slots, which
 * leaves out types of no use to the owner, and combine it with a count of the guests that pass a
 * test. Questions about single guests go through the hosted list and skip entries without a unit.
 * The shortfall functions append to lists of their callers, and some descend into guests of
 * guests.
 */
#include "units/hosting/unit_stock.h"

#include <algorithm>
#include <cmath>

#include "core/memory/scratch_list.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

// ---- Guests by type ----

bool IsOfUseAboard(const Unit& host, const UnitType& guest) {
    // A type that the owner can't use still counts if the host can carry it as cargo.
    return IsAvailableToPlayer(guest, host.Owner) || CanCarryType(*host.Type, guest);
}

// Types that the unit launches, and with `withCargo` those that it carries; the function also gets the slot and the
// entry of the slot's list.
template <class Visit>
static void ForEachHostedType(const Unit& unit, bool withCargo, Visit&& visit) {
    const UnitType& type = *unit.Type;
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        if (withCargo || slot != type.CarrySlot)
            for (const UnitTypeCountNode& node : type.HostingLists[slot])
                if (IsOfUseAboard(unit, *node.type)) visit(node, slot);
}

// Each guest that passes the test adds one. With `withLaunched`, those that are out but belong to
// this host count too.
template <class Counts>
static int32_t CountGuests(const Unit& unit, bool withLaunched, const Counts& counts) {
    int32_t count = 0;
    for (const HostedEntry& hosted : unit.Hosted) count += hosted.unit && counts(*hosted.unit);
    if (withLaunched)
        for (const UnitRefNode& away : unit.LaunchedHosted) count += away.unit && counts(*away.unit);
    return count;
}

static auto IsOfType(const UnitType* type) {
    return [type](const Unit& guest) { return guest.Type == type; };
}
// Takes variants of the type as well. The type is held by reference and must outlive the returned
// test.
static auto IsOfFamily(const UnitType& type) {
    return [&type](const Unit& guest) { return IsStateVariantOf(type, *guest.Type); };
}

std::vector<HostedTypeCount> ListHostedUnitTypes(const Unit& unit, size_t max, bool excludeLaunching,
                                                 bool onlyPresent) {
    // Guests that already have a launch order are marked, so that they don't appear as ready
    // below.
    UnitWalk launching;
    if (excludeLaunching)
        for (const UnitOrder& order : GetLatestOrders(unit))
            if (order.kind == otLaunchAircraft && order.subject) launching.Mark(*order.subject);
    std::vector<HostedTypeCount> types;
    ForEachHostedType(unit, true, [&](const UnitTypeCountNode& node, int slot) {
        // With 4 aboard and 1 of them ordered to launch, the count is 3.
        int32_t count = CountGuests(
            unit, false, [&](const Unit& guest) { return guest.Type == node.type && !launching.IsMarked(guest); });
        // Cargo keeps its place until the last of its type has left.
        const bool listed = slot == unit.Type->CarrySlot ? CountGuests(unit, false, IsOfType(node.type)) > 0
                                                         : count > 0 || !onlyPresent;
        if (listed) types.push_back({node.type, count, node.count});
    });
    // Empty entries go first, and the end is cut just when that isn't enough. With room for 5, a
    // list of 7 with 2 empty ones keeps the 5 others whole.
    if (types.size() > max) std::erase_if(types, [](const HostedTypeCount& entry) { return entry.count <= 0; });
    if (types.size() > max) types.resize(max);
    return types;
}

std::vector<HostedTypeCount> ListHostingSlots(const Unit& unit, size_t max) {
    std::vector<HostedTypeCount> types;
    ForEachHostedType(unit, false, [&](const UnitTypeCountNode& node, int) {
        // Launched guests count here, since they still take up their place in the slot. Types past
        // the maximum are left out in slot order.
        if (types.size() < max) types.push_back({node.type, CountGuests(unit, true, IsOfType(node.type)), node.count});
    });
    return types;
}

static void CollectReported(const Unit& unit, size_t max, std::vector<HostedTypeCount>& types) {
    for (const HostedEntry& hosted : unit.Hosted) {
        if (!hosted.unit) continue;
        const Unit& guest = *hosted.unit;
        const UnitType& type = *guest.Type;
        // A guest that is skipped here is not searched for guests of its own. One that isn't
        // reported itself is still searched if it has hosting slots.
        if (!IsOfUseAboard(unit, type) || (!type.ReportAsHosted && type.HostingSlotCount == 0)) continue;
        auto listed = std::ranges::find(types, &type, &HostedTypeCount::type);
        // The maximum limits new types alone; types already listed go on counting when the list is
        // full.
        if (listed != types.end())
            listed->count++;
        else if (type.ReportAsHosted && types.size() < max)
            types.push_back({guest.Type, 1});
        CollectReported(guest, max, types);
    }
}

std::vector<HostedTypeCount> CollectReportedHostedTypes(const Unit& unit, size_t max) {
    std::vector<HostedTypeCount> types;
    CollectReported(unit, max, types);
    return types;
}

// One of each group that is alike down to what its units carry. Preferred units come first.
template <class Belongs>
static std::vector<Unit*> GroupHosted(const Unit& unit, const Belongs& belongs) {
    std::vector<Unit*> groups;
    for (const HostedEntry& hosted : unit.Hosted) {
        if (!hosted.unit || !belongs(*hosted.unit)) continue;
        // The first guest of a group stands for it. A preferred guest that matches a known group
        // neither replaces its unit nor moves it forward.
        bool known = std::ranges::any_of(groups, [&](const Unit* other) {
            return other->Type == hosted.unit->Type && HostedTreesMatch(other->Hosted, hosted.unit->Hosted);
        });
        // Each new preferred group goes to the very front, so several of them end up in reverse
        // order.
        if (!known) groups.insert(hosted.priority ? groups.begin() : groups.end(), hosted.unit);
    }
    return groups;
}

std::vector<Unit*> GroupHostedForDisplay(const Unit& unit) {
    return GroupHosted(unit, [](const Unit&) { return true; });
}
std::vector<Unit*> GroupHostedOfType(const Unit& unit, const UnitType& type) {
    return GroupHosted(unit, IsOfType(&type));
}

// ---- Who gets out ----

// The last preferred one, else the first.
template <class Belongs>
static Unit* ChoosePreferred(const Unit& unit, const Belongs& belongs) {
    // Null when no guest passes the test.
    Unit* first = nullptr;
    Unit* preferred = nullptr;
    for (const HostedEntry& hosted : unit.Hosted) {
        if (!hosted.unit || !belongs(*hosted.unit)) continue;
        if (!first) first = hosted.unit;
        if (hosted.priority) preferred = hosted.unit;
    }
    return preferred ? preferred : first;
}

Unit* GetPreferredHosted(const Unit& unit) {
    return ChoosePreferred(unit, [](const Unit&) { return true; });
}

void SetPreferredHosted(Unit& host, const Unit& guest) {
    // At most one guest per type stays preferred, as the others of this type lose the mark. Guests
    // of other types keep theirs.
    for (HostedEntry& hosted : host.Hosted)
        if (hosted.unit && hosted.unit->Type == guest.Type) hosted.priority = hosted.unit == &guest;
}

Unit* FindHostedUnitOfType(const Unit& unit, const UnitType& type, bool skipLaunchSubjects) {
    UnitWalk launching;
    if (skipLaunchSubjects)
        for (const UnitOrder& order : GetLatestOrders(unit))
            if (order.kind == otLaunchAircraft && order.subject) launching.Mark(*order.subject);
    // Null if all guests of the type are already ordered to launch.
    return ChoosePreferred(unit, [&](const Unit& guest) { return guest.Type == &type && !launching.IsMarked(guest); });
}

bool IsSlotBusy(const Unit& host, int slot) {
    // A slot is busy as long as its launcher has a wait left; the delays are kept per slot under a
    // hosting key.
    return GetLauncherWait(host.Delays, WeaponDelay::HostingKey(slot), host.Type->SlotLaunch[size_t(slot)]).has_value();
}

std::vector<Unit*> ListLaunchableHosted(const Unit& unit) {
    std::vector<Unit*> units;
    const UnitType& type = *unit.Type;
    ScratchList<const UnitType*> launchable;
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        // Cargo isn't launched from here, and a busy slot adds no types. A type that is also in a
        // free slot can still get in through that one.
        if (slot == type.CarrySlot || IsSlotBusy(unit, slot)) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot])
            if (IsAvailableToPlayer(*node.type, unit.Owner) && UnitCanEnterTerritoryHere(unit, *node.type))
                launchable.items.push_back(node.type);
    }
    if (launchable.items.empty()) return units;  // mostly all slots are busy, and the guests needn't be looked at
    // A type may have been added by several slots, but going through the guests lists each unit
    // once.
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit && std::ranges::count(launchable, hosted.unit->Type)) units.push_back(hosted.unit);
    return units;
}

// ---- Room for guests ----

int32_t GetFreeHangarSpace(const Unit& unit) {
    const UnitType& type = *unit.Type;
    // No carry slot means no room for cargo.
    if (type.CarrySlot < 0) return 0;
    int32_t space = type.HangarMaxLoad;
    // Guests whose type can't be carried as cargo take no space. A maximum of 10 with two carried
    // guests of 3 leaves 4; an overfull hangar gives a negative result.
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit && CanCarryType(type, *hosted.unit->Type)) space -= hosted.unit->Type->HangarSpaceRequired;
    return space;
}

template <class Accepts>
static bool HasRoomFor(const Unit& unit, const Accepts& accepts) {
    bool room = false;
    ForEachHostedType(unit, false, [&](const UnitTypeCountNode& node, int) {
        // The walk can't be stopped early, so `room` skips the remaining tests once it is true.
        // Variants and launched guests take up places: a slot for 4 with 3 aboard and 1 away is
        // full.
        room = room || (accepts(*node.type) && CountGuests(unit, true, IsOfFamily(*node.type)) < node.count);
    });
    return room;
}

bool HasFreeHangarSpace(const Unit& unit) {
    return HasRoomFor(unit, [](const UnitType&) { return true; });
}

// ---- Weapons of guests ----

int32_t GetMissileCapacity(const Unit& unit, const MissileType& missile) {
    int32_t capacity = 0;
    ForEachHostedType(unit, false, [&](const UnitTypeCountNode& node, int) {
        // A guest flies with one config at a time, so the best one counts, not the sum. Room for
        // 12 guests with at most 4 missiles each and for 6 with at most 2 gives 48 + 12 = 60.
        int32_t most = 0;
        // A config with a missile that the owner can't get is left out as a whole.
        for (const WeaponConfig& config : node.type->WeaponConfigs)
            if (AreAllMissilesAvailable(config, unit.Owner))
                for (const MissileLoadEntry& entry : GetMissilesForUnitType(config, unit.Owner, *node.type))
                    if (entry.type == &missile) most = std::max(most, entry.Count);
        capacity += std::max(node.count, 0) * most;
    });
    return capacity;
}

MissileType* FindHostedConfigMissile(const Unit& unit) {
    MissileType* found = nullptr;
    ForEachHostedType(unit, false, [&](const UnitTypeCountNode& node, int) {
        // The first slot type that yields a missile decides; later ones return at once.
        if (found || node.count <= 0) return;
        const WeaponConfig* config = GetHostedTypeConfig(unit, *node.type, true);
        if (config) found = FindAvailableBuildableMissile(*config, unit.Owner);
    });
    return found;
}

// ---- What is missing ----

// What the wanted missiles exceed those at hand by.
static void AppendShortfall(const Unit& unit, const MissileList& wanted, const MissileList& present,
                            MissileList& missing, bool onlyBuildable) {
    for (const MissileLoadEntry& entry : wanted) {
        // Missiles that the owner can't get are never reported as missing. With `onlyBuildable`,
        // those that cost nothing are left out too.
        if (!IsMissileTypeAvailable(*entry.type, unit.Owner) || (onlyBuildable && !IsCostly(*entry.type, unit.Owner)))
            continue;
        auto held = std::ranges::find(present, entry.type, &MissileLoadEntry::type);
        // A negative count at hand is taken as zero. With 8 wanted and 5 held, 3 are missing; a
        // surplus adds nothing.
        int32_t shortfall = entry.Count - (held == present.end() ? 0 : std::max(held->Count, 0));
        if (shortfall > 0) missing.push_back(MissileLoadEntry(entry.type, shortfall));
    }
}

void ListMissingLoadedMissiles(const Unit& unit, const WeaponConfig* config, MissileList& missing, bool onlyBuildable) {
    // Null stands for the config in use. A unit without either has nothing missing.
    if (!config) config = unit.ConfigUsed;
    if (config) AppendShortfall(unit, GetMissilesForUnit(*config, unit), unit.Missiles, missing, onlyBuildable);
}

void ListMissingStoredMissiles(const Unit& unit, MissileList& missing, bool onlyBuildable) {
    AppendShortfall(unit, unit.Type->CanStoreMissiles, unit.StoredMissiles, missing, onlyBuildable);
}

bool IsFullyLoaded(const Unit& unit, bool costlyOnly) {
    // Without a config there is nothing to wait for, so the unit counts as full.
    return !unit.ConfigUsed ||
           std::ranges::all_of(GetMissilesForUnit(*unit.ConfigUsed, unit), [&](const MissileLoadEntry& wanted) {
               return (costlyOnly && !IsCostly(*wanted.type, unit.Owner)) ||
                      std::ranges::any_of(unit.Missiles, [&](const MissileLoadEntry& entry) {
                          // The count must match exactly, so a surplus also makes this false.
                          return entry.type == wanted.type && entry.Count == wanted.Count;
                      });
           });
}

void CollectMissingCostlyMissiles(const Unit& unit, MissileList& missing) {
    // The shortfall is gathered in a list of its own and then added by count, because appending to
    // `missing` directly could list a type twice.
    MissileList own;
    ListMissingLoadedMissiles(unit, nullptr, own, true);
    AddMissileListCounts(missing, own);
    // Guests are searched at any depth, each by its own config.
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) CollectMissingCostlyMissiles(*hosted.unit, missing);
}

void CollectMissingStock(const Unit& unit, MissileList& missing) {
    MissileList own;
    // Loaded missiles matter for ships alone, and guests aren't searched here.
    if (IsShip(unit)) ListMissingLoadedMissiles(unit, nullptr, own, true);
    // Types with access to the stockpile aren't asked for stores. For the others, missiles that
    // cost nothing are included here, unlike in the loaded ones above.
    if (!unit.Type->CanAccessWeaponStockpile) ListMissingStoredMissiles(unit, own, false);
    AddMissileListCounts(missing, own);
}

int32_t CountCarriedWarheads(const Unit& unit) {
    int32_t warheads = 0;
    for (const MissileList* list : {&unit.Missiles, &unit.StoredMissiles})
        for (const MissileLoadEntry& entry : *list)
            if (IsCostly(*entry.type, unit.Owner))
                warheads += std::max(1, int32_t(GetProjectedValue(*entry.type, HeadsProperty, unit.Owner))) *
                            std::max(entry.Count, 0);
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) warheads += CountCarriedWarheads(*hosted.unit);
    return warheads;
}

bool HasStorageRoom(const Unit& unit) {
    // Such a unit hands its missiles on to the stockpile, so it has no stores to fill.
    if (unit.Type->CanAccessWeaponStockpile) return false;
    MissileList missing;
    ListMissingStoredMissiles(unit, missing, true);
    return !missing.empty();
}

bool NeedsResupply(const Unit& unit) {
    // Missing stores are enough for any unit; a gap in the loaded missiles counts for ships alone.
    if (HasStorageRoom(unit)) return true;
    MissileList missing;
    if (IsShip(unit)) ListMissingLoadedMissiles(unit, nullptr, missing, true);
    return !missing.empty();
}

// ---- On the way out ----

bool IsPendingHostedLaunch(const Unit& unit) {
    // The unit must still be aboard, since the order alone could also belong to one that has left.
    if (!unit.Host || unit.Type->UnitClass != AirborneClass || unit.CurrentOrder.empty()) return false;
    const UnitOrder& head = unit.CurrentOrder.front();
    // Just the first order is looked at, and it must be an automatic move without a target.
    return head.kind == otGoto && head.automatic && !head.target;
}
