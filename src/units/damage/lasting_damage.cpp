/*
 * Applies the doses of lasting explosion effects to units and city populations, and repairs
 * damaged units. ApplyLastingDamage picks the city or the unit path, and both take the size from
 * GetDose; a negative dose heals. Repair asks IsServed whether the place allows it, then goes down
 * through the hosted units.
 */
#include <algorithm>
#include <cmath>

#include "rules/explosions/explosion_type.h"
#include "rules/units/hosting.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/scores.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/damage/unit_damage.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/tick/step_tools.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// What takes or gives hit points outside of combat.

// Fading doses weaken with the time that the effect has left.
static float GetDose(const LastingExplosionEffect& effect, float timeLeft, float health) {
    // Share of the effect's time still to come; without a duration the dose keeps its full
    // strength. With lastingDamage 10 and 150 of 600 left, a LastingFadingFixed dose is 10 * 0.25
    // = 2.5.
    const float left = effect.lastingEffect > 0 ? timeLeft / effect.lastingEffect : 1;
    switch (effect.type->LastingDamageType) {
        case LastingFixed:
            return effect.lastingDamage;
        case LastingPercent:
            return effect.lastingDamage * health;
        case LastingFadingFixed:
            return effect.lastingDamage * left;
        case LastingFadingPercent:
            return effect.lastingDamage * left * health;
        default:
            return 0;
    }
}

static void HurtUnit(Unit& unit, const LastingExplosionEffect& effect, float timeLeft) {
    const float dose = GetDose(effect, timeLeft, unit.power);
    const float full = GetFullPower(unit);
    // Harm stops at this floor: with full 100, minHealth 0.2 and power 25, a dose of 10 leaves 20,
    // not 15. A unit already at or below it loses nothing more.
    const float least = full * std::max(effect.minHealth, 0.0f);
    if (dose == 0) return;
    if (least < unit.power || dose < 0) {
        // Only the head world kills; the others hear of it.
        if (dose < unit.power || least > 0 || InHeadWorld()) unit.power -= dose;
        unit.power = std::max(unit.power, least);
    }
    unit.power = std::min(unit.power, full);
}

// People lost count for those who caused it and against those who lost them.
static void ScoreLoss(const Unit& city, const LastingExplosionEffect& effect, int dead) {
    const int owner = city.Owner, attacker = effect.by;
    if (attacker == owner || owner < 0) return;
    Happened.peopleDiedLater(attacker, effect.type, dead);
    const int32_t people = PlayerTable[owner].ReferencePopulation;
    const float share = people < 1 ? 0 : float(dead) / float(people);
    AddLossScore(owner, share);
    if (attacker >= PlayerCount) return;
    AddKillScore(*city.City, attacker, share);
    PlayerTable[attacker].Stats.kills += dead;
    PlayerTable[attacker].Stats.kills_percent += share;
}

static void HurtCity(Unit& unit, const LastingExplosionEffect& effect, float timeLeft) {
    City& city = *unit.City;
    int32_t& population = city.Population[CurrentWorldHalf()];
    const int32_t full = city.OriginalPopulation;
    const float dose = GetDose(effect, timeLeft, float(population));
    if (dose == 0) return;
    // Those whom it spares; the dead stay dead.
    const int32_t least = std::min(population, int32_t(std::lround(float(full) * std::max(effect.minHealth, 0.0f))));
    // Done in 64 bits so that a large dose can't overflow. The floor never exceeds the present
    // population: with 400 people left and minHealth asking for 500, a dose kills nobody rather
    // than adding 100.
    const int64_t left = std::min<int64_t>(std::max<int64_t>(population - std::llround(dose), least), full);
    const int32_t dead = population - int32_t(left);
    population = int32_t(left);
    if (!InHeadWorld() && dead > 0) ScoreLoss(unit, effect, dead);
}

void ApplyLastingDamage(Unit& unit, const LastingExplosionEffect& effect, float timeLeft) {
    if (unit.City)
        HurtCity(unit, effect, timeLeft);
    else
        HurtUnit(unit, effect, timeLeft);
}

// ---- Repair ----

// On ground that has been the owner's long enough, or near those who repair.
static bool IsServed(const Unit& unit) {
    const Unit* host = IsOperational(unit) ? nullptr : GetOperationalHost(unit);
    const Unit& place = host ? *host : unit;
    if (CanBuildOnTerritoryOf(unit.Owner, GetTerritoryOwner(place))) {
        const Region* region = GetRegion(place);
        const int64_t settled = GetMapSettings().TimeToFullProductionAfterOccupation;
        // A negative OccupiedSince counts as settled. Land occupied at tick 1000 with a wait of
        // 600 serves from tick 1600; until then only repairCoverage helps.
        if (!region || region->OccupiedSince < 0 || CurrentWorldTick() - region->OccupiedSince >= settled) return true;
    }
    return Contains(GetCurrentWorld()->repairCoverage[size_t(unit.Owner)], place.Position);
}

void Repair(Unit& unit, float amount) {
    const UnitType& type = *unit.Type;
    const bool flies = IsFlyingClass(type.UnitClass);
    const float full = GetFullPower(unit);
    if (!flies && type.AutoRepair > 0 && unit.power > 0 && unit.power < full && unit.Owner >= 0 && IsServed(unit)) {
        // An amount worth 1% of the production cost restores the AutoRepair share of full power:
        // with cost 5000, full 100, AutoRepair 0.02 and amount 25 that is 100 * 0.02 * 25 / 50 =
        // 1. The lower limit avoids division by zero.
        const float cost = std::max(0.01f * GetTotalProductionCost(type, unit.Owner), 1e-6f);
        unit.power = std::min(full, unit.power + full * type.AutoRepair * amount / cost);
    }
    // Each hosted unit gets the whole amount, not a share of it, but an operational flying host
    // passes nothing on.
    if (flies && IsOperational(unit)) return;
    for (const HostedEntry& hosted : unit.Hosted)
        if (hosted.unit) Repair(*hosted.unit, amount);
}
