#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "core/expressions/expression.h"
#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

struct Region;
struct UnitType;

// For those who write built-in functions.

// The arguments of a call, each worked out when it is first asked for. One that is missing has no value.
class BuiltinCall {
  public:
    static constexpr PlayerSet InvalidPlayers = PlayerSet::FromBits(~0u);

    // A function of a selection gets its unit in front of what the script wrote.
    BuiltinCall(const ExprNode::List& nodes, ::Unit* implied);

    bool IsOfSelection() const { return m_implied; }
    size_t Count() const { return m_values.size(); }
    bool Has(size_t i) const { return i < Count(); }
    const ExprNode* Node(size_t i) const;
    const ExprValue& Value(size_t i);
    bool Is(size_t i, ScriptVariableType type) { return Value(i).type == type; }

    int64_t Int(size_t i, int64_t missing = 0) { return Has(i) ? Value(i).GetInt() : missing; }
    bool Flag(size_t i) { return Int(i) != 0; }
    float Float(size_t i, float missing = 0) { return Has(i) ? Value(i).GetFloat() : missing; }
    std::string Text(size_t i) { return Value(i).GetString(); }
    std::vector<ExprValue> List(size_t i) { return Value(i).ConvertTo(ScriptVariableType::Set).elements; }

    ::Unit* Unit(size_t i);                  // also a city by its name
    ::Unit* UnitUnlessName(size_t i);        // a name is that of a type
    UnitType* Type(size_t i);                // by its name, or of the unit
    int Player(size_t i, int missing = -1);  // by id or number, or who owns the unit or the place; else -1
    int PlayerNumber(size_t i);              // else the script's own
    PlayerSet Players(size_t i);
    ::Region* Region(size_t i);
    GlobePoint Position(size_t i);
    // Of a point, or of a unit, which is given too. False for what has no place.
    bool Location(size_t i, GlobePoint& point, ::Unit*& unit);

  private:
    const ExprNode::List& m_nodes;
    ::Unit* m_implied;
    std::vector<std::optional<ExprValue>> m_values;
};

// What a function gives: made from a number, a text, a point, a unit, or nothing.
struct BuiltinResult : ExprValue {
    BuiltinResult() = default;
    BuiltinResult(ExprValue value) : ExprValue(std::move(value)) {}
    template <std::integral Number>
    BuiltinResult(Number number) : ExprValue(OfInt(number)) {}
    BuiltinResult(float number) : ExprValue(OfFloat(number)) {}
    BuiltinResult(const char* text) : ExprValue(OfText(text)) {}
    BuiltinResult(const std::string& text) : ExprValue(OfText(text)) {}
    BuiltinResult(Vec2 place) : ExprValue(OfPoint(place)) {}
    BuiltinResult(const GlobePoint& place) : ExprValue(OfPoint({place.mapX, place.mapY})) {}
    BuiltinResult(const ::Unit* unit) : ExprValue(OfUnit(unit)) {}
};

struct BuiltinType {
    enum Rule { Fixed, OfChoice, OfElement, OfFirstSet, PointOrNumber, NamesOrNumbers };

    ScriptVariableType type = ScriptVariableType::Int;
    ScriptVariableType element = ScriptVariableType::Undefined;
    Rule rule = Fixed;  // else the arguments decide
};
namespace Gives {
constexpr BuiltinType Int{ScriptVariableType::Int}, Float{ScriptVariableType::Float},
    String{ScriptVariableType::String}, Coord{ScriptVariableType::Coord}, Unit{ScriptVariableType::Unit},
    Ints{ScriptVariableType::Set, ScriptVariableType::Int},
    Strings{ScriptVariableType::Set, ScriptVariableType::String},
    Coords{ScriptVariableType::Set, ScriptVariableType::Coord},
    Units{ScriptVariableType::Set, ScriptVariableType::Unit};
}

struct BuiltinFunction {
    const char* name;
    BuiltinType gives;
    size_t needs;  // with fewer arguments it gives no value
    BuiltinResult (*call)(BuiltinCall& call);
    bool changesFirst = false;
};
// Each family in a file of its own.
using BuiltinFamily = std::span<const BuiltinFunction>;
extern const BuiltinFamily UnitTypeFunctions, UnitStateFunctions, UnitCommandFunctions, MapFunctions,
    DiplomacyFunctions, ValueFunctions;
// Those of a selection that differ from the function of the same name with the unit in front.
extern const BuiltinFamily SelectionFunctions;

// ---- What several families share ----

inline constexpr char NotFound[] = "not found";

// What `give` makes of each item, without those for which it gives no value.
template <class Items, class Give>
ExprValue MakeSet(const BuiltinType& type, const Items& items, const Give& give) {
    ExprValue set = ExprValue::OfSet(type.element);
    for (const auto& item : items)
        if (BuiltinResult element = give(item); element.type == type.element)
            set.elements.push_back(std::move(element));
    return set;
}
ExprValue MakePlayerSet(PlayerSet players);
inline float GetPercent(float part, float whole) { return whole != 0 ? part * 100 / whole : 0; }

PlayerSet GetSeeingPlayers(const Unit& unit, bool ghost);
uint32_t GetGroupId(const Unit& unit);
const Unit* GetPrincipalHost(const Unit& unit);
float GetRangeLeft(const Unit& unit);
const char* GetWeaponConfigName(const Unit& unit);
const char* GetRegionName(const Region* region);
