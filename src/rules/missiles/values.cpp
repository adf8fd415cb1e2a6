/*
 * Works out a missile's figures once modifiers have acted on them, and answers questions about its
 * explosions, cost and looks. GetBaseValue maps a property to the type's own figure, while the
 * GetProjectedValue overloads go through BorneValue and differ in how much is known of launcher
 * and target. A single explosion's figures go through the modifier tree directly, because a
 * property stands for the sum or the largest of them. The tables are refilled per player by the
 * recompute functions.
 */
#include "rules/missiles/values.h"

#include <algorithm>

#include "rules/definition_parts.h"
#include "rules/explosions/explosion_type.h"
#include "rules/models/unit_model.h"
#include "rules/modifiers/borne_value.h"
#include "rules/modifiers/references.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"

template <class Value>
static float SumOfExplosions(const MissileType& type, Value ExplosionType::*field) {
    float sum = 0;
    for (const ExplosionType* explosion : type.Explosions) sum += float(explosion->*field);
    return sum;
}

// Starting from 0 means that a missile without explosions has range 0 and that a negative range
// never shows.
static float LargestOfExplosions(const MissileType& type, float ExplosionType::*field) {
    float largest = 0;
    for (const ExplosionType* explosion : type.Explosions) largest = std::max(largest, explosion->*field);
    return largest;
}

// Flags come out as 1 or 0, so that modifiers can work on them as on other numbers; CanBeBuilt
// then asks for more than 0. A property not listed gives 0.
float GetBaseValue(const MissileType& type, int property) {
    switch (property) {
        case RangeProperty:
            return type.Range;
        case MinRangeProperty:
            return type.MinRange;
        case PrecisionProperty:
            return type.Precision;
        case DamageProperty:
            // Damage adds up over the explosions while ranges take the widest: two explosions with
            // damage 10 and 30 and ranges 1 and 3 count as damage 40 and range 3.
            return SumOfExplosions(type, &ExplosionType::Damage);
        case SpeedProperty:
            // The global factor is already in the base speed, so code that reads the speed through
            // here mustn't multiply by it again.
            return type.Speed * GlobalMissileSpeedModifier;
        case TurnSpeedProperty:
            return type.TurnSpeed;
        case CanBeInterceptedProperty:
            return type.CanBeIntercepted;
        case ProductionCostProperty:
            return type.ProductionCost;
        case MaxElevationProperty:
            return type.MaxElevation;
        case MinElevationProperty:
            return type.MinElevation;
        case PowerProperty:
            return type.Power;
        case LeadGuidanceProperty:
            return type.LeadGuidance;
        case HeadsProperty:
            return float(type.Heads);
        case FakeHeadsProperty:
            return float(type.FakeHeads);
        case FullEffectRangeProperty:
            return LargestOfExplosions(type, &ExplosionType::FullEffectRange);
        case AffectedRangeProperty:
            return LargestOfExplosions(type, &ExplosionType::Range);
        case CanBeBuiltProperty:
            return type.CanBeBuilt;
        default:
            return 0;
    }
}

static float GetModifierScale(const MissileType&, int property) {
    return property == SpeedProperty ? GlobalMissileSpeedModifier : 1;
}

float GetProjectedValue(const MissileType& type, int property, int player) {
    return BorneValue(type, property).For(player);
}

float GetProjectedValue(const MissileType& type, int property, const Unit* launcher) {
    // Most values are the same for everybody, and there is no need to look at the launcher.
    const BorneValue value(type, property);
    // A null launcher gets the base value even where modifiers exist. GetEngagementRange relies on
    // this when it is asked about a missile without a launcher.
    return launcher && value.GetKind() != NoModifiers ? value.For(ActingUnit(*launcher)) : value.GetBase();
}

float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player) {
    return BorneValue(type, property).For(unitType, player);
}

float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player,
                        const UnitType* targetType, int targetPlayer) {
    return BorneValue(type, property).For(unitType, player, targetType, targetPlayer);
}

// For a launcher known by type and owner alone, against a real unit; a null target belongs to the
// overload without one, as GetEngagementRangeForUnitType chooses.
float GetProjectedValue(const MissileType& type, int property, const UnitType* unitType, int player,
                        const Unit* target) {
    return BorneValue(type, property).For(unitType, player, target);
}

// ActingUnit is made just when there are modifiers to evaluate. The target may be null for a
// point, and is passed on as such.
float GetProjectedValue(const MissileType& type, int property, const Unit& launcher, const Unit* target) {
    const BorneValue value(type, property);
    return value.GetKind() == NoModifiers ? value.GetBase() : value.For(ActingUnit(launcher), target);
}

float GetFullyImprovedValue(const MissileType& type, int property, const UnitType* unitType) {
    return BorneValue(type, property).AtBest(unitType);
}

// ---- Tables ----

void RecomputeProjectedValues(MissileType& type, int player) { FillTables(type, type.CompanionUnitType, player); }

// A negative player gives the range 0 to PlayerCount - 1; player 3 gives 3 to 3, a single round
// for each type.
void RecomputeMissileProjectedValues(int player) {
    int first = player < 0 ? 0 : player;
    int last = player < 0 ? PlayerCount - 1 : player;
    for (MissileType* type : MissileTypes())
        for (int i = first; i <= last; i++) RecomputeProjectedValues(*type, i);
}

// Copies each type's own table as it stands at this moment.
void CopyMissileTablesToHeadWorld() {
    for (MissileType* type : MissileTypes()) type->OwnTable.CopyToHeadWorld();
}

// ---- Explosions ----

static float ModifyExplosion(const MissileType& type, const Unit& launcher, const Unit* target, int property,
                             float value) {
    // The evaluation begins with this one explosion's figure and changes `value` in place.
    // Beginning with the property's base value would give each explosion the damage of all of them
    // together.
    if (!type.Modifiers) return value;
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    EvaluateModifierTreeForUnit(*type.Modifiers, property, value, ActingUnit(launcher), target, context);
    return value;
}

float GetExplosionDamage(const MissileType& type, const Unit& launcher, const Unit* target,
                         const ExplosionType& explosion) {
    return ModifyExplosion(type, launcher, target, DamageProperty, explosion.Damage);
}

float GetExplosionAffectedRange(const MissileType& type, const Unit& launcher, const Unit* target,
                                const ExplosionType& explosion) {
    return ModifyExplosion(type, launcher, target, AffectedRangeProperty, explosion.Range);
}

float GetExplosionFullEffectRange(const MissileType& type, const Unit& launcher, const Unit* target,
                                  const ExplosionType& explosion) {
    return ModifyExplosion(type, launcher, target, FullEffectRangeProperty, explosion.FullEffectRange);
}

// Each explosion is modified before the largest is taken. No target is known, so the modifiers are
// evaluated with a null one. Without explosions the range is 0.
float GetBlastRange(const MissileType& type, const Unit& launcher) {
    float range = 0;
    for (const ExplosionType* explosion : type.Explosions)
        if (explosion) range = std::max(range, GetExplosionAffectedRange(type, launcher, nullptr, *explosion));
    return range;
}

// Counts each explosion once per head, and at least once: 3 heads with explosions of 100 and 50
// give 450, and 0 heads give 150. Explosions without a positive yield add nothing.
static int32_t SumKilotons(const MissileType& type, int32_t heads) {
    int32_t sum = 0;
    for (const ExplosionType* explosion : type.Explosions)
        if (explosion->Kilotons > 0) sum += std::max(heads, 1) * explosion->Kilotons;
    return sum;
}

// The cast cuts off fractions, so a modified value of 2.9 heads counts as 2.
int32_t GetTotalKilotons(const MissileType& type, int player) {
    return SumKilotons(type, int32_t(GetProjectedValue(type, HeadsProperty, player)));
}

// `kinds` has one bit for each explosion type number: with bits 1 and 2 set, types 1 and 2 match.
// The shift needs type numbers from 0 to 31.
static bool HasExplosionOfKind(const MissileType& type, uint32_t kinds) {
    return std::ranges::any_of(type.Explosions, [kinds](const ExplosionType* e) { return kinds >> e->Type & 1; });
}

static bool HasExplosionWith(const MissileType& type, bool ExplosionType::*flag) {
    return std::ranges::any_of(type.Explosions, [flag](const ExplosionType* e) { return e->*flag; });
}

// Bit 0 is answered before the explosions are looked at, so even a missile without any passes.
// Otherwise bits 1 to 7 count and higher ones are dropped.
bool HasExplosionKinds(const MissileType& type, uint32_t kinds) {
    return kinds & 1 || HasExplosionOfKind(type, kinds & 0xFF);
}
bool HasNuclearExplosion(const MissileType& type) { return HasExplosionOfKind(type, 1 << ExplosionNuclear); }
bool HasChemicalExplosion(const MissileType& type) { return HasExplosionOfKind(type, 1 << ExplosionChemical); }
bool HasChemicalOrBiologicalExplosion(const MissileType& type) {
    return HasExplosionOfKind(type, 1 << ExplosionChemical | 1 << ExplosionBiological);
}
bool HasTriggerResponseExplosion(const MissileType& type) {
    return HasExplosionWith(type, &ExplosionType::TriggerResponse);
}
bool TriggersNuclearAlert(const MissileType& type) {
    return HasExplosionWith(type, &ExplosionType::TriggerNuclearAttackAlert);
}

// Bits are added and never cleared, so one set of flags can gather several missiles; the caller
// must start it at 0. Types outside the nuclear to EMP span set no bit of their own, but can still
// set 0x40 through their trigger response.
void AddExplosionKindFlags(const MissileType& type, uint64_t& flags) {
    for (const ExplosionType* explosion : type.Explosions) {
        if (explosion->Type >= ExplosionNuclear && explosion->Type <= ExplosionEMP) flags |= 1u << explosion->Type;
        if (explosion->TriggerResponse) flags |= 0x40;
    }
}

// ---- Production, research, looks ----

float GetDisplayedProductionCost(const MissileType& type, int player) {
    float cost = GetProjectedValue(type, ProductionCostProperty, player);
    // The degrading factor applies just while there is a current map; without one the projected
    // cost is given as it is. A cost of 1000 with a factor of 1.5 shows as 1500.
    return type.ProductionCostDegrades && CurrentMap ? cost * GetDegradedCostFactor(player) : cost;
}

bool CanBeBuilt(const MissileType& type, int player) { return GetProjectedValue(type, CanBeBuiltProperty, player) > 0; }

bool HasModifierReferringTo(const MissileType& type, const void* subject) {
    return type.Modifiers && RefersTo(*type.Modifiers, subject);
}

bool RefersToTechnology(const MissileType& type, const Technology* technology) {
    return type.Modifiers && IsImprovedByTechnology(*type.Modifiers, technology);
}

bool HasOverrideForTechnology(const MissileType& type, const Technology* technology) {
    return type.Modifiers && HasOverrideFor(*type.Modifiers, technology);
}

// Not a recursion: the list as first argument picks the overload that works on achievement
// properties.
bool HasAchievementProperty(const MissileType& type, int achievement, int player) {
    return HasAchievementProperty(type.AchievementProperties, achievement, player);
}

// The first modifier in list order that passes every test decides the look, so the order of the
// list matters. When none passes, the type's own model is used, and a type without one gives null,
// which callers must expect.
UnitModel* GetModelForUnit(const MissileType& type, const Unit& unit) {
    if (type.Modifiers) {
        ModifierContext context = ModifierContext::InitForLocalPlayer();
        // The conditions are tested against this context, so the unit has to be in it before the
        // loop.
        context.SetSelfUnit(unit);
        for (const Modifier& looks : type.Modifiers->List(ImprovedByTechnology, MovieProperty)) {
            // A modifier without a model for this owner is passed over, which lets a later one or
            // the type's own model take its place.
            UnitModel* model = looks.model ? GetForPlayer(*looks.model, unit.Owner) : nullptr;
            if (model && MayUseTechnology(*looks.technology, unit.Owner, context.half) &&
                TestAll(looks.conditions, context))
                return model;
        }
    }
    return type.Model ? GetForPlayer(*type.Model, unit.Owner) : nullptr;
}
