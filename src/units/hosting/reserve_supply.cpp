/*
 * Fills hosts with the guests and missiles they lack, from the player's reserve where they may
 * draw on it, and orders the rest through the construction queue. For guests, the wanted list is
 * worked out first, DeployReserveInto then reduces it by what the reserve holds, and the remainder
 * goes to OrderForAllWaiting. RequestResupply is the way in for missiles and ends in an order
 * ahead, in OrderMissingMissiles or in a trip to a naval base. The waiting bits in a unit's State
 * tie these together: needs are summed over the units that carry them, so a bit has to be set
 * before the sum that should include its unit. FindWhoAwaits goes the other way, from an item to a
 * unit that waits for it.
 */
#include <algorithm>

#include "core/text/language.h"
#include "core/threads/world_slot.h"
#include "net/messages/construction.h"
#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_supply.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "seams/places.h"
#include "seams/units.h"
#include "state/construction_queue.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/guest_changes.h"
#include "state/units/schedule.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/awaited.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/new_orders.h"
#include "units/tick/step_tools.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"

namespace {

// The war planner orders by itself: while its requests are on their way nobody else does.
bool MayOrderGuests(int player) {
    const PendingRequestCounters& counters = PlayerTable[player].WarPlanCounters;
    return counters.PendingConstructionAppends <= 0 && counters.PendingCreates <= 0;
}

Vec3 GetDefaultHeading(const GlobePoint& place) {
    const Vec3 middle = GlobePoint(0.5f, 0.5f).vector;
    // The cross product is the normal of the great circle through the place and the middle of the
    // map, so the unit faces along that circle.
    const Vec3 heading = CrossVec3(place.vector, middle);
    constexpr float SamePlace = 1e-6f;
    return LengthVec3(heading) > SamePlace ? NormalizeVec3(heading)
                                           : NormalizeVec3(CrossVec3(place.vector, GlobePoint(0, 0.5f).vector));
}

void SetWaiting(Unit& unit, uint8_t bit) {
    // A bit that is set already asks for no further update, so callers may repeat this freely.
    if (unit.State & bit) return;
    unit.State |= bit;
    RequestStateUpdate(unit);
}

// A ship sails for the nearest naval base that no other one is bound for, and waits there.
void SendToServicePoint(Unit& unit, uint8_t waitsFor) {
    std::vector<Unit*> ships;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const int unitClass = node.unit->Type->UnitClass;
        if (node.unit != &unit && node.unit->Owner == unit.Owner && IsShipClass(unitClass)) ships.push_back(node.unit);
    }
    Vec2 base;
    // Without a base the unit gets no waiting bit either, so it doesn't count among those that
    // wait.
    if (!FindNearestNavalBase(unit, ships, base)) return Happened.noPortInReach(unit);
    // A unit that waits for guests or missiles has been sent already. A second need only adds its
    // bit and leaves the orders alone.
    if (!(unit.State & (WaitsForGuests | WaitsForMissiles))) {
        UnitOrder order = InitMoveOrderAtMapCoords(base.x, base.y);
        order.opt.toBase = true;
        GiveOrder(unit, order, true);
    }
    SetWaiting(unit, waitsFor);
}

// The unit is made bare, without ranges, contacts or refill, and serves as the pattern for the
// request. The reserve is asked to give one up at the same time, so each call must stand for one
// unit that the caller takes off its counts.
void DeployOne(Unit& host, UnitType* type) {
    UnitSetUp setUp;
    setUp.ranges = setUp.contacts = setUp.refill = false;
    Unit* unit = NewUnit(type, host.Owner, nullptr, setUp);
    unit->Position = host.Position;
    unit->HeadingNormal = unit->TargetHeadingNormal = GetDefaultHeading(host.Position);
    RequestTakeReserveUnit(host.Owner, *type);
    RequestCreate(*unit, &host, !PlayerTable[host.Owner].AI);
    if (!InHeadWorld()) FreeUnit(unit);  // another one comes with the answer
}

int32_t CountOrdered(const ConstructionQueue& queue, const UnitType* unitType, const MissileType* missileType) {
    // Both types must match, so a count of units passes null as the missile type, and a count of
    // missiles null as the unit type.
    return int32_t(std::ranges::count_if(queue, [&](const ConstructionItem& item) {
        return item.unitType == unitType && item.missileType == missileType;
    }));
}

// What the host lacks, but for those that have been sent to it already.
UnitTypeCountList GetShortfall(const Unit& host) {
    // With 4 listed, 1 aboard, 1 launched and 1 requested, 1 is left. The carry slot is left out,
    // and the excess that is found along the way isn't used here.
    UnitTypeCountList missing;
    std::vector<Unit*> excess;
    ComputeHostedShortfall(host, missing, excess, false);
    for (const UnitTypeCountNode& sent : host.PendingHostedRequests)
        RemoveUnitTypeCount(missing, sent.type, sent.count);
    return missing;
}

// Those of them that its nation knows how to make: a base that was taken may have had others.
UnitTypeCountList GetWanted(const Unit& host) {
    UnitTypeCountList wanted = GetShortfall(host);
    std::erase_if(wanted,
                  [&](const UnitTypeCountNode& entry) { return !IsAvailableToPlayer(*entry.type, host.Owner); });
    return wanted;
}

UnitTypeCountList GetNeedsOfOtherWaiting(const Unit& host) {
    UnitTypeCountList needs;
    // The host itself is skipped, as its own needs are in the caller's list already and would
    // count twice.
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit != &host && node.unit->Owner == LocalPlayer && node.unit->State & WaitsForGuests)
            AddUnitTypeCounts(needs, GetWanted(*node.unit));
    return needs;
}

void SubtractReserve(UnitTypeCountList& missing, int player) {
    const UnitTypeCountList& reserve = GetCurrentWorld()->players[player].AvailableUnits;
    for (UnitTypeCountNode& entry : missing) entry.count -= SumUnitTypeCount(reserve, entry.type);
    std::erase_if(missing, [](const UnitTypeCountNode& entry) { return entry.count <= 0; });
}

// What is ordered already may be meant for the others.
void OrderForAllWaiting(Unit& host, UnitTypeCountList missing) {
    // The list is a copy, so the caller's stays as it is. If this host lacks 2, the others 3, the
    // reserve holds 1 and 2 are in the queue, then 4 are needed and OrderHostedShortfall orders 2
    // more.
    AddUnitTypeCounts(missing, GetNeedsOfOtherWaiting(host));
    SubtractReserve(missing, host.Owner);
    OrderHostedShortfall(host, missing);
}

void MakeGuestsAtOnce(Unit& host, const HostedFilling& filling) {
    // Excess guests go first. What is missing is then made without asking whether the nation can
    // make it, as GetShortfall is used rather than GetWanted. Guests that were aboard before are
    // tied to the host again along with the new ones, and unless the filling is armed, their own
    // guests are filled in the same way.
    DismissExcessGuests(host);
    UnitSetUp setUp;
    setUp.ranges = filling.ranges;
    setUp.contacts = filling.contacts;
    setUp.refill = filling.armed;
    for (const UnitTypeCountNode& entry : GetShortfall(host))
        for (int i = 0; i < entry.count; i++)
            host.Hosted.push_back({ResolveDummyUnit(NewUnit(entry.type, host.Owner, nullptr, setUp))});
    for (const HostedEntry& hosted : host.Hosted) {
        Unit& guest = *hosted.unit;
        guest.Host = &host;
        guest.OnMap = false;
        NoteGuestChange();
        if (!filling.armed) MakeGuestsAtOnce(guest, filling);
        if (guest.ContactSchedule && guest.ContactSchedule->subject) guest.ContactSchedule->subject->generation++;
    }
}

// Others that wait with it may lack the same, or something else that is there.
bool HasStockFor(const Unit& unit, const MissileList& stockpile) {
    MissileList lacking;
    CollectMissingStock(unit, lacking);
    // One missile in stock of one lacking type is enough; entries with a count of 0 don't help.
    return std::ranges::any_of(stockpile, [&](const MissileLoadEntry& stock) {
        return stock.Count > 0 && std::ranges::count(lacking, stock.type, &MissileLoadEntry::type);
    });
}

void OrderMissiles(int player, const MissileList& missing) {
    ConstructionQueue ordered;
    for (const MissileLoadEntry& entry : missing)
        if (CanBeBuilt(*entry.type, player))
            for (int i = 0; i < entry.Count; i++) {
                const ConstructionItem item = InitMissileConstructionItem(entry.type, player, false);
                // A refusal ends the orders for this type only, and the next type is still tried.
                // Just the accepted items are sent on, all in one message.
                if (!AppendConstructionItem(player, item)) break;
                ordered.push_back(item);
            }
    if (!ordered.empty()) AppendConstructionItems(ordered);
}

// A base orders a load of missiles, full or not.
void OrderMissilesAhead(const Unit& unit, MissileType& type, bool showMessage) {
    constexpr int fewest = 5, most = 255;
    // A capacity of 0 still orders 5, one of 12 orders 12 and one of 400 orders 255.
    const int count = std::clamp(GetMissileCapacity(unit, type), fewest, most);
    const ConstructionItem item = InitMissileConstructionItem(&type, unit.Owner, true);
    for (int i = 0; i < count; i++) AppendConstructionItem(unit.Owner, item);
    RequestConstruction(unit.Owner, item, false, count);
    if (showMessage) Happened.missilesOrdered();
}

int32_t CountOf(const MissileList& list, const MissileType* type) {
    const auto entry = std::ranges::find(list, type, &MissileLoadEntry::type);
    return entry == list.end() ? 0 : entry->Count;
}

// How many of what is ordered the unit waits for.
int32_t CountAwaited(const Unit& unit, const ConstructionItem& item) {
    // A unit without the matching waiting bit awaits nothing, however much it lacks. For missiles
    // the list then stays empty and the count is 0.
    if (item.unitType) return unit.State & WaitsForGuests ? SumUnitTypeCount(GetWanted(unit), item.unitType) : 0;
    MissileList missing;
    if (unit.State & WaitsForMissiles) CollectMissingStock(unit, missing);
    return CountOf(missing, item.missileType);
}

}  // namespace

bool MayDrawOnReserve(const Unit& host) { return host.Type->CanAccessUnitStockpile || IsInSupplyArea(host); }

void DismissExcessGuests(Unit& host) {
    UnitTypeCountList missing;
    std::vector<Unit*> excess;
    ComputeHostedShortfall(host, missing, excess, false);
    for (Unit* unit : excess) {
        // The entry leaves the list before the unit is freed, so that the host keeps no pointer to
        // it.
        erase_if(host.Hosted, [&](const HostedEntry& hosted) { return hosted.unit == unit; });
        FreeUnit(unit);
    }
}

// Both lists change: with 3 missing and 2 in stock, two are deployed, 1 stays in the shortfall and
// the stock entry disappears. Used-up entries are erased only after the loops, which still run
// over them. A host without an owner has no reserve to draw on.
bool DeployReserveInto(Unit& host, UnitTypeCountList& shortfall) {
    if (host.Owner < 0) return false;
    bool deployed = false;
    UnitTypeCountList& reserve = GetCurrentWorld()->players[host.Owner].AvailableUnits;
    for (UnitTypeCountNode& missing : shortfall)
        for (UnitTypeCountNode& stock : reserve)
            for (; stock.type == missing.type && stock.count > 0 && missing.count > 0; stock.count--, missing.count--) {
                DeployOne(host, missing.type);
                deployed = true;
            }
    std::erase_if(reserve, [](const UnitTypeCountNode& stock) { return stock.count <= 0; });
    std::erase_if(shortfall, [](const UnitTypeCountNode& missing) { return missing.count <= 0; });
    return deployed;
}

void FillHostedUnits(Unit& host, const HostedFilling& filling) {
    if (filling.direct) {
        MakeGuestsAtOnce(host, filling);
        return;
    }
    UnitTypeCountList missing = GetWanted(host);
    if (MayDrawOnReserve(host)) {
        DeployReserveInto(host, missing);
        // A ship sails nowhere else, but fights on; a base gets its aircraft whatever it does.
        const bool stops = MovesByItself(*host.Type) && !HasOrderOfKind(GetLatestOrders(host), otFollow);
        // The host stops only if the reserve left something missing; its goto orders and patrol
        // points would take it away from the supply.
        if (!missing.empty() && stops) {
            RequestOrderRemoval(host, otGoto);
            if (!host.PatrolPoints.empty()) RequestPatrolPoints(host, nullptr);
        }
        if (!missing.empty() && filling.order) SetWaiting(host, WaitsForGuests);  // also while nothing may be ordered
    } else if (filling.order) {
        SendToServicePoint(host, WaitsForGuests);
    }
    if (filling.order) OrderForAllWaiting(host, missing);
}

bool FillHostFromReserve(Unit& host) {
    UnitTypeCountList missing = GetWanted(host);
    if (MayDrawOnReserve(host)) DeployReserveInto(host, missing);
    // Decided after the reserve has been used but before anything is ordered: units that are
    // merely on order don't make the host complete.
    const bool complete = missing.empty();
    if (!complete) OrderForAllWaiting(host, missing);
    return complete;
}

bool OrderHostedShortfall(Unit& host, const UnitTypeCountList& shortfall) {
    if (LocalPlayer < 0 || !MayOrderGuests(LocalPlayer)) return false;
    // A copy, so that the items appended below don't shift the counts of what was ordered before.
    const ConstructionQueue queue = GetCurrentWorld()->players[LocalPlayer].Construction;
    ConstructionQueue ordered;
    for (const UnitTypeCountNode& missing : shortfall)
        for (int32_t i = CountOrdered(queue, missing.type, nullptr); i < missing.count; i++) {
            const ConstructionItem item = InitUnitConstructionItem(missing.type, LocalPlayer, false);
            if (!AppendConstructionItem(LocalPlayer, item)) break;
            ordered.push_back(item);
        }
    // Without a new item this call leaves the host's waiting bit as it is.
    if (ordered.empty()) return false;
    SetWaiting(host, WaitsForGuests);
    AppendConstructionItems(ordered);
    return true;
}

// With allWaiting the needs of the owner's units that wait for missiles are summed, and this unit
// counts only if it has the bit; otherwise its own needs alone are taken. Stock and queued items
// are deducted before the rest is ordered.
void OrderMissingMissiles(Unit& unit, bool allWaiting) {
    if (unit.Owner < 0) return;
    const PlayerWorldState& player = GetCurrentWorld()->players[unit.Owner];
    MissileList missing;
    if (!allWaiting) CollectMissingStock(unit, missing);
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (allWaiting && node.unit->Owner == unit.Owner && node.unit->State & WaitsForMissiles)
            CollectMissingStock(*node.unit, missing);
    for (const MissileLoadEntry& stock : player.AvailableMissiles)
        RemoveMissilesFromList(missing, stock.type, stock.Count);
    for (const ConstructionItem& item : player.Construction)
        if (item.missileType) RemoveMissilesFromList(missing, item.missileType, 1);

    const bool supplied = CanReachWeaponStockpile(unit);
    // Stock that is there is loaded at once, whether or not new missiles may be ordered below.
    if (supplied && HasStockFor(unit, player.AvailableMissiles)) {
        if (HasStorageRoom(unit)) RequestRefillStorage(unit, allWaiting);
        if (unit.ConfigUsed && HasMissilesForWeaponConfig(unit, *unit.ConfigUsed, nullptr))
            RequestUnitWeaponConfig(unit, nullptr, unit.ConfigUsed, allWaiting);
    }
    // While the war planner's requests are pending nothing is ordered, as with guests.
    if (PlayerTable[unit.Owner].WarPlanCounters.PendingConstructionAppends < 1) OrderMissiles(unit.Owner, missing);
}

// Gives the first waiting unit in the world's order, or null if the item is spare. With 1 in
// reserve and two units that wait for 2 each, 3 have to come: a queue of 3 still finds a waiter, a
// queue of 4 doesn't.
const Unit* FindWhoAwaits(const ConstructionItem& item, int player) {
    const PlayerWorldState& state = GetCurrentWorld()->players[player];
    const Unit* first = nullptr;
    int32_t toCome = item.unitType ? -SumUnitTypeCount(state.AvailableUnits, item.unitType)
                                   : -CountOf(state.AvailableMissiles, item.missileType);
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (const int32_t awaited = node.unit->Owner == player ? CountAwaited(*node.unit, item) : 0; awaited > 0) {
            toCome += awaited;
            if (!first) first = node.unit;
        }
    return toCome < CountOrdered(state.Construction, item.unitType, item.missileType) ? nullptr : first;
}

void RequestResupply(Unit& unit, bool showMessage) {
    MissileType* missile = FindHostedConfigMissile(unit);
    // A missile that the config needs but the player can't build ends the request before anything
    // is ordered or marked.
    if (missile && !CanBeBuilt(*missile, unit.Owner)) return;
    if (!missile && unit.ConfigUsed) missile = FindAvailableBuildableMissile(*unit.ConfigUsed, unit.Owner);
    const bool supplied = CanReachWeaponStockpile(unit);
    // A unit that doesn't move by itself orders a load ahead instead of waiting. One that moves,
    // or for which no missile was found, waits where it is supplied and is otherwise sent to a
    // base.
    if (missile && !MovesByItself(*unit.Type)) {
        if (supplied && CanBeBuilt(*missile, unit.Owner)) OrderMissilesAhead(unit, *missile, showMessage);
    } else if (supplied) {
        // The bit has to be set first: OrderMissingMissiles with allWaiting leaves out a unit that
        // doesn't have it.
        SetWaiting(unit, WaitsForMissiles);
        if (HasStorageRoom(unit)) Happened.unitResponded(unit, SupplyResponse);
        OrderMissingMissiles(unit, true);
    } else {
        SendToServicePoint(unit, WaitsForMissiles);
    }
}
