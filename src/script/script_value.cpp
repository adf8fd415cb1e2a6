/*
 * Makes script values from game objects, turns names into those objects, and converts and compares
 * values. Kind decides which of a value's fields count; units and cities are kept by UID and
 * regions by index, and are looked up again when needed. Values begin as names or expressions, and
 * ResolveNames replaces the names once, after which conversions such as ToVariable work with what
 * was found. Many tests here compare positions in ScriptValueKind, so its order matters.
 */
#include "script/script_value.h"

#include <algorithm>

#include "core/failure.h"
#include "core/text/text.h"
#include "rules/missiles/values.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

using enum ScriptValueKind;

namespace {

// The city's own name goes before the one on display, so the second search runs only when the
// first finds nothing. The result is null if both fail.
City* FindCity(const char* name) {
    City* city = FindCityByName(name, false);
    return city ? city : FindCityByDisplayName(name, false);
}

// The value as an integer for scripts. A missing object and a kind without a number both give -1,
// so a script can't tell them apart.
int64_t NumberOf(const ScriptValue& value) {
    switch (value.Kind) {
        case AnyUnitType:
            return value.UnitType ? value.UnitType->Id : -1;
        case Weapon:
            return value.MissileType ? value.MissileType->Id : -1;
        case CityValue:
        case RegionValue:
        case UnitValue:
            return value.Index;
        case TechnologyValue:
            return value.Technology ? value.Technology->uid : -1;
        case PlayerValue:
            return value.PlayerIndex;
        case IntegerValue:
        case Percent:
        case Killed:
            return int64_t(value.Bits);
        default:
            return -1;
    }
}

std::string NameOf(const ScriptValue& value) {
    switch (value.Kind) {
        case AnyUnitType:
        case UnitValue:
            // Uses the type stored with the value, so the name is there without looking up the
            // unit.
            return value.UnitType ? value.UnitType->Name : "";
        case Weapon:
            return value.MissileType ? value.MissileType->Name : "";
        case CityValue: {
            const City* city = FindCityByUID(value.Index);
            return city ? city->DisplayName : "";
        }
        case RegionValue: {
            const Region* region = GetRegionByIndex(value.Index);
            return region ? region->Name : "";
        }
        case TechnologyValue:
            return value.Technology ? value.Technology->name : "";
        case PlayerValue:
            return PlayerTable[value.PlayerIndex].Id;
        case StringValue:
            return value.Text.c_str();
        case IntegerValue:
        case Percent:
        case Killed:
            return std::to_string(int64_t(value.Bits));
        case Coordinates:
            return "@" + ExprValue::OfPoint(value.Point).GetString();
        default:
            return "";
    }
}

// The name must be of one of the kinds from PlayerName to RegionName. The code after the failures
// relies on FatalError not returning.
ScriptValue FindNamed(const ScriptValue& name, const char* source) {
    const char* text = name.Text.c_str();
    if (name.Is(CityName)) {
        const City* city = FindCity(text);
        if (!city) FatalError("%sCity not found: %s (a unit type is ANY \"...\")", source, text);
        ScriptValue value(CityValue);
        value.Index = int32_t(city->UID);
        value.UnitType = CityUnitType;
        return value;
    }
    // Players are tried before regions, so a name that fits both means the player. A RegionName
    // skips the players, and a PlayerName fails before the regions are tried.
    if (!name.Is(RegionName)) {
        int player = GetPlayerIndexById(text, false);
        if (player >= 0) return ScriptValue::OfPlayer(player);
        if (name.Is(PlayerName)) FatalError("%sWrong Player ID: %s", source, text);
    }
    if (const Region* region = FindRegionByName(text)) return ScriptValue::OfRegion(region->Index);
    if (name.Is(RegionName)) FatalError("%sRegion not found: %s\n", source, text);
    FatalError("%sExpected FactionID or Region name: %s\n", source, text);
}

}  // namespace

// Expects the three failure kinds to follow each other in the enum, beginning with Fail. Types
// outside 0 to 2 are clamped: 5 gives the third kind, -1 the first.
ScriptValueKind FailureKind(int64_t failureType) {
    return ScriptValueKind(int(Fail) + std::clamp<int64_t>(failureType, 0, 2));
}

Unit* FindCityUnitByName(const char* name) {
    const City* city = FindCity(name);
    // A city has one unit for each half of the world state, so the current world decides which one
    // is returned. Without a world the result is null.
    const WorldState* world = GetCurrentWorld();
    return city && world ? city->CityUnit[world->Half()] : nullptr;
}

ScriptValue ScriptValue::OfText(ScriptValueKind kind, std::string_view text) {
    ScriptValue value(kind);
    value.Text = text;
    return value;
}

ScriptValue ScriptValue::OfExpression(std::unique_ptr<ExprNode> node, ScriptValueKind kind) {
    ScriptValue value(kind);
    value.Expr = std::move(node);
    // The region isn't known until the text is evaluated, so GetRegion goes by the expression and
    // not by this index.
    if (kind == RegionValue) value.Index = -1;
    return value;
}

// A player out of range leaves the kind at its default, but the region is kept in Index even then.
ScriptValue ScriptValue::OfPlayer(int player, int region) {
    ScriptValue value;
    value.Index = region;
    if (player < 0 || player >= PlayerCount) return value;
    value.Kind = PlayerValue;
    value.PlayerIndex = player;
    return value;
}

ScriptValue ScriptValue::OfRegion(int region) {
    ScriptValue value(RegionValue);
    // AreSameOperands compares both fields, so both are set here for equal regions to match.
    value.Index = value.PlayerIndex = region;
    return value;
}

// Null becomes Anything, which accepts more than a unit would. The UID is stored, not the pointer,
// and GetUnit has to find the unit again.
ScriptValue ScriptValue::OfUnit(const Unit* unit) {
    if (!unit) return Anything;
    ScriptValue value(UnitValue);
    value.Index = int32_t(unit->UID);
    value.UnitType = unit->Type;
    return value;
}

ScriptValue ScriptValue::OfWeapon(const ::MissileType* type, Vec2 point) {
    if (!type) return Anything;
    ScriptValue value(Weapon);
    value.MissileType = const_cast<::MissileType*>(type);
    value.Point = point;
    // The type's explosion kinds go into Bits, the field that also holds the weapon classes.
    AddExplosionKindFlags(*type, value.Bits);
    return value;
}

// Unlike a unit or weapon, a null technology keeps its kind. Its name is then empty and its number
// -1.
ScriptValue ScriptValue::OfTechnology(::Technology* technology) {
    ScriptValue value(TechnologyValue);
    value.Technology = technology;
    return value;
}

Unit* ScriptValue::GetUnit() const {
    return Is(CityValue) || Is(UnitValue) ? FindUnitByUID(Index) : Evaluate().GetUnit();
}

int ScriptValue::GetRegion() const {
    // Any other kind gives -1, and so does an expression whose text names no region. The
    // expression is evaluated anew at each call.
    if (!Is(RegionValue)) return -1;
    if (!Expr) return Index;
    const Region* region = FindRegionByName(Expr->EvaluateText().c_str());
    return region ? region->Index : -1;
}

// An expression converts itself. Otherwise the wanted type decides: a name for a string, a place
// for a coordinate, and for the remaining types the number from NumberOf. A value that is neither
// a unit nor a city gives unit id 0.
ExprValue ScriptValue::ToVariable(ScriptVariableType type) const {
    if (IsExpression()) return Expr->EvaluateAs(type);
    bool isUnit = Is(CityValue) || Is(UnitValue);
    ExprValue unit = ExprValue::OfUnitId(isUnit ? uint32_t(Index) : 0);
    switch (type) {
        case ScriptVariableType::String:
            return ExprValue::OfText(NameOf(*this));
        case ScriptVariableType::Coord:
            return ExprValue::OfPoint(isUnit ? unit.GetCoord() : Point);
        case ScriptVariableType::Unit:
            return unit;
        default:
            return ExprValue::OfInt(NumberOf(*this)).ConvertTo(type);
    }
}

void ScriptValue::ResolveNames(int player, const char* source) {
    ScriptValue resolved;
    // The kinds that hold a name must lie together in the enum, from PlayerName to RegionName.
    if (Kind >= PlayerName && Kind <= RegionName)
        resolved = FindNamed(*this, source);
    else if (Is(Me) && player >= 0)
        resolved = OfPlayer(player);
    else if (Is(PlayerValue))
        resolved = OfPlayer(PlayerIndex);  // a number that was read before all players were
    else
        return;
    // The whole value is replaced below, so the bound variable has to be carried over or the
    // binding would be lost.
    resolved.BoundVariable = BoundVariable;
    *this = std::move(resolved);
}

bool AreSameOperands(const ScriptValue& a, const ScriptValue& b) {
    // ResolveNames turns ME into a player value, so a resolved and an unresolved operand may meet
    // here. They count as the same without a look at which player it is.
    if (a.Kind != b.Kind) return (a.Is(Me) && b.Is(PlayerValue)) || (a.Is(PlayerValue) && b.Is(Me));
    // The type of a single unit is ignored, as its index says which one it is. Elsewhere two types
    // also match when one is a state variant of the other.
    bool sameType = a.UnitType == b.UnitType || a.Is(UnitValue) ||
                    (a.UnitType && b.UnitType && IsStateVariantOf(*a.UnitType, *b.UnitType));
    return sameType && a.Bits == b.Bits && a.MissileType == b.MissileType && a.Technology == b.Technology &&
           a.Index == b.Index && a.PlayerIndex == b.PlayerIndex && EqualNoCase(a.Text.View(), b.Text.View()) &&
           ArePointsNearlyEqual(a.Point, b.Point) && ExprNode::Equals(a.Expr.get(), b.Expr.get());
}
