/*
 * Estimates the damage per time a unit can do with its own weapons and with the guests it can send
 * out, and weighs it against another unit's. The unit's own rate is a sum over its missile
 * entries; guests are gathered by hosting slot in a GuestFirepower, filled with Add and then read
 * with Total. CompareFirepower tells EstimateFirepower how high the other side's figure need go,
 * so that a long guest list can be cut short. A helper apart from this adds up the time along a
 * unit's route.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/values.h"
#include "rules/units/availability.h"
#include "state/units/unit.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

// Sums damage times launch count over launch time: damage 30, launched 2 at a time every 4, adds
// 15. With `loadedOnly` an entry without missiles adds nothing.
static float GetOwnFirepower(const Unit& unit, const Unit* target, bool loadedOnly) {
    float rate = 0;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        if ((loadedOnly && entry.Count <= 0) || !IsLoadedMissileUsable(entry, unit.Owner)) continue;
        float damage = GetValueAgainstTarget(*entry.type, DamageProperty, unit, target, target != nullptr);
        if (damage <= 0) continue;
        // The floor keeps a launch time of zero from dividing by zero.
        float time = std::max(GetLaunchTime(entry, &unit, target), TickTime);
        rate += std::max(damage * float(GetLaunchCount(entry, &unit, target)) / time, 0.0f);
    }
    return rate;
}

// A ceiling that ignores target, load and usability: damage and launches at their upper bounds,
// 1.2 launches counted as 2, and a launch every TickTime, the shortest time GetOwnFirepower
// reckons with.
static float GetMostOwnFirepower(const Unit& unit) {
    float rate = 0;
    for (const MissileLoadEntry& entry : unit.Missiles) {
        const MissileType& type = *entry.type;
        const float damage = GetUpperBound(type.Modifiers.get(), DamageProperty, GetBaseValue(type, DamageProperty));
        const float launches =
            GetUpperBound(unit.Type->ModifierSet.get(), LaunchProperty, float(entry.Launch), entry.type);
        rate += std::max(damage * std::ceil(launches) / TickTime, 0.0f);
    }
    return rate;
}

namespace {

// Guests fight as fast as they get out.
class GuestFirepower {
  public:
    GuestFirepower(const Unit& host, const Unit* target, bool checkReach)
        : m_host(host), m_target(target), m_checkReach(checkReach) {}

    // `firepower` is asked only for guests that count.
    template <class Firepower>
    void Add(const Unit& guest, const Firepower& firepower) {
        int slot = SlotOf(guest);
        // A guest still aboard in the carry slot adds nothing; once on the map it counts.
        if (!guest.OnMap && slot == m_host.Type->CarrySlot) return;
        if (m_checkReach &&
            !CanReachAndReturnWithExtra(guest, DistanceKmToUnit(guest.OnMap ? guest : m_host, m_target)))
            return;
        m_slots[slot].count++;
        m_slots[slot].sum += std::max(firepower(guest), 0.0f);
    }

    // With `toCome` more guests it won't be less.
    float Total(int32_t toCome = 0) const {
        // For each slot with guests, their average firepower times the launches per launch time.
        // Guests of 30 and 50 in a slot that launches 2 per 10 give 2 * 80 / (10 * 2) = 8.
        // `toCome` is added to the divisor of each such slot, as if all the others came there and
        // brought nothing: with 2 to come the result is 4, a floor under the final one.
        const UnitType& type = *m_host.Type;
        float total = 0;
        for (int slot = 0; slot < type.HostingSlotCount; slot++) {
            float time = GlobalAircraftLaunchDelayModifier * type.SlotTime[slot];
            if (m_slots[slot].count > 0)
                total += float(type.SlotLaunch[slot]) * m_slots[slot].sum /
                         (std::max(time, TickTime) * float(m_slots[slot].count + toCome));
        }
        return total;
    }

  private:
    // The last one that names the type.
    int SlotOf(const Unit& guest) const {
        const UnitType& type = *m_host.Type;
        // Slot 0 is not searched, as it is the answer anyway when no later slot names the type.
        for (int slot = type.HostingSlotCount - 1; slot > 0; slot--)
            if (std::ranges::any_of(type.HostingLists[slot],
                                    [&](const UnitTypeCountNode& node) { return node.type == guest.Type; }))
                return slot;
        return 0;
    }

    struct Slot {
        int32_t count = 0;
        float sum = 0;
    };
    const Unit& m_host;
    const Unit* m_target;
    bool m_checkReach;
    std::array<Slot, UnitType::MaxHostingSlots> m_slots{};
};

}  // namespace

// May stop as soon as the figure passes `enough`; the result is then a lower bound, good for
// nothing but knowing that it was passed. Guests go through this same function, so their own
// guests count too.
float EstimateFirepower(const Unit& unit, const Unit* target, bool loadedOnly, bool checkReach, float enough) {
    float own = GetOwnFirepower(unit, target, loadedOnly);
    if (unit.Type->HostingSlotCount == 0 || own > enough) return own;
    GuestFirepower guests(unit, target, checkReach);
    auto firepower = [&](const Unit& guest) { return EstimateFirepower(guest, target, false, false); };
    // Goes down for skipped entries as well, so it is never less than the number still to be
    // added, which the floor from Total relies on.
    int32_t toCome = int32_t(unit.Hosted.size() + unit.LaunchedHosted.size());
    for (const HostedEntry& hosted : unit.Hosted) {
        if (hosted.unit && IsAvailableToPlayer(*hosted.unit->Type, hosted.unit->Owner))
            guests.Add(*hosted.unit, firepower);
        toCome--;
        if (enough == AllFirepower) continue;
        if (const float atLeast = own + guests.Total(toCome); atLeast > enough) return atLeast;
    }
    for (const UnitRefNode& away : unit.LaunchedHosted)
        if (away.unit) guests.Add(*away.unit, firepower);
    return own + guests.Total();
}

// Of which `own` is the unit's.
template <class Firepower>
static float AddGuests(float own, GuestFirepower guests, const HostedList& hosted, const Firepower& firepower) {
    for (const HostedEntry& entry : hosted)
        if (entry.unit && IsAvailableToPlayer(*entry.unit->Type, entry.unit->Owner)) guests.Add(*entry.unit, firepower);
    return own + guests.Total();
}

// Takes the guests from `hosted`, not from the unit, and counts their own weapons without going on
// to guests of theirs.
float EstimateFirepowerWithGuests(const Unit& unit, const Unit* target, const HostedList& hosted, bool loadedOnly,
                                  bool checkReach) {
    const float own = GetOwnFirepower(unit, target, loadedOnly);
    if (unit.Type->HostingSlotCount == 0) return own;
    return AddGuests(own, GuestFirepower(unit, target, checkReach), hosted,
                     [&](const Unit& guest) { return GetOwnFirepower(guest, target, false); });
}

// A unit without hosting slots gets just its own ceiling, since Total then has nothing to add. The
// null target goes with the reach test switched off.
float GetMostFirepowerWithGuests(const Unit& unit, const HostedList& hosted) {
    return AddGuests(GetMostOwnFirepower(unit), GuestFirepower(unit, nullptr, false), hosted, GetMostOwnFirepower);
}

float CompareFirepower(float firepower, const Unit& unit, const Unit* target, bool loadedOnly, float toBeat) {
    constexpr float againstDefenceless = 100000, margin = 2;
    if (firepower <= 0) return -1;
    // Past this answer the ratio is below half of `toBeat`, so its exact value no longer matters.
    // With firepower 60 and `toBeat` 3 it is 2 * 60 / 3 = 40, and an answer above 40 means a ratio
    // under 1.5.
    const float enough = toBeat > 0 ? margin * firepower / toBeat : AllFirepower;
    const float answer = target ? EstimateFirepower(*target, &unit, loadedOnly, false, enough) : 0;
    return answer > 0 ? firepower / answer : firepower * againstDefenceless;
}

// Other kinds of order are passed over and do not move the start of the next leg. Without speed
// the result is 0, not an endless time.
float EstimateRouteTime(const Unit& unit, float speed) {
    float way = 0;
    const GlobePoint* from = &unit.Position;
    for (const UnitOrder& order : unit.CurrentOrder)
        if (order.kind == otGoto || order.kind == otLaunchAircraft) {
            way += AngularDistance(from->vector, order.point.vector) * KmPerRadian;
            from = &order.point;
        }
    return speed > 0 ? way / speed : 0;
}
