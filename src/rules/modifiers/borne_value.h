#pragma once

#include "rules/modifiers/projected_reading.h"
#include "rules/modifiers/values.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"

// One value of a weapon or radar for those who bear it. What depends on the player alone is read from a table, the rest
// worked out on each read. A kind of type that can be borne has a GetBaseValue and a GetModifierScale.
template <class Borne>
class BorneValue {
  public:
    BorneValue(const Borne& type, int property) : m_type(type), m_property(property) {}

    int GetKind() const { return m_type.Modifiers ? m_type.Modifiers->kinds[m_property] : int(NoModifiers); }
    static bool IsTabulated(int kind) { return kind == PerPlayer || kind == PerPlayerAndSituational; }
    float GetBase() const { return GetBaseValue(m_type, m_property); }
    ModifierContext MakeContext() const {
        return ModifierContext::InitForLocalPlayer(GetModifierScale(m_type, m_property));
    }

    // Only where the kind has a table.
    float Read(const UnitType& bearer, int player) const {
        if (player < 0 || player >= ProjectedTable::Players) return Improve(bearer, player);  // nobody's have no row
        const size_t index = bearer.PoolIndex;
        const bool byBearer =
            index < m_type.TableOfBearer.size() && m_type.TableOfBearer[index] != BorneModifiers::OwnTableAlone;
        return ReadProjectedTableValue(byBearer ? bearer.ProjectedTables[m_type.TableOfBearer[index]] : m_type.OwnTable,
                                       player, m_property);
    }

    float For(const Unit& unit) const {
        return Evaluate(
            unit.Type, unit.Owner,
            [&](auto& set, float& value, auto& context) {
                ApplySituationForUnit(set, m_property, value, unit, context);
            },
            [&](auto& set, float& value, auto& context) { EvaluateForUnit(set, m_property, value, &unit, context); });
    }
    float For(const Unit& unit, const Unit* target) const {
        return Evaluate(
            unit.Type, unit.Owner,
            [&](auto& set, float& value, auto& context) {
                context.SetOther(target ? target : &unit);
                ApplySituationAndOpponent(set, m_property, value, unit, target, context);
            },
            [&](auto& set, float& value, auto& context) {
                EvaluateModifierTreeForUnit(set, m_property, value, unit, target, context);
            });
    }
    // Without a bearer's type these give the base value.
    float For(const UnitType* type, int player) const {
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

    // What a table holds; without a bearer's type, for all bearers that have none of their own.
    float WorkOutForTable(const UnitType* bearer, int player) const {
        float value = GetBase();
        if (!IsTabulated(GetKind())) return value;
        ModifierContext context = MakeContext();
        if (bearer)
            ApplyImprovementsForType(*m_type.Modifiers, m_property, value, bearer, player, context);
        else
            ApplyTechnologyImprovements(*m_type.Modifiers, m_property, value, player, context);
        return value;
    }

  private:
    // What few ask for stands apart from what all are asked for thousands of times in a tick.
    [[gnu::noinline]] float Improve(const UnitType& bearer, int player) const {
        float value = GetBase();
        ModifierContext context = MakeContext();
        ApplyImprovementsForType(*m_type.Modifiers, m_property, value, &bearer, player, context);
        return value;
    }

    // The value from which an evaluation by kind starts; `situation` and `everything` finish it.
    template <class Situation, class Everything>
    float Evaluate(const UnitType* bearer, int player, Situation&& situation, Everything&& everything) const {
        const int kind = bearer ? GetKind() : int(NoModifiers);
        float value = IsTabulated(kind) ? Read(*bearer, player) : GetBase();
        if (kind == NoModifiers || kind == PerPlayer) return value;
        ModifierContext context = MakeContext();
        if (kind == PerUnit)
            everything(*m_type.Modifiers, value, context);
        else
            situation(*m_type.Modifiers, value, context);
        return value;
    }

    const Borne& m_type;
    const int m_property;
};

// Works out a player's row of every table that holds the type's values.
template <class Borne>
void FillTables(Borne& type, const UnitType* ownBearer, int player) {
    if (!type.Modifiers) return;
    auto fill = [&](ProjectedTable& table, const UnitType* bearer) {
        for (int property = 0; property < NumericPropertyCount; property++)
            WriteProjectedTableValue(table, player, property,
                                     BorneValue(type, property).WorkOutForTable(bearer, player));
    };
    for (size_t i = 0; i < type.TableOfBearer.size(); i++) {
        UnitType* bearer = GetUnitTypeByPoolIndex(int(i));
        if (type.TableOfBearer[i] != BorneModifiers::OwnTableAlone && bearer)
            fill(bearer->ProjectedTables[type.TableOfBearer[i]], bearer);
    }
    fill(type.OwnTable, ownBearer);
}
