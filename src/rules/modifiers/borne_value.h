/*
 * Gives one property of a type as a unit, a unit type or a player gets it, after the modifiers
 * that apply. The property's evaluation kind chooses the path: the bare base value, a number from
 * a ProjectedTable, or the modifiers worked through on the spot. FindTable picks between a table
 * of the bearer and the type's own. FillTables has to write a player's rows after the kinds are
 * computed and before the values are read, and both sides use the rows of the calling thread's
 * world.
 */
#pragma once

#include "rules/modifiers/projected_reading.h"
#include "rules/modifiers/values.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"

// A weapon or radar is borne by units of several types, a unit type by itself.
inline const ModifierSet* FindModifiers(const BorneModifiers& type) { return type.Modifiers.get(); }
inline const ModifierSet* FindModifiers(const UnitType& type) { return type.ModifierSet.get(); }
// Null means that the bearer must come from the caller.
inline const UnitType* FindOwnBearer(const BorneModifiers&) { return nullptr; }
inline const UnitType* FindOwnBearer(const UnitType& type) { return &type; }
inline const ProjectedTable* FindOwnTable(const BorneModifiers& type) { return &type.OwnTable; }
inline const ProjectedTable* FindOwnTable(const UnitType& type) {
    // The first table is the unit type's own. With none the result is null, and Read works the
    // value out instead.
    return type.ProjectedTables.empty() ? nullptr : &type.ProjectedTables.front();
}
inline const ProjectedTable* FindTable(const BorneModifiers& type, const UnitType& bearer) {
    const size_t index = bearer.PoolIndex;
    // With TableOfBearer {255, 2}, the bearer with pool index 1 uses its ProjectedTables[2]. Index
    // 0 is marked OwnTableAlone and index 5 lies past the end, so both fall back on the type's own
    // table.
    const bool byBearer =
        index < type.TableOfBearer.size() && type.TableOfBearer[index] != BorneModifiers::OwnTableAlone;
    return byBearer ? &bearer.ProjectedTables[type.TableOfBearer[index]] : &type.OwnTable;
}
inline const ProjectedTable* FindTable(const UnitType& type, const UnitType&) { return FindOwnTable(type); }

// One value of a type for those who bear it. What depends on the player alone is read from a table, the rest worked out
// on each read. A kind of type that can be borne has a GetBaseValue and a GetModifierScale.
template <class Borne>
class BorneValue {
  public:
    BorneValue(const Borne& type, int property) : m_type(type), m_property(property) {}

    int GetKind() const {
        const ModifierSet* modifiers = FindModifiers(m_type);
        // Without a set nothing modifies the type. This differs from a fresh set, whose kinds all
        // start as PerUnit.
        return modifiers ? modifiers->kinds[m_property] : int(NoModifiers);
    }
    float GetBase() const { return GetBaseValue(m_type, m_property); }

    float For(const Unit& unit) const {
        return Evaluate(
            unit.Type, unit.Owner,
            [&](auto& set, float& value, auto& context) {
                ApplySituationForUnit(set, m_property, value, unit, context);
            },
            [&](auto& set, float& value, auto& context) { EvaluateForUnit(set, m_property, value, &unit, context); });
    }
    float For(const Unit& unit, const Unit* target) const {
        // A unit type is its own bearer, whatever the unit's type is; a weapon or radar takes the
        // unit's type. The two kinds that need no situation are answered here, without the call to
        // Situate.
        const UnitType* bearer = FindOwnBearer(m_type) ? FindOwnBearer(m_type) : unit.Type;
        const int kind = bearer ? GetKind() : int(NoModifiers);
        if (kind == NoModifiers) return GetBase();
        return kind == PerPlayer ? Read(*bearer, unit.Owner) : Situate(*bearer, unit, target);
    }
    // Without a bearer's type these give the base value.
    float For(const UnitType* type, int player) const {
        // The empty step leaves the situation out, as no unit is given: a Situational property
        // gives its base value, a PerPlayerAndSituational one the number in the table.
        return Evaluate(
            type, player, [](auto&, float&, auto&) {},
            [&](auto& set, float& value, auto& context) {
                ApplyImprovementsForType(set, m_property, value, type, player, context);
            });
    }
    float For(const UnitType* type, int player, const Unit* target) const {
        return Evaluate(
            type, player,
            [&](auto& set, float& value, auto& context) {
                ApplyOpponentEffects(set, m_property, value, type, player, target, context);
            },
            [&](auto& set, float& value, auto& context) {
                EvaluateForTypeAgainstUnit(set, m_property, value, type, player, target, context);
            });
    }
    float For(const UnitType* type, int player, const UnitType* targetType, int targetPlayer) const {
        return Evaluate(
            type, player,
            [&](auto& set, float& value, auto& context) {
                ApplyOpponentTypeEffects(set, m_property, value, type, player, targetType, targetPlayer, context);
            },
            [&](auto& set, float& value, auto& context) {
                EvaluateForTypeAgainstType(set, m_property, value, type, player, targetType, targetPlayer, context);
            });
    }
    // Whoever bears it.
    float For(int player) const {
        const int kind = GetKind();
        if (kind == NoModifiers || kind == Situational) return GetBase();
        // Nothing is known of the bearer, so only the technology improvements are applied.
        if (kind == PerUnit) return Improve(nullptr, player);
        return Read(FindOwnTable(m_type), FindOwnBearer(m_type), player);
    }
    // With all that improves it, researched or not.
    float AtBest(const UnitType* bearer) const {
        float value = GetBase();
        // Kinds and tables play no part here, since a table holds what a player has now and not
        // the best that can be had.
        if (!FindModifiers(m_type)) return value;
        ModifierContext context = MakeContext();
        ApplyAllImprovements(*FindModifiers(m_type), m_property, value, bearer, context);
        return value;
    }

    // What a table holds; without a bearer's type, for all bearers that have none of their own.
    float WorkOutForTable(const UnitType* bearer, int player) const {
        // A property that isn't tabulated still gets its base value, so FillTables can write each
        // numeric column without asking for its kind.
        return IsTabulated(GetKind()) ? Improve(bearer, player) : GetBase();
    }

  private:
    static bool IsTabulated(int kind) { return kind == PerPlayer || kind == PerPlayerAndSituational; }
    ModifierContext MakeContext() const {
        return ModifierContext::InitForLocalPlayer(GetModifierScale(m_type, m_property));
    }

    float Read(const ProjectedTable* table, const UnitType* bearer, int player) const {
        // Players 0 to 9 have rows. For any other number, or without a table, the same value is
        // worked out anew.
        const bool hasRow = table && player >= 0 && player < ProjectedTable::Players;  // nobody's have none
        return hasRow ? ReadProjectedTableValue(*table, player, m_property) : Improve(bearer, player);
    }
    float Read(const UnitType& bearer, int player) const { return Read(FindTable(m_type, bearer), &bearer, player); }

    // What few ask for stands apart from what all are asked for thousands of times in a tick.
    [[gnu::noinline]] float Improve(const UnitType* bearer, int player) const {
        // Needs a modifier set, which is dereferenced unchecked. Callers get here only with a kind
        // other than NoModifiers, and GetKind gives such a kind only when there is a set.
        float value = GetBase();
        ModifierContext context = MakeContext();
        if (bearer)
            ApplyImprovementsForType(*FindModifiers(m_type), m_property, value, bearer, player, context);
        else
            ApplyTechnologyImprovements(*FindModifiers(m_type), m_property, value, player, context);
        return value;
    }
    [[gnu::noinline]] float Situate(const UnitType& bearer, const Unit& unit, const Unit* target) const {
        return Evaluate(
            &bearer, unit.Owner,
            [&](auto& set, float& value, auto& context) {
                // Without a target the unit itself stands in as the other side.
                context.SetOther(target ? target : &unit);
                ApplySituationAndOpponent(set, m_property, value, unit, target, context);
            },
            [&](auto& set, float& value, auto& context) {
                EvaluateModifierTreeForUnit(set, m_property, value, unit, target, context);
            });
    }

    // The value from which an evaluation by kind starts; `situation` and `everything` finish it.
    template <class Situation, class Everything>
    float Evaluate(const UnitType* bearer, int player, Situation&& situation, Everything&& everything) const {
        // Without a bearer the kind becomes NoModifiers, which also keeps the dereference of
        // bearer below from a null pointer.
        const int kind = bearer ? GetKind() : int(NoModifiers);
        // Say the base is 100 and the player's table holds 120. PerPlayerAndSituational hands 120
        // to `situation`, Situational hands it 100, and PerUnit hands 100 to `everything`, which
        // applies the improvements itself.
        float value = IsTabulated(kind) ? Read(*bearer, player) : GetBase();
        if (kind == NoModifiers || kind == PerPlayer) return value;
        ModifierContext context = MakeContext();
        if (kind == PerUnit)
            everything(*FindModifiers(m_type), value, context);
        else
            situation(*FindModifiers(m_type), value, context);
        return value;
    }

    // Only a reference, so the type must outlive this object.
    const Borne& m_type;
    const int m_property;
};

// Works out a player's row of every table that holds the type's values.
template <class Borne>
void FillTables(Borne& type, const UnitType* ownBearer, int player) {
    // The kinds must be computed before this runs. While they are still PerUnit, WorkOutForTable
    // gives bare base values, and those would be stored.
    if (!type.Modifiers) return;
    auto fill = [&](ProjectedTable& table, const UnitType* bearer) {
        for (int property = 0; property < NumericPropertyCount; property++)
            WriteProjectedTableValue(table, player, property,
                                     BorneValue(type, property).WorkOutForTable(bearer, player));
    };
    // The position in TableOfBearer is the bearer's pool index. Places without a unit type are
    // skipped.
    for (size_t i = 0; i < type.TableOfBearer.size(); i++) {
        UnitType* bearer = GetUnitTypeByPoolIndex(int(i));
        if (type.TableOfBearer[i] != BorneModifiers::OwnTableAlone && bearer)
            fill(bearer->ProjectedTables[type.TableOfBearer[i]], bearer);
    }
    // With a null ownBearer this table gets the technology improvements alone, for bearers that
    // have no table of their own.
    fill(type.OwnTable, ownBearer);
}
