/*
 * Gives new units a position, a height and an order to follow, takes them out of their owner's
 * reserve and asks for them by message. Each unit is prepared before the request that names it,
 * and the leading unit before its companions, who are told to follow it. The request then asks for
 * a place inside a host, for a new group or for the return of a withdrawn unit.
 */
#include "units/unit_placing.h"

#include "net/messages/reserve.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_supply.h"
#include "net/network_game.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/movement/formation.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "world/access.h"

namespace {

// Spies who knew it in the reserve know the unit.
void TakeFromReserve(Unit& unit) {
    const bool flies = IsFlyingClass(unit.Type->UnitClass);
    // A flying unit is asked for without a place. For the others the position goes along, so it
    // must be set before.
    const PlayerSet spies = RequestTakeReserveUnit(unit.Owner, *unit.Type, flies ? nullptr : &unit.Position);
    RemoveUnitTypeCount(GetCurrentWorld()->players[unit.Owner].AvailableUnits, unit.Type, 1);
    for (int spy : spies) unit.Visibility[spy].know_exists = true;
}

// New units take no places abroad, nor around a unit that has left its leader's land.
bool MayFormUpAround(const Unit& followed) {
    const int land = GetTerritoryOwner(followed);
    const Unit* leader = followed.Group ? followed.Group->leader : nullptr;
    // Without a group or a leader only the followed unit's own land counts.
    return GetBaseOwners(followed.Owner).Has(land) && (!leader || GetTerritoryOwner(*leader) == land);
}

}  // namespace

void PutOnPoint(Unit& unit, float x, float y) {
    unit.Position.SetFromMapCoords(x, y);
    unit.Position.UpdateMapCoords();  // as whoever is sent the vector finds them
    ResetPlaceCache(unit);
}

void PrepareUnitWithoutReserve(Unit& unit, Unit* followTarget, float x, float y) {
    PutOnPoint(unit, x, y);
    if (unit.Type->UnitClass == SatelliteClass) {
        unit.SatelliteTraverseProgress = 0;
        // The orbit starts from the vector that PutOnPoint has just set, so the point must come
        // first.
        unit.SatelliteTraverseVector = unit.Position.vector;
    } else {
        unit.Position.height = GetElevation(*unit.Type, unit.Owner);
    }
    if (followTarget) unit.CurrentOrder = {InitUnitOrder(otFollow, followTarget->Position, followTarget)};
}

void PrepareUnitForPlacement(Unit& unit, Unit* followTarget, float x, float y) {
    if (unit.Owner < 0) return;
    PrepareUnitWithoutReserve(unit, followTarget, x, y);
    if (unit.Withdrawn)
        unit.OnMap = false;  // until its message comes
    else
        TakeFromReserve(unit);
}

void IssueMoveOrderForUnits(float x, float y, Unit& unit, const std::vector<Unit*>& companions, Unit* followTarget,
                            Unit* host) {
    RecentlyCreatedUnits.clear();
    LastCreatedGroupLeader = nullptr;
    PrepareUnitForPlacement(unit, followTarget, x, y);
    // Companions are neither prepared nor taken from the reserve when the unit goes into a host.
    if (host) return RequestCreate(unit, host, unit.Owner == LocalPlayer);

    for (Unit* companion : companions) PrepareUnitForPlacement(*companion, &unit, x, y);
    // A unit to follow decides alone: where it forbids forming up, companions make no group
    // either.
    if (followTarget ? MayFormUpAround(*followTarget) : !companions.empty())
        FormUnitGroup(followTarget, unit, companions, true);
    if (!unit.Withdrawn) return RequestCreateGroup(unit, companions);
    RequestDeploy(unit);
    RequestUnitWeaponConfig(unit, nullptr, unit.ConfigUsed);
}
