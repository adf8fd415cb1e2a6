#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "core/expressions/expression.h"
#include "core/geometry/vector_math.h"
#include "core/text/pooled_string.h"

struct MissileType;
struct Technology;
struct Unit;
struct UnitType;

// The numbers are stored and sent.
enum class ScriptValueKind : int32_t {
    None,
    // Names that wait for the map.
    PlayerName,
    PlayerOrRegionName,
    CityName,
    RegionName,
    // Filters.
    Me,
    Anything,
    Anyone,
    AnyoneElse,
    AnyoneButAlly,
    AnyoneButPermanentAlly,
    Ally,
    PermanentAlly,
    AllyPlusMe,
    Enemy,
    Neutral,
    EnemyPlusNeutral,
    GenevaCategory,
    AICategory,
    AnyUnitType,
    AllUnitType,
    UnitClassSet,
    Weapon,
    // Things.
    CityValue,
    RegionValue,
    UnitValue,
    TechnologyValue,
    PlayerValue,
    StringValue,
    IntegerValue,
    Aggressor,
    FileName,
    // Words of actions and events.
    Fail,
    FailType1,
    FailType2,
    Success,
    FinalSuccess,
    Unhide,
    Timer,
    Coordinates,
    Dim,
    NoOK,
    WindowPosition,
    Justification,
    AutoAttackMode,
    Portrait,
    Globally,
    Percent,
    Expression,
    Production,
    Science,
    Espionage,
    Diplomacy,
    Transport,
    Cancel,
    AnyPrimary,
    AnySecondary,
    SetValue,
    Killed,
    Points,
    Count
};

constexpr bool IsAIActivity(ScriptValueKind kind) {
    return kind >= ScriptValueKind::Production && kind <= ScriptValueKind::Transport;
}
ScriptValueKind FailureKind(int64_t failureType);

// An expression that is copied with its holder.
struct ScriptExpression : std::unique_ptr<ExprNode> {
    ScriptExpression() = default;
    ScriptExpression(std::unique_ptr<ExprNode> node) : unique_ptr(std::move(node)) {}
    ScriptExpression(const ScriptExpression& other) : unique_ptr(other ? other->Clone() : nullptr) {}
    ScriptExpression(ScriptExpression&&) = default;
    ScriptExpression& operator=(ScriptExpression other) {
        swap(other);
        return *this;
    }
};

// An operand of a condition or an action, or what an event is about. The kind says which fields count.
struct ScriptValue {
    // Bits of a weapon that names no missile type.
    enum WeaponClass : uint64_t { Nuclear = 4, Chemical = 8, Biological = 16, EMP = 32, MassDestruction = 64 };
    // Bits of the subject of MOVE and LAUNCH.
    enum Option : uint64_t { Random = 0x100000, Looped = 0x200000, Attacking = 0x400000 };
    static constexpr int32_t Unbound = -1;

    ScriptValueKind Kind = ScriptValueKind::None;
    uint64_t Bits = 0;  // a number, a set of classes, a row of a table of words, or options
    ::UnitType* UnitType = nullptr;
    ::MissileType* MissileType = nullptr;
    ::Technology* Technology = nullptr;
    int32_t Index = 0;  // id of a unit or city; a region, -1 when the expression names it
    int32_t PlayerIndex = -1;
    PooledString Text;
    Vec2 Point;  // on the map
    ScriptExpression Expr;
    int32_t BoundVariable = Unbound;  // the embedded variable that takes what matched

    ScriptValue() = default;
    ScriptValue(ScriptValueKind kind, uint64_t bits = 0) : Kind(kind), Bits(bits) {}
    static ScriptValue OfText(ScriptValueKind kind, std::string_view text);
    static ScriptValue OfExpression(std::unique_ptr<ExprNode> node, ScriptValueKind kind = ScriptValueKind::Expression);
    static ScriptValue OfInteger(int64_t number) { return {ScriptValueKind::IntegerValue, uint64_t(number)}; }
    static ScriptValue OfPlayer(int player, int region = -1);  // none for a player who isn't there
    static ScriptValue OfRegion(int region);
    static ScriptValue OfUnit(const Unit* unit);                         // anything without one
    static ScriptValue OfWeapon(const ::MissileType* type, Vec2 point);  // likewise
    static ScriptValue OfTechnology(::Technology* technology);

    bool Is(ScriptValueKind kind) const { return Kind == kind; }
    bool IsBound() const { return BoundVariable != Unbound; }
    bool IsExpression() const { return Kind == ScriptValueKind::Expression && Expr; }

    // In the current world and script.
    ExprValue Evaluate() const { return Expr ? Expr->Evaluate() : ExprValue(); }
    std::vector<ExprValue> EvaluateList() const { return Evaluate().ConvertTo(ScriptVariableType::Set).elements; }
    int64_t GetInteger() const { return Expr ? Expr->EvaluateInt() : int64_t(Bits); }
    Unit* GetUnit() const;
    int GetRegion() const;  // -1 for none
    // What an embedded variable of the type makes of it.
    ExprValue ToVariable(ScriptVariableType type) const;

    // Names become what they name; an unknown one is fatal, with `source` in front of the message. With a player, ME
    // becomes that one.
    void ResolveNames(int player, const char* source);
};

// Whether two operands of a condition ask for the same.
bool AreSameOperands(const ScriptValue& a, const ScriptValue& b);

// In the current world; null without such a city. The key counts before the name that is shown.
Unit* FindCityUnitByName(const char* name);
