/*
 * Reads conditions and statements by recursive descent into ScriptCondition and ScriptStatement
 * trees. ReadStatement takes the parts in a fixed order: embedded declarations, trigger, action,
 * DELETE WHEN, then the progress and original form of a saved statement. ReadAction picks a reader
 * by keyword; plain phrases are driven by the clause tables through ReadClauses, and what is no
 * keyword is tried as an assignment or a call. An error does not unwind: readers still return
 * something, and steps that must not go on ask Failed first. Depth, brackets and the current
 * statement are members that ScopedValue restores on the way out.
 */
#include <algorithm>
#include <utility>

#include "script/builtins.h"
#include "script/scoped_value.h"
#include "script/script_reader.h"

using enum ScriptValueKind;

namespace {

constexpr int StatementDeepestNesting = 100;  // of conditions and blocks together
constexpr int MostBrackets = 250;             // a saved game has more of them than the author wrote
constexpr size_t MaxParameters = 64;
constexpr size_t MaxThrownValues = 2;

struct AssignmentOperator {
    const char* text;
    ExprOperator op;
    // The operator has no right side in the script; ReadAssignment supplies the constant 1.
    bool byOne = false;
};
// Operand marks plain replacement; with the other operators the old value takes part in the new
// one.
constexpr AssignmentOperator AssignmentOperators[] = {
    {"=", ExprOperator::Operand},    {"+=", ExprOperator::Add},
    {"-=", ExprOperator::Subtract},  {"*=", ExprOperator::Multiply},
    {"/=", ExprOperator::Divide},    {"%=", ExprOperator::Modulo},
    {"++", ExprOperator::Add, true}, {"--", ExprOperator::Subtract, true},
};

const AssignmentOperator* ReadAssignmentOperator(Parser& parser) {
    // Elsewhere '%' counts as blank and would be skipped, so it becomes a character of its own
    // just for this read.
    parser.SetCharacterClass('%', Parser::Single);
    std::string text(1, parser.ReadChar());
    parser.SetCharacterClass('%', Parser::Blank);
    // A lone "=" is complete, and taking another character would eat into the value. Anything else
    // needs a second one: "+" becomes "+=" or "++".
    if (text != "=") text += parser.TakeChar();
    parser.Commit();
    auto found = std::ranges::find(AssignmentOperators, text, &AssignmentOperator::text);
    return found == std::end(AssignmentOperators) ? nullptr : found;
}

ScriptCondition MakeLeaf(ScriptEventType type, ScriptValue first = {}) {
    ScriptCondition leaf;
    leaf.EventType = type;
    leaf.Params[0] = std::move(first);
    return leaf;
}

// Fills the left side only. ReadCondition adds the right one, and NOT goes without.
ScriptCondition Join(ScriptConditionOp op, ScriptCondition left) {
    ScriptCondition node;
    node.Op = op;
    node.Left = MakeDeep<ScriptCondition>(std::move(left));
    return node;
}

// Each level of nesting raises the base by 1,000,000,000: a block at base 0 gives its inner block
// 1,000,000,000, and a block within that gets 2,000,000,000. Ids of an inner block thus differ
// from those of the block around it.
DeepPtr<ScriptBlock> MakeInnerBlock(int64_t base) {
    auto block = MakeDeep<ScriptBlock>();
    block->VariableBase = base + BlockVariableBase;
    return block;
}

// A subject without an expression counts as Undefined, and so names no types.
bool NamesUnitTypes(const ScriptValue& subject) {
    const ScriptVariableType type = subject.Expr ? subject.Expr->GetType() : ScriptVariableType::Undefined;
    return type == ScriptVariableType::String || type == ScriptVariableType::Set;
}

}  // namespace

// Walks a phrase clause by clause, in order. `given` carries over from one clause to the next, so
// an AfterGiven clause is tried only if the one right before it was there.
void ScriptReader::ReadClauses(std::span<const Clause> clauses, ScriptValue& subject,
                               std::vector<ScriptValue>& params) {
    bool given = false;
    for (const Clause& clause : clauses) {
        const bool possible = clause.presence == Clause::AfterGiven      ? given
                              : clause.presence == Clause::AfterAnything ? params[0].Is(Anything)
                                                                         : true;
        if (clause.presence == Clause::Required) ExpectWords(clause.words);
        given = clause.presence == Clause::Required || (possible && TryWords(clause.words));
        // Options are added to the subject's Bits. A later clause that stores a subject would
        // replace the whole value and lose them, so options belong behind it.
        if (clause.operand == Operand::Option && given) subject.Bits |= clause.option;
        // Nothing to store: bare words, an option that is already in Bits, or a missing clause
        // without a default.
        if (clause.operand == Operand::None || clause.operand == Operand::Option || (!given && clause.absent == None))
            continue;
        // A missing clause stores its default kind. A mark stores a kind without reading further,
        // with Bits 1 for IntegerValue and 0 for the others.
        ScriptValue value = !given                            ? ScriptValue(clause.absent)
                            : clause.operand == Operand::Mark ? ScriptValue(clause.given, clause.given == IntegerValue)
                                                              : ReadOperand(clause.operand);
        // Slots that were passed over become None: a value for slot 2 of an empty list makes it
        // three long.
        if (clause.slot >= std::ssize(params)) params.resize(clause.slot + 1);
        (clause.slot == Clause::Subject ? subject : params[clause.slot]) = std::move(value);
    }
}

// ---- Conditions ----

bool ScriptReader::Deepen(int& depth, int limit) {
    // Counts up only; the caller restores the depth. With a limit of 100, level 101 is the error.
    // An earlier error also gives false, so that recursion ends without a second message.
    if (++depth > limit && !Failed()) Error("the script is nested too deeply\n");
    return !Failed();
}

// Operators have no precedence: each takes all that follows as its right operand.
ScriptCondition ScriptReader::ReadCondition(Test test) {
    ScopedValue restore(m_depth, m_depth);
    // NOT takes the whole rest as well: NOT a AND b is read as NOT (a AND b).
    if (TryWords("NOT"))
        return Deepen(m_depth, StatementDeepestNesting) ? Join(ScriptConditionOp::Not, ReadCondition(test))
                                                        : ScriptCondition();
    ScriptCondition term = ReadTerm(test);
    for (ScriptConditionOp op : {ScriptConditionOp::And, ScriptConditionOp::Or, ScriptConditionOp::Then}) {
        // a AND b OR c becomes a AND (b OR c). Each operator costs one level, so a long chain
        // without brackets reaches the limit too.
        if (!TryWords(ConditionOperatorNames[size_t(op)]) || !Deepen(m_depth, StatementDeepestNesting)) continue;
        ScriptCondition node = Join(op, std::move(term));
        node.Right = MakeDeep<ScriptCondition>(ReadCondition(test));
        return node;
    }
    return term;
}

ScriptCondition ScriptReader::ReadTerm(Test test) {
    const int flags = test == Test::Boolean ? Parser::BooleanExpression : Parser::CoerceToBoolean;
    // An expression may itself begin with a bracket, so it is tried first; a bracket found after
    // that groups conditions.
    if (std::unique_ptr<ExprNode> expression = TryExpression(flags)) {
        ScriptCondition leaf = MakeLeaf(ScriptEventCustomBool, ScriptValue::OfExpression(std::move(expression)));
        // The expression already fills the first clause of the phrase, so reading goes on at
        // clause 1.
        ReadLeafClauses(leaf, 1);
        return leaf;
    }
    if (m_parser->MatchChar('(')) {
        // Brackets leave no node in the tree, so they are counted apart from m_depth and may go
        // deeper.
        ScopedValue restore(m_brackets, m_brackets);
        if (!Deepen(m_brackets, MostBrackets)) return {};
        ScriptCondition inner = ReadCondition(test);
        if (!Failed()) m_parser->ExpectChar(')');
        return inner;
    }
    if (test == Test::Required) Error("expected expression\n");
    return ReadEventLeaf();
}

ScriptCondition ScriptReader::ReadEventLeaf() {
    // The word is only looked at. One that names no event stays unread, for the clauses of a
    // custom event.
    ScriptCondition leaf = MakeLeaf(FindEventType(m_parser->NextWord()));
    if (leaf.EventType == ScriptEventTypeCount)
        leaf.EventType = ScriptEventCustom;
    else
        m_parser->SkipWord();

    // Counts the clauses that are read by hand below, so that ReadLeafClauses starts behind them.
    size_t clausesRead = 0;
    // Types from ScriptSortAscending on can't be written as events; ReadSelect makes its sort keys
    // itself.
    if (leaf.EventType >= ScriptSortAscending) {
        Error("unknown event\n");
    } else if (leaf.EventType == ScriptEventLaunched && TryWords("HOSTED")) {
        leaf.EventType = ScriptEventLaunchedHosted;
    } else if (leaf.EventType == ScriptEventCustomBool) {
        leaf.Params[clausesRead++] = ScriptValue::OfExpression(TryExpression(Parser::BooleanExpression));
        if (!leaf.Params[0].Expr) Error("error reading event expression\n");
    } else if (leaf.EventType == ScriptEventDestroyed) {
        // INACTIVE stands before the unit and OF behind it. Either one changes the event type,
        // which must be settled before ReadLeafClauses looks up the phrase.
        const bool inactive = TryWords("INACTIVE");
        leaf.Params[clausesRead++] = ReadOperand(Operand::Unit);
        const bool ofFaction = m_parser->MatchKeyword("OF", false);
        if (inactive && ofFaction) Error("DESTROYED INACTIVE ... OF cannot be used, replaced by DESTROYED ENEMY\n");
        if (inactive || ofFaction) leaf.EventType = ofFaction ? ScriptEventDestroyedOf : ScriptEventDestroyedInactive;
    }
    ReadLeafClauses(leaf, clausesRead);
    return leaf;
}

// The parameters go through a vector because ReadClauses may lengthen its list. An event's phrase
// must still keep to the slots that Params has, or moving them back would run past its end. Events
// have no subject, so that one is thrown away.
void ScriptReader::ReadLeafClauses(ScriptCondition& leaf, size_t first) {
    ScriptValue noSubject;
    std::vector<ScriptValue> params(leaf.Params.begin(), leaf.Params.end());
    ReadClauses(std::span(GetEventPhrase(leaf.EventType).clauses).subspan(first), noSubject, params);
    std::ranges::move(params, leaf.Params.begin());
}

// ---- Statements ----

bool ScriptReader::ReadStatement(ScriptStatement& statement, int64_t base) {
    // Statements nest through their blocks; these restore the outer statement's state on every way
    // out.
    ScopedValue current(m_statement, &statement);
    ScopedValue declarations(m_declarations, Declarations::Allowed);
    ScopedValue depth(m_depth, m_depth);
    if (!Deepen(m_depth, StatementDeepestNesting)) return false;
    // Pushed after the depth test, whose return needs no pop. From here on there is a single way
    // out, through pop_back.
    m_scopes.push_back({FirstEmbeddedVariable, &statement.EmbeddedVariables});
    // One word is read ahead so that Source is taken at this statement, then given back for normal
    // reading.
    m_parser->ReadWord();
    statement.Source = Source();
    m_parser->Rewind();

    ReadEmbeddedDeclarations(statement);
    bool each = false;
    if (m_parser->MatchKeyword("ON")) {
        each = TryWords("EACH");
        statement.Trigger = ReadCondition(Test::Boolean);
    }
    // The trigger may still declare variables; the action and DELETE WHEN may not.
    m_declarations = Declarations::NotHere;
    const bool known = !Failed() && ReadAction(statement, base);
    if (known && !Failed()) {
        if (TryWords("DELETE WHEN")) statement.DeleteWhen = MakeDeep<ScriptCondition>(ReadCondition(Test::Boolean));
        // Copied before ReadProgress, so that the original of an EACH statement does not take over
        // how far a saved one had come.
        if (each) statement.Original = MakeDeep<ScriptStatement>(statement);
        ReadProgress(statement);
        ReadOriginal(statement);
    }
    m_scopes.pop_back();
    return known;
}

void ScriptReader::ReadEmbeddedDeclarations(ScriptStatement& statement) {
    while (!Failed() && TryWords("EMBEDDED")) {
        ScriptVariable variable;
        if (ReadConstantDeclaration(variable))
            DeclareEmbeddedVariable(std::move(variable));
        else
            ReportParseErrorText(FormatText("Error in EMBEDDED statement %s\n", m_parser->Place()));
    }
    if (!statement.EmbeddedVariables.empty()) m_declarations = Declarations::Mixed;
}

bool ScriptReader::ReadAction(ScriptStatement& statement, int64_t base) {
    TryWords("ACTION");
    // The unit stands before the action's name, so it is read before anyone knows whether the
    // action wants one; it is cleared below if not.
    if (TryWords("UNIT|UNITS")) statement.Subject = ReadUnitId("unit ID or variable expected\n");
    statement.Action = FindAction(m_parser->NextWord());
    if (statement.Action == ScriptAction::Count) return ReadAssignmentOrCall(statement);
    m_parser->SkipWord();
    if (!IsUnitAction(statement.Action)) statement.Subject = {};
    // Changed before ReadOperands, which therefore reads by the phrase of Nothing.
    if (statement.IsDead()) statement.Action = ScriptAction::Nothing;
    ReadOperands(statement, base);
    if (std::max(statement.Params.size(), statement.SelectNodes.size()) > MaxParameters)
        Error("too many parameters (max %d allowed)\n", MaxParameters);
    return true;
}

// Actions with a grammar of their own return from the switch. Those that break out of it are read
// by their clause table.
void ScriptReader::ReadOperands(ScriptStatement& statement, int64_t base) {
    auto readSubject = [&](const char* name) {
        statement.Subject = ReadExpression(FormatText("%s statement must be followed by expression\n", name).c_str());
    };
    switch (statement.Action) {
        case ScriptAction::Execute:
            return ReadExecute(statement);
        case ScriptAction::Throw:
            return ReadThrow(statement);
        case ScriptAction::Message:
            return ReadMessage(statement);
        case ScriptAction::Suspend:
        case ScriptAction::Resume:
            return ReadSuspend(statement);
        case ScriptAction::AutoAttack:
            // The first parameter is 1, or 0 after DISABLE; units come behind it.
            statement.Params.push_back(ScriptValue::OfInteger(!TryWords("DISABLE")));
            return ReadUnitsOfFaction(statement, true);
        case ScriptAction::If:
        case ScriptAction::While:
            return ReadBranch(statement, base);
        case ScriptAction::ForEach:
            return ReadForEach(statement, base);
        case ScriptAction::Select:
            return ReadSelect(statement);
        case ScriptAction::Return:
            return readSubject("return");
        case ScriptAction::SetGameSpeed:
            return readSubject("SetGameSpeed");
        case ScriptAction::Invasion:
        case ScriptAction::Defend:
            // Without CANCEL the ordinary phrase of the action follows.
            if (!TryKind(Cancel)) break;
            statement.Subject = Cancel;
            return;
        default:
            break;
    }
    ReadClauses(GetActionPhrase(statement.Action).clauses, statement.Subject, statement.Params);
    if (statement.Action == ScriptAction::WeaponSwitch && statement.Params.size() > 2 &&
        !NamesUnitTypes(statement.Subject))
        Error("UNIT WEAPON_SWITCH BY DEFAULT requires unit_type or unit_type set as the Unit parameter\n");
}

void ScriptReader::ReadExecute(ScriptStatement& statement) {
    if (!TryQuoted(TryKind(FileName) ? FileName : StringValue, statement.Subject) || statement.Subject.Text.Empty())
        Error("expected function name in quota after Execute\n");
    if (m_parser->MatchChar('(')) {
        while (std::unique_ptr<ExprNode> argument = TryExpression()) {
            statement.Params.push_back(ScriptValue::OfExpression(std::move(argument)));
            if (!m_parser->MatchChar(',')) break;
        }
        m_parser->MatchChar(')');
    }
    if (!TryWords("FOR")) return;
    // The faction goes behind the arguments: with two arguments it is Params[2].
    statement.Action = ScriptAction::ExecuteFor;
    statement.Params.push_back(ReadOperand(Operand::Faction));
}

void ScriptReader::ReadThrow(ScriptStatement& statement) {
    statement.Subject = ReadExpression();
    while (TryWords("PARM")) statement.Params.push_back(ReadExpression());
    // Tested before the receiver is added, so a THROW with two values and a receiver ends up with
    // three parameters.
    if (statement.Params.size() > MaxThrownValues) Error("too many parameters for THROW (max 2 allowed)\n");
    const bool globally = TryKind(Globally);
    if (!globally && !TryWords("TO")) return;
    statement.Action = ScriptAction::ThrowTo;
    statement.Params.push_back(globally ? Globally : ReadOperand(Operand::Faction));
}

void ScriptReader::ReadMessage(ScriptStatement& statement) {
    if (TryWords("CLEAR")) return;
    statement.Subject = ReadExpression();
    // Options may come in any order, and each is told by its kind, not by its position. The first
    // word that is none of them ends the message.
    for (std::vector<ScriptValue>& options = statement.Params;;) {
        if (TryKind(Dim))
            options.emplace_back(Dim);
        else if (TryKind(NoOK))
            options.emplace_back(NoOK);
        else if (TryKind(Portrait))
            options.push_back(ReadExpression("expected portrait name\n", Portrait));
        else if (TryKind(WindowPosition))
            options.push_back(ReadRow(WindowPosition, WindowPositionNames, "expected window position\n"));
        else if (TryKind(Justification))
            options.push_back(ReadRow(Justification, JustificationNames, "expected text justification type\n"));
        else
            return;
    }
}

// The first parameter tells the two forms apart: AI stores units there, while a single activity
// stores its own kind and takes no units.
void ScriptReader::ReadSuspend(ScriptStatement& statement) {
    if (TryWords("AI")) return ReadUnitsOfFaction(statement, true);
    for (ScriptValueKind activity : {Production, Science, Espionage, Diplomacy, Transport}) {
        if (!TryKind(activity)) continue;
        statement.Params.emplace_back(activity);
        return ReadUnitsOfFaction(statement, false);
    }
    Error("expected AI, PRODUCTION, SCIENCE, ESPIONAGE, TRANSPORT or DIPLOMACY\n");
}

// [FOR units] [OF faction]. Without OF, a quoted name behind FOR is a player's.
void ScriptReader::ReadUnitsOfFaction(ScriptStatement& statement, bool withUnits) {
    const ScriptValue units = withUnits && TryWords("FOR") ? ReadOperand(Operand::Unit) : Anything;
    const bool ofFaction = TryWords("OF");
    // The name moves into the subject and no units are stored. With OF, the name stays a city's
    // and the faction becomes the subject.
    if (!ofFaction && units.Is(CityName)) {
        statement.Subject = ScriptValue::OfText(PlayerName, units.Text.View());
        return;
    }
    statement.Subject = ofFaction ? ReadOperand(Operand::Faction) : Me;
    if (withUnits) statement.Params.push_back(units);
}

// Both blocks get the same base, since they lie side by side and not within each other. ElseBlock
// stays null without an ELSE.
void ScriptReader::ReadBranch(ScriptStatement& statement, int64_t base) {
    statement.BranchCondition = MakeDeep<ScriptCondition>(ReadCondition(Test::AnyValue));
    statement.ThenBlock = MakeInnerBlock(base);
    if (ReadBlockBody(*statement.ThenBlock, statement.Action == ScriptAction::If) || !TryWords("ELSE")) return;
    statement.ElseBlock = MakeInnerBlock(base);
    ReadBlockBody(*statement.ElseBlock, false);
}

void ScriptReader::ReadForEach(ScriptStatement& statement, int64_t base) {
    // Made before the loop variable is read, because a declared variable takes its id from this
    // block's base.
    statement.ThenBlock = MakeInnerBlock(base);
    ScriptBlock& body = *statement.ThenBlock;
    ScriptVariable declared = ReadDeclaration(nullptr);
    // Without a type in front, the loop runs over a variable that exists already.
    if (declared.Type() == ScriptVariableType::Undefined) {
        statement.Subject = ReadVariableReference();
    } else {
        statement.Subject = ScriptValue::OfExpression(MakeVariableReference(declared.Name, body.VariableBase));
        // Must precede ReadBlockBody, so that the statements inside can find the variable.
        body.Parameters.push_back(declared);
    }
    ExpectWords("IN");
    statement.Params.push_back(ReadExpression("set expression expected in FOR EACH statement\n"));
    // The declared type is kept as a number; Undefined here means that the variable was not
    // declared by the loop.
    statement.Params.push_back(ScriptValue::OfInteger(int(declared.Type())));
    ReadBlockBody(body, false);
}

void ScriptReader::ReadSelect(ScriptStatement& statement) {
    std::vector<ScriptValue>& sources = statement.Params;
    if (TryWords("CITIES|CITY")) sources.emplace_back(CityValue);
    if (TryWords("UNITS")) sources.emplace_back(TryWords("INACTIVE") ? AllUnitType : UnitValue);
    // Tried on both sides of UNITS, so either order is accepted, and the sources are stored as
    // written.
    if (TryWords("CITIES|CITY")) sources.emplace_back(CityValue);
    if (TryWords("TECHS|TECHNOLOGIES")) {
        if (!sources.empty()) Error("SELECT UNITS or CITIES is not compatible with TECHS specifier\n");
        sources.emplace_back(TechnologyValue);
    }
    if (sources.empty()) Error("SELECT statement must have UNITS, CITIES or TECHS specifier\n");

    // Holds for the filter and the sort keys; it must be off again before INTO, whose target is an
    // ordinary variable.
    m_inSelection = true;
    TryWords("WHERE");
    // The first node is the filter, and the sort keys follow it in order of weight. The word WHERE
    // may be left out, the condition may not.
    statement.SelectNodes.push_back(ReadCondition(Test::Required));
    for (bool key = TryWords("ORDER|SORT|SORTING [BY]"); key && !Failed(); key = TryWords("THEN")) {
        ScriptValue value = ReadExpression("expected expression after SORT BY\n");
        const bool descending = TryWords("DESC|DESCENDING");
        // Ascending is the default, so the word is merely skipped.
        if (!descending) TryWords("ASC|ASCENDING");
        statement.SelectNodes.push_back(MakeLeaf(descending ? ScriptSortDescending : ScriptSortAscending, value));
    }
    m_inSelection = false;
    TryWords("INTO");
    statement.Subject = ReadVariableReference();
}

bool ScriptReader::ReadAssignmentOrCall(ScriptStatement& statement) {
    // These words belong to the block around; false says that no statement begins here.
    if (m_parser->MatchKeyword("END", false) || m_parser->MatchKeyword("ELSE", false)) return false;
    std::unique_ptr<ExprNode> first = TryExpression();
    if (!first) return false;
    // Drops a unit that ReadAction may have read in front.
    statement.Subject = {};
    statement.Action = ScriptAction::Assign;
    ExprValue& operand = first->value;
    if (operand.type == ScriptVariableType::Name) return ReadAssignment(statement, std::move(first));
    if (operand.type != ScriptVariableType::Call) {
        Error("Unexpected ident found\n");
    } else if (IsBuiltinFunction(operand.integer - 1)) {
        statement.Params.push_back(ScriptValue::OfExpression(std::move(first)));
    } else {
        // Takes the same shape as a written EXECUTE: the function's name as subject, its arguments
        // as parameters.
        statement.Action = ScriptAction::Execute;
        statement.Subject = ScriptValue::OfText(StringValue, operand.text.View());
        for (auto& argument : first->arguments)
            statement.Params.push_back(ScriptValue::OfExpression(std::move(argument)));
    }
    return true;
}

bool ScriptReader::ReadAssignment(ScriptStatement& statement, std::unique_ptr<ExprNode> target) {
    // Taken before the parser moves on, so that the message points at the target.
    const std::string source = Source();
    const AssignmentOperator* sign = ReadAssignmentOperator(*m_parser);
    if (!sign) {
        ReportParseErrorText(source + FormatText("Unexpected ident found: %s\n", target->Text()));
        return false;
    }
    std::unique_ptr<ExprNode> value = sign->byOne ? std::make_unique<ExprNode>(ExprValue::OfInt(1)) : TryExpression();
    if (!value) {
        Error("incorrect assignment\n");
        return false;
    }
    // x += 2 is kept as x = x + 2. The target is cloned, because the original becomes the subject.
    if (sign->op != ExprOperator::Operand)
        value = std::make_unique<ExprNode>(sign->op, target->Clone(), std::move(value));
    // Tested after joining, since the operator adds a level to what was read.
    if (value->IsTooDeep()) Error("%s\n", TooDeepExpression);
    statement.Subject = ScriptValue::OfExpression(std::move(target));
    statement.Params.push_back(ScriptValue::OfExpression(std::move(value)));
    return true;
}

// How far a saved statement had come.
void ScriptReader::ReadProgress(ScriptStatement& statement) {
    // The words come in this order, and an aggressor is looked for only behind "triggered": first
    // the unit's id, then the player.
    if (TryWords("checked_not_triggered")) statement.TriggerState = ScriptStatement::CheckedNotTriggered;
    if (!TryWords("triggered")) return;
    statement.TriggerState = ScriptStatement::Triggered;
    if (!TryWords("aggressor")) return;
    statement.AggressorUID = int32_t(ReadSignedInt());
    statement.AggressorPlayer = uint8_t(ReadSignedInt());
}

void ScriptReader::ReadOriginal(ScriptStatement& statement) {
    if (!TryWords("ORIGINAL")) return;
    // EACH has left a copy from before the progress was read. Any other statement is copied now,
    // with its progress already in it, so the copy must be set back to Waiting.
    if (!statement.Original) {
        statement.Original = MakeDeep<ScriptStatement>(statement);
        statement.Original->TriggerState = ScriptStatement::Waiting;
    }
    m_declarations = Declarations::NotInOriginal;
    // Only the parts that are written here replace those of the copy; the rest stays as in the
    // statement itself.
    if (TryWords("EVENT")) statement.Original->Trigger = ReadCondition(Test::Boolean);
    if (TryWords("DELETE")) statement.Original->DeleteWhen = MakeDeep<ScriptCondition>(ReadCondition(Test::Boolean));
}
