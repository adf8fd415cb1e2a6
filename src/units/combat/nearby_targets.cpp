/*
 * Answers three questions about enemies around a unit: whether a flight path comes near air
 * defence, whether a candidate beats the best target so far, and which enemy close by a unit
 * should attack unasked. The last one runs through NearbySearch, which filters by type, keeps the
 * nearest suitable enemy and leaves it to ChooseNearbyTarget to give the order. Angles on the
 * globe are in radians and ranges in km, so they are converted before they meet.
 */
#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/targeting.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/target_search.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/unit_queries.h"

// Asks for `ghost`, while ConsiderTarget demands `vis`.
static bool IsKnownTo(const Unit& unit, int player) { return player < 0 || unit.Visibility[player].ghost; }

// ---- Air defence on the way ----

static bool CoversArc(const Unit& defender, const Unit& passing, int player, const GreatCircleArc& arc) {
    if (!IsOperational(defender) || IsFlyingClass(defender.Type->UnitClass) || !IsKnownTo(defender, player))
        return false;
    // A negative player has no allies to spare, so any owner's defences count for him.
    if (player >= 0 && !IsNotAlliedWith(player, defender.Owner)) return false;
    if (!FindArmedTypeAgainstClass(defender, AirborneClass, false)) return false;
    // A defender with a range of 80 km already counts when the path passes within 100.
    constexpr float caution = 1.25f;
    float range = GetBestEngagementRange(defender, defender.Missiles, &passing);
    return range > 0 && arc.DistanceToPoint(defender.Position.vector) < range * caution * RadiansPerKm;
}

bool IsArcWithinEnemyAirDefence(const Unit& unit, const std::vector<Unit*>& others, int player, const GlobePoint& from,
                                const GlobePoint& to) {
    const GreatCircleArc arc(from.vector, to.vector);
    return std::ranges::any_of(others, [&](const Unit* other) { return CoversArc(*other, unit, player, arc); });
}

// ---- The best target so far ----

void ConsiderTarget(const Unit& unit, Unit& candidate, const HostedList& guests, TargetChoice& choice) {
    if (!IsOperational(candidate) || (unit.Owner >= 0 && candidate.Visibility[unit.Owner].vis == 0)) return;
    const float firepower = EstimateFirepowerWithGuests(unit, &candidate, guests, true, false);
    float score = CompareFirepower(firepower, unit, &candidate, true, choice.unit ? choice.score : 0);
    // The higher score wins, then the shorter distance; on a full tie the earlier candidate stays.
    // `choice` carries the best between calls, so start each search with an empty one.
    if (choice.unit && score < choice.score) return;
    const float distance = DistanceKmToUnit(unit, &candidate);
    if (choice.unit && score == choice.score && distance >= choice.distance) return;
    choice = {&candidate, score, distance};
}

// ---- A target for units that look for one themselves ----

namespace {

class NearbySearch {
  public:
    NearbySearch(const Unit& unit, const UnitTypeCountList& types) : unit(unit), types(types) {}

    void Consider(Unit& candidate) {
        float distance = AngleToLocation(unit, candidate.Position);
        // `nearest` is both the limit and the best distance so far, so it shrinks with each hit
        // and spares farther candidates the weapon test.
        if (distance >= nearest || !IsOperational(candidate) || !IsKnownTo(candidate, unit.Owner) ||
            !IsAtWarWith(unit.Owner, candidate.Owner) || GetConnectionAreaId(candidate) != area)
            return;
        if (EvaluateWeaponRange(unit, &candidate, ReadyWeapons) < 0) return;
        nearest = distance;
        target = &candidate;
    }
    // No type stands for any; count 0 excludes one.
    bool IsWanted(const UnitType* type) const {
        // The first entry that fits decides, so exclusions must precede the entry for any type:
        // tank 0, any 1 takes all but tanks, while the reverse order takes tanks too. An empty
        // list wants nothing.
        for (const UnitTypeCountNode& entry : types)
            if (!entry.type || entry.type == type) return entry.count != 0;
        return false;
    }

    Unit* Run() {
        WorldState& world = *GetCurrentWorld();
        for (const UnitNode& node : world.units)
            if (IsWanted(node.unit->Type)) Consider(*node.unit);
        // Cities come after the units so that a unit already found narrows the radius in which
        // they are collected.
        if (CurrentMap && IsWanted(CityUnitType) && FindArmedTypeAgainstClass(unit, CityClass, false))
            for (Unit* city :
                 CurrentMap->CollectUnitsNear(unit.Position, nearest * KmPerRadian, GetEnemyMask(unit.Owner)))
                Consider(*city);
        return target;
    }

  private:
    const Unit& unit;
    const UnitTypeCountList& types;
    // Initialised from `unit`, so it must stay declared after it.
    const int area = GetConnectionAreaId(unit);
    float nearest = 1000 * RadiansPerKm;
    Unit* target = nullptr;
};

}  // namespace

void ChooseNearbyTarget(Unit& unit, const UnitTypeCountList* types) {
    // Without a list the unit type's own MoveToTarget applies. If nothing is found, the orders
    // stay as they are.
    Unit* target = NearbySearch(unit, types ? *types : unit.Type->MoveToTarget).Run();
    if (!target) return;
    GiveOrder(unit, InitUnitOrder(otAttack, target->Position, target), false);
}
