/*
 * Works out how far a unit type can strike and what its loadouts are worth against a target. The
 * reach functions mostly take the best missile of the loadouts, add the radius that a type with a
 * Range can cover itself, and ask hosted types the same question by recursion. Radars are searched
 * in a similar way, without radius or hosted types. ClassReach is the one stored result:
 * ComputeClassReach has to fill it before the functions that read it run. A reach of -1 means that
 * nothing suitable was found, while ClassReach and attack values use 0 for that.
 */
#include "rules/units/reach.h"

#include <algorithm>
#include <cmath>

#include "rules/missiles/missile_list.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/values.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/values.h"
#include "rules/visit_stamps.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"

// A flier that passed its target turns by this angle to come back onto it.
constexpr float ReturnTurn = 7 * Pi / 6;
// Given to types without a Range. The reach functions test Range before they add a radius to a
// missile's range, so that this figure stays out of their sums.
constexpr float AnyDistance = 20000;

// ---- The radius that a type can hold by itself ----

static float LengthOfReturn(float speed, float turnSpeed) {
    // The turn lasts ReturnTurn / turnSpeed, and a tenth is added to the path flown meanwhile.
    // Without a turn speed there is no detour, which also avoids dividing by zero.
    return turnSpeed > 0 ? speed * (ReturnTurn / turnSpeed) * 1.1f : 0;
}

// A flier has to come back, so the return turn comes off its range and half of the rest remains: a
// range of 1000 with a return of 100 gives 450. Other classes may spend the whole range one way.
// `type` only selects the case; the caller decides whose range, speed and turn speed count.
static float AttackRadius(const UnitType& type, float range, float speed, float turnSpeed) {
    if (type.Range <= 0) return AnyDistance;
    return IsFlyingClass(type.UnitClass) ? (range - LengthOfReturn(speed, turnSpeed)) * 0.5f : range;
}

float GetEffectiveAttackRadius(const UnitType& type, int player) {
    return AttackRadius(type, GetRange(type, player), GetSpeed(type, player), GetTurnSpeed(type, player));
}

// Takes no player: range, speed and turn speed all come from GetFullyImprovedValue, so this can
// differ from what GetEffectiveAttackRadius gives for a player.
float GetEffectiveAttackRadiusForLocalPlayer(const UnitType& type) {
    return AttackRadius(type, GetFullyImprovedValue(type, RangeProperty), GetFullyImprovedValue(type, SpeedProperty),
                        GetFullyImprovedValue(type, TurnSpeedProperty));
}

// Uses the range that the unit has left; at 0 or below it falls back on the unit's full range.
static float GetEffectiveAttackRadiusForUnit(const Unit& unit) {
    const UnitType& type = *unit.Type;
    float range = unit.RangeLeft > 0 ? unit.RangeLeft : GetRangeForUnit(type, unit);
    return AttackRadius(type, range, GetSpeedForUnit(type, unit), GetTurnSpeedForUnit(type, unit));
}

// ---- Reach with weapons ----

// The largest value that a missile of the type's loadouts gives; each missile is asked once. -1 without one.
template <class ValueOf>
static float GetBestOfMissiles(const UnitType& type, int player, ValueOf&& valueOf) {
    // The stamps belong to this call alone. Callers go through hosted types only after it has
    // returned, so a missile met here is asked again for each hosted type that carries it.
    HeldVisitStamps seen;
    float best = -1;
    for (const WeaponConfig& config : type.WeaponConfigs)
        for (const MissileLoadEntry& entry : GetMissilesForUnitType(config, player, type))
            if (seen->TestAndMarkMissileType(entry.type) && IsMissileTypeAvailable(*entry.type, player))
                best = std::max(best, valueOf(*entry.type));
    return best;
}

// Sets `bestType` to the type whose missile gives the result, which may be a hosted one, or to
// null when the result is -1. A ship with a 300 km missile that hosts a plane with a 100 km
// missile and a radius of 450 gets 550, and the plane as `bestType`.
float GetBestWeaponRange(const UnitType& type, int player, uint32_t classes, const UnitType*& bestType) {
    bestType = nullptr;
    float best = GetBestOfMissiles(type, player, [&](const MissileType& missile) {
        return CanBeUsedAgainstClassMask(missile, classes) ? GetProjectedValue(missile, RangeProperty, &type, player)
                                                           : -1;
    });
    if (best > -1) bestType = &type;
    // The test for best > 0 keeps the radius from turning a missing or rangeless weapon into a
    // reach.
    if (type.Range > 0 && best > 0) best += GetEffectiveAttackRadius(type, player);
    ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) {
        const UnitType* hosted = nullptr;
        float range = GetBestWeaponRange(*node.type, player, classes, hosted);
        // On a tie the type itself, or the hosted type found earlier, stays.
        if (range <= best) return;
        best = range;
        bestType = hosted;
    });
    return best;
}

// Does not ask whether a missile may be used against `target`; the target only influences the
// projected range. `unit` supplies its own state where it can, and without it the fully improved
// radius is used.
float GetMaxWeaponReach(const UnitType& type, int player, const Unit* unit, const Unit* target) {
    float best = GetBestOfMissiles(type, player, [&](const MissileType& missile) {
        if (target) return GetProjectedValue(missile, RangeProperty, unit ? unit->Type : &type, player, target);
        return unit ? GetProjectedValue(missile, RangeProperty, unit)
                    : GetProjectedValue(missile, RangeProperty, &type, player);
    });
    if (type.Range > 0 && best > 0)
        best += unit ? GetEffectiveAttackRadiusForUnit(*unit) : GetEffectiveAttackRadiusForLocalPlayer(type);
    // Hosted types are known only as types here, so they are asked without a unit. The target is
    // passed on.
    ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) {
        best = std::max(best, GetMaxWeaponReach(*node.type, player, nullptr, target));
    });
    return best;
}

// The reach against a target that `rangeOf` knows, also through hosted types.
template <class RangeOf>
static float GetMaxReachAgainst(const UnitType& type, int player, const UnitType& target, const RangeOf& rangeOf) {
    // `rangeOf` receives the type that carries the missile, so in the recursion a hosted type is
    // the launcher and not its host.
    float best = GetBestOfMissiles(type, player, [&](const MissileType& missile) {
        return CanBeUsedAgainstType(missile, &target) ? rangeOf(missile, type) : -1;
    });
    if (type.Range > 0 && best > 0) best += GetEffectiveAttackRadiusForLocalPlayer(type);
    ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) {
        best = std::max(best, GetMaxReachAgainst(*node.type, player, target, rangeOf));
    });
    return best;
}

// With a negative `targetPlayer` the target still decides which missiles count, but it has no
// influence on their range.
float GetMaxWeaponReachAgainstType(const UnitType& type, int player, const UnitType& target, int targetPlayer) {
    return GetMaxReachAgainst(type, player, target, [&](const MissileType& missile, const UnitType& launcher) {
        return targetPlayer < 0 ? GetProjectedValue(missile, RangeProperty, &launcher, player)
                                : GetProjectedValue(missile, RangeProperty, &launcher, player, &target, targetPlayer);
    });
}

float GetMaxWeaponReachAgainstUnit(const UnitType& type, int player, const Unit& target) {
    return GetMaxReachAgainst(type, player, *target.Type, [&](const MissileType& missile, const UnitType& launcher) {
        return GetProjectedValue(missile, RangeProperty, &launcher, player, &target);
    });
}

// People switch weapons off for a reason; computer players use what they have.
static bool IsSwitchedOn(const MissileLoadEntry& entry, int player) {
    // The test for a negative player has to come before PlayerTable is indexed.
    return entry.Enabled || !entry.type->Switchable || player < 0 || PlayerTable[player].AI;
}

// Judges just the given list: neither a radius of the type nor hosted types are added, unlike in
// the functions above.
float GetMissileListReachAgainstUnit(const UnitType& type, int player, const MissileList& missiles,
                                     const Unit& target) {
    float best = -1;
    for (const MissileLoadEntry& entry : missiles)
        if (IsSwitchedOn(entry, player) && CanBeUsedAgainstType(*entry.type, target.Type) &&
            IsMissileTypeAvailable(*entry.type, player))
            best = std::max(best, GetEngagementRangeForUnitType(*entry.type, player, type, &target, false));
    return best;
}

// Returns the type itself if one of its loadouts will do, else the first hosted type that has one,
// at any depth, else null. Hosted types are not looked at when the type itself is armed.
UnitType* FindArmedTypeAgainstType(UnitType& type, int player, const UnitType& target, bool searchHosted) {
    for (const WeaponConfig& config : type.WeaponConfigs)
        for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player))
            if (IsSwitchedOn(entry, player) && CanBeUsedAgainstType(*entry.type, &target) &&
                IsMissileTypeAvailable(*entry.type, player))
                return &type;
    UnitType* found = nullptr;
    if (searchHosted)
        ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) {
            // The visitor cannot end the walk, so later nodes are skipped once something is found.
            if (!found) found = FindArmedTypeAgainstType(*node.type, player, target, true);
        });
    return found;
}

// ---- Reach by class, from base values ----

template <class Action>
static void ForEachLoad(const UnitType& type, Action action) {
    for (const WeaponConfig& config : type.WeaponConfigs) {
        action(config.Missiles);
        for (const WeaponConfigVariant& variant : config.Variants) action(variant.weapons);
    }
}

// Depends on no player, since it covers the basic missiles of each loadout and those of its
// variants. It starts from zero, so it can be run again after the loadouts change.
void ComputeClassReach(UnitType& type) {
    type.ClassReach.fill(0);
    ForEachLoad(type, [&](const MissileList& missiles) {
        for (const MissileLoadEntry& entry : missiles) {
            float reach = GetEffectiveRange(*entry.type, &type);
            for (int unitClass = 0; unitClass < UnitClassCount; unitClass++)
                if (CanBeUsedAgainstClass(*entry.type, unitClass))
                    type.ClassReach[unitClass] = std::max(type.ClassReach[unitClass], reach);
        }
    });
}

float GetBestClassReach(const UnitType& type) { return std::ranges::max(type.ClassReach); }

// The type's own Range is not added to its own reach, only that of hosted types to theirs.
float GetHostedReachAgainstClass(const UnitType& type, int unitClass, int player, bool fullRadius) {
    float best = type.ClassReach[unitClass];
    ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) {
        const UnitType& hosted = *node.type;
        float reach = hosted.ClassReach[unitClass];
        if (reach > 0 && hosted.Range > 0) {
            bool flies = IsFlyingClass(hosted.UnitClass);
            // A flier's radius is already halved for the way back. `fullRadius` doubles it to a
            // one-way flight: 450 becomes 900.
            reach += GetEffectiveAttackRadius(hosted, player) * (flies && fullRadius ? 2 : 1);
        }
        best = std::max(best, reach);
    });
    return best;
}

// ---- What a loadout is worth against a target ----

float SumCounterValueAgainst(const WeaponConfig& config, int player, const UnitType* target) {
    float sum = 0;
    for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player)) {
        const MissileType& missile = *entry.type;
        if (!IsMissileTypeAllowed(missile) || !CanBeUsedAgainstType(missile, target) ||
            !IsMissileTypeAvailable(missile, player))
            continue;
        // A negative hint counts as 0, so an unsuitable missile cannot cancel the worth of a
        // suitable one.
        sum += std::max(GetAIHintValue(missile.AIHints, target), 0.0f);
    }
    return sum;
}

// The damage of one missile, as far as it finds the target.
static float GetExpectedDamage(const MissileType& missile, const UnitType& attacker, int player, const UnitType& target,
                               int targetPlayer, float targetSize) {
    auto valueOf = [&](int property) {
        return GetProjectedValue(missile, property, &attacker, player, &target, targetPlayer);
    };
    float damage = valueOf(DamageProperty);
    float heads = GetProjectedValue(missile, HeadsProperty, player);
    if (heads > 0) damage *= heads;
    if (damage <= 0) return 0;

    // A target that is itself a missile is settled here by its chance of being intercepted;
    // precision and size play no part.
    if (const MissileType* targetMissile = target.CompanionMissile) {
        damage *= GetProjectedValue(*targetMissile, CanBeInterceptedProperty, &target, targetPlayer, &attacker, player);
        return missile.FreeFalling ? damage * 0.01f : damage;
    }
    float fullEffect = GetProjectedValue(missile, FullEffectRangeProperty, player);
    float miss = valueOf(PrecisionProperty) - fullEffect;
    // Only the part of the miss beyond the full effect range counts. Precision 0.5, full effect
    // 0.1 and size 0.2 leave a miss of 0.4 and thus half the damage.
    if (miss > targetSize) damage *= targetSize / miss;
    bool moves = target.Speed > 0 && target.UnitClass != SatelliteClass;
    if (missile.FreeFalling && moves && targetSize * 0.5f > fullEffect) damage *= 0.25f;
    return damage;
}

// Takes the best single loadout, not their sum, and then adds what each hosting slot contributes.
float GetAttackValueAgainst(const UnitType& attacker, int attackerPlayer, const UnitType& target, int targetPlayer,
                            bool includeHosted, bool costWeighted) {
    float power = GetPower(target, targetPlayer);
    float size = GetSize(target, targetPlayer);
    float best = 0;
    for (const WeaponConfig& config : attacker.WeaponConfigs) {
        if (SumCounterValueAgainst(config, attackerPlayer, &target) <= 0) continue;
        float value = 0;
        for (const MissileLoadEntry& entry : GetMissilesForUnitType(config, attackerPlayer, attacker)) {
            if (!CanBeUsedAgainstType(*entry.type, &target) || !IsMissileTypeAvailable(*entry.type, attackerPlayer))
                continue;
            float damage = GetExpectedDamage(*entry.type, attacker, attackerPlayer, target, targetPlayer, size);
            if (damage <= 0) continue;
            int launch = GetLaunchCountForTypes(entry, &attacker, attackerPlayer, &target, targetPlayer);
            float time = GetLaunchTimeForTypes(entry, &attacker, attackerPlayer, &target, targetPlayer);
            // The entry's count limits the salvos: a launch time of 0.25 allows 4, but an entry of
            // 3 gives 3. Without a launch time the whole count is used.
            float salvos = time > 0 ? std::min(float(entry.Count), 1 / time) : float(entry.Count);
            // Damage beyond the target's power is worth nothing. With power 100, damage 150, 2
            // launched at once and 4 salvos, the value is 2 * 100 * 4 = 800.
            value += float(launch) * std::min(power, damage) * salvos;
        }
        // The divisor is above 1, so a value that does not beat `best` before the division cannot
        // beat it afterwards, and its cost need not be asked. A value of 800 at cost 1 becomes
        // 200.
        if (costWeighted && value > best) {
            float cost = GetCost(config, attackerPlayer);
            if (cost > 0) value /= cost * 3 + 1;
        }
        best = std::max(best, value);
    }
    if (!includeHosted) return best;

    std::array<float, UnitType::MaxHostingSlots> slots{};
    ForEachHosted(attacker, attackerPlayer, [&](const UnitTypeCountNode& node, int slot) {
        float time = GlobalAircraftLaunchDelayModifier * attacker.SlotTime[slot];
        // A slot that launches 2 in a time of 4 has a rate of 0.5. Without a delay the rate is the
        // number hosted, which is also the upper limit below.
        float rate = time > 0 ? float(attacker.SlotLaunch[slot]) / time : float(node.count);
        float value = GetAttackValueAgainst(*node.type, attackerPlayer, target, targetPlayer, true, costWeighted);
        // Types in the same slot compete, so only the best counts; different slots add up
        // afterwards.
        slots[slot] = std::max(slots[slot], std::min(rate, float(node.count)) * value);
    });
    for (float value : slots) best += value;
    return best;
}

// ---- Radars ----

// The largest value of the radars that the player has; -1 without one.
template <class ValueOf>
static float GetBestOfRadars(const UnitType& type, int player, ValueOf&& valueOf) {
    // Null when no entry is selected for the player, which leaves the result at -1.
    const RadarReferenceList* radars = SelectRadarEntryForPlayer(type, player);
    float best = -1;
    if (radars)
        for (const RadarReference& reference : *radars)
            if (!reference.radar->Tech || IsTechnologyResearched(*reference.radar->Tech, player))
                best = std::max(best, valueOf(*reference.radar));
    return best;
}

float GetRadarReachAgainstType(const UnitType& type, int player, const UnitType& target, int targetPlayer) {
    return GetBestOfRadars(type, player, [&](const RadarType& radar) {
        return GetProjectedValue(radar, RangeProperty, &type, player, &target, targetPlayer);
    });
}

float GetRadarReachAgainstUnit(const UnitType& type, int player, const Unit& target) {
    // The object is not read afterwards; it works by its lifetime, so it has to stand before the
    // radars are asked.
    MissilesStandAlone alone;  // a missile on its launcher is judged as if it flew
    return GetBestOfRadars(type, player, [&](const RadarType& radar) {
        return GetProjectedValue(radar, RangeProperty, &type, player, &target);
    });
}
