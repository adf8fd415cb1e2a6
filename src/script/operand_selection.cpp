/*
 * Finds out, at the moment a statement runs, which players, units and missile types its operands
 * stand for. A faction becomes a PlayerSet seen from the script's player; the unit selectors
 * combine that set with a type filter over the world's units and the cities. Operands that name
 * their units directly bypass both the faction and the filter. Since the answers depend on the
 * current world and script player, both must be set before a call, and a result holds only for
 * that moment.
 */
#include "script/operand_selection.h"

#include <algorithm>

#include "core/random.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "script/script_runtime.h"
#include "script/script_set.h"
#include "script/script_steps.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

using enum ScriptValueKind;

namespace {

// Numbers outside 0 to PlayerCount - 1, such as a -1 for nobody, give the empty set instead of a
// wrong bit.
PlayerSet SetOf(int64_t player) { return player >= 0 && player < PlayerCount ? PlayerSet(int(player)) : PlayerSet(); }

// For these kinds the selectors ignore the statement's faction altogether.
bool NamesUnitsItself(const ScriptValue& units) {
    return units.Is(Aggressor) || units.Is(UnitValue) || units.Is(CityValue) || units.Is(Expression);
}

std::vector<Unit*> GetNamedUnits(const ScriptStatement& statement, const ScriptValue& units) {
    if (units.Is(Expression)) return GetUnitsOf(units.Evaluate());
    // NoUnit itself is never looked up: id 0 goes in its place when the statement has no
    // aggressor.
    const bool nobody = units.Is(Aggressor) && statement.AggressorUID == ScriptStatement::NoUnit;
    return GetUnitsOf(ExprValue::OfUnitId(nobody ? 0 : units.Is(Aggressor) ? statement.AggressorUID : units.Index));
}

std::vector<Unit*> ListWorldUnits() {
    std::vector<Unit*> units;
    // Walking all units is charged against what a script may spend, in proportion to their number.
    // If it is refused, the caller sees an empty world.
    if (!MayScriptHandle(GetCurrentWorld()->units.size() * BytesOfAStep)) return units;
    for (const UnitNode& node : GetCurrentWorld()->units) units.push_back(node.unit);
    return units;
}

void AddCities(std::vector<Unit*>& found, const ScriptValue& filter, PlayerSet owners) {
    // Cities come from the map's own list, and only for the one filter type that stands for them.
    if (filter.UnitType != CityUnitType || !CurrentMap) return;
    for (const auto& city : CurrentMap->Cities)
        if (Unit* unit = city->CityUnit[CurrentWorldHalf()];
            unit && !city->IsInUnownedRegion() && owners.Has(unit->Owner))
            found.push_back(unit);
}

}  // namespace

bool StandsToPlayerAs(const ScriptValue& filter, int player, int other) {
    switch (filter.Kind) {
        case Anyone:
        case Globally:
            return true;
        // Me is compared directly here and in the kinds with "PlusMe", so they don't depend on
        // what the relation tests say of a player and himself.
        case Me:
            return other == player;
        case AnyoneElse:
            return other != player;
        case Ally:
            return other != player && IsAlliedWith(player, other);
        case AllyPlusMe:
            return other == player || IsAlliedWith(player, other);
        case PermanentAlly:
            return IsPermanentAllyOf(player, other);
        case AnyoneButPermanentAlly:
            return !IsPermanentAllyOf(player, other);
        case AnyoneButAlly:
        case EnemyPlusNeutral:
            return other != player && IsNotAlliedWith(player, other);
        case Enemy:
            return IsAtWarWith(player, other);
        case Neutral:
            return IsAtPeaceWith(player, other);
        default:
            // A kind that names no players matches nobody.
            return filter.Is(PlayerValue) && other == filter.PlayerIndex;
    }
}

// Text is looked up as a player's id and other values count as player numbers. Sets are followed
// to any depth and their players joined.
PlayerSet GetPlayersOf(const ExprValue& value) {
    if (value.type == ScriptVariableType::String) return SetOf(GetPlayerIndexById(value.text.View(), false));
    if (value.type != ScriptVariableType::Set) return SetOf(value.GetInt());
    PlayerSet players;
    for (const ExprValue& element : value.elements) players |= GetPlayersOf(element);
    return players;
}

PlayerSet ResolveFactionMask(const ScriptStatement& statement, const ScriptValue& faction) {
    if (faction.Is(Expression)) return GetPlayersOf(faction.Evaluate());
    if (faction.Is(PlayerValue)) return SetOf(faction.PlayerIndex);
    if (faction.Is(Me)) return SetOf(GetScriptPlayer());
    // Both tests go by the order of ScriptValueKind: a kind added inside or moved out of these
    // ranges changes its meaning here.
    const bool anyone = faction.Kind >= Anyone && faction.Kind <= AnyoneButPermanentAlly;
    const bool byRelation = faction.Kind >= Ally && faction.Kind <= EnemyPlusNeutral;
    // Kinds that describe no group of players, Aggressor among them, come down to the player who
    // caused the event, or to nobody if there is none.
    if (!anyone && !byRelation && !faction.Is(Globally)) return SetOf(statement.AggressorPlayer);
    return PlayersWhere([&](int other) {
        const bool present = PlayerTable[other].Active || PlayerTable[other].SurrenderTick != -1;
        // The anyone kinds count those who take part in scripts, the relation kinds also players
        // who have surrendered, and Globally every player.
        const bool counts = anyone ? TakesPartInScripts(other) : !byRelation || present;
        return counts && StandsToPlayerAs(faction, GetScriptPlayer(), other);
    });
}

std::vector<Unit*> GetUnitsOf(const ExprValue& value) {
    std::vector<Unit*> units;
    // A single value is treated as a list of one.
    for (const ExprValue& element :
         value.type == ScriptVariableType::Set ? std::span(value.elements) : std::span(&value, 1))
        if (Unit* unit = element.GetUnit()) units.push_back(unit);
    return units;
}

std::vector<Unit*> SelectUnitsAmong(const ScriptStatement& statement, const ScriptValue& units,
                                    const ScriptValue& faction, std::span<Unit* const> candidates) {
    if (NamesUnitsItself(units)) return GetNamedUnits(statement, units);
    const PlayerSet owners = ResolveFactionMask(statement, faction);
    std::vector<Unit*> found;
    auto take = [&](Unit* unit) {
        const bool wanted = unit && owners.Has(unit->Owner) && AcceptsUnitType(units, unit->Type);
        if (wanted) found.push_back(unit);
        return wanted;
    };
    // Guests are looked at only when their host wasn't taken, and only one level deep: a chosen
    // host doesn't add the units it carries.
    for (Unit* unit : candidates)
        if (!take(unit))
            for (const HostedEntry& guest : unit->Hosted) take(guest.unit);
    AddCities(found, units, owners);
    // The order is part of the result: candidates A and B with a city C come out as C, B, A.
    std::ranges::reverse(found);
    return found;
}

std::vector<Unit*> SelectUnits(const ScriptStatement& statement, const ScriptValue& units, const ScriptValue& faction) {
    // The world is listed only for a filter, so units named directly cost the script nothing here.
    return NamesUnitsItself(units) ? GetNamedUnits(statement, units)
                                   : SelectUnitsAmong(statement, units, faction, ListWorldUnits());
}

Unit* PickOneUnit(const ScriptStatement& statement, const ScriptValue& units, const ScriptValue& faction) {
    if (NamesUnitsItself(units)) {
        const std::vector<Unit*> named = GetNamedUnits(statement, units);
        return named.empty() ? nullptr : named[0];
    }
    const PlayerSet owners = ResolveFactionMask(statement, faction);
    std::vector<Unit*> found = ListWorldUnits();
    std::erase_if(found, [&](const Unit* unit) {
        return !owners.Has(unit->Owner) || !unit->Visibility[GetScriptPlayer()].vis ||
               !AcceptsUnitType(units, unit->Type);
    });
    AddCities(found, units, owners);
    // Counts from the end: with four units a draw of 9 gives 9 % 4 = 1, the third of them. Nothing
    // is drawn when the list is empty, so the random sequence doesn't move on.
    return found.empty() ? nullptr : found.rbegin()[RandomUInt32() % found.size()];
}

bool NamesMissileType(const ScriptValue& filter, const MissileType& type) {
    switch (filter.Kind) {
        case Anything:
            return true;
        case GenevaCategory:
            // The remainder keeps the shift within the bits there are; with row 3 this tests bit
            // 3.
            return type.GenevaCategories >> filter.Bits % MaxWeaponCategories & 1;
        case AICategory:
            return type.AICategories >> filter.Bits % MaxWeaponCategories & 1;
        case Expression:
            return filter.Expr &&
                   SetContains(filter.Expr->EvaluateSet(ScriptVariableType::String), ExprValue::OfText(type.Name));
        // Compares the record itself, so a filter without a missile type matches none.
        default:
            return filter.MissileType == &type;
    }
}

bool SelectsMissileType(const ScriptValue& filter, const MissileType& type) {
    // A Weapon without class bits stands for one missile type. With bits, any single class that
    // fits is enough.
    if (!filter.Is(Weapon) || !filter.Bits) return NamesMissileType(filter, type);
    return (filter.Bits & ScriptValue::MassDestruction && HasTriggerResponseExplosion(type)) ||
           HasExplosionKinds(type, uint32_t(filter.Bits));
}
