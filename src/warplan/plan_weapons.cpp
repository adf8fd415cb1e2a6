/*
 * Answers what a unit can fire in a planned strike, from which stock the missile comes and in
 * which waves a host launches its guests. Nearly everything goes through ChooseLongestRangeWeapon,
 * so that timing, assignment and reservation agree on the weapon. Reservations are noted in the
 * WarPlanState of the unit or its carrier, or in the caller's list for the nation's stockpile.
 * Each one lowers what the next finds.
 */
#include "warplan/plan_weapons.h"

#include <algorithm>

#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

namespace {

int32_t Count(const MissileList& list, const MissileType* type) {
    int32_t count = 0;
    for (const MissileLoadEntry& entry : list)
        if (entry.type == type) count += entry.Count;
    return count;
}

// Can fall below zero when more has been reserved than is stored, so callers test for more than 0.
int32_t CountUnreservedStores(const Unit& unit, const MissileType* type) {
    return Count(unit.StoredMissiles, type) -
           (unit.WarPlanState ? Count(unit.WarPlanState->ReservedMissiles, type) : 0);
}

// Shot off, far from all supplies.
bool IsSpent(const Unit& unit, const MissileType* type) {
    if (Count(unit.Missiles, type) + Count(unit.StoredMissiles, type) > 0) return false;
    const Unit* carrier = GetCarrier(unit);
    if (carrier && Count(carrier->StoredMissiles, type) > 0) return false;
    return !CanReachWeaponStockpile(carrier ? *carrier : unit);
}

// A unit without plan state still counts as supplied, but nothing is noted for it.
bool ReserveOn(Unit& unit, MissileType* type, int32_t count) {
    if (unit.WarPlanState) AddMissilesToList(unit.WarPlanState->ReservedMissiles, type, count);
    return true;
}

void AddWavesOfType(std::vector<LaunchWave>& waves, const Unit& host, int slot, const UnitType* type,
                    const std::function<bool(const Unit&)>& goes) {
    const float interval = GlobalAircraftLaunchDelayModifier * host.Type->SlotTime[slot];
    float time = 0;
    int room = 0;
    for (const HostedEntry& hosted : host.Hosted) {
        if (!hosted.unit || hosted.unit->Type != type) continue;
        // The first guest of the type that doesn't go ends the search, so those behind it stay
        // too.
        if (!goes(*hosted.unit)) return;
        // Five guests in a slot that launches 2 at a time make waves of 2, 2 and 1, at times 0,
        // one interval and two. With a launch count of zero each guest still gets a wave of its
        // own.
        if (room < 1) {
            waves.emplace_back().launchTime = time;
            time += interval;
            room = host.Type->SlotLaunch[slot];
        }
        LaunchWave& wave = waves.back();
        wave.entries.insert(wave.entries.begin(), {hosted.unit, hosted.unit->Missiles});
        // What the guest would fly while it waits for its launch is taken off: a radius of 1000, a
        // speed of 500 and a launch at 0.4 leave 800. The last guest added decides for the wave.
        wave.reach = GetCombatRadius(*hosted.unit) - GetSpeed(*type, hosted.unit->Owner) * wave.launchTime;
        room--;
    }
}

}  // namespace

WeaponInReach ChooseLongestRangeWeapon(const Unit& unit, const MissileList& weapons, const Unit* target) {
    const AssumeAttackState attacks(unit);
    const uint32_t leftOut = ThreadSettings().disabledWeaponCategories;
    WeaponInReach best, spent;
    for (const MissileLoadEntry& entry : weapons) {
        if (entry.type->AICategories & leftOut || !IsLoadedMissileUsable(entry, unit.Owner)) continue;
        const float range = GetEngagementRange(*entry.type, &unit, target, false, true);
        if (range <= best.range) continue;
        // Spent weapons compete apart from the others. One with a range of 500 loses to a usable
        // one with 300, and is returned only if there is no other.
        WeaponInReach& chosen = IsSpent(unit, entry.type) ? spent : best;
        if (range > chosen.range) chosen = {&entry, range};
    }
    // The entry points into `weapons`, so the result is good only as long as that list is.
    return best.entry ? best : spent;
}

const MissileList& GetWeapons(const Unit& unit, const WeaponConfig* config) {
    return config ? GetMissilesForUnit(*config, unit) : unit.Missiles;
}

bool CanChangeWeapons(const Unit& unit) { return GetCarrier(unit) || CanReachWeaponStockpile(unit); }

bool HasTargetButNoMissile(const Unit& unit) {
    return HasOrderOfKind(GetLatestOrders(unit), otAttack) && IsOutOfWeapons(unit, true);
}

bool HasSalvoCapacityFor(const Unit& unit, const Unit& target, const WeaponConfig* config) {
    if (GetCarrier(unit)) return false;
    const MissileList& weapons = GetWeapons(unit, config);
    const MissileLoadEntry* weapon = ChooseLongestRangeWeapon(unit, weapons, &target).entry;
    if (!weapon) return false;
    if (!unit.WarPlanState) return true;
    // Only strikes for which this unit would choose the same entry use up the salvo. With a launch
    // count of 4, three of them leave room and four don't.
    const auto taken = std::ranges::count_if(unit.WarPlanState->Assignments, [&](const PlanAssignment& strike) {
        return strike.shooter == &unit && ChooseLongestRangeWeapon(unit, weapons, strike.target).entry == weapon;
    });
    return taken < std::max(GetLaunchCount(*weapon, &unit, &target), 1);
}

bool ReserveMissileFor(Unit& unit, const Unit& target, const WeaponConfig* config, MissileList& fromStockpile) {
    const MissileList& weapons = GetWeapons(unit, config);
    MissileType* missile = ChooseLongestRangeWeapon(unit, weapons, &target).Missile();
    if (!missile) return false;
    int32_t atHand = Count(unit.Missiles, missile) + CountUnreservedStores(unit, missile);
    if (atHand > 0) return ReserveOn(unit, missile, 1);
    Unit* carrier = GetCarrier(unit);
    const int32_t taken = carrier ? std::max(Count(weapons, missile), 1) : 1;  // a guest leaves with all that it loads
    // A shortage in the guest's own stores is carried over: 2 too few there and 2 in the carrier
    // make 0, and the search goes on to the stockpile.
    if (carrier && (atHand += CountUnreservedStores(*carrier, missile)) > 0) return ReserveOn(*carrier, missile, taken);

    if (!CanReachWeaponStockpile(carrier ? *carrier : unit)) return false;
    const bool mustBeBuilt = GetProjectedValue(*missile, ProductionCostProperty, unit.Owner) > 0;
    const MissileList& stockpile = GetCurrentWorld()->players[unit.Owner].AvailableMissiles;
    // Missiles that cost nothing to produce don't run out, so one is added whatever the stockpile
    // holds. Of others, 10 in stock and 8 taken for this plan leave 2.
    atHand += mustBeBuilt ? Count(stockpile, missile) - Count(fromStockpile, missile) : 1;
    if (atHand <= 0) return false;
    AddMissilesToList(fromStockpile, missile, taken);
    return true;
}

std::vector<LaunchWave> BuildLaunchWaves(const Unit& host, const std::function<bool(const Unit&)>& goes) {
    std::vector<LaunchWave> waves;
    for (int slot = 0; slot < host.Type->HostingSlotCount; slot++) {
        if (slot == host.Type->CarrySlot) continue;
        for (const UnitTypeCountNode& entry : host.Type->HostingLists[slot])
            if (IsAvailableToPlayer(*entry.type, host.Owner)) AddWavesOfType(waves, host, slot, entry.type, goes);
    }
    // The stable sort keeps waves of equal reach in the order it finds, so after this the one
    // built last comes first.
    std::ranges::reverse(waves);
    std::ranges::stable_sort(waves, {}, &LaunchWave::reach);
    return waves;
}
