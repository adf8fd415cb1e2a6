/*
 * Carries out one statement of a script. ExecuteScriptEvent picks the action; blocks, branches and
 * loop bodies run through CallScriptBlock and hand back a ScriptFlow that says whether to go on,
 * break or return. SELECT and assignments end in AssignScriptVariable, and actions on units or
 * players are passed on to their own functions. ScriptRuntime holds the shared state: the running
 * context with its LoopIndex, and the unit a selection looks at, both set just for the loop or the
 * test that needs them.
 */
#include <algorithm>

#include "core/failure.h"
#include "core/log.h"
#include "script/operand_selection.h"
#include "script/script_runtime.h"
#include "script/script_set.h"
#include "script/statement_actions.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

// Calls, branches, loops, selections and assignments.

namespace {

using Kind = ScriptValueKind;

int64_t TargetOf(const ScriptStatement& statement) { return GetVariableId(statement.Subject.Expr.get()); }

// The last parameter of EXECUTE FOR and THROW TO says for whom.
struct Addressed {
    PlayerSet players;
    // A view into the statement's own Params, so it must not outlive the statement.
    std::span<const ScriptValue> arguments;
};
// EXECUTE FOR with the parameters a, b and a faction runs for that faction with a and b. Any other
// statement, or one without parameters, is for the script's own player; testing for the empty list
// first keeps back() from being called on it.
Addressed Address(const ScriptStatement& statement, bool toFaction) {
    if (!toFaction || statement.Params.empty()) return {PlayerSet(GetScriptPlayer()), statement.Params};
    return {ResolveFactionMask(statement, statement.Params.back()),
            std::span(statement.Params).first(statement.Params.size() - 1)};
}

// ---- Calls ----

// A fault in the file is the author's to mend; the game goes on.
bool LoadFileBlock(const char* file, const Script& script, ScriptBlock& block) {
    // A file that can't be read and one with faulty data end alike, with a line in the log and
    // false. The guard is inside the try block, so it is gone again before the error is handled.
    try {
        GuardedLoad guard;
        if (ReadScriptFileBlock(file, script, block)) {
            // The names in the statements have to be resolved for this script's player before the
            // block can run.
            for (ScriptStatement& statement : block.Statements) statement.ResolveNames(script.Player);
            return true;
        }
        LogWarning("The script %s can't be read\n", file);
    } catch (const DataError& error) {
        LogWarning("%s\n", error.what());
    }
    return false;
}

// Runs a block of `context`, which may be the script of another player. The name is looked up in
// that script, so each player can have a different block under it.
ScriptFlow ExecuteBlock(const ScriptStatement& statement, std::span<const ScriptValue> operands,
                        ScriptContext& context) {
    const char* name = statement.Subject.Text.c_str();
    // Holds the block from a file until the call is over; `block` points either here or into the
    // context.
    ScriptBlock fromFile;
    const ScriptBlock* block = &fromFile;
    if (statement.Subject.Is(Kind::FileName)) {
        if (!LoadFileBlock(name, context, fromFile)) return {};
    } else if (const int index = context.FindBlock(name); index >= 0) {
        block = &context.Blocks[index];
    } else {
        LogWarning("Event block not found: %s\n", name);
        return {};
    }

    // The arguments speak of the caller's variables, which another player's script can't refer to.
    const bool own = &context == ScriptRuntime.context;
    // Evaluated before the context is switched below, while the caller's variables are still the
    // ones in force. The size of the list so far is the position of the argument being made.
    std::vector<BlockArgument> arguments;
    for (const ScriptValue& operand : operands)
        arguments.push_back(own && operand.Expr ? EvaluateBlockArgument(*operand.Expr, *block, arguments.size())
                                                : BlockArgument{operand.Evaluate()});
    BlockCaller caller = BlockCaller::Of(statement);
    // Within one script the flow goes back to the caller, so that a BREAK in the block can reach
    // it.
    if (own) return CallScriptBlock(*block, arguments, caller);
    // From here on another player's script runs: who it runs for is taken from its player, and its
    // context takes the place of the running one. Its flow is dropped, so a BREAK there doesn't
    // end a loop here.
    caller.ForAI = PlayerTable[context.Player].AI;
    caller.ForPlayer = !caller.ForAI;
    ScriptScope scope(context);
    ScopedValue atTheEnd(context.Current, {});
    CallScriptBlock(*block, arguments, caller);
    return {};
}

// A BREAK in the called block is passed on and ends the loop around this statement, while a RETURN
// ends no more than the block. The remaining players still get their call after a break, since |=
// evaluates its right side every time.
ScriptFlow Execute(const ScriptStatement& statement) {
    const Addressed addressed = Address(statement, statement.Action == ScriptAction::ExecuteFor);
    bool breaks = false;
    for (int player : addressed.players)
        breaks |= ExecuteBlock(statement, addressed.arguments, GetScriptContext(player)).kind == ScriptFlow::Break;
    return {breaks ? ScriptFlow::Break : ScriptFlow::Next};
}

// An event without a name isn't sent.
void Throw(const ScriptStatement& statement) {
    const std::string name = statement.Subject.Evaluate().GetString();
    if (name.empty()) return;
    const Addressed addressed = Address(statement, statement.Action == ScriptAction::ThrowTo);
    std::array<ScriptValue, 3> values{ScriptValue::OfText(Kind::StringValue, name)};
    // The name takes the first of three places, which leaves room for two arguments; of a, b and c
    // the last is dropped. They are evaluated here, so the receivers get values and no references
    // to this script's variables.
    for (size_t i = 0; i < std::min(addressed.arguments.size(), values.size() - 1); i++)
        values[i + 1] = ScriptValue::OfExpression(std::make_unique<ExprNode>(addressed.arguments[i].Evaluate()));
    for (int player : addressed.players) PostScriptEvent(player, ScriptEventCustom, values);
}

// ---- Branches and loops ----

ScriptFlow RunBody(const ScriptStatement& statement, const DeepPtr<ScriptBlock>& body,
                   std::span<const BlockArgument> arguments = {}) {
    // A branch that isn't there, such as a missing ELSE, does nothing.
    return body ? CallScriptBlock(*body, arguments, BlockCaller::Of(statement)) : ScriptFlow();
}

// Without a condition this is false: IF takes its ELSE, and WHILE makes no round.
bool Holds(ScriptStatement& statement) {
    return statement.BranchCondition && Poll(*statement.BranchCondition, statement);
}

// `next` says whether there is another round, and gives it its arguments.
template <class Next>
ScriptFlow Loop(const ScriptStatement& statement, const Next& next) {
    // The index lives in the context, where the INDEX property reads it. Each loop counts from 0
    // in its own scope, so an inner loop doesn't spoil the count of the outer one.
    int32_t& index = ScriptRuntime.context->LoopIndex;
    ScopedValue counting(index, 0);
    // `next` comes last because it can have effects, such as assigning the loop variable. It isn't
    // called once the script has used up its calls, which also stops a WHILE whose condition stays
    // true.
    for (std::vector<BlockArgument> arguments; statement.ThenBlock && !AreScriptCallsUsedUp() && next(index, arguments);
         index++) {
        ScriptFlow flow = RunBody(statement, statement.ThenBlock, arguments);
        // RETURN goes up through all the loops around it with its value, whereas BREAK is used up
        // by this loop.
        if (flow.kind == ScriptFlow::Return) return flow;
        if (flow.kind == ScriptFlow::Break) break;
    }
    return {};
}

ScriptFlow ForEach(const ScriptStatement& statement) {
    // Worked out once, before the first round, so changes that the body makes to the variable
    // don't alter the rounds. A set of 7 and 9 gives two rounds, and index 2 ends the loop; an
    // empty set gives none.
    const ExprValue set = statement.Param(0).Evaluate().ConvertTo(ScriptVariableType::Set);
    // A type in the second parameter means that the loop declares its variable, and the element
    // goes to the body as an argument. Otherwise it is assigned to a variable that exists outside
    // the loop.
    const bool declared = ScriptVariableType(statement.Param(1).Bits) != ScriptVariableType::Undefined;
    return Loop(statement, [&](int index, std::vector<BlockArgument>& arguments) {
        if (index >= std::ssize(set.elements)) return false;
        if (declared)
            arguments = {{set.elements[index]}};
        else
            AssignScriptVariable(TargetOf(statement), set.elements[index]);
        return true;
    });
}

// ---- Selections ----

void CollectGuests(const Unit& host, std::vector<Unit*>& guests) {
    // Each guest goes in ahead of its own guests, to any depth.
    for (const HostedEntry& guest : host.Hosted) {
        if (!guest.unit) continue;
        guests.push_back(guest.unit);
        CollectGuests(*guest.unit, guests);
    }
}

// The parameters say where to look. AllUnitType takes every unit and what it hosts, UnitValue the
// operational units of the world's list, without their guests, and CityValue the cities. The order
// matters, as the sort keeps it between equals.
std::vector<Unit*> ListCandidates(const ScriptStatement& statement) {
    auto asks = [&](Kind source) { return std::ranges::count(statement.Params, source, &ScriptValue::Kind) > 0; };
    const WorldState& world = *GetCurrentWorld();
    const bool inactive = asks(Kind::AllUnitType);
    std::vector<Unit*> candidates, guests;
    if (inactive || asks(Kind::UnitValue))
        for (const UnitNode& node : world.units) {
            if (inactive || IsOperational(*node.unit)) candidates.push_back(node.unit);
            if (inactive) CollectGuests(*node.unit, guests);
        }
    // The guests are added from last to first. If a unit hosts A and C, and A hosts B, they were
    // collected as A, B, C and follow here as C, B, A.
    candidates.insert(candidates.end(), guests.rbegin(), guests.rend());
    if (asks(Kind::CityValue) && CurrentMap)
        for (const auto& city : CurrentMap->Cities)
            if (!city->IsInUnownedRegion() && city->CityUnit[world.isHead])
                candidates.push_back(city->CityUnit[world.isHead]);
    return candidates;
}

// The first node is the condition and the others are sort keys. Without nodes the selection is
// empty.
ExprValue BuildSelection(ScriptStatement& statement) {
    ExprValue selection = ExprValue::OfSet(ScriptVariableType::Unit);
    if (statement.SelectNodes.empty()) return selection;
    const auto keys = std::span(statement.SelectNodes).subspan(1);
    struct Row {
        Unit* unit;
        // The key values of all rows are in one list, and this is where those of the row begin:
        // with two keys, at 0, 2, 4 and so on.
        size_t firstKey;
    };
    std::vector<Row> rows;
    std::vector<ExprValue> keyValues;
    const std::vector<Unit*> candidates = ListCandidates(statement);
    // Asked before any candidate is tested; if it is too much for the script, the selection stays
    // empty.
    if (!MayScriptHandle(candidates.size() * BytesOfAStep)) return selection;
    for (Unit* unit : candidates) {
        // Properties and functions of a selection refer to this unit, so the condition and the
        // keys are both evaluated within this scope, and the sort below works on stored values.
        ScopedValue looking(ScriptRuntime.selectionUnit, unit);
        if (!Poll(statement.SelectNodes[0], statement)) continue;
        rows.push_back({unit, keyValues.size()});
        for (const ScriptCondition& key : keys) keyValues.push_back(key.Params[0].Evaluate());
    }
    // The first key that differs decides. With the first key descending and the second ascending,
    // (50, 3), (80, 1), (50, 2) becomes (80, 1), (50, 2), (50, 3).
    std::ranges::stable_sort(rows, [&](const Row& a, const Row& b) {
        for (size_t i = 0; i < keys.size(); i++)
            if (const int order = ExprValue::Compare(keyValues[a.firstKey + i], keyValues[b.firstKey + i]))
                return keys[i].EventType == ScriptSortDescending ? order > 0 : order < 0;
        return false;
    });
    for (const Row& row : rows) selection.elements.push_back(ExprValue::OfUnit(row.unit));
    return selection;
}

// ---- Variables ----

void Assign(const ScriptStatement& statement) {
    const ScriptValue& value = statement.Param(0);
    if (statement.Subject.Expr && value.Expr)
        AssignScriptVariable(TargetOf(statement), *value.Expr);
    else
        value.Evaluate();  // a call, for what it does
}

// A variable that is unknown or isn't a set is left as it is.
void Clear(const ScriptStatement& statement) {
    const ScriptVariable* variable = FindScriptVariable(TargetOf(statement));
    if (variable && variable->Type() == ScriptVariableType::Set) AssignScriptVariable(TargetOf(statement), ExprValue());
}

}  // namespace

// Actions that steer the script return their own flow; the others leave the switch and end in the
// default one.
ScriptFlow ExecuteScriptEvent(ScriptStatement& statement) {
    using enum ScriptAction;
    switch (statement.Action) {
        case Execute:
        case ExecuteFor:
            // The enumerators hide the functions of the same name here, so the :: is needed to
            // reach these.
            return ::Execute(statement);
        case If:
            return RunBody(statement, Holds(statement) ? statement.ThenBlock : statement.ElseBlock);
        case While:
            return Loop(statement, [&](int, auto&) { return Holds(statement); });
        case ForEach:
            return ::ForEach(statement);
        case Return:
            // The value is worked out at once and then travels up with the flow.
            return {ScriptFlow::Return, statement.Subject.Evaluate()};
        case Break:
            return {ScriptFlow::Break};
        case Select:
            AssignScriptVariable(TargetOf(statement), BuildSelection(statement));
            break;
        case Assign:
            ::Assign(statement);
            break;
        case Clear:
            ::Clear(statement);
            break;
        case Throw:
        case ThrowTo:
            ::Throw(statement);
            break;
        // These two go to the unit actions without IsUnitAction being asked.
        case AutoAttack:
        case Build:
            ExecuteUnitAction(statement);
            break;
        default:
            IsUnitAction(statement.Action) ? ExecuteUnitAction(statement) : ExecutePlayerAction(statement);
    }
    return {};
}
