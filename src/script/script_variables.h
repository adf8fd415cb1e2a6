#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/expressions/expression.h"
#include "core/memory/deep_ptr.h"

class BitExchange;

// The ids that expressions hold for names. From 1 on they are slots of the script's table of variables.
constexpr int64_t BlockVariableBase = 1'000'000'000;   // a block's own; each block within it begins so much higher
constexpr int64_t FirstEmbeddedVariable = 0x7FFFFFB3;  // those that take values from an event
constexpr int MaxEmbeddedVariables = 32;
constexpr bool IsEmbeddedVariable(int64_t id) {
    return id >= FirstEmbeddedVariable && id < FirstEmbeddedVariable + MaxEmbeddedVariables;
}

const char* GetVariableTypeName(ScriptVariableType type);  // empty for none

// The type of its value is the variable's own.
struct ScriptVariable {
    std::string Name;
    ExprValue Value;
    bool ByReference = false;  // a parameter that stands for the caller's variable

    ScriptVariable() = default;
    ScriptVariable(std::string name, ScriptVariableType type) : Name(std::move(name)) { Value.type = type; }

    ScriptVariableType Type() const { return Value.type; }
    void Assign(ExprValue value);
    void AssignConstant(const ExprValue& value);    // a number names a unit, though the world may have none yet
    std::string Declaration(bool withValue) const;  // as scripts write it
};

// The forms of saves and messages. Each gives false when what it read is no such thing.
bool ExchangeVariable(BitExchange& form, ScriptVariable& variable, bool withValue);
bool ExchangeTypedValue(BitExchange& form, ExprValue& value);

// A script's variables: first those that it defines, then those of block calls whose statements still wait.
class VariableArray {
  public:
    static constexpr int Growth = 32;
    static constexpr int MaxSlots = 1 << 20;

    struct Slot {
        DeepPtr<ScriptVariable> variable;
        int32_t references = 0;
        // Since the other worlds were last told.
        bool added = false;
        bool changed = false;
    };
    std::vector<Slot> Slots;
    int32_t MinRetractableIndex = 0;  // the slots below are never freed

    int32_t FirstEmpty() const;
    int32_t LastUsedEmpty() const;  // behind the last one in use

    ScriptVariable* Find(int64_t id) const;
    bool IsDynamic(int64_t id) const { return id > MinRetractableIndex && Find(id); }
    void MarkChanged(int64_t id) { Slots[id - 1].changed = true; }

    int64_t AllocateSlot(ScriptVariable variable);  // gives its id
    void SetSlot(int slot, ScriptVariable variable, int references);
    // With no references left it is freed.
    void ReleaseSlot(int slot, int references);

    bool Exchange(BitExchange& form);

  private:
    mutable int32_t m_filledBelow = 0;
};
