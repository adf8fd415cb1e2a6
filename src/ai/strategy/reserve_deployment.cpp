/*
 * Puts units from the local player's reserve on the map once they have waited long enough.
 * AutoDeployReserve walks a copy of the reserve, passes over units that the player holds in hand,
 * and gives each other due unit to AutoDeployUnit. That finds a host for aircraft or a point from
 * ChoosePlace for the rest, and issues the ordinary move order with a temporary unit. A fall in
 * the reserve count is the proof of success; after a failure the type starts its wait again.
 */
#include "ai/map/point_choice.h"
#include "ai/steps.h"
#include "ai/strategy/tools.h"
#include "net/messages/unit_creation.h"
#include "rules/units/unit_type_list.h"
#include "rules/units/values.h"
#include "seams/units.h"
#include "state/gate.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/players_hand.h"
#include "state/units/unit_class.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"

namespace {

int ChooseLandCategory(const UnitType& type, int player) {
    // One weapon configuration with a buildable missile is enough, and it outranks any airways the
    // type has.
    if (std::ranges::any_of(type.WeaponConfigs,
                            [&](const auto& config) { return FindBuildableMissile(config, player); }))
        return PlacementMissileSilo;
    // The carry slot is no airway: one hosting slot that is also the carry slot leaves 0, hence a
    // radar place, while three slots with a carry slot leave 2, hence an airbase.
    const int airways = type.HostingSlotCount - (type.CarrySlot >= 0);
    return airways > 0 ? PlacementAirbase : PlacementRadar;
}

bool BuildsShips(const UnitType& type) {
    return std::ranges::any_of(type.ProducesUnits,
                               [](const auto& product) { return IsShipClass(product.type->UnitClass); });
}

const AIPoint* ChoosePlace(const UnitType& type, int player) {
    auto find = [&](int category, PlayerSet sides, bool perOwner) {
        return CollectAIPoints({.player = player, .category = category, .fullCheck = true, .perOwner = perOwner},
                               sides);
    };
    const PlayerSet others = GetActivePlayerMask() - PlayerSet(player);
    if (IsShipClass(type.UnitClass)) return find(PlacementNavalBase, PlayerSet(player), false);
    if (type.UnitClass == SatelliteClass) return find(PlacementOrbit, others, true);
    const auto findShore = [&] { return find(PlacementShore, PlayerSet(player), true); };
    if (const AIPoint* shore = BuildsShips(type) ? findShore() : nullptr) return shore;
    // The first category with a point wins, so the order is the preference. These points are
    // sought against the other active players; the shore is the last resort, and null means that
    // even that failed.
    for (int category : {ChooseLandCategory(type, player), int{PlacementOverHorizonRadar}, int{PlacementCityDefence},
                         int{PlacementObjectDefence}, int{PlacementMobileMissile}})
        if (const AIPoint* point = find(category, others, false)) return point;
    return findShore();
}

// False when there is no place for it.
bool AutoDeployUnit(int player, UnitType& type) {
    const bool flies = type.UnitClass == AirborneClass;  // and so needs a base, not a place
    Unit* base = flies ? FindLocalHostForType(type) : nullptr;
    const AIPoint* point = flies ? nullptr : ChoosePlace(type, player);
    if (!base && !point) return false;
    const GlobePoint place = base ? base->Position : point->Position();
    RecentlyCreatedUnits.clear();
    // This unit only carries type, owner and position into the order. It is freed below whether or
    // not the order succeeds, so the event must be raised before that.
    Unit* unit = NewUnit(&type, player, nullptr);
    unit->Position = place;
    if (type.UnitClass == SatelliteClass) {
        unit->Position.SetFromVector(RotateVec3Copy(place.vector, point->Normal, Pi / 4));
        unit->Position.height = GetMinElevation(type, player);
        unit->HeadingNormal = unit->TargetHeadingNormal = point->Normal;
    }
    const UnitTypeCountList& reserve = StateOf(player).AvailableUnits;
    // The order's outcome is read from the reserve: with 3 before and 2 after, the unit was
    // deployed; with 3 still there, it was not.
    const int32_t before = SumUnitTypeCount(reserve, &type);
    IssueMoveOrderForUnits(place.mapX, place.mapY, *unit, {}, nullptr, base);
    const bool deployed = SumUnitTypeCount(reserve, &type) < before;
    if (deployed) Happened.reserveDeploys(*unit);
    FreeUnit(unit);
    return deployed;
}

UnitTypeCountList CountUnitsInHand() {
    UnitTypeCountList inHand;
    for (const Unit* unit : TheHand.reserve) AddUnitTypeCount(inHand, unit->Type, 1);
    return inHand;
}

void RestartWaiting(UnitTypeCountList& reserve, const UnitType* type) {
    for (UnitTypeCountNode& node : reserve)
        if (node.type == type && IsAutoDeployDue(node)) node.tick = CurrentWorldTick();
}

}  // namespace

void AutoDeployReserve() {
    if (IsTutorialRunning() || LocalPlayer < 0) return;
    UnitTypeCountList& reserve = StateOf(LocalPlayer).AvailableUnits;
    SharedAIGate gate;
    if (!gate || std::ranges::none_of(reserve, IsAutoDeployDue)) return;
    UnitTypeCountList inHand = CountUnitsInHand();
    // Deployments change the reserve, so the loop needs a copy. The copied node also keeps its old
    // tick and would still look due after RestartWaiting, hence the break.
    for (const UnitTypeCountNode& node : UnitTypeCountList(reserve))
        for (int i = 0; i < node.count && IsAutoDeployDue(node); i++) {
            // With three due and one in hand, the first pass uses up the one in hand and the next
            // two deploy.
            if (RemoveUnitTypeCount(inHand, node.type, 1)) continue;
            if (AutoDeployUnit(LocalPlayer, *node.type)) continue;
            RestartWaiting(reserve, node.type);
            break;
        }
}
