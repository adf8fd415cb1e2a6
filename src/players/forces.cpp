/*
 * Adjusts what units are ordered to do when two players make peace or a nation gives up. Each
 * function works on the calling thread's current world alone, so a change that both worlds need
 * takes a call within each one's scope. In the head world peace also sends units on a new way,
 * while outside it the player's plans and memory of the other are dealt with instead. The last
 * function changes nothing and only answers a question.
 */
#include "players/forces.h"

#include <mutex>

#include "core/threads/world_slot.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/unit_copy.h"
#include "units/unit_queries.h"

void ApplyPeaceToForces(int player, int other) {
    WorldState& world = *GetCurrentWorld();
    for (const UnitNode& node : world.units) {
        if (node.unit->Owner != player) continue;
        RemoveOrdersAgainstPlayer(*node.unit, other);
        ResetWarPlanState(*node.unit, false);
        if (world.isHead) LookForWayRound(*node.unit, other);
    }
    // The rest concerns the player as a whole rather than single units, and is left to the call
    // outside the head world.
    if (world.isHead) return;
    if (player == LocalPlayer) StopPlansAgainstPlayer(other);
    ForgetPlayer(player, other);
}

void CallOffAttacks(int player, int other) {
    for (const UnitNode& node : GetCurrentWorld()->units) {
        if (node.unit->Owner != player) continue;
        node.unit->CurrentOrder.remove_if([&](const UnitOrder& order) {
            // A launch counts as an attack only with a target; one towards a bare point stays in
            // the list.
            const bool isAttack = order.kind == otAttack || (order.kind == otLaunchAircraft && order.target);
            return isAttack && GetStruckPlayer(order) == other;
        });
    }
    if (!InHeadWorld()) ForgetPlayer(player, other);
}

void CallOffStrikesOnCities(int loser) {
    for (const UnitNode& node : GetCurrentWorld()->units) {
        // Worked out before the removal starts, so the answer can't depend on a list that is just
        // being changed.
        const bool besieges = Besieges(*node.unit);
        node.unit->CurrentOrder.remove_if([&](const UnitOrder& order) {
            if (!order.target || !order.target->City || order.target->Owner != loser) return false;
            if (order.kind == otLaunchAircraft) return order.subject && IsFlyingClass(order.subject->Type->UnitClass);
            return order.kind == otAttack && !besieges;
        });
    }
}

void PardonFlights(const std::function<bool(int owner, const UnitOrder& flight)>& isPardoned) {
    // The flag is only ever added to: a missile pardoned earlier stays so when this test fails.
    for (const UnitNode& node : GetCurrentWorld()->missiles)
        if (const UnitOrder* flight = FindOrderOfKind(*node.unit, otAttack))
            node.unit->IsPardoned |= isPardoned(node.unit->Owner, *flight);
}

bool HasForeignUnitsInTerritory(int player, int other, bool anyForLocal) {
    if (CanBuildOnTerritoryOf(player, other)) return false;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        // No treaty sends ships and aircraft home, and who demanded it would do so for ever.
        if (unit.Owner != other || !unit.Type || unit.Type->UnitClass != GroundClass) continue;
        if (unit.Type->DoesNotTriggerWarOnAttack || unit.Type->DoesNotTriggerWarWhenAttacked) continue;
        if (!unit.Visibility[player].vis || HidesOwnershipFrom(unit, player) || GetTerritoryOwner(unit) != player)
            continue;
        if (anyForLocal && player == LocalPlayer) return true;
        if (HasOrderOfKind(unit, otSelfDestruct)) continue;
        // What can't move stays by definition. A mobile unit counts only if its destination lies
        // in the player's land too, so one that is on its way out or passing through is let off.
        if (!IsMobile(*unit.Type) || GetDestinationTerritoryOwner(unit) == player) return true;
    }
    return false;
}
