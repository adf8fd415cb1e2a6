/*
 * Requests supplies for the local player's waiting units. RunAutomaticUnitActions ages or forgets
 * unanswered requests, then asks for guests and after that for missiles, holding back while
 * something is pending. Apart from that, RequestRefillFromStockpile adds up arrivals in Arrived,
 * and the next RefillFromStockpileIfRequested hands them to at most as many launchers and sets the
 * count to zero.
 */
#include "warplan/automatic_actions.h"

#include <algorithm>
#include <vector>

#include "core/threads/world_slot.h"
#include "net/messages/unit_supply.h"
#include "rules/missiles/missile_list.h"
#include "seams/plans.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"
#include "warplan/plan_weapons.h"

namespace {

// Counted in calls of ForgetLostRequests: 150 calls raise the age to 150, and the next one gives
// the requests up.
constexpr int32_t LostRequestAge = 150;  // steps

int32_t Arrived = 0;  // missiles since the last frame

bool WaitsFor(const Unit& unit, int player, UnitStateBit supplies) {
    return unit.Owner == player && unit.State & supplies && IsOperational(unit);
}

bool HasWaitingUnit(int player, UnitStateBit supplies) {
    return std::ranges::any_of(GetCurrentWorld()->units,
                               [&](const UnitNode& node) { return WaitsFor(*node.unit, player, supplies); });
}

void ForgetLostRequests(PendingRequestCounters& counters) {
    const bool pending =
        counters.PendingConstructionAppends > 0 || counters.PendingCreates > 0 || counters.PendingWeaponRequests > 0;
    if (pending && counters.PendingAge < LostRequestAge) {
        counters.PendingAge++;
        return;
    }
    // AutoActionBlock alone survives the reset. With nothing pending this also runs, so the age
    // starts afresh for the next request.
    counters = {.AutoActionBlock = counters.AutoActionBlock};
    if (!pending) return;
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer) node.unit->PendingHostedRequests.clear();
}

// Ends with the first request: until that is answered the world doesn't show what is still missing.
void Supply(UnitStateBit supplies, const int32_t& pending, void (*action)(Unit&)) {
    // `pending` refers to the live counter, so a request raised by `action` is seen before the
    // next unit is tried. A copy would let all waiting units ask at once.
    for (const UnitNode& node : GetCurrentWorld()->units) {
        if (pending > 0 || PlayerTable[LocalPlayer].WarPlanCounters.PendingConstructionAppends > 0) return;
        if (WaitsFor(*node.unit, LocalPlayer, supplies)) action(*node.unit);
    }
}

// What one is asked to take is no longer there for the next.
bool TryRefill(Unit& unit, MissileList& stockpile) {
    // A partial load is enough: if 4 are missing and 3 can be had, the unit is asked to refill and
    // the next one finds none of that type.
    if (unit.Owner != LocalPlayer || !CanReachWeaponStockpile(unit)) return false;
    MissileList missing;
    CollectMissingCostlyMissiles(unit, missing);
    int32_t taken = 0;
    for (const MissileLoadEntry& entry : missing) taken += RemoveMissilesFromList(stockpile, entry.type, entry.Count);
    if (taken > 0) RequestRefill(unit, false, false);
    return taken > 0;
}

// One launcher for each missile that has arrived: several may come in one frame.
void RefillFromStockpile(Unit* first) {
    MissileList stockpile = StateOf(LocalPlayer).AvailableMissiles;
    std::vector<const Unit*> asked;
    auto refill = [&](Unit& unit) {
        // A unit may turn up in several passes but is asked once. With Arrived at 2, the passes go
        // on after the second unit without effect.
        if (std::ssize(asked) < Arrived && !std::ranges::count(asked, &unit) && TryRefill(unit, stockpile))
            asked.push_back(&unit);
    };
    // Order of precedence: the given unit, those with a target but no missile, then the rest. The
    // last pass needs no test of the owner, as TryRefill makes it.
    if (first) refill(*first);
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == LocalPlayer && HasTargetButNoMissile(*node.unit)) refill(*node.unit);
    for (const UnitNode& node : GetCurrentWorld()->units) refill(*node.unit);
}

}  // namespace

bool PlayerHasAutoProductionUnit(int player) { return HasWaitingUnit(player, WaitsForGuests); }
bool PlayerHasAutoRefillUnit(int player) { return HasWaitingUnit(player, WaitsForMissiles); }

void RunAutomaticUnitActions() {
    if (LocalPlayer < 0) return;
    PendingRequestCounters& counters = PlayerTable[LocalPlayer].WarPlanCounters;
    // Stands before the test of the block, so that requests age even while automatic actions are
    // held up.
    ForgetLostRequests(counters);
    if (counters.AutoActionBlock > 0) return;
    Supply(WaitsForGuests, counters.PendingCreates, RefreshHostedIfCarrier);
    Supply(WaitsForMissiles, counters.PendingWeaponRequests, RefreshDepotStock);
}

void RequestRefillFromStockpile(int count) { Arrived += count; }

void RefillFromStockpileIfRequested(Unit* selected) {
    if (Arrived > 0 && LocalPlayer >= 0) RefillFromStockpile(selected);
    // Cleared in any case: arrivals for which no launcher was found don't carry over to the next
    // frame.
    Arrived = 0;
}
