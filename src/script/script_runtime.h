#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "script/scoped_value.h"
#include "script/script_context.h"

class ScriptReader;

// What the names in an expression mean just now.
struct ScriptRuntimeState {
    ScriptReader* reader = nullptr;
    ScriptContext* context = nullptr;
    std::vector<ScriptVariable>* embedded = nullptr;  // of the statement being matched
    Unit* selectionUnit = nullptr;                    // the one that SELECT looks at
    // Events wait for the next pass. They do so too when no script causes them.
    bool actionInProgress = false;
    bool pauseWanted = false;
    // No script may hold up the game, or use up its stack.
    int32_t callsLeft = 0;  // to the statement that runs at the top of its script
    int32_t callsLeftInPass = 0;
    int32_t callDepth = 0;
    const char* stackStart = nullptr;  // of the outermost script
    size_t bytesLeftInPass = 0;        // of texts and sets that may be made or looked through
    size_t toldBytes = 0;              // that are paid for
};
extern thread_local ScriptRuntimeState ScriptRuntime;

inline int GetScriptPlayer() { return ScriptRuntime.context ? ScriptRuntime.context->Player : 0; }
inline ScopedValue<bool> DeferScriptEvents(bool defer = true) { return {ScriptRuntime.actionInProgress, defer}; }

// Works in a script until the end of the scope. The last one to leave tells the other worlds what has changed.
class ScriptScope {
  public:
    explicit ScriptScope(ScriptContext& context);
    ~ScriptScope();
    ScriptScope(const ScriptScope&) = delete;
    ScriptScope& operator=(const ScriptScope&) = delete;

  private:
    ScriptContext& m_context;
    ScriptContext* m_outer;
};

// ---- Events ----

struct ScriptEventOccurrence {
    int32_t player = AllScriptPlayers;
    ScriptEventType type = ScriptEventNone;
    std::array<ScriptValue, 3> values;
    int32_t actorUID = ScriptStatement::NoUnit;
    uint8_t actorPlayer = ScriptStatement::NoPlayer;
};
void DeliverScriptEvent(const ScriptEventOccurrence& occurrence, ScriptContext& context);
// Whether it holds now, without any event; it stays as it is.
bool Poll(ScriptCondition& condition, ScriptStatement& statement);
bool MatchesWeapon(const ScriptValue& weapon, const ScriptValue& filter);
bool AcceptsUnitType(const ScriptValue& filter, const UnitType* type);

// ---- Running ----

// How a statement or block ended.
struct ScriptFlow {
    enum Kind { Next, Break, Return } kind = Next;
    ExprValue value = {};  // of RETURN
};

ScriptFlow ExecuteScriptEvent(ScriptStatement& statement);

// What a block is called with: a value, or the caller's variable where the parameter is a reference.
struct BlockArgument {
    ExprValue value;
    int64_t variable = 0;
};
BlockArgument EvaluateBlockArgument(const ExprNode& argument, const ScriptBlock& block, size_t position);
// What a call takes over from the statement that makes it.
struct BlockCaller {
    bool ForAI = true, ForPlayer = true;
    int32_t AggressorUID = ScriptStatement::NoUnit;
    uint8_t AggressorPlayer = ScriptStatement::NoPlayer;

    static BlockCaller Of(const ScriptStatement& statement);
};
// In the current script. Statements that still wait at its end stay there.
ScriptFlow CallScriptBlock(const ScriptBlock& block, std::span<const BlockArgument> arguments,
                           const BlockCaller& caller);
inline bool AreScriptCallsUsedUp() { return ScriptRuntime.callsLeft <= 0; }
// What the expression engine asks with MayHandle. False ends the pass of the script.
constexpr size_t BytesOfAStep = ExpressionNames::BytesOfAStep;
bool MayScriptHandle(size_t bytes);

void AssignScriptVariable(int64_t id, const ExprNode& expression);
void AssignScriptVariable(int64_t id, ExprValue value);
ScriptVariable* FindScriptVariable(int64_t id);  // a slot or an embedded one
void MarkScriptVariableChanged(int64_t id);
