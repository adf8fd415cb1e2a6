/*
 * Answers script questions about what units, unit types and weapons are and can do: attack and
 * radar ranges, weapon names, owner, population and health. Range handlers try an argument as a
 * live unit first, then as a type, and some end at the bare value from the rules, so the answer is
 * as specific as the arguments allow. Attacks between two live units run through GetAttackRange,
 * whichever function asks. Where nothing fits, the result is Unknown, NotFound, 0 or an empty set,
 * depending on the function. UnitTypeTable binds the handlers to their script names.
 */
#include <algorithm>
#include <optional>

#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/modifiers/projected_property.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "script/builtin_call.h"
#include "script/script_runtime.h"
#include "script/script_set.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/hosting/supply.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

// What a unit, a type or a weapon is and can do.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;

// Negative, so that it can be told from a range of 0; CanAttackUnit relies on this by testing for
// 0 or more.
constexpr float Unknown = -1;

// An argument left out means the script's own player. Negative numbers are raised to 0, so the
// result can serve as a player number.
int PlayerOrOwn(Call call, size_t i) { return std::max(call.Player(i, GetScriptPlayer()), 0); }

// ---- Attacks ----

// A submarine is taken as it would be when it attacks.
float GetAttackRange(const Unit& unit, const Unit& target, RangeQuestion question, bool inAttackState) {
    // The assumed state has to last until the range is worked out, so it lives in this scope and
    // ends with the return. For anything but a submarine it stays empty.
    std::optional<AssumeAttackState> attacking;
    if (inAttackState && unit.Type->UnitClass == SubwaterClass) attacking.emplace(unit);
    // Set on the function's own copy of the question, so launched units count for every caller
    // while the caller's question stays as it was.
    question.withLaunched = true;
    return EvaluateWeaponRange(unit, &target, question);
}

float GetTypeAttackRange(const UnitType& type, int player, const Unit* target, const UnitType* targetType) {
    // A live target is the most exact case and goes first. Given just a type, only its class is
    // passed on, so two target types of one class get the same range. With no target at all it is
    // the best reach against any class.
    if (target) return GetMaxWeaponReachAgainstUnit(type, player, *target);
    const UnitType* best = nullptr;
    return targetType ? GetBestWeaponRange(type, player, ClassBit(targetType->UnitClass), best)
                      : GetBestClassReach(type);
}

Result AttackRange(Call call) {
    const Unit* unit = call.UnitUnlessName(0);
    const Unit* target = call.UnitUnlessName(1);
    // A target that was given but not recognised ends in Unknown; otherwise it would be answered
    // as if none had been asked for.
    if (!call.Type(0) || (call.Has(1) && !call.Type(1))) return Unknown;
    // Two live units are compared with what is loaded now, hosted units included.
    if (unit && target) return GetAttackRange(*unit, *target, {.withHosted = true, .loadedOnly = true}, true);
    // With one live unit or none the rules for the type decide, not the load. The player argument
    // matters only when the attacker is not a unit; a unit brings its owner.
    return GetTypeAttackRange(*call.Type(0), unit ? unit->Owner : PlayerOrOwn(call, 2), target, call.Type(1));
}

// The arguments behind the two parties: without guests, in the attack state, within range.
bool CanAttackUnit(Call call, const Unit& attacker, const Unit& target) {
    // A unit that can draw on a stockpile is not held to what it has loaded; any other is.
    const RangeQuestion question{.withHosted = !call.Flag(2), .loadedOnly = !CanReachWeaponStockpile(attacker)};
    const float range = GetAttackRange(attacker, target, question, call.Flag(3));
    // A negative range means no weapon for this target. The distance counts only on request: range
    // 100 against a target 120 away is true without the flag and false with it.
    return range >= 0 && (!call.Flag(4) || range >= DistanceKmToLocation(attacker, target.Position));
}

// Picks the most exact test the arguments allow: unit against unit, then unit against type, and
// reach by type for the rest.
Result CanAttack(Call call) {
    const Unit* unit = call.UnitUnlessName(0);
    const Unit* target = call.UnitUnlessName(1);
    const UnitType* targetType = call.Type(1);
    if (unit && target) return CanAttackUnit(call, *unit, *target);
    // Within a selection an unknown target is a plain no. Elsewhere it goes on to the question
    // whether the attacker can attack anything.
    if (!targetType && call.IsOfSelection()) return false;
    // The test is above 0 here, not from 0 up as in CanAttackUnit, so a type without reach answers
    // false.
    if (!unit || !targetType)
        return call.Type(0) && GetTypeAttackRange(*call.Type(0), GetScriptPlayer(), target, targetType) > 0;
    // The same either-or as in CanAttackUnit: access to a stockpile and its opposite are passed
    // together.
    const bool stockpile = CanReachWeaponStockpile(*unit);
    return FindArmedTypeAgainstType(*unit, *targetType, !call.Flag(2), stockpile, !stockpile) != nullptr;
}

Result CanBeAttackedBy(Call call) {
    // The roles are turned round: argument 1 attacks argument 0, while the flags keep their
    // places. Argument 0 is dereferenced untested, here and below, which relies on a selection
    // having supplied it.
    if (const Unit* attacker = call.UnitUnlessName(1)) return CanAttackUnit(call, *attacker, *call.Unit(0));
    return call.Type(1) && FindArmedTypeAgainstType(*call.Type(1), GetScriptPlayer(), *call.Type(0), !call.Flag(2));
}

// ---- Radars ----

float GetLongestRadarRange(const UnitType& type, int player) {
    // Stays 0 when the player has no radar entry for the type, so the answer is then 0 and not
    // Unknown.
    float range = 0;
    if (const RadarReferenceList* radars = SelectRadarEntryForPlayer(type, player))
        for (const RadarReference& each : *radars)
            range = std::max(range, GetProjectedValue(*each.radar, RangeProperty, &type, player));
    return range;
}

// Tries the first argument as a unit, then as a unit type, then as the name of a radar. A name
// that fits a unit type therefore never reaches the radar lookup.
Result RadarRange(Call call) {
    const int player = GetScriptPlayer();
    const Unit* target = call.UnitUnlessName(1);
    const UnitType* targetType = call.Type(1);
    if (const Unit* unit = call.UnitUnlessName(0)) {
        if (target) return GetDetectionRangeAgainst(*unit, *target, false);
        if (!targetType) return GetRadarRange(*unit);
        // The player defaults to the unit's owner here, but to the script's player in the branches
        // for types and radars.
        return GetDetectionRangeAgainstType(*unit, *targetType, std::max(call.Player(2, unit->Owner), 0), false);
    }
    if (const UnitType* type = call.Type(0))
        return target       ? GetRadarReachAgainstUnit(*type, player, *target)
               : targetType ? GetRadarReachAgainstType(*type, player, *targetType, PlayerOrOwn(call, 2))
                            : GetLongestRadarRange(*type, player);
    const RadarType* radar = FindRadarTypeByName(call.Text(0), false);
    // Without a target the radar's base value is returned, with no player's projection applied.
    return !radar       ? Unknown
           : target     ? GetProjectedValue(*radar, RangeProperty, nullptr, player, target)
           : targetType ? GetProjectedValue(*radar, RangeProperty, nullptr, player, targetType, PlayerOrOwn(call, 2))
                        : GetBaseValue(*radar, RangeProperty);
}

// ---- Weapons ----

// With those of its aircraft, not of its cargo.
void CollectWeaponNames(const Unit& unit, bool withEmpty, bool withHosted, ExprValue& names) {
    // Each weapon is checked against the owner of the unit that carries it, so a guest is judged
    // by its own owner. Unless empty entries are asked for, the count must be above 0.
    for (const MissileLoadEntry& entry : unit.Missiles)
        if ((withEmpty || entry.Count > 0) && IsMissileTypeAvailable(*entry.type, unit.Owner))
            AppendToSet(names, ExprValue::OfText(entry.type->Name));
    if (!withHosted) return;
    // A guest that the host could carry as cargo is passed over; the rest are searched with their
    // own guests in turn.
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit && !CanCarryType(*unit.Type, *GetBaseStateType(*guest.unit->Type)))
            CollectWeaponNames(*guest.unit, withEmpty, true, names);
}

Result WeaponNames(Call call, bool withEmpty) {
    ExprValue names = ExprValue::OfSet(ScriptVariableType::String);
    if (const Unit* unit = call.Unit(0)) CollectWeaponNames(*unit, withEmpty, call.Flag(1), names);
    // Several aircraft often carry the same weapon, so names gathered with guests are made unique.
    // The unit's own list is returned as it stands.
    if (call.Flag(1)) RemoveDuplicates(names, false);
    return names;
}

Result StoredWeaponNames(Call call) {
    const Unit* unit = call.Unit(0);
    // Without a unit the list is empty, which leaves the lambda no entry to read the owner for.
    return MakeSet(Gives::Strings, unit ? unit->StoredMissiles : MissileList(), [&](const MissileLoadEntry& entry) {
        return entry.Count > 0 && IsMissileTypeAvailable(*entry.type, unit->Owner) ? Result(entry.type->Name)
                                                                                   : Result();
    });
}

// Null for a name that is no weapon, so each caller tests it before use.
const MissileType* Missile(Call call) { return FindMissileTypeByName(call.Text(0), false); }

Result WeaponRange(Call call) {
    const MissileType* missile = Missile(call);
    if (!missile) return Unknown;
    // With a carrying unit, its target and the flag count as well. A second argument that is
    // neither unit nor type falls through to the base value.
    if (const Unit* unit = call.UnitUnlessName(1))
        return GetValueAgainstTarget(*missile, RangeProperty, *unit, call.Unit(2), call.Flag(3));
    if (const UnitType* type = call.Type(1))
        return GetProjectedValue(*missile, RangeProperty, type, GetScriptPlayer(), call.Unit(2));
    return GetBaseValue(*missile, RangeProperty);
}

Result CategoryNames(Call call, const std::vector<WeaponCategory>& table, uint32_t MissileType::*categories) {
    // An unknown weapon gets an empty mask and so an empty set.
    const uint32_t mask = Missile(call) ? Missile(call)->*categories : 0;
    // Bit i of the mask stands for entry i of the table: mask 5 gives entries 0 and 2. The index
    // comes from the entry's address, so the lambda must be handed the table's own elements, not
    // copies. The order of the table has to match the bits, and it may hold at most 32 entries.
    return MakeSet(Gives::Strings, table, [&](const WeaponCategory& category) {
        return mask >> (&category - table.data()) & 1 ? Result(category.name) : Result();
    });
}

// ---- Values ----

// Of the unit, else of the type for a player.
template <float (*OfUnit)(const Unit&), float (*OfType)(const UnitType&, int)>
Result UnitOrTypeValue(Call call) {
    // A unit answers for itself, and a player argument beside it has no effect.
    if (const Unit* unit = call.UnitUnlessName(0)) return OfUnit(*unit);
    return call.Type(0) ? OfType(*call.Type(0), PlayerOrOwn(call, 1)) : Unknown;
}
// Brings GetSpeedForUnit into the one-argument form that UnitOrTypeValue takes.
float SpeedOf(const Unit& unit) { return GetSpeedForUnit(*unit.Type, unit); }

Result Owner(Call call) {
    GlobePoint point;
    Unit* unit = nullptr;
    // No place at all gives PlayerCount, one past the last player. A place without a unit belongs
    // to whoever owns the territory there.
    return !call.Location(0, point, unit) ? PlayerCount
           : unit                         ? unit->Owner
                                          : GetTerritoryOwnerAt(point.mapX, point.mapY);
}

const City* CityOf(Call call) { return call.Unit(0) ? call.Unit(0)->City : nullptr; }
// The population is kept in two versions, and the current world picks the one that belongs to it.
// What is not a city has 0 people.
int32_t People(Call call) { return CityOf(call) ? CityOf(call)->Population[GetCurrentWorld()->isHead] : 0; }
int32_t FormerPeople(Call call) { return CityOf(call) ? CityOf(call)->OriginalPopulation : 0; }
// Power below zero counts as 0, so a script never sees negative health: -5 gives 0.
float Health(Call call) { return call.Unit(0) ? std::max(call.Unit(0)->power, 0.0f) : 0; }

// Rows that read Type(0), such as CLASS and OCCUPATION_RANGE, also work for a type; those that
// read Unit(0), such as NAME and HEALTH, need a live unit.
constexpr BuiltinFunction UnitTypeTable[] = {
    {"TYPE", Gives::String, 1, [](Call call) -> Result { return call.Unit(0) ? call.Unit(0)->Type->Name : NotFound; }},
    {"PRINCIPAL_TYPE", Gives::String, 1,
     [](Call call) -> Result { return call.Type(0) ? GetBaseStateType(*call.Type(0))->Name : NotFound; }},
    {"CLASS", Gives::Int, 1,
     [](Call call) -> Result { return call.Type(0) ? call.Type(0)->UnitClass : int(AbstractPositionClass); }},
    {"NAME", Gives::String, 1,
     [](Call call) -> Result { return call.Unit(0) ? GetDisplayName(*call.Unit(0)) : NotFound; }},
    {"ID_NAME", Gives::String, 1,
     [](Call call) -> Result { return call.Unit(0) ? GetNameKey(*call.Unit(0)) : NotFound; }},
    {"OCCUPATION_RANGE", Gives::Float, 1,
     [](Call call) -> Result { return call.Type(0) ? call.Type(0)->OccupationRadius : Unknown; }},
    {"SPEED", Gives::Float, 1, UnitOrTypeValue<SpeedOf, GetSpeed>},
    {"RANGE", Gives::Float, 1, UnitOrTypeValue<GetRangeLeft, GetRange>},
    {"SAFE_RANGE", Gives::Float, 1, UnitOrTypeValue<GetCombatRadius, GetEffectiveAttackRadius>},
    {"ATTACK_RANGE", Gives::Float, 1, AttackRange},
    {"RADAR_RANGE", Gives::Float, 1, RadarRange},
    {"CAN_ATTACK", Gives::Int, 0, CanAttack},
    {"CAN_BE_ATTACKED_BY", Gives::Int, 0, CanBeAttackedBy},  // within a selection alone
    {"GET_WEAPON", Gives::Strings, 1, [](Call call) { return WeaponNames(call, true); }},
    {"GET_AVAILABLE_WEAPON", Gives::Strings, 1, [](Call call) { return WeaponNames(call, false); }},
    {"GET_STORED_WEAPON", Gives::Strings, 1, StoredWeaponNames},
    {"WEAPON_RANGE", Gives::Float, 1, WeaponRange},
    {"WEAPON_YIELD", Gives::Float, 1,
     [](Call call) -> Result {
         // The player, by default the script's own, can change the yield, since the total is
         // worked out for that player.
         return Missile(call) ? float(GetTotalKilotons(*Missile(call), PlayerOrOwn(call, 1))) : Unknown;
     }},
    {"WEAPON_GENEVA_CATEGORY", Gives::Strings, 1,
     [](Call call) { return CategoryNames(call, GenevaCategories, &MissileType::GenevaCategories); }},
    {"WEAPON_AI_CATEGORY", Gives::Strings, 1,
     [](Call call) { return CategoryNames(call, AICategories, &MissileType::AICategories); }},
    {"OWNER", Gives::Int, 1, Owner},
    {"POPULATION", Gives::Int, 1, [](Call call) -> Result { return People(call); }},
    {"ORIGINAL_POPULATION", Gives::Int, 1, [](Call call) -> Result { return FormerPeople(call); }},
    {"POPULATION_PERCENT", Gives::Float, 1,
     [](Call call) -> Result { return GetPercent(People(call), FormerPeople(call)); }},
    {"HEALTH", Gives::Float, 1, [](Call call) -> Result { return Health(call); }},
    {"HEALTH_PERCENT", Gives::Float, 1,
     [](Call call) -> Result { return call.Unit(0) ? GetPercent(Health(call), GetFullPower(*call.Unit(0))) : 0; }},
    {"IS_ACTIVE", Gives::Int, 1, [](Call call) -> Result { return call.Unit(0) && IsOperational(*call.Unit(0)); }},
};

}  // namespace

constexpr BuiltinFamily UnitTypeFunctions = UnitTypeTable;
