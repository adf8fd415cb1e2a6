/*
 * Takes a snapshot of the world's units for a planning cycle, with each moving carrier's guests as
 * children below it. BuildUnitTrees walks a copy of the unit list and gives way after each unit,
 * while BuildUnitTreeNode works out regions, ranges and capabilities and calls itself for the
 * guests. The nodes hold plain pointers to units, plans and regions and own none of them.
 * FreeUnitTrees drops the snapshot.
 */
#include "ai/missions/unit_trees.h"

#include "ai/missions/planning.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/threads.h"
#include "ai/unit_roles.h"
#include "core/threads/world_slot.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/motion.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

namespace {

const Region* GetUnitHomeRegion(const Unit& unit, bool allianceCheck) {
    // A satellite that isn't geostationary belongs to no region.
    if (unit.Type->UnitClass == SatelliteClass && !IsGeostationary(unit)) return nullptr;
    if (!IsMobile(*unit.Type)) return GetRegion(unit);
    const AIPlan* plan = GetPlan(unit);
    const Region* home = plan ? GetRegionByIndex(plan->Region) : nullptr;
    // On allied ground the plan's region gives way to the one around its specific point. If either
    // lookup yields null, the unit's destination decides.
    if (home && allianceCheck && plan->SpecificDestination && IsAlliedOwner(unit.Owner, home->Owner))
        home = GetRegionByIndex(RegionIndexAt(plan->SpecificPoint));
    return home ? home : GetDestinationRegion(unit);
}

float GetGroundRadarRange(const Unit& unit) {
    float range = 0;
    if (const RadarReferenceList* radars = GetRadarTypeForUnit(&unit)) {
        for (const RadarReference& reference : *radars) {
            const RadarType& radar = *reference.radar;
            // A radar counts only if it needs no technology or the owner has researched it, and if
            // it detects ground units. The longest range wins; without such a radar it is 0.
            if ((!radar.Tech || IsTechnologyResearched(*radar.Tech, unit.Owner)) && CanDetectClass(radar, GroundClass))
                range = std::max(range, GetProjectedValue(radar, RangeProperty, &unit));
        }
    }
    return range;
}

}  // namespace

std::optional<UnitTreeNode> BuildUnitTreeNode(Unit& unit) {
    // A slave unit that carries others still gets a node, or its guests would be lost from the
    // tree.
    if (unit.Type->Slave && unit.Hosted.empty()) return {};
    UnitTreeNode node;
    node.Unit = &unit;
    node.Plan = GetPlan(unit);
    node.RegionAt = GetRegion(unit);
    node.SupportCaps = GetTypeCapabilityMask(*unit.Type, unit.Owner);
    node.HomeRegion = GetUnitHomeRegion(unit, true);
    node.PlainHomeRegion = GetUnitHomeRegion(unit, false);
    node.CarrierRegion = GetRegion(GetTopCarrier(unit));
    node.Destination = DestinationOf(unit);
    node.CombatRadius = GetCombatRadius(unit);
    // The shift leaves something only if a capability bit at AuxForce or above is set. For other
    // units the three weapon ranges stay 0.
    if (node.SupportCaps >> AuxForce) {
        const WeaponRanges ranges = ComputeWeaponRanges(unit);
        node.SurfaceRange = ranges.Total;
        node.AntiAirRange = ranges.Air;
        node.AntiMissileRange = ranges.AntiMissile;
    }
    if (node.SupportCaps & AISupport.masks.CheckRadar) node.RadarRange = GetGroundRadarRange(unit);
    // A host that can't move by itself gets neither children nor an order region.
    if (unit.Hosted.empty() || !MovesByItself(*unit.Type)) return node;

    node.OrderRegion = GetLaunchTargetRegion(unit);
    for (Unit* guest : ListHosted(unit)) {
        if (!IsAvailableToPlayer(*guest->Type, unit.Owner)) continue;
        if (std::optional<UnitTreeNode> child = BuildUnitTreeNode(*guest)) node.Children.push_back(std::move(*child));
    }
    return node;
}

void BuildUnitTrees(AIStrategy& strategy) {
    strategy.planningState = PlanningState::BuildingTrees;
    strategy.UnitTrees.clear();
    CheckPlanMembership(strategy);
    std::vector<Unit*> units;  // the world's list changes whenever this thread gives way
    for (const UnitNode& node : GetCurrentWorld()->units) units.push_back(node.unit);
    for (Unit* unit : units) {
        // Checked just before use, because a unit in the copied list can die while the thread
        // gives way.
        if (!IsAlive(*unit)) continue;
        if (std::optional<UnitTreeNode> tree = BuildUnitTreeNode(*unit)) strategy.UnitTrees.push_back(std::move(*tree));
        YieldAIThread();
    }
    strategy.planningState = PlanningState::SetWanted;
}

void FreeUnitTrees(AIStrategy& strategy) { strategy.UnitTrees.clear(); }
