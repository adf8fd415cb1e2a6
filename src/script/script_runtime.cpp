/*
 * Runs the statements of a script, calls its blocks and assigns its variables, within limits on
 * calls, stack and bytes. ScriptScope makes a context the current one, and the outermost scope
 * fills the limits in ScriptRuntime, which nested scopes and calls share. RunStatements passes
 * through a list, where Step lets a statement wait, ends it or hands it to Execute;
 * CallScriptBlock sends a copy of a block down the same path. Variables have slots in the context,
 * found by id, and an assignment goes through FindScriptVariable to reach them.
 */
#include "script/script_runtime.h"

#include <algorithm>

#include "core/log.h"
#include "core/text/text.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/pause.h"
#include "script/script_set.h"
#include "state/world_state.h"

thread_local ScriptRuntimeState ScriptRuntime;

namespace {

constexpr int MostCallsOfAStatement = 1'000'000;  // each round of a loop is one
constexpr int MostCallsInAPass = 10 * MostCallsOfAStatement;
constexpr int DeepestCall = 200;
constexpr ptrdiff_t MostStackBytes = 4 << 20;  // a call may stand deep in an expression, and the next one again
constexpr size_t MostBytesInAPass = size_t{64} << 20;
constexpr size_t MostRearmedInAPass = 1000;  // an ON EACH may cause its own event

// Slots for the variables of a call. They go with it, unless a statement was left waiting that may name them.
class CallVariables {
  public:
    explicit CallVariables(ScriptContext& context) : m_context(context), m_splices(context.Splices) {}
    ~CallVariables() {
        if (m_context.Splices != m_splices) return;
        // Only slots made by Add are released, since a shared id is the caller's variable. Ids are
        // one higher than slots: id 5 is slot 4.
        for (int64_t id : m_own) m_context.Variables.ReleaseSlot(int(id - 1), 0);
    }
    CallVariables(const CallVariables&) = delete;
    CallVariables& operator=(const CallVariables&) = delete;

    void Add(ScriptVariable variable) {
        Share(m_own.emplace_back(m_context.Variables.AllocateSlot(std::move(variable))));
    }
    void Share(int64_t id) { m_ids.push_back(id); }

    // A node that names one of them by its position from the base names its slot from now on.
    void Bind(ExprNode& node, int64_t base) const {
        const int64_t id = GetVariableId(&node);
        // Ids count on from the base in the order of Add and Share: with a base of 100, id 102
        // takes m_ids[2]. An id outside that range is left alone.
        if (id < base || id - base >= std::ssize(m_ids)) return;
        node.value.integer = m_ids[id - base];
        node.value.text.Clear();
    }

  private:
    ScriptContext& m_context;
    int64_t m_splices;
    std::vector<int64_t> m_ids, m_own;
};

// Statements within others count their embedded variables from the same id, so there the name decides.
void BindEmbedded(ScriptStatement& statement, const CallVariables& slots, std::vector<std::string> names, bool inner) {
    // A nested statement that declares the same name hides the outer variable. Its place is
    // blanked, not removed, so that the others keep their positions.
    if (inner)
        for (const ScriptVariable& own : statement.EmbeddedVariables)
            std::ranges::replace(names, own.Name, std::string());
    ForEachOwnNode(statement, [&](ExprNode& node) {
        const auto position = size_t(GetVariableId(&node) - FirstEmbeddedVariable);
        if (position < names.size() && (!inner || EqualNoCase(node.value.text.View(), names[position])))
            slots.Bind(node, FirstEmbeddedVariable);
    });
    if (inner && statement.Original) BindEmbedded(*statement.Original, slots, names, true);
    for (ScriptBlock* block : {statement.ThenBlock.get(), statement.ElseBlock.get()})
        if (block)
            for (ScriptStatement& each : block->Statements) BindEmbedded(each, slots, names, true);
}

// To tell something takes about as long as to handle as many bytes.
void PayForNews(ScriptContext& context) {
    // The new count replaces toldBytes, so that nothing is charged twice: going from 1000 to 1600,
    // 600 are news. Where the context may not tell that much, SIZE_MAX is asked for, which no
    // budget can grant, and the pass ends.
    const size_t told = CountToldBytes(), news = told - std::exchange(ScriptRuntime.toldBytes, told);
    if (news > 0) MayScriptHandle(context.MayTell(news) ? news : SIZE_MAX);
}

// Runs a statement that is due. Its embedded variables first move into slots of the context, so
// that its own nodes and those of nested blocks find them by id while it runs.
ScriptFlow Execute(ScriptStatement& statement, ScriptContext& context) {
    statement.TriggerState = ScriptStatement::Triggered;
    ScopedValue nothingMatched(ScriptRuntime.embedded, nullptr);
    CallVariables embedded(context);
    if (!statement.EmbeddedVariables.empty()) {
        std::vector<std::string> names;
        for (ScriptVariable& variable : std::exchange(statement.EmbeddedVariables, {})) {
            names.push_back(variable.Name);
            embedded.Add(std::move(variable));
        }
        BindEmbedded(statement, embedded, std::move(names), false);
    }
    ScriptFlow flow = ExecuteScriptEvent(statement);
    PayForNews(context);
    return flow;
}

// ---- Before a statement waits: it keeps the values that the variables of its block have now ----

bool IsChangeOfSet(const ExprNode& expression, int64_t id) {
    const ScriptVariable* variable = FindScriptVariable(id);
    if (!variable || variable->Type() != ScriptVariableType::Set) return false;
    // An addition may have the variable on either side, the others only on the left: s = {1} + s
    // changes s in place, s = {1} - s doesn't.
    if (expression.op == ExprOperator::Add && GetVariableId(expression.right.get()) == id) return true;
    const bool changes = expression.op == ExprOperator::Add || expression.op == ExprOperator::Subtract ||
                         expression.op == ExprOperator::Divide;
    return changes && GetVariableId(expression.left.get()) == id;
}

void Fold(ScriptValue& value) {
    if (!value.Expr) return;
    value.Expr->Simplify(true);
    if (const int region = value.GetRegion(); region >= 0) {
        value.Expr.reset();
        value.Index = value.PlayerIndex = region;
    }
}

// The subject of an assignment names the variable to change. Folded to a value, it would no longer
// give FoldParameters an id.
bool KeepsItsSubject(ScriptAction action) {
    using enum ScriptAction;
    return action == Throw || action == ThrowTo || action == Message || action == Assign || action == ForEach ||
           action == Select || action == Clear;
}

void FoldParameters(ScriptStatement& statement, const ScriptContext& context) {
    const bool calls = statement.Action == ScriptAction::Execute || statement.Action == ScriptAction::ExecuteFor;
    const int called = calls ? context.FindBlock(statement.Subject.Text.View()) : -1;
    const int64_t target = statement.Action == ScriptAction::Assign ? GetVariableId(statement.Subject.Expr.get()) : 0;
    for (size_t i = 0; i < statement.Params.size(); i++) {
        ScriptValue& value = statement.Params[i];
        // A reference has to stay a name, as EvaluateBlockArgument takes the variable's id from
        // it.
        if (called >= 0 && context.Blocks[called].TakesReference(i)) continue;
        // When a set changes in place, only the other operand is folded. With x at 5, s = s + x
        // becomes s = s + 5, and s is still the set as it stands when the statement runs.
        if (!value.Expr || !IsChangeOfSet(*value.Expr, target))
            Fold(value);
        else
            (GetVariableId(value.Expr->left.get()) == target ? value.Expr->right : value.Expr->left)->Simplify(true);
    }
}

void Fold(ScriptStatement& statement, const ScriptContext& context) {
    if (!KeepsItsSubject(statement.Action)) Fold(statement.Subject);
    FoldParameters(statement, context);
    // A While keeps its condition unfolded, because it has to see variables change from round to
    // round.
    ScriptCondition* branch = statement.Action == ScriptAction::While ? nullptr : statement.BranchCondition.get();
    for (ScriptCondition* condition : {&statement.Trigger, statement.DeleteWhen.get(), branch})
        if (condition) ForEachValue(*condition, [](ScriptValue& value) { Fold(value); });
    if (statement.Original) Fold(*statement.Original, context);
}

void PrepareToWait(ScriptStatement& statement, const ScriptContext& context) {
    statement.Prepared = true;
    ScopedValue busy(statement.Busy, true);
    Fold(statement, context);
    const int64_t now = GetCurrentWorld()->tick;
    ScopedValue embedded(ScriptRuntime.embedded, &statement.EmbeddedVariables);
    // Kept in a variable so that DeleteWhen can stand in front of the || below; behind it, its
    // timers would be skipped whenever the trigger had started one.
    const bool started = statement.Trigger.StartTimers(now);
    // What it had of a block was bound before anybody heard of it, so the clocks alone are news.
    if ((statement.DeleteWhen && statement.DeleteWhen->StartTimers(now)) || started) statement.MarkChanged();
}

// ---- Running a list ----

ScriptFlow Step(ScriptStatement& statement, ScriptContext& context) {
    // A triggered statement runs. One that needs an event stays in the list and is prepared at its
    // first visit. One that can be polled is answered now and ends through Reset even if the
    // answer is no, so a false condition isn't asked again in the next pass.
    bool due = statement.TriggerState == ScriptStatement::Triggered;
    if (!due && !statement.Trigger.IsPollable()) {
        if (!statement.Prepared) PrepareToWait(statement, context);
        return {};
    }
    if (statement.TriggerState == ScriptStatement::Waiting) due = Poll(statement.Trigger, statement);
    ScriptFlow flow = due ? Execute(statement, context) : ScriptFlow();
    statement.Reset();
    return flow;
}

// With 300'000 calls left in the pass, the next statement gets 300'000 instead of a million.
void RenewCalls() { ScriptRuntime.callsLeft = std::min(MostCallsOfAStatement, ScriptRuntime.callsLeftInPass); }

ScriptFlow RunStatements(StatementList& statements, ScriptContext& context) {
    ScopedValue place(context.Current, {&statements, statements.begin()});
    // Statements added at the back while the list runs are visited too, so the visits need a
    // limit: 1005 for a list of 5.
    size_t stepsLeft = statements.size() + MostRearmedInAPass;
    for (auto next = statements.begin(); next != statements.end() && stepsLeft-- > 0;) {
        context.Current.statement = next++;
        ScriptStatement& statement = *context.Current.statement;
        if (statement.IsDead() || !context.Applies(statement)) continue;
        // Only statements at the top get new calls. Those in a called block use up what the
        // calling statement has left, or recursion would renew its own limit.
        if (ScriptRuntime.callDepth == 0) {
            if (ScriptRuntime.callsLeftInPass <= 0) break;  // the rest waits for the next pass
            RenewCalls();
        }
        ScriptFlow flow = Step(statement, context);
        if (flow.kind == ScriptFlow::Next) continue;
        // Break and Return also end the statements behind this one, even those waiting for an
        // event. Those before it that still wait are kept.
        std::for_each(next, statements.end(), [](ScriptStatement& following) { following.Reset(); });
        return flow;
    }
    return {};
}

const char* StackPlace() { return static_cast<const char*>(__builtin_frame_address(0)); }

bool MayCall(const ScriptBlock& block) {
    // Once callsLeft is 0, further calls are refused without another warning.
    if (AreScriptCallsUsedUp()) return false;
    ScriptRuntime.callsLeftInPass--;
    const bool hasStack = ScriptRuntime.stackStart - StackPlace() < MostStackBytes;
    // The depth counts calls already open: with 199 open one more is allowed, with 200 it isn't.
    if (--ScriptRuntime.callsLeft > 0 && ScriptRuntime.callDepth < DeepestCall && hasStack) return true;
    ScriptRuntime.callsLeft = 0;  // the whole statement ends here
    ScriptRuntime.context->TimesCutShort++;
    LogWarning("The script of player %d doesn't come to an end in the block %s, and is cut short\n", GetScriptPlayer(),
               block.Name.c_str());
    return false;
}

// Parameters come first and locals follow, in the order that Bind counts from the base: after 2
// parameters, the first local has position 2. A reference shares the caller's slot, so changes
// reach the caller. A parameter without an argument keeps its declared value.
void AddBlockVariables(CallVariables& variables, const ScriptBlock& block, std::span<const BlockArgument> arguments) {
    for (size_t i = 0; i < block.Parameters.size(); i++) {
        if (i < arguments.size() && arguments[i].variable) {
            variables.Share(arguments[i].variable);
            continue;
        }
        ScriptVariable parameter = block.Parameters[i];
        if (i < arguments.size()) parameter.Assign(arguments[i].value);
        variables.Add(std::move(parameter));
    }
    for (const ScriptVariable& local : block.Defines) variables.Add(local);
}

}  // namespace

ScriptScope::ScriptScope(ScriptContext& context)
    : m_context(context), m_outer(std::exchange(ScriptRuntime.context, &context)) {
    // Nested scopes must not refill the limits, or scripts that enter one another could go on
    // without end. RenewCalls comes last because it reads callsLeftInPass.
    if (!m_outer) {
        ScriptRuntime.callsLeftInPass = MostCallsInAPass;
        ScriptRuntime.bytesLeftInPass = MostBytesInAPass;
        ScriptRuntime.stackStart = StackPlace();
        ScriptRuntime.toldBytes = CountToldBytes();
        RenewCalls();
    }
    context.Activity++;
}

ScriptScope::~ScriptScope() {
    // Only the last exit from a context sends its changes. PayForNews follows the sending, and has
    // to run while this context is still current, as MayScriptHandle charges the current one.
    if (--m_context.Activity == 0) {
        m_context.EndIfHopeless();
        m_context.SendStateChanges();
        PayForNews(m_context);
    }
    ScriptRuntime.context = m_outer;
    // Behind the news of the script, so that the pause can't come before the statement that asked for it.
    if (!m_outer && std::exchange(ScriptRuntime.pauseWanted, false)) RequestPause(false);
}

void ScriptContext::Run() {
    ScriptScope scope(*this);
    RunStatements(Statements, *this);
}

BlockCaller BlockCaller::Of(const ScriptStatement& statement) {
    return {statement.ForAI, statement.ForPlayer, statement.AggressorUID, statement.AggressorPlayer};
}

BlockArgument EvaluateBlockArgument(const ExprNode& argument, const ScriptBlock& block, size_t position) {
    const int64_t id = GetVariableId(&argument);
    // An argument goes by reference only if it names a variable of the context. Something like x +
    // 1 goes by value even where a reference is taken.
    if (block.TakesReference(position) && ScriptRuntime.context->Variables.Find(id)) return {{}, id};
    return {argument.Evaluate()};
}

// Runs a block with slots of its own for parameters and locals. A refused call gives a flow of
// kind Next, so the caller goes on with its next statement.
ScriptFlow CallScriptBlock(const ScriptBlock& block, std::span<const BlockArgument> arguments,
                           const BlockCaller& caller) {
    if (!MayCall(block)) return {};
    ScopedValue depth(ScriptRuntime.callDepth, ScriptRuntime.callDepth + 1);
    ScopedValue nothingMatched(ScriptRuntime.embedded, nullptr);
    ScriptContext& context = *ScriptRuntime.context;
    CallVariables variables(context);
    AddBlockVariables(variables, block, arguments);

    // Bind writes the slots of this call into the nodes, and a recursive call needs other slots,
    // so the block itself must stay unbound.
    StatementList statements = block.Statements;
    size_t steps = 0;
    ForEachNode(statements, [&](ExprNode& node) { variables.Bind(node, block.VariableBase), steps++; });
    if (!MayScriptHandle(steps * BytesOfAStep)) return {};
    for (ScriptStatement& statement : statements) {
        statement.ForAI = caller.ForAI;
        statement.ForPlayer = caller.ForPlayer;
        statement.ResolveNames(context.Player);
        // Statements with a trigger wait for their own event; the others are due at once and take
        // over the caller's aggressor.
        if (!statement.Trigger.IsEmpty()) continue;
        statement.TriggerState = ScriptStatement::Triggered;
        statement.AggressorUID = caller.AggressorUID;
        statement.AggressorPlayer = caller.AggressorPlayer;
    }

    context.CallLists.push_back(&statements);
    ScriptFlow flow = RunStatements(statements, context);
    // The pointer to this local list has to be gone before the list is moved away. `variables` is
    // destroyed after Splice, so its destructor sees whether the count of splices changed.
    context.CallLists.pop_back();
    statements.remove_if([](const ScriptStatement& statement) { return statement.IsDead(); });
    context.Splice(std::move(statements));
    return flow;
}

bool MayScriptHandle(size_t bytes) {
    ScriptContext* context = ScriptRuntime.context;
    if (!context) return true;  // while it is read, its file sets the measure
    // Strictly less, so that spending never brings the budget to 0, which marks a pass that was
    // cut short. With 100 bytes left, 99 are granted and leave 1, while 100 end the pass.
    if (bytes < ScriptRuntime.bytesLeftInPass) {
        ScriptRuntime.bytesLeftInPass -= bytes;
        context->BytesHandled += bytes;
        return true;
    }
    if (ScriptRuntime.bytesLeftInPass > 0) {
        LogWarning("The script of player %d handles more than %d MB of texts and sets at once, and is cut short\n",
                   GetScriptPlayer(), int(MostBytesInAPass >> 20));
        context->TimesCutShort++;
    }
    ScriptRuntime.callsLeft = ScriptRuntime.callsLeftInPass = 0;
    ScriptRuntime.bytesLeftInPass = 0;  // who sees this keeps the old value
    return false;
}

// ---- Variables ----

ScriptVariable* FindScriptVariable(int64_t id) {
    if (!IsEmbeddedVariable(id)) return ScriptRuntime.context ? ScriptRuntime.context->Variables.Find(id) : nullptr;
    // PrepareToWait points this at the list of its statement. Execute clears it, because the
    // variables are slots by then.
    std::vector<ScriptVariable>* embedded = ScriptRuntime.embedded;
    const int64_t position = id - FirstEmbeddedVariable;
    return embedded && position < std::ssize(*embedded) ? &(*embedded)[position] : nullptr;
}

void MarkScriptVariableChanged(int64_t id) {
    ScriptContext* context = ScriptRuntime.context;
    if (context && context->Variables.Find(id)) context->Variables.MarkChanged(id);
}

void AssignScriptVariable(int64_t id, ExprValue value) {
    if (ScriptRuntime.bytesLeftInPass == 0) return;  // it was cut short
    if (ScriptVariable* variable = FindScriptVariable(id)) variable->Assign(std::move(value));
    MarkScriptVariableChanged(id);
}

// A set that is added to or taken from changes in its place: "-" takes one element for each, "/" all that are equal.
void AssignScriptVariable(int64_t id, const ExprNode& expression) {
    if (!IsChangeOfSet(expression, id)) return AssignScriptVariable(id, expression.Evaluate());
    const bool inFront = GetVariableId(expression.left.get()) != id;
    // Evaluated into a separate value before the set is touched, so s = s + s turns {1, 2} into
    // {1, 2, 1, 2}.
    ExprValue others = (inFront ? expression.left : expression.right)->EvaluateSet();
    if (ScriptRuntime.bytesLeftInPass == 0) return;
    ExprValue& set = FindScriptVariable(id)->Value;
    if (expression.op == ExprOperator::Add) {
        const auto had = std::ssize(set.elements);
        for (ExprValue& element : others.elements) AppendToSet(set, std::move(element));
        // The new elements were appended and now turn to the front: {1, 2} with 3 before it goes
        // through {1, 2, 3} to {3, 1, 2}.
        if (inFront) std::ranges::rotate(set.elements, set.elements.begin() + had);
    } else {
        RemoveFromSet(set, others, expression.op == ExprOperator::Subtract);
    }
    MarkScriptVariableChanged(id);
}
