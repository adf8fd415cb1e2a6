/*
 * Works out what a property is worth for a unit or a unit type once the modifiers in force are
 * applied. The entry points record in the context which side is self and which is the other, a
 * Pass then walks the modifier lists family by family, and Apply changes the caller's value in
 * place. So the order of the steps matters: 10 plus 5, then doubled, is 30, while doubling first
 * gives 25. For the opponent's effects the two sides change places. The technologies that a unit
 * carries can themselves be modified, which is worked out in a table of its own.
 */
#include "rules/modifiers/values.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/ground.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/questions.h"
#include "state/units/unit.h"
#include "state/world_state.h"

// Kept per thread, so a guard on one thread doesn't change how missiles are judged on another.
static thread_local bool MissilesAreAlone = false;

// The guard remembers the former state and puts it back, so guards can be nested: the end of an
// inner one leaves the outer one in force.
MissilesStandAlone::MissilesStandAlone() : m_outer(MissilesAreAlone) { MissilesAreAlone = true; }
MissilesStandAlone::~MissilesStandAlone() { MissilesAreAlone = m_outer; }

// A missile with a host is judged by the host's owner, type and place, unless a MissilesStandAlone
// guard is alive on this thread.
const Unit& ActingUnit(const Unit& unit) {
    return unit.MissileType && unit.Host && !MissilesAreAlone ? *unit.Host : unit;
}

// Index 0 matches no unit, even one for which GetTerrainType gives 0.
static bool StandsOn(const Unit& unit, int terrainIndex) {
    return terrainIndex != 0 && GetTerrainType(unit) == terrainIndex;
}

// Tests the bit at the type's index: with index 5 the mask 0x20 gives true. Negative indices have
// to be ruled out first, as & 31 would turn -1 into bit 31.
static bool IsInRangeMask(uint32_t mask, const MissileType* type) {
    return type && type->CheckedIndex >= 0 && mask >> (type->CheckedIndex & 31) & 1;
}

ModifierContext ModifierContext::InitForLocalPlayer(float scale) {
    ModifierContext context;
    context.selfPlayer = LocalPlayer;
    context.scale = scale;
    context.half = CurrentWorldHalf();
    return context;
}

void ModifierContext::SetSelf(int player, const Unit* unit, const UnitType* type) {
    selfPlayer = player;
    selfUnit = unit;
    selfType = type;
}

void ModifierContext::SetSelfUnit(const Unit& unit) { SetSelf(unit.Owner, &unit, unit.Type); }

void ModifierContext::SetOther(int player, const Unit* unit, const UnitType* type) {
    otherPlayer = player;
    otherUnit = unit;
    otherType = type;
}

// Without a unit the self side becomes its own opponent, so self has to be set before this call.
void ModifierContext::SetOther(const Unit* unit) {
    if (unit)
        SetOther(unit->Owner, unit, unit->Type);
    else
        SetOther(selfPlayer, selfUnit, selfType);
}

UnitTechnologyTable::Entry* UnitTechnologyTable::Find(const Technology* technology) {
    for (int i = 0; i < count; i++)
        if (entries[i].technology == technology) return &entries[i];
    return nullptr;
}

// The value is left untouched if the technology isn't found, so callers can preset a default. The
// const_cast is there to share the search, which writes nothing.
bool UnitTechnologyTable::Find(const Technology* technology, float& value) const {
    const Entry* entry = const_cast<UnitTechnologyTable*>(this)->Find(technology);
    if (entry) value = entry->value;
    return entry;
}

// ---- Conditions ----

static bool IsResearched(const Technology* technology, int player, const ModifierContext& context) {
    return technology && MayUseTechnology(*technology, player, context.half);
}

bool Test(const ModifierCondition& condition, const ModifierContext& context) {
    // Without another side, which the player -1 marks, a question about the opponent is asked of
    // self instead.
    bool asksOther = condition.otherSide && context.otherPlayer != -1;
    int player = asksOther ? context.otherPlayer : context.selfPlayer;
    const Unit* unit = asksOther ? context.otherUnit : context.selfUnit;
    const UnitType* type = asksOther ? context.otherType : context.selfType;

    bool holds = false;
    switch (condition.kind) {
        case TechnologyCondition:
            holds = IsResearched(condition.technology, player, context);
            break;
        case UnitTechnologyCondition:
            holds = type && HasModifierFor(*type, condition.technology) &&
                    IsResearched(condition.technology, player, context);
            break;
        case InRangeFriendlyCondition:
            holds = unit && IsInRangeMask(unit->InRangeBitscaleAllies, condition.rangeMissileType);
            break;
        case InRangeEnemyCondition:
            holds = unit && IsInRangeMask(unit->InRangeBitscale, condition.rangeMissileType);
            break;
        case ExplosionCondition:
            holds = unit && IsAffectedByExplosion(*unit, condition.explosion);
            break;
        case TerrainCondition:
            holds = unit && StandsOn(*unit, condition.terrainIndex);
            break;
    }
    // Negation comes last. A question that can't be answered counts as not holding, so its
    // negation is true: a negated terrain condition without a unit gives true.
    return holds != condition.negate;
}

// An empty list holds. A case without conditions is therefore taken whenever the search reaches it
// and can serve as the default at the end.
bool TestAll(const std::vector<ModifierCondition>& conditions, const ModifierContext& context) {
    return std::ranges::all_of(conditions,
                               [&](const ModifierCondition& condition) { return Test(condition, context); });
}

// Name and missile type are both compared, because a condition has the name before it is resolved
// and the type afterwards. Terrains are compared by name alone, as their index comes from the
// loaded map.
bool IsSame(const ModifierCondition& a, const ModifierCondition& b) {
    return a.kind == b.kind && a.negate == b.negate && a.otherSide == b.otherSide && a.technology == b.technology &&
           a.explosion == b.explosion && a.rangeMissileType == b.rangeMissileType && a.checkedName == b.checkedName &&
           a.terrainName == b.terrainName;
}

// ---- Operations ----

static float ClampMin(float value, float low) { return low > value ? low : value; }
static float ClampMax(float value, float high) { return value > high ? high : value; }
// The lower bound wins.
static float ClampMinMax(float value, float low, float high) { return low > value ? low : ClampMax(value, high); }

// SetMax keeps the larger of value and operand and SetMin the smaller, so 4 and 6 give 6 and 4.
// For sums and products Min is a floor and Max a ceiling of the result: AddMin with 10, -8 and a
// low of 5 gives 5. An operation that isn't listed leaves the value as it is.
static float Calculate(int operation, float value, float operand, float low, float high) {
    switch (operation) {
        case SetOperation:
            return operand;
        case SetMaxOperation:
            return operand > value ? operand : value;
        case SetMinOperation:
            return operand < value ? operand : value;
        case AddOperation:
            return value + operand;
        case AddMinOperation:
            return ClampMin(value + operand, low);
        case AddMaxOperation:
            return ClampMax(value + operand, high);
        case AddMinMaxOperation:
            return ClampMinMax(value + operand, low, high);
        case SubOperation:
            return value - operand;
        case SubMinOperation:
            return ClampMin(value - operand, low);
        case SubMaxOperation:
            return ClampMax(value - operand, high);
        case SubMinMaxOperation:
            return ClampMinMax(value - operand, low, high);
        case MultiplyOperation:
            return value * operand;
        case MultiplyMinOperation:
            return ClampMin(value * operand, low);
        case MultiplyMaxOperation:
            return ClampMax(value * operand, high);
        case MultiplyMinMaxOperation:
            return ClampMinMax(value * operand, low, high);
        default:
            return value;
    }
}

// The first case whose conditions all hold wins, so a narrow case has to stand before a wider one.
// Null means that the modifier does nothing.
static const ModifierCase* ChooseCase(const Modifier& modifier, const ModifierContext& context) {
    for (const ModifierCase& entry : modifier.cases)
        if (TestAll(entry.condition, context)) return &entry;
    return nullptr;
}

// The value that the type which a case asks about carries for the case's technology.
static float GetCaseOperand(const ModifierCase& entry, const ModifierContext& context) {
    float carried = 1;
    // The first condition names the side and the technology to look up; further conditions merely
    // decide whether the case is chosen. If the type carries 3 and the modifier's value is 0.5,
    // the operand is 1.5. With no type to ask, the factor stays 1.
    if (!entry.modifier.useTableValue || entry.condition.empty()) return entry.modifier.value;
    bool asksOther = entry.condition[0].otherSide && context.otherPlayer != -1;
    if (const UnitType* type = asksOther ? context.otherType : context.selfType)
        GetModifierValue(*type, entry.condition[0].technology, carried);
    return carried * entry.modifier.value;
}

void Apply(const Modifier& modifier, float& value, float operand, const ModifierContext& context) {
    // A complex modifier drops the operand it was given, and the chosen case brings its own.
    // Scaling is left to the innermost call, so that nested cases aren't scaled twice.
    if (modifier.operation == ComplexOperation) {
        if (const ModifierCase* entry = ChooseCase(modifier, context))
            Apply(entry->modifier, value, GetCaseOperand(*entry, context), context);
        return;
    }
    // What is set, added or subtracted has the measure of the property and needs the scale. A
    // factor has none, but its bounds do: with scale 2, 10 times 3 under a maximum of 12 ends at
    // 24. The comparison relies on the enum listing the Multiply operations after
    // SubMinMaxOperation.
    if (modifier.operation <= SubMinMaxOperation) operand *= context.scale;
    value = Calculate(modifier.operation, value, operand, context.scale * modifier.minBound,
                      context.scale * modifier.maxBound);
}

// Asks whether the type carries the technology, not whether a player has researched it. A caller
// to whom that matters tests it beforehand, as ImprovementsForType does.
void ApplyUnitTechnologyForType(const Modifier& modifier, float& value, const UnitType& type,
                                const ModifierContext& context) {
    float carried = 0;
    if (!GetModifierValue(type, modifier.technology, carried) || !TestAll(modifier.conditions, context)) return;
    // With useTableValue the modifier's value is a factor on the carried one: 4 carried and 0.5
    // give an operand of 2. Otherwise carrying the technology is just the precondition.
    Apply(modifier, value, modifier.useTableValue ? carried * modifier.value : modifier.value, context);
}

void ApplyUnitTechnologyForUnit(const Modifier& modifier, float& value, const Unit& unit,
                                const ModifierContext& context) {
    float carried = 0;
    // GetTechnologyBonus also asks for the owner's research and takes in what modifiers have done
    // to the carried value, so a technology deleted from this unit's table has no effect here.
    if (!GetTechnologyBonus(unit, modifier.technology, context.half, carried) || !TestAll(modifier.conditions, context))
        return;
    Apply(modifier, value, modifier.useTableValue ? carried * modifier.value : modifier.value, context);
}

namespace {

// What modifiers may do to a value at most: the largest that one sets, then all sums, then all factors.
struct ValueBound {
    float set = 0, sum = 0, factor = 1;

    void Allow(const Modifier& modifier) {
        constexpr float unknown = std::numeric_limits<float>::infinity();
        // All cases are allowed for, though one at most gets chosen, because there is no context
        // here to choose by. For the same reason a carried value is unknown and makes the factor
        // infinite.
        for (const ModifierCase& entry : modifier.cases) Allow(entry.modifier);
        if (modifier.operation == ComplexOperation) return;
        if (modifier.useTableValue) factor = unknown;
        const float operand = modifier.value;
        // Amounts count by size, since subtracting -5 adds 5. A factor below 1 counts as 1,
        // because the modifier may turn out not to be in force.
        if (modifier.operation <= SetMinOperation)
            set = std::max(set, operand);
        else if (modifier.operation <= SubMinMaxOperation)
            sum += std::fabs(operand);
        else
            factor *= std::max(1.0f, operand);
        // A floor can lift a value just as a set operation does.
        set = std::max(set, modifier.minBound);
    }
};

}  // namespace

float GetUpperBound(const ModifierSet* set, int property, float value, const MissileType* weapon) {
    if (!set || set->kinds[size_t(property)] == NoModifiers) return value;
    // The order of the lists plays no part: 10 with an Add of 5 and a Multiply of 2 gives (10 + 5)
    // * 2 = 30. No scale is applied, so the value has to be in the measure of the modifiers.
    ValueBound bound{.set = value};
    for (const auto& family : set->lists)
        for (const Modifier& modifier : family[property])
            if (modifier.weapon == weapon) bound.Allow(modifier);
    const float most = bound.set + bound.sum;
    // The factor may be infinite, and 0 times infinity would be NaN, so a sum that isn't positive
    // is returned as it is.
    return most > 0 ? most * bound.factor : most;
}

// ---- The technologies that a unit carries ----

void ApplyToTechnologyTable(const Modifier& modifier, UnitTechnologyTable& table, const ModifierContext& context) {
    // The cases decide on operation and operand, while the technology to change is read from the
    // outermost modifier.
    const Modifier* chosen = &modifier;
    while (chosen->operation == ComplexOperation) {
        const ModifierCase* entry = ChooseCase(*chosen, context);
        if (!entry) return;
        chosen = &entry->modifier;
    }
    UnitTechnologyTable::Entry* entry = table.Find(modifier.tableTechnology);
    if (chosen->operation == DeleteOperation) {
        // The slot stays behind with a null technology. It still counts towards the capacity, and
        // entering the technology again takes a new slot.
        if (entry) entry->technology = nullptr;
        return;
    }
    // A technology that isn't in the table starts from 0, so an Add of 3 enters it with 3 and a
    // Multiply enters it with 0. When the table is full, a new technology is dropped.
    float value =
        Calculate(chosen->operation, entry ? entry->value : 0, chosen->value, chosen->minBound, chosen->maxBound);
    if (entry)
        entry->value = value;
    else if (table.count < int(table.entries.size()))
        table.entries[table.count++] = {modifier.tableTechnology, value};
}

// Whether a technology modifier is in force for the player. What it says of other things than research after Unless
// isn't looked at.
static bool IsInForce(const Modifier& modifier, int player, bool testUnless, const ModifierContext& context) {
    if (!IsResearched(modifier.technology, player, context) || !TestAll(modifier.conditions, context)) return false;
    if (!testUnless || modifier.unless.empty() || modifier.unless[0].kind != TechnologyCondition) return true;
    return !IsResearched(modifier.unless[0].technology, player, context);
}

// Expects the table to hold what the type carries. The families work on it in turn, so units in
// range change what research has left, and explosions come last. The context is a local one, which
// leaves the caller's sides alone.
void BuildUnitTechnologyTable(const ModifierSet& set, const Unit& anyUnit, UnitTechnologyTable& table) {
    const Unit& unit = ActingUnit(anyUnit);
    ModifierContext context = ModifierContext::InitForLocalPlayer();
    context.SetSelfUnit(unit);
    auto apply = [&](ModifierFamily family, auto&& qualifies) {
        for (const Modifier& modifier : set.List(family, ModifierProperty))
            if (qualifies(modifier)) ApplyToTechnologyTable(modifier, table, context);
    };
    apply(ImprovedByTechnology, [&](const Modifier& m) { return IsInForce(m, unit.Owner, true, context); });
    apply(ImprovedByInRange, [&](const Modifier& m) {
        return IsInRangeMask(unit.InRangeBitscaleAllies, m.rangeMissileType) && TestAll(m.conditions, context);
    });
    apply(AffectedByInRange, [&](const Modifier& m) {
        return IsInRangeMask(unit.InRangeBitscale, m.rangeMissileType) && TestAll(m.conditions, context);
    });
    apply(AffectedByExplosion, [&](const Modifier& m) {
        return IsAffectedByExplosion(unit, m.explosion) && TestAll(m.conditions, context);
    });
}

static bool ChangesTechnologyTable(const ModifierSet& set) {
    return std::ranges::any_of(set.lists, [](const auto& lists) { return !lists[ModifierProperty].empty(); });
}

bool GetTechnologyBonus(const Unit& unit, const Technology* technology, WorldHalf half, float& value) {
    if (!technology || !unit.Type || !MayUseTechnology(*technology, unit.Owner, half)) return false;
    const UnitType& type = *unit.Type;
    // With no modifiers for the table the type's own value is the answer, which saves building
    // one.
    if (!type.ModifierSet || !ChangesTechnologyTable(*type.ModifierSet))
        return GetModifierValue(type, technology, value);

    // The type's list is shared by all its units, while research, range and explosions differ
    // between them, so the changes are made to a copy. A technology that gets deleted on the way
    // isn't found at the end, and the result is false as if it weren't carried.
    UnitTechnologyTable table;
    for (const auto& [carried, carriedValue] : type.Modifiers) {
        if (table.count == int(table.entries.size())) break;
        table.entries[table.count++] = {carried, carriedValue};
    }
    BuildUnitTechnologyTable(*type.ModifierSet, unit, table);
    return table.Find(technology, value);
}

// ---- Passes ----

namespace {

// Walks the families for one property. Modifiers of a unit's weapon count only when that weapon is asked about.
struct Pass {
    const ModifierSet& set;
    int property;
    float& value;
    const MissileType* weapon;
    ModifierContext& context;

    // The weapon has to match exactly: null picks the modifiers that name no weapon, and asking
    // for a weapon doesn't bring those in.
    template <class Qualifies>
    void ApplyOwn(ModifierFamily family, Qualifies&& qualifies) {
        for (const Modifier& modifier : set.List(family, property))
            if (modifier.weapon == weapon && qualifies(modifier)) Apply(modifier, value, modifier.value, context);
    }

    // Sets the player alone, so a caller whose modifiers ask about the unit or type sets these
    // first. Self is cleared on return.
    void Technology(ModifierFamily family, int player, bool testUnless = true) {
        context.selfPlayer = player;
        ApplyOwn(family, [&](const Modifier& m) { return IsInForce(m, player, testUnless, context); });
        End();
    }

    void CarriedByUnit(ModifierFamily family, const Unit& unit) {
        for (const Modifier& modifier : set.List(family, property))
            if (modifier.weapon == weapon) ApplyUnitTechnologyForUnit(modifier, value, unit, context);
    }

    void CarriedByType(ModifierFamily family, const UnitType& type) {
        for (const Modifier& modifier : set.List(family, property))
            if (modifier.weapon == weapon) ApplyUnitTechnologyForType(modifier, value, type, context);
    }

    void Terrain(ModifierFamily family, const Unit& unit) {
        ApplyOwn(family,
                 [&](const Modifier& m) { return StandsOn(unit, m.terrainIndex) && TestAll(m.conditions, context); });
    }

    void ImprovementsForUnit(const Unit& unit, bool testUnless = true) {
        context.SetSelfUnit(unit);
        Technology(ImprovedByTechnology, unit.Owner, testUnless);
        // Technology has just cleared self, and the conditions of the carried technologies need it
        // again.
        context.SetSelfUnit(unit);
        CarriedByUnit(ImprovedByUnit, unit);
        End();
    }

    void ImprovementsForType(const UnitType& type, int player) {
        context.SetSelf(player, nullptr, &type);
        Technology(ImprovedByTechnology, player);
        context.SetSelf(player, nullptr, &type);
        // Written out instead of calling CarriedByType, which doesn't ask whether the player has
        // researched the technology.
        for (const Modifier& modifier : set.List(ImprovedByUnit, property))
            if (modifier.weapon == weapon && IsResearched(modifier.technology, player, context))
                ApplyUnitTechnologyForType(modifier, value, type, context);
        End();
    }

    // Takes the unit as it is. A caller that wants a missile judged by its host has to pass the
    // result of ActingUnit.
    void Situation(const Unit& unit) {
        context.SetSelfUnit(unit);
        Terrain(ImprovedByTerrain, unit);
        ApplyOwn(ImprovedByInRange, [&](const Modifier& m) {
            return IsInRangeMask(unit.InRangeBitscaleAllies, m.rangeMissileType) && TestAll(m.conditions, context);
        });
        ApplyOwn(AffectedByInRange, [&](const Modifier& m) {
            return IsInRangeMask(unit.InRangeBitscale, m.rangeMissileType) && TestAll(m.conditions, context);
        });
        ApplyOwn(AffectedByExplosion, [&](const Modifier& m) {
            return IsAffectedByExplosion(unit, m.explosion) && TestAll(m.conditions, context);
        });
        End();
    }

    // What the opponent does to the side that is evaluated, which the context holds as the other one.
    void Opponent(const Unit& anyOpponent) {
        const Unit& opponent = ActingUnit(anyOpponent);
        // The opponent is self from here on, so a plain condition is asked of the opponent and one
        // marked otherSide of the unit under evaluation. The terrain that counts is the one on
        // which the opponent stands.
        context.SetSelfUnit(opponent);
        Technology(AffectedByTechnology, opponent.Owner);
        context.SetSelfUnit(opponent);
        CarriedByUnit(AffectedByUnit, opponent);
        Terrain(AffectedByTerrain, opponent);
        End();
    }

    void OpponentType(const UnitType& type, int player) {
        context.SetSelf(player, nullptr, &type);
        Technology(AffectedByTechnology, player);
        context.SetSelf(player, nullptr, &type);
        CarriedByType(AffectedByUnit, type);
        End();
    }

    // Clears self but keeps the other side, which a following step may still need. Whatever runs
    // next has to set self again, or its conditions find neither unit nor type.
    void End() { context.SetSelf(LocalPlayer, nullptr, nullptr); }
};

}  // namespace

void ApplyTechnologyImprovements(const ModifierSet& set, int property, float& value, int player,
                                 ModifierContext& context) {
    Pass{set, property, value, nullptr, context}.Technology(ImprovedByTechnology, player);
}

void ApplySituationForUnit(const ModifierSet& set, int property, float& value, const Unit& unit,
                           ModifierContext& context) {
    Pass{set, property, value, nullptr, context}.Situation(unit);
}

void EvaluateForUnit(const ModifierSet& set, int property, float& value, const Unit* unit, ModifierContext& context) {
    if (!unit) return;
    Pass pass{set, property, value, nullptr, context};
    pass.ImprovementsForUnit(ActingUnit(*unit));
    pass.Situation(ActingUnit(*unit));
}

void ApplySituationAndOpponent(const ModifierSet& set, int property, float& value, const Unit& unit, const Unit* other,
                               ModifierContext& context) {
    Pass pass{set, property, value, nullptr, context};
    pass.Situation(unit);
    if (!other) return;
    // Has to follow Situation, whose conditions may still ask about the opponent. The evaluated
    // unit remains the other side in the context when this returns.
    context.SetOther(&unit);
    pass.Opponent(*other);
}

void EvaluateModifierTreeForUnit(const ModifierSet& set, int property, float& value, const Unit& unit,
                                 const Unit* other, ModifierContext& context) {
    // Without an opponent the unit takes that place itself, so conditions about the other side are
    // asked of the unit.
    context.SetOther(other ? other : &unit);
    Pass{set, property, value, nullptr, context}.ImprovementsForUnit(unit);
    ApplySituationAndOpponent(set, property, value, unit, other, context);
}

// Takes the technology improvements as if all were in force, without a look at research,
// conditions or Unless. Improvements by carried technologies do have their conditions tested.
void ApplyAllImprovements(const ModifierSet& set, int property, float& value, const UnitType* type,
                          ModifierContext& context) {
    Pass pass{set, property, value, nullptr, context};
    if (type) pass.CarriedByType(ImprovedByUnit, *type);
    pass.ApplyOwn(ImprovedByTechnology, [](const Modifier&) { return true; });
    pass.End();
}

void ApplyImprovementsForType(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                              ModifierContext& context) {
    if (type) Pass{set, property, value, nullptr, context}.ImprovementsForType(*type, player);
}

void ApplyOpponentEffects(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                          const Unit* other, ModifierContext& context) {
    if (!other) return;
    context.SetOther(player, context.otherUnit, type);
    Pass{set, property, value, nullptr, context}.Opponent(*other);
}

void EvaluateForTypeAgainstUnit(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                                const Unit* other, ModifierContext& context) {
    if (other)
        context.SetOther(other);
    else
        context.SetOther(player, nullptr, type);
    // Improvements come before the opponent's effects, so a factor from the opponent also
    // multiplies what the player's own research has added.
    ApplyImprovementsForType(set, property, value, type, player, context);
    ApplyOpponentEffects(set, property, value, type, player, other, context);
}

void ApplyOpponentTypeEffects(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                              const UnitType* otherType, int otherPlayer, ModifierContext& context) {
    if (!otherType) return;
    context.SetOther(player, context.otherUnit, type);
    Pass{set, property, value, nullptr, context}.OpponentType(*otherType, otherPlayer);
}

void EvaluateForTypeAgainstType(const ModifierSet& set, int property, float& value, const UnitType* type, int player,
                                const UnitType* otherType, int otherPlayer, ModifierContext& context) {
    // Neither side has a unit here, so conditions about range, explosions or terrain fail unless
    // they are negated.
    context.SetOther(otherPlayer, nullptr, otherType);
    ApplyImprovementsForType(set, property, value, type, player, context);
    ApplyOpponentTypeEffects(set, property, value, type, player, otherType, otherPlayer, context);
}

void EvaluateWeaponForUnit(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                           const Unit* anyUnit, ModifierContext& context) {
    if (!anyUnit) return;
    const Unit& unit = ActingUnit(*anyUnit);
    Pass pass{set, property, value, weapon, context};
    // For weapons the Unless clause of a technology improvement isn't tested.
    pass.ImprovementsForUnit(unit, false);
    pass.Situation(unit);
}

void EvaluateWeaponAgainstUnit(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                               const Unit* unit, const Unit* other, ModifierContext& context) {
    if (!unit) return;
    context.SetOther(other ? other : unit);
    EvaluateWeaponForUnit(set, property, value, weapon, unit, context);
    if (!other) return;
    // The sides change places: the improvements above saw the opponent as the other side, and the
    // opponent's effects now see the unit there.
    context.SetOther(unit);
    Pass{set, property, value, weapon, context}.Opponent(*other);
}

void EvaluateWeaponForTypes(const ModifierSet& set, int property, float& value, const MissileType* weapon,
                            const UnitType* type, int player, const UnitType* otherType, int otherPlayer,
                            ModifierContext& context) {
    Pass pass{set, property, value, weapon, context};
    if (type) {
        // Types have no place on the map, so the families for terrain, range and explosions are
        // left out. The two blocks set both sides anew, since each looks from the opposite end.
        context.SetOther(otherPlayer, nullptr, otherType);
        context.SetSelf(player, nullptr, type);
        pass.Technology(ImprovedByTechnology, player, false);
        context.SetSelf(player, nullptr, type);
        pass.CarriedByType(ImprovedByUnit, *type);
    }
    if (otherType) {
        context.SetOther(player, nullptr, type);
        pass.OpponentType(*otherType, otherPlayer);
    }
    // CarriedByType leaves self set, so this is the call that clears it when there is no opposing
    // type.
    pass.End();
}
