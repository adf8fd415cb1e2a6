#pragma once

#include <array>
#include <functional>
#include <list>
#include <string>
#include <vector>

#include "core/memory/deep_ptr.h"
#include "script/script_action.h"
#include "script/script_value.h"
#include "script/script_variables.h"
#include "seams/scripts.h"

// Scripts are lists of statements. Each waits for its trigger, runs once and dies. All copies are deep.

enum class ScriptConditionOp : int32_t { Leaf, And, Or, Then, Not, Count };

// A leaf waits for an event that its operands accept, or tests an expression. What was met becomes an empty leaf.
struct ScriptCondition {
    ScriptConditionOp Op = ScriptConditionOp::Leaf;
    ScriptEventType EventType = ScriptEventNone;
    std::array<ScriptValue, 3> Params;
    DeepPtr<ScriptCondition> Left;  // NOT has this one alone
    DeepPtr<ScriptCondition> Right;

    bool IsEmpty() const { return Op == ScriptConditionOp::Leaf && EventType == ScriptEventNone; }
    bool IsPollable() const;  // waits for no event
    // Ticks from now become times; true when there were any. Behind a THEN they wait for what stands before it.
    bool StartTimers(int64_t now);
    static bool Equals(const ScriptCondition* a, const ScriptCondition* b);
};

struct ScriptBlock;

struct ScriptStatement {
    // What the other worlds know of it.
    enum SyncState : uint8_t { New, Changed, Ended, Unchanged, EndedUnsent };
    enum TriggerStates : int32_t { Waiting, Triggered, CheckedNotTriggered };
    static constexpr int32_t NoUnit = -1;
    static constexpr uint8_t NoPlayer = 255;

    int32_t Id = 0;  // within its script
    SyncState State = New;
    bool ForAI = true;
    bool ForPlayer = false;

    ScriptCondition Trigger;
    DeepPtr<ScriptCondition> DeleteWhen;
    DeepPtr<ScriptStatement> Original;  // untouched, to take its place for ON EACH
    std::vector<ScriptVariable> EmbeddedVariables;

    ScriptAction Action = ScriptAction::Dead;
    ScriptValue Subject;
    std::vector<ScriptValue> Params;
    DeepPtr<ScriptCondition> BranchCondition;  // of IF and WHILE
    DeepPtr<ScriptBlock> ThenBlock;            // also the body of a loop
    DeepPtr<ScriptBlock> ElseBlock;
    std::vector<ScriptCondition> SelectNodes;  // the filter, then the sort keys

    TriggerStates TriggerState = Waiting;
    // Who caused the trigger.
    int32_t AggressorUID = NoUnit;
    uint8_t AggressorPlayer = NoPlayer;

    // Neither stored nor sent.
    PooledString Source;    // "(file, line) ", until its names are resolved
    bool Prepared = false;  // to wait
    bool Busy = false;      // being matched or executed

    const ScriptValue& Param(size_t index) const;  // an empty value for one that it lacks
    bool IsDead() const { return Action == ScriptAction::Dead; }
    void MarkChanged();
    void Reset();  // dead from now on
    // With all that it holds; player -1 leaves ME as it is.
    void ResolveNames(int player);
};
using StatementList = std::list<ScriptStatement>;

// Statements that are called by name, or the body of a branch or loop. A call runs a copy.
struct ScriptBlock {
    static constexpr size_t MaxVariables = 128;

    std::string Name = "noname";
    ScriptVariableType ReturnType = ScriptVariableType::Undefined;
    int64_t VariableBase = BlockVariableBase;  // the id of its first parameter; the DEFINEs follow the last
    std::vector<ScriptVariable> Parameters;
    std::vector<ScriptVariable> Defines;
    StatementList Statements;
    int32_t FileIndex = 0;  // the USE that brought it, from 1; 0 for the script's own

    bool TakesReference(size_t position) const {
        return position < Parameters.size() && Parameters[position].ByReference;
    }
};

// ---- Walks ----

using ValueVisitor = std::function<void(ScriptValue&)>;
using NodeVisitor = std::function<void(ExprNode&)>;
using StatementVisitor = std::function<void(ScriptStatement&)>;

void ForEachNode(ExprNode& expression, const NodeVisitor& visit);  // operands first
void ForEachValue(ScriptCondition& condition, const ValueVisitor& visit);
// Of the statement alone, without its original and its blocks.
void ForEachOwnValue(ScriptStatement& statement, const ValueVisitor& visit);
void ForEachOwnNode(ScriptStatement& statement, const NodeVisitor& visit);
// The statement, its original and all in their blocks.
void ForEachStatement(ScriptStatement& statement, const StatementVisitor& visit);
void ForEachNode(StatementList& statements, const NodeVisitor& visit);

// The id of the variable that the expression is, else 0.
int64_t GetVariableId(const ExprNode* expression);
std::unique_ptr<ExprNode> MakeVariableReference(std::string_view name, int64_t id);
