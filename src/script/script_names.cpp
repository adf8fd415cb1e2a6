/*
 * Answers the expression engine when it asks about names, types, values, calls and units in
 * scripts. While a ScriptReader is active, names and declared types come from the script being
 * read; afterwards numbers are looked up in the running context. Numbers of blocks are tried
 * before built-in functions, and built-in properties before declared variables. InstallScriptNames
 * has to run before expressions can use any of this.
 */
#include <algorithm>

#include "core/text/text.h"
#include "rules/placement_categories.h"
#include "script/builtins.h"
#include "script/script_reader.h"
#include "script/script_runtime.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

namespace {

using Type = ScriptVariableType;

// What the expression engine asks of the scripts.
class ScriptNames : public ExpressionNames {
  public:
    int64_t FindVariable(std::string_view name) override {
        // Names are turned into numbers only while a script is being read. Without a reader each
        // name is unknown, which is 0 here and false for functions.
        return ScriptRuntime.reader ? ScriptRuntime.reader->FindVariable(name) : 0;
    }
    bool FindFunction(std::string_view name, int64_t& id) override {
        return ScriptRuntime.reader && ScriptRuntime.reader->FindFunction(name, id);
    }
    bool ResolveLiteral(std::string_view name, int64_t& value) override {
        constexpr std::pair<const char*, int> truths[] = {{"false", 0}, {"true", 1}, {"UNDEFINED", -1}};
        constexpr std::pair<const char*, int> states[] = {
            {"m_InProgress", MissionRunning}, {"m_Success", MissionCompleted}, {"m_Fail", MissionFailed}};
        // The comma stores the number and then yields true, so a hit can be returned in one step.
        auto gives = [&](int number) { return value = number, true; };
        for (auto [word, number] : truths)
            if (name == word) return gives(number);
        for (auto [word, number] : states)
            if (EqualNoCase(name, word)) return gives(number);
        // The first table that knows the name wins, so a placement category hides a unit class or
        // an order of the same name. A negative number means not found.
        for (auto find : {FindPlacementCategoryByName, FindUnitClassByName, FindOrderKindByName})
            if (int number = find(name); number >= 0) return gives(number);
        return false;
    }

    Type GetVariableType(int64_t id) override {
        if (IsBuiltinProperty(id)) return GetPropertyType(id);
        // During reading the variables may have no slots yet, so the type comes from the
        // declaration.
        if (ScriptRuntime.reader) return ScriptRuntime.reader->GetVariableType(id);
        const ScriptVariable* variable = FindScriptVariable(id);
        return variable ? variable->Type() : Type::Undefined;
    }
    Type GetElementType(int64_t id) override {
        if (IsBuiltinProperty(id)) return GetProperty(id).elementType;
        const ScriptVariable* variable = FindScriptVariable(id);
        return variable ? variable->Value.elementType : Type::Undefined;
    }
    ExprValue GetVariable(int64_t id) override {
        if (IsBuiltinProperty(id)) return GetProperty(id);
        const ScriptVariable* variable = FindScriptVariable(id);
        return variable ? variable->Value : ExprValue();
    }
    bool IsDynamic(int64_t id) override {
        return ScriptRuntime.context && ScriptRuntime.context->Variables.IsDynamic(id);
    }

    ExprTypes GetCallTypes(int64_t id, const Arguments& arguments, bool withElement) override {
        const ScriptBlock* block = FindBlock(id);
        return block ? ExprTypes{block->ReturnType} : GetBuiltinTypes(id, arguments, withElement);
    }
    bool IsBuiltin(int64_t id) override { return IsBuiltinFunction(id); }
    bool TakesReference(int64_t id, int argument) override {
        const ScriptBlock* block = FindBlock(id);
        // A built-in function can change its first argument at most; a block says so for each
        // parameter.
        return block ? block->TakesReference(argument) : argument == 0 && ChangesFirstArgument(id);
    }
    bool CallScriptFunction(int64_t id, const Arguments& arguments, ExprValue& result) override {
        const ScriptBlock* block = FindBlock(id);
        // Only calls that are not to a block ask for their step here. A refusal makes the call
        // fail.
        if (!block && !MayScriptHandle(BytesOfAStep)) return false;
        result = block && ScriptRuntime.context ? CallBlock(*block, arguments) : CallBuiltinFunction(id, arguments);
        // An undefined result counts as a failed call.
        return result.type != Type::Undefined;
    }

    bool MayHandle(size_t bytes) override { return MayScriptHandle(bytes); }

    Unit* FindUnit(int64_t uid) override { return uid ? FindUnitByUID(uint32_t(uid)) : nullptr; }
    // The copy supplies the closing zero, which a string_view needn't have.
    Unit* FindUnitByName(std::string_view name) override { return FindCityUnitByName(std::string(name).c_str()); }
    Unit* FindUnitAt(Vec2 point) override { return GetCurrentWorld() ? FindUnitAtMapPoint(point.x, point.y) : nullptr; }
    int64_t GetUnitId(const Unit* unit) override { return unit->UID; }
    Vec2 GetUnitPoint(const Unit* unit) override {
        // A unit that is being carried is placed where its outermost carrier is.
        const GlobePoint& place = GetTopCarrier(*unit).Position;
        return {place.mapX, place.mapY};
    }

  private:
    static const ScriptBlock* FindBlock(int64_t id) {
        const Script* script = ScriptRuntime.reader ? &ScriptRuntime.reader->GetScript() : ScriptRuntime.context;
        // A block's number is its index: with three blocks, 0 to 2 are blocks and 3 is none.
        return script && id >= 0 && id < std::ssize(script->Blocks) ? &script->Blocks[id] : nullptr;
    }

    static ExprValue CallBlock(const ScriptBlock& block, const Arguments& arguments) {
        std::vector<BlockArgument> values;
        // The size before the push is the index of the argument, so the first one is evaluated as
        // parameter 0.
        for (const auto& argument : arguments) values.push_back(EvaluateBlockArgument(*argument, block, values.size()));
        const ScriptContext::Place& place = ScriptRuntime.context->Current;
        // Outside the delivery or running of a statement there is no current list, and the block
        // gets an empty caller.
        const BlockCaller caller = place.list ? BlockCaller::Of(*place.statement) : BlockCaller();
        // Converted so that the value has the type GetCallTypes has promised for the block.
        return CallScriptBlock(block, values, caller).value.ConvertTo(block.ReturnType);
    }
};

}  // namespace

void InstallScriptNames() {
    // Static, because the expression engine is handed a pointer to it that must stay valid after
    // this returns.
    static ScriptNames names;
    SetExpressionNames(&names);
}
