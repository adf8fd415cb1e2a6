/*
 * Script functions on plain values: random picks, extremes, interpolation, ticks, bits and sets.
 * Functions that change something look up the variable behind their first argument. Bits are
 * written back by assignment, while sets are edited in place through SetVariable and then reported
 * with MarkChanged. ValueTable binds all of them to their script names.
 */
#include <algorithm>

#include "core/random.h"
#include "script/builtin_call.h"
#include "script/script_runtime.h"
#include "script/script_set.h"

// Numbers, times, bits and sets.

namespace {

using Call = BuiltinCall&;
using Result = BuiltinResult;
using Type = ScriptVariableType;

// Last column of a table row. GET_ELEMENT, GET_FIRST and GET_LAST carry it as well, though they
// leave the set as it is.
constexpr bool ChangesFirst = true;

// ---- Numbers ----

Result Random(Call call) {
    // No argument gives a raw 32-bit number, several give one of themselves. With three arguments
    // a random 5 leaves remainder 2 and picks the last.
    if (call.Count() != 1) return call.Has(1) ? Result(call.Value(RandomUInt32() % call.Count())) : RandomUInt32();
    const std::vector<ExprValue>& elements = call.Value(0).elements;
    if (call.Is(0, Type::Set)) return elements.empty() ? Result(0) : elements[RandomUInt32() % elements.size()];
    const int64_t end = call.Int(0);
    // An end of 6 gives 0 to 5. Ends below 2 leave only 0, and catching them keeps zero and
    // negative numbers out of the remainder.
    return end < 2 ? 0 : RandomUInt32() % end;
}

// The first of equals.
template <ExprOperator Better>
Result Extreme(Call call) {
    const bool ofSet = call.Count() == 1 && call.Is(0, Type::Set);
    const size_t count = ofSet ? call.Value(0).elements.size() : call.Count();
    // Points into the call's own values, which must stay in place until the best is copied into
    // the result.
    const ExprValue* best = nullptr;
    for (size_t i = 0; i < count; i++) {
        const ExprValue& value = ofSet ? call.Value(0).elements[i] : call.Value(i);
        // Elements of a set are ranked by ExprValue::Compare, whose outcome is then held against
        // 0; separate arguments go through the script's operator directly.
        if (!best || (ofSet ? ExprNode::CompareOp(Result(ExprValue::Compare(value, *best)), Result(0), Better)
                            : ExprNode::CompareOp(value, *best, Better)))
            best = &value;
    }
    // An empty set or a call without arguments gives 0.
    return best ? Result(*best) : Result(0);
}

Result Interpolate(Call call) {
    // The share is not limited to 0 to 1. Between 10 and 20, 0.25 gives 12.5 and 1.5 runs on to
    // 25.
    const float share = call.Float(2);
    auto mix = [share](float from, float to) { return (1 - share) * from + share * to; };
    // The first argument alone decides between numbers and points; the second is converted to
    // match.
    if (!call.Is(0, Type::Coord)) return mix(call.Float(0), call.Float(1));
    const Vec2 from = call.Value(0).point, to = call.Value(1).GetCoord();
    return Vec2{mix(from.x, to.x), mix(from.y, to.y)};
}

template <uint32_t TicksEach>
Result Ticks(Call call) {
    // Multiplied as unsigned, so that a large number wraps instead of overflowing a signed type.
    // Two minutes are 7200 ticks, but 10000 hours pass the 32-bit limit and come out negative.
    return int32_t(uint32_t(call.Int(0)) * TicksEach);
}

// ---- Bits ----

int64_t Bit(Call call) { return int64_t(uint64_t(1) << (call.Int(1) & 63)); }

// In the variable that the first argument is, if it is one.
Result ChangeBits(Call call, int64_t mask, bool set) {
    // Setting bit 1 in 5 gives 7, clearing bit 0 gives 4. Bit numbers are cut to 0 to 63 by Bit,
    // so 64 means bit 0 again.
    const int64_t bits = set ? call.Int(0) | mask : call.Int(0) & ~mask;
    AssignScriptVariable(GetVariableId(call.Node(0)), ExprValue::OfInt(bits));
    return bits;
}

// ---- Sets ----

// The first argument's own, when it is a set variable.
ExprValue* SetVariable(Call call) {
    // Null for a variable of another type as well as for no variable. Callers that change the set
    // through this pointer bypass assignment and must call MarkChanged.
    ScriptVariable* variable = FindScriptVariable(GetVariableId(call.Node(0)));
    return variable && variable->Type() == Type::Set ? &variable->Value : nullptr;
}
void MarkChanged(Call call) { MarkScriptVariableChanged(GetVariableId(call.Node(0))); }

// Its elements are moved in their place, which costs little, but not nothing.
bool MayMoveElements(const ExprValue& set) { return MayScriptHandle(set.elements.size() * 2); }

size_t SizeOf(Call call) {
    if (const ExprValue* set = SetVariable(call)) return set->elements.size();
    // A variable that holds no set has size 0, while any other expression is read as a list.
    return FindScriptVariable(GetVariableId(call.Node(0))) ? 0 : call.List(0).size();
}

enum class Which { Numbered, First, Last };
template <Which Place, bool Delete>
Result Element(Call call) {
    const int64_t number = call.Int(1);
    // Declared out here because set may point to it until the function ends.
    ExprValue copy;
    ExprValue* set = SetVariable(call);
    if (!set) set = &(copy = call.Value(0).ConvertTo(Type::Set));
    // In an empty set the last index is -1 and the first is 0, not below the size of 0; the next
    // line turns both away.
    const int64_t size = std::ssize(set->elements), index = Place == Which::Numbered ? number
                                                            : Place == Which::Last   ? size - 1
                                                                                     : 0;
    if (index < 0 || index >= size) return {};
    // Copied before the erase, which would destroy the original.
    ExprValue element = set->elements[index];
    // When the script may not spend the moves, the element is still returned but stays in the set.
    if (Delete && MayMoveElements(*set)) {
        set->elements.erase(set->elements.begin() + index);
        MarkChanged(call);
    }
    return element;
}

Result Shuffle(Call call) {
    ExprValue* set = SetVariable(call);
    // Returns 0 without touching anything if there is no set variable or the cost is refused;
    // otherwise the number of elements.
    if (!set || !MayMoveElements(*set)) return 0;
    std::ranges::shuffle(set->elements, GetRandomEngine());
    MarkChanged(call);
    return set->elements.size();
}

Result Deduplicate(Call call) {
    const bool tolerant = call.Flag(1);
    const int removed = SetVariable(call) ? RemoveDuplicates(*SetVariable(call), tolerant) : 0;
    // A set that had no duplicates is not reported as changed.
    if (removed) MarkChanged(call);
    return removed;
}

template <ExprValue (*Operation)(const ExprValue&, const ExprValue&, bool)>
Result Combine(Call call) {
    // Both operands are converted into sets of their own, so variables given as arguments keep
    // their contents.
    const ExprValue first = call.Value(0).ConvertTo(Type::Set), second = call.Value(1).ConvertTo(Type::Set);
    return Operation(first, second, call.Flag(2));
}

// For rows whose result type depends on the arguments, where the Gives constants name a fixed one.
constexpr BuiltinType Choice{Type::Int, Type::Undefined, BuiltinType::OfChoice},
    AnElement{Type::Int, Type::Undefined, BuiltinType::OfElement},
    LikeFirstSet{Type::Set, Type::Int, BuiltinType::OfFirstSet};

// The tick factors build on 60 ticks a second: 60 times 60 for a minute and 60 times that for an
// hour.
constexpr BuiltinFunction ValueTable[] = {
    {"RAND", Choice, 0, Random},
    {"MIN", Choice, 0, Extreme<ExprOperator::Less>},
    {"MAX", Choice, 0, Extreme<ExprOperator::Greater>},
    {"LERP", {Type::Float, Type::Undefined, BuiltinType::PointOrNumber}, 1, Interpolate},
    {"SECONDS", Gives::Int, 1, Ticks<60>},
    {"MINUTES", Gives::Int, 1, Ticks<3600>},
    {"HOURS", Gives::Int, 1, Ticks<216000>},

    {"GET_BIT", Gives::Int, 2, [](Call call) -> Result { return (call.Int(0) & Bit(call)) != 0; }},
    {"SET_BIT", Gives::Int, 2, [](Call call) { return ChangeBits(call, Bit(call), true); }, ChangesFirst},
    {"CLEAR_BIT", Gives::Int, 2, [](Call call) { return ChangeBits(call, Bit(call), false); }, ChangesFirst},
    {"GET_MASK", Gives::Int, 2, [](Call call) -> Result { return call.Int(0) & call.Int(1); }},
    {"CHECK_MASK", Gives::Int, 2, [](Call call) -> Result { return (call.Int(0) & call.Int(1)) != 0; }},
    {"SET_MASK", Gives::Int, 2, [](Call call) { return ChangeBits(call, call.Int(1), true); }, ChangesFirst},
    {"CLEAR_MASK", Gives::Int, 2, [](Call call) { return ChangeBits(call, call.Int(1), false); }, ChangesFirst},

    {"SIZE_OF", Gives::Int, 1, [](Call call) -> Result { return SizeOf(call); }},
    {"IS_EMPTY", Gives::Int, 0, [](Call call) -> Result { return SizeOf(call) == 0; }},
    {"GET_ELEMENT", AnElement, 2, Element<Which::Numbered, false>, ChangesFirst},
    {"GET_FIRST", AnElement, 1, Element<Which::First, false>, ChangesFirst},
    {"GET_LAST", AnElement, 1, Element<Which::Last, false>, ChangesFirst},
    {"DELETE_ELEMENT", AnElement, 2, Element<Which::Numbered, true>, ChangesFirst},
    {"DELETE_FIRST", AnElement, 1, Element<Which::First, true>, ChangesFirst},
    {"DELETE_LAST", AnElement, 1, Element<Which::Last, true>, ChangesFirst},
    {"SHUFFLE", Gives::Int, 0, Shuffle, ChangesFirst},
    {"REMOVE_DUPLICATES", Gives::Int, 0, Deduplicate, ChangesFirst},
    {"INTERSECTION", LikeFirstSet, 2, Combine<Intersection>},
    {"UNION", LikeFirstSet, 2, Combine<Union>},
    {"XOR", LikeFirstSet, 2, Combine<SymmetricDifference>},
};

}  // namespace

constexpr BuiltinFamily ValueFunctions = ValueTable;
