/*
 * Walks the hosting lists of unit types to find who can take whom aboard, what a type costs with
 * all that comes with it, and which missiles have to be paid for. Most of the walks go through
 * VisitHosted, whose caller chooses whether the hangar counts. Many functions call themselves for
 * the hosted types and have no guard against loops, so no type may host itself, directly or
 * through others.
 */
#include "rules/units/hosting.h"

#include <algorithm>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/values.h"

enum Slots { AllSlots, LaunchSlots };  // the second leaves out the hangar, whose units are cargo

// Visits the hosted types slot by slot until the visitor gives true.
template <class Visit>
static bool VisitHosted(const UnitType& type, Slots slots, Visit&& visit) {
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        // With -1 as CarrySlot no slot matches, and both choices visit the same types.
        if (slots == LaunchSlots && slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& node : type.HostingLists[slot])
            if (visit(node)) return true;
    }
    return false;
}

// Counts from 1 across all slots in order, the hangar included; 0 means not hosted. With A and B
// in the first slot and C in the second, C has 3, and GetNthHostedType turns 3 back into C. A type
// listed twice gives its first place.
uint8_t GetHostedTypeOrdinal(const UnitType& type, const UnitType* hosted) {
    uint8_t ordinal = 0;
    bool found = VisitHosted(type, AllSlots, [&](const UnitTypeCountNode& node) {
        ordinal++;
        return node.type == hosted;
    });
    return found ? ordinal : 0;
}

UnitType* GetNthHostedType(const UnitType& type, uint8_t n) {
    UnitType* found = nullptr;
    if (n > 0)
        VisitHosted(type, AllSlots, [&](const UnitTypeCountNode& node) {
            if (--n == 0) found = node.type;
            return found != nullptr;
        });
    return found;
}

// Searches depth first for the type whose own lists name the guest, which may be the given type
// itself. Only types that the player has are searched further; neither the given type nor the
// guest is tested for that.
static UnitType* FindHostForBase(UnitType& type, int player, const UnitType* guest) {
    UnitType* host = nullptr;
    VisitHosted(type, AllSlots, [&](const UnitTypeCountNode& node) {
        if (node.type == guest)
            host = &type;
        else if (IsAvailableToPlayer(*node.type, player))
            host = FindHostForBase(*node.type, player, guest);
        return host != nullptr;
    });
    return host;
}

// A type that is only a form of another is hosted as that one.
static const UnitType* BaseOf(const UnitType* type) {
    return type ? GetBaseStateType(const_cast<UnitType&>(*type)) : nullptr;
}

UnitType* FindHostFor(UnitType& type, int player, const UnitType& guest) {
    // The guest is reduced to its base type once here, as the recursion compares pointers.
    return FindHostForBase(type, player, BaseOf(&guest));
}

// One bit for each kind of host that the type can stand for. A submarine counts as a ship too, and
// a satellite is not a mobile host although it may have a speed.
static int MetRequirements(const UnitType& type) {
    int met = type.Speed > 0 && type.UnitClass != SatelliteClass ? int(MobileHost) : 0;
    if (type.UnitClass == AirborneClass) met |= AirborneHost;
    if (type.UnitClass == NavalClass) met |= ShipHost;
    if (type.UnitClass == SubwaterClass) met |= ShipHost | SubwaterHost;
    return met;
}

bool CanHostThroughChain(const UnitType& type, const UnitType* guest, int player, int requirements) {
    if (!guest || !IsAvailableToPlayer(type, player)) return false;
    guest = BaseOf(guest);
    // Each host on the way strikes off what it meets, and the guest counts only where nothing is
    // left. If a ship and an airborne host are required, a ship that hosts a plane that hosts the
    // guest will do: the ship strikes off the one and the plane the other.
    requirements &= ~MetRequirements(type);
    // The last host may have the guest in its hangar, but the way down to that host leads only
    // through launch slots.
    if (!requirements && GetHostedTypeOrdinal(type, guest)) return true;
    return VisitHosted(type, LaunchSlots, [&](const UnitTypeCountNode& node) {
        return CanHostThroughChain(*node.type, guest, player, requirements);
    });
}

// Compares the exact type, without going back to its base, and does not see guests in a hangar.
bool HostsTypeNested(const UnitType& type, const UnitType& guest) {
    return VisitHosted(type, LaunchSlots, [&](const UnitTypeCountNode& node) {
        return node.type == &guest || HostsTypeNested(*node.type, guest);
    });
}

bool CanCarryType(const UnitType& type, const UnitType& guest) {
    return type.CarrySlot >= 0 &&
           std::ranges::find(type.HostingLists[type.CarrySlot], &guest, &UnitTypeCountNode::type) !=
               type.HostingLists[type.CarrySlot].end();
}

bool ProducesUnitType(const UnitType& type, const UnitType& produced) {
    // A unit that accompanies a missile also counts as produced where that missile is.
    return std::ranges::count(type.ProducesUnits, &produced, &UnitTypeCountNode::type) > 0 ||
           std::ranges::count(type.ProducesMissiles, produced.CompanionMissile, &MissileLoadEntry::type) > 0;
}

static const MissileList& GetFirstLoad(const UnitType& type, int player) {
    static const MissileList none;
    // A negative player stands for no player: then there are no missiles, and GetOwnCost gives the
    // plain cost. The shared empty list lets the function return a reference in either case.
    const WeaponConfig* config = player < 0 ? nullptr : GetPreferredWeaponConfig(type, player, nullptr);
    return config ? GetMissilesForUnitType(*config, player, type) : none;
}

static float GetOwnCost(const UnitType& type, int player) {
    return player < 0 ? type.ProductionCost : GetProductionCost(type, player);
}

float GetTotalProductionCost(const UnitType& type, int player) {
    float cost = GetOwnCost(type, player);
    // The visitor gives false so that no type is skipped. A carrier of 1000 with 2 planes of 50,
    // each with 4 missiles of 1, costs 1000 + 2 * 54 = 1108, before its own missiles are added.
    VisitHosted(type, LaunchSlots, [&](const UnitTypeCountNode& node) {
        cost += float(node.count) * GetTotalProductionCost(*node.type, player);
        return false;
    });
    for (const MissileLoadEntry& entry : GetFirstLoad(type, player))
        cost += float(entry.Count) * GetProjectedValue(*entry.type, ProductionCostProperty, player);
    return cost;
}

float GetCostWithoutMissiles(const UnitType& type, int player) {
    float cost = GetOwnCost(type, player);
    VisitHosted(type, LaunchSlots, [&](const UnitTypeCountNode& node) {
        cost += float(node.count) * GetCostWithoutMissiles(*node.type, player);
        return false;
    });
    return cost;
}

MissileList ListPaidMissiles(const UnitType& type, int player) {
    MissileList missiles;
    for (const MissileLoadEntry& entry : GetFirstLoad(type, player))
        if (IsCostly(*entry.type, player)) AddMissilesToList(missiles, entry.type, entry.Count);
    VisitHosted(type, LaunchSlots, [&](const UnitTypeCountNode& node) {
        // The list of a hosted type is for one unit, so it is multiplied by their number: 10
        // planes with 4 costly missiles each add 40.
        for (const MissileLoadEntry& entry : ListPaidMissiles(*node.type, player))
            AddMissilesToList(missiles, entry.type, node.count * entry.Count);
        return false;
    });
    return missiles;
}

float GetDoubledProductionCost(const UnitType& type, int player) { return 2 * GetTotalProductionCost(type, player); }

int32_t GetTotalHangarCapacity(const UnitType& type) {
    int32_t capacity = type.HangarMaxLoad;
    // The hangars of all hosted types count, even of those in the hangar: 20 of its own and 2
    // guests with 5 each give 30.
    VisitHosted(type, AllSlots, [&](const UnitTypeCountNode& node) {
        capacity += node.count * GetTotalHangarCapacity(*node.type);
        return false;
    });
    return capacity;
}

void ComputeHostsReportedType(UnitType& type) {
    // Once true it stays true, and the visit ends at the first hit. Types behind that hit are not
    // computed by this call, so LoadUnitFile calls it for each listed type.
    type.HostsReportedType = type.HostsReportedType || VisitHosted(type, AllSlots, [](const UnitTypeCountNode& node) {
                                 ComputeHostsReportedType(*node.type);
                                 return node.type->ReportAsHosted || node.type->HostsReportedType;
                             });
}

// The slot must be one of those in use, as the count drops in any case. Later slots move down by
// one and keep their order.
int RemoveHostingSlot(UnitType& type, int slot) {
    for (int i = slot; i + 1 < type.HostingSlotCount; i++) {
        type.HostingLists[i] = std::move(type.HostingLists[i + 1]);
        type.SlotLaunch[i] = type.SlotLaunch[i + 1];
        type.SlotTime[i] = type.SlotTime[i + 1];
    }
    type.HostingSlotCount--;
    // Empties the place that became free, which still holds a moved-from list or the removed one.
    type.HostingLists[type.HostingSlotCount].clear();
    // CarrySlot follows its list: with the hangar in slot 2, removing slot 0 makes it 1, and
    // removing slot 2 leaves the type without a hangar.
    if (type.CarrySlot == slot)
        type.CarrySlot = -1;
    else if (type.CarrySlot > slot)
        type.CarrySlot--;
    return type.HostingSlotCount;
}
