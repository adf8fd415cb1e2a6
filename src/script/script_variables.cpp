/*
 * Holds script variables by type and slot, and gives them one bit form that serves both writing
 * and reading. The exchange functions run over the same BitExchange in both directions, so the
 * order of their calls is the format. A value is walked by its type, and a set returns to
 * ExchangeValue for its elements. Ids count from 1 and slots from 0: id 5 lives in Slots[4]. The
 * first free slot is found from m_filledBelow, which FirstEmpty raises and ReleaseSlot lowers
 * again.
 */
#include "script/script_variables.h"

#include <algorithm>

#include "core/memory/bit_stream.h"

namespace {

using Type = ScriptVariableType;

// Bounds the recursion through sets within sets; the outermost set has depth 0, and a filled one
// at depth 201 is refused.
constexpr int DeepestSet = 200;

bool HasDefaultValue(const ExprValue& value) {
    return value.integer == 0 && value.point.x == 0 && value.point.y == 0 && value.text.Empty() &&
           value.elements.empty();
}

// Undefined itself passes, so a caller that can't take it must test for it, as ExchangeSet does.
bool ExchangeType(BitExchange& form, Type& type) {
    form.As<uint32_t>(type);
    return uint32_t(type) <= uint32_t(Type::Undefined);
}

bool ExchangeValue(BitExchange& form, ExprValue& value, int depth);

bool ExchangeSet(BitExchange& form, ExprValue& set, int depth) {
    constexpr size_t SmallestElementBits = 16;
    auto count = int32_t(set.elements.size());
    form(count);
    // An empty set ends with its count; its element type does not travel.
    if (count < 1) return true;
    if (depth > DeepestSet || !ExchangeType(form, set.elementType) || set.elementType == Type::Undefined) return false;
    if (!form.Writing()) {
        // Tested before the resize, so that a false count can't claim huge memory: with 160 bits
        // left, at most 10 elements are accepted.
        if (size_t(count) > form.Stream().BitsLeft() / SmallestElementBits) return false;
        set.elements.resize(count);
        // Elements carry no type in the form, yet ExchangeValue chooses by it, so they take the
        // set's first.
        for (ExprValue& element : set.elements) element.type = set.elementType;
    }
    return std::ranges::all_of(set.elements, [&](ExprValue& each) { return ExchangeValue(form, each, depth + 1); });
}

bool ExchangeValue(BitExchange& form, ExprValue& value, int depth) {
    switch (value.type) {
        case Type::Int:
            form(value.integer);
            break;
        case Type::Coord:
            // A coordinate goes y first, then shares the x of Float.
            form(value.point.y);
            [[fallthrough]];
        case Type::Float:
            form(value.point.x);
            break;
        case Type::String:
            form(value.text);
            break;
        case Type::Set:
            if (!ExchangeSet(form, value, depth)) return false;
            break;
        case Type::Unit:
            form.As<uint32_t>(value.integer);
            break;
        default:
            break;
    }
    return !form.Failed();
}

}  // namespace

const char* GetVariableTypeName(Type type) {
    constexpr const char* names[] = {"int", "float", "string", "coord", "set", "unit"};
    return size_t(type) < std::size(names) ? names[size_t(type)] : "";
}

// A variable keeps its type: other values are converted to it, and an undefined variable takes
// nothing.
void ScriptVariable::Assign(ExprValue value) {
    if (Type() == Type::Undefined) return;
    Value = value.type == Type() ? std::move(value) : value.ConvertTo(Type());
}

void ScriptVariable::AssignConstant(const ExprValue& value) {
    Assign(Type() == Type::Unit && value.type == Type::Int ? ExprValue::OfUnitId(uint32_t(value.integer)) : value);
}

std::string ScriptVariable::Declaration(bool withValue) const {
    std::string text = GetVariableTypeName(Type()) + (" " + Name);
    if (!withValue || HasDefaultValue(Value)) return text;
    return text + " = " + (Type() == Type::Unit ? std::to_string(Value.integer) : ExprNode(Value).Text());
}

bool ExchangeVariable(BitExchange& form, ScriptVariable& variable, bool withValue) {
    if (!ExchangeType(form, variable.Value.type)) return false;
    form(variable.Name);
    return withValue ? ExchangeValue(form, variable.Value, 0) : !form.Failed();
}

bool ExchangeTypedValue(BitExchange& form, ExprValue& value) {
    return ExchangeType(form, value.type) && ExchangeValue(form, value, 0);
}

// Gives the table's size when no slot is free, and SetSlot then grows the table.
int32_t VariableArray::FirstEmpty() const {
    while (m_filledBelow < std::ssize(Slots) && Slots[m_filledBelow].variable) m_filledBelow++;
    return m_filledBelow;
}

int32_t VariableArray::LastUsedEmpty() const {
    auto end = int32_t(Slots.size());
    while (end > MinRetractableIndex && !Slots[end - 1].variable) end--;
    return end;
}

ScriptVariable* VariableArray::Find(int64_t id) const {
    return id >= 1 && id <= std::ssize(Slots) ? Slots[id - 1].variable.get() : nullptr;
}

int64_t VariableArray::AllocateSlot(ScriptVariable variable) {
    int slot = FirstEmpty();
    SetSlot(slot, std::move(variable), 1);
    return slot + 1;
}

void VariableArray::SetSlot(int slot, ScriptVariable variable, int references) {
    // Grows in whole steps: slot 32 gives (32 / 32 + 1) * 32 = 64 slots.
    if (slot >= std::ssize(Slots)) Slots.resize((slot / Growth + 1) * Growth);
    variable.ByReference = false;
    // A new variable is marked as added, not as changed.
    Slots[slot] = {MakeDeep<ScriptVariable>(std::move(variable)), references, true, false};
}

void VariableArray::ReleaseSlot(int slot, int references) {
    if (!IsDynamic(int64_t(slot) + 1)) return;
    Slots[slot].references = references;
    if (references > 0) return;
    // Nobody needs to hear of the end of one that they never heard of.
    Slots[slot] = {nullptr, 0, false, !Slots[slot].added};
    // Without this, FirstEmpty would pass over the hole: with the bound at 9, freeing slot 4
    // brings it back to 4.
    m_filledBelow = std::min(m_filledBelow, slot);
}

bool VariableArray::Exchange(BitExchange& form) {
    int32_t firstEmpty = FirstEmpty(), end = LastUsedEmpty(), size = int32_t(Slots.size());
    form(firstEmpty);
    form(end);
    form(size);
    form(MinRetractableIndex);
    // The loop below indexes up to end, so 0 <= MinRetractableIndex <= end <= size <= MaxSlots
    // must hold before the resize.
    if (MinRetractableIndex < 0 || end < MinRetractableIndex || size < end || size > MaxSlots) return false;
    Slots.resize(size);
    for (int i = 0; i < end && !form.Failed(); i++) {
        Slot& slot = Slots[i];
        if (i < MinRetractableIndex)
            slot.references = 1;
        else
            form(slot.references);
        // No references means an empty slot, and no variable follows in the form.
        if (slot.references == 0) continue;
        if (!slot.variable) slot.variable = MakeDeep<ScriptVariable>();
        if (!ExchangeVariable(form, *slot.variable, true)) return false;
    }
    return !form.Failed();
}
