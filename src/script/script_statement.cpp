/*
 * Tests condition trees, starts their timers, ends statements, and walks through everything nested
 * in them. The walks build on each other: ForEachNode for a list goes through ForEachStatement and
 * ForEachOwnNode down to the single expression. Those with Own in their names stay within one
 * statement, while ForEachStatement also enters the original statement and both branches.
 */
#include "script/script_statement.h"

#include <algorithm>

// A single leaf that needs an event makes the whole tree wait for it. A leaf can be polled if it
// is empty or a custom condition given as an expression.
bool ScriptCondition::IsPollable() const {
    if (Op != ScriptConditionOp::Leaf) return Left->IsPollable() && (!Right || Right->IsPollable());
    return IsEmpty() || (EventType == ScriptEventCustomBool && Params[0].IsExpression());
}

bool ScriptCondition::StartTimers(int64_t now) {
    // Turns a span into a moment: 30 started at tick 100 becomes time 130. The changed type keeps
    // a second call from adding the tick again.
    if (EventType == ScriptEventTick) {
        EventType = ScriptEventTime;
        Params[0] = ScriptValue(ScriptValueKind::IntegerValue, uint64_t(Params[0].GetInteger()) + now);
        return true;
    }
    // The right side of a Then has to wait its turn: its timers stay unstarted until the left side
    // is empty.
    bool waits = Op == ScriptConditionOp::Then && !Left->IsEmpty();
    bool started = Left && Left->StartTimers(now);
    // Right stands before `started`, so its timers start even when the left side has started some.
    return (Right && !waits && Right->StartTimers(now)) || started;
}

bool ScriptCondition::Equals(const ScriptCondition* a, const ScriptCondition* b) {
    if (!a || !b) return a == b;
    return a->Op == b->Op && a->EventType == b->EventType &&
           std::ranges::equal(a->Params, b->Params, AreSameOperands) && Equals(a->Left.get(), b->Left.get()) &&
           Equals(a->Right.get(), b->Right.get());
}

const ScriptValue& ScriptStatement::Param(size_t index) const {
    static const ScriptValue none;
    return index < Params.size() ? Params[index] : none;
}

void ScriptStatement::MarkChanged() {
    // A state of New or one that has ended must not turn into Changed.
    if (State == Unchanged) State = Changed;
}

void ScriptStatement::Reset() {
    ScriptStatement dead;
    dead.Id = Id;
    // A New statement ends as EndedUnsent, and a second Reset keeps that apart from Ended.
    dead.State = State == New || State == EndedUnsent ? EndedUnsent : Ended;
    dead.TriggerState = Triggered;
    *this = std::move(dead);
}

void ScriptStatement::ResolveNames(int player) {
    ForEachStatement(*this, [player](ScriptStatement& statement) {
        ForEachOwnValue(statement, [&](ScriptValue& value) { value.ResolveNames(player, statement.Source.c_str()); });
        // Cleared only now, because each value of the statement needs it to resolve its names.
        statement.Source.Clear();
    });
}

// Children come before their parent, so a visitor that rewrites a node has already seen what is
// below it.
void ForEachNode(ExprNode& expression, const NodeVisitor& visit) {
    if (expression.left) ForEachNode(*expression.left, visit);
    if (expression.right) ForEachNode(*expression.right, visit);
    for (const auto& argument : expression.arguments) ForEachNode(*argument, visit);
    visit(expression);
}

void ForEachValue(ScriptCondition& condition, const ValueVisitor& visit) {
    for (ScriptValue& value : condition.Params) visit(value);
    if (condition.Left) ForEachValue(*condition.Left, visit);
    if (condition.Right) ForEachValue(*condition.Right, visit);
}

void ForEachOwnValue(ScriptStatement& statement, const ValueVisitor& visit) {
    for (ScriptCondition* condition : {&statement.Trigger, statement.DeleteWhen.get(), statement.BranchCondition.get()})
        if (condition) ForEachValue(*condition, visit);
    for (ScriptCondition& node : statement.SelectNodes) ForEachValue(node, visit);
    visit(statement.Subject);
    for (ScriptValue& value : statement.Params) visit(value);
}

void ForEachOwnNode(ScriptStatement& statement, const NodeVisitor& visit) {
    ForEachOwnValue(statement, [&](ScriptValue& value) {
        if (value.Expr) ForEachNode(*value.Expr, visit);
    });
}

void ForEachStatement(ScriptStatement& statement, const StatementVisitor& visit) {
    visit(statement);
    if (statement.Original) ForEachStatement(*statement.Original, visit);
    for (ScriptBlock* block : {statement.ThenBlock.get(), statement.ElseBlock.get()})
        if (block)
            for (ScriptStatement& inner : block->Statements) ForEachStatement(inner, visit);
}

void ForEachNode(StatementList& statements, const NodeVisitor& visit) {
    for (ScriptStatement& statement : statements)
        ForEachStatement(statement, [&](ScriptStatement& each) { ForEachOwnNode(each, visit); });
}

// Null and expressions that are more than a name give 0, which stands for no variable: x gives its
// id, x + 1 gives 0.
int64_t GetVariableId(const ExprNode* expression) {
    bool isName =
        expression && expression->op == ExprOperator::Operand && expression->value.type == ScriptVariableType::Name;
    return isName ? expression->value.integer : 0;
}

// The node carries both name and id: Bind goes by the id, but BindEmbedded also compares the name
// in nested statements.
std::unique_ptr<ExprNode> MakeVariableReference(std::string_view name, int64_t id) {
    auto node = std::make_unique<ExprNode>();
    node->value.type = ScriptVariableType::Name;
    node->value.text = name;
    node->value.integer = id;
    return node;
}
