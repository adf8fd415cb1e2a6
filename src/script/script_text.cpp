/*
 * Turns a script, with the progress of its statements and its variables, back into script
 * language. GetScriptText hands the script to a ScriptWriter, whose methods append to one string
 * from top to bottom: defines, blocks, statements, then the variable slots. A statement goes down
 * from WriteStatement through WriteOperands to its clauses and values, where ValueText spells the
 * value itself. Event and clause words come from the grammar's phrases, so a change there changes
 * what is written here. Pieces that go through Word end with a space, and code that appends to the
 * string directly has to allow for that.
 */
#include <algorithm>
#include <bit>
#include <utility>

#include "core/text/text.h"
#include "core/text/text_format.h"
#include "rules/units/unit_type.h"
#include "script/script_context.h"
#include "script/script_grammar.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/technology.h"

// A script in the words that its reader understands, in whatever state it is: for saved games.

using enum ScriptValueKind;

namespace {

std::string Quoted(std::string_view text) { return '"' + EscapeQuotedText(text) + '"'; }

// Joins the first spelling of each word that the grammar marks as written. When none is marked the
// result is empty, and Word then adds nothing, not even a space.
std::string Spelled(std::string_view words) {
    std::string text;
    for (const ClauseWord& word : SplitClauseWords(words))
        if (word.written) (text += text.empty() ? "" : " ") += word.spellings[0];
    return text;
}

// A row beyond the table falls back to row 0, so the table needs at least one name: row 9 of five
// names gives names[0].
std::string RowName(std::span<const char* const> names, uint64_t row) { return names[row < names.size() ? row : 0]; }

// A row beyond the table becomes a pair of quotes with nothing between them.
std::string CategoryName(const std::vector<WeaponCategory>& table, uint64_t row) {
    return Quoted(row < table.size() ? table[row].name : "");
}

// One name for each bit that is set, separated by commas. With no known bit set the braces stay
// empty.
std::string ClassList(const ScriptValue& value) {
    std::string list;
    auto add = [&](const std::string& name) { list += (list.empty() ? "" : ", ") + name; };
    if (value.Is(UnitClassSet)) {
        for (int unitClass = 0; unitClass < UnitClassCount; unitClass++)
            if (value.Bits & ClassBit(unitClass)) add(GetUnitClassName(unitClass));
    } else {
        // Names that cover several bits are passed over, or a class would be listed twice: once by
        // itself and once within its group. A value with two bits set gives the two single names.
        for (const WeaponClassName& name : GetWeaponClassNames())
            if (std::has_single_bit(name.bits) && value.Bits & name.bits) add(Spelled(name.words));
    }
    return "ANY {" + list + "}";
}

// Where a quoted name has a meaning of its own, an expression must not look like one. A number is written as what the
// reader makes of it.
std::string ExpressionText(const ScriptValue& value, Operand place) {
    // Without an expression there is still something to write: the name of the missing portrait
    // for a portrait, 0 for the rest.
    if (!value.Expr) return value.Is(Portrait) ? Quoted(MissingPortrait) : "0";
    const ExprValue& constant = value.Expr->value;
    // A constant integer in the place of a faction or target is a player's index. It is written as
    // that player's quoted Id, and as -1 when it lies outside 0 to PlayerCount - 1.
    bool namesPlayer = (place == Operand::Faction || place == Operand::Target) && value.Is(Expression) &&
                       value.Expr->IsConstant() && constant.type == ScriptVariableType::Int;
    if (namesPlayer)
        return constant.integer >= 0 && constant.integer < PlayerCount ? Quoted(PlayerTable[constant.integer].Id)
                                                                       : "-1";
    std::string text = value.Expr->Text();
    // Compares positions in the Operand enum, so the operands that take quoted names must stay
    // together from Unit to OneRegion. There an expression that begins with a quoted text gets
    // brackets: "a" + x becomes ("a" + x).
    bool takesNames = place >= Operand::Unit && place <= Operand::OneRegion;
    return takesNames && text.starts_with('"') ? "(" + text + ")" : text;
}

// What follows the words of the value's kind.
std::string ValueText(const ScriptValue& value, Operand place) {
    const std::string number = std::to_string(value.Index);
    switch (value.Kind) {
        case None:
            return place == Operand::Faction || place == Operand::Target ? "-1" : "";
        case PlayerName:
        case PlayerOrRegionName:
        case CityName:
        case RegionName:
        case StringValue:
        case FileName:
            return Quoted(value.Text.View());
        case GenevaCategory:
            return CategoryName(GenevaCategories, value.Bits);
        case AICategory:
            return CategoryName(AICategories, value.Bits);
        case AnyUnitType:
        case AllUnitType:
            return Quoted(value.UnitType ? value.UnitType->Name : "");
        case UnitClassSet:
        case Weapon:
            // The missile's name is used only while no class bit is set. With any bit set the
            // classes are listed instead.
            return value.MissileType && !value.Bits ? Quoted(value.MissileType->Name) : ClassList(value);
        case CityValue: {
            // A city that can't be found by its UID is written as the bare number, so that the
            // value isn't lost.
            const City* city = FindCityByUID(value.Index);
            return city ? Quoted(city->Name) : number;
        }
        case RegionValue: {
            const Region* region = GetRegionByIndex(value.Index);
            // The expression comes before the region, because OfExpression leaves Index at -1 for
            // a region that is given by one.
            return value.Expr ? ExpressionText(value, place) : region ? Quoted(region->Name) : number;
        }
        case UnitValue:
            return number;
        case TechnologyValue:
            return Quoted(value.Technology ? value.Technology->name : "");
        case PlayerValue:
            // The index isn't checked here. OfPlayer gives this kind only to players within the
            // table.
            return Quoted(PlayerTable[value.PlayerIndex].Id);
        case IntegerValue:
            // Read as signed, so that a negative number comes out with its minus sign.
            return std::to_string(int64_t(value.Bits));
        case Percent:
            return std::to_string(int64_t(value.Bits)) + "%";
        case Coordinates:
            return FormatText("%f %f", value.Point.x, value.Point.y);
        case WindowPosition:
            return RowName(WindowPositionNames, value.Bits);
        case Justification:
            return RowName(JustificationNames, value.Bits);
        case AutoAttackMode:
            return RowName(WeaponUseNames, value.Bits);
        case Timer:
        case SetValue:
        case Points:
        case Portrait:
        case Expression:
            return ExpressionText(value, place);
        default:
            return "";
    }
}

// Holds the output and the little state that writing needs. The methods call each other
// recursively for nested conditions and blocks, and the indentation travels along as a depth of
// two spaces each.
class ScriptWriter {
  public:
    std::string text;

    void WriteScript(const Script& script) {
        text += "  EVENTS\n";
        WriteDefines(script.Defines, "    ");
        // Blocks that came with a USE are not written out. Their file's entry stands for them,
        // once for each run of blocks with the same index: the indices 0, 1, 1, 2 give one block,
        // then UsedFiles[0] and UsedFiles[1].
        int usedFile = 0;
        for (const ScriptBlock& block : script.Blocks) {
            if (block.FileIndex == 0)
                WriteNamedBlock(block);
            else if (block.FileIndex != usedFile)
                text += "    " + script.UsedFiles[block.FileIndex - 1] + "\n\n";
            usedFile = block.FileIndex;
        }
        // A FOR line is written only where the audience changes, and AI holds until the first one.
        // The statements AI, AI, PLAYER, PLAYER need a single FOR PLAYER.
        std::string_view audience = "AI";
        for (const ScriptStatement& statement : script.Statements) {
            std::string_view own = !statement.ForPlayer ? "AI" : statement.ForAI ? "BOTH" : "PLAYER";
            // Comes before the audience is compared, so a dead statement doesn't cause a FOR line
            // or change the audience for the next one.
            if (DoesNothing(statement)) continue;
            if (own != audience) text += FormatText("  FOR %s\n", own);
            audience = own;
            WriteStatement(statement, 2, true);
        }
        text += "\n  END\n\n";
        WriteVariables(script.Variables);
    }

  private:
    // Adds nothing for an empty word, so callers can pass the text of an optional part without
    // leaving a double space.
    void Word(std::string_view word) {
        if (!word.empty()) (text += word) += ' ';
    }
    void Indent(int depth) { text.append(2 * depth, ' '); }
    static bool HasBody(const ScriptStatement& statement) {
        using enum ScriptAction;
        return statement.Action == If || statement.Action == While || statement.Action == ForEach;
    }
    // Such statements leave no trace in the text. WriteStatement tests this too, as statements in
    // blocks don't pass through WriteScript.
    static bool DoesNothing(const ScriptStatement& statement) {
        return statement.IsDead() || statement.Action == ScriptAction::Nothing;
    }

    // The order is fixed: a word that the place demands, the words of the kind, the value, and
    // last the variable that it is bound to.
    void WriteValue(const ScriptValue& value, Operand place = Operand::Expression) {
        // In a target a quoted name could also be a player's, so a region is announced by its
        // word.
        if (place == Operand::Target && (value.Is(RegionValue) || value.Is(RegionName))) Word("REGION");
        if (place == Operand::MissionChange && value.Is(Expression)) Word("ADD");
        Word(Spelled(GetKindWords(value.Kind)));
        Word(ValueText(value, place));
        if (!value.IsBound()) return;
        // The ids of embedded variables count up from FirstEmbeddedVariable, so
        // FirstEmbeddedVariable + 2 is the third in the list. An id below the base wraps to a huge
        // position and fails the size test, and the variable is then written as # and its id.
        const auto position = size_t(int64_t(value.BoundVariable) - FirstEmbeddedVariable);
        const bool named = m_embedded && position < m_embedded->size();
        Word("-> (" + (named ? (*m_embedded)[position].Name : "#" + std::to_string(value.BoundVariable)) + ")");
    }

    void WriteClause(const Clause& clause, const ScriptValue& value) {
        // The value is what the clause stands for when it is left out. A bound variable has to be
        // written all the same, so it makes the clause count as given.
        const bool usual = value.Kind == clause.absent && !value.IsBound();
        switch (clause.operand) {
            case Operand::None:
                return Word(Spelled(clause.words));
            case Operand::Option:
                // The clause stands for a single bit of the value, and its words appear only when
                // that bit is set.
                return Word(value.Bits & clause.option ? Spelled(clause.words) : "");
            case Operand::Mark:
                return Word(value.Is(clause.given) ? Spelled(clause.words) : "");
            case Operand::OnOrOff:
                return Word(value.Bits ? "ON" : "OFF");
            default:
                if (usual && (clause.presence == Clause::Optional || clause.presence == Clause::AfterAnything)) return;
                Word(Spelled(clause.words));
                WriteValue(value, clause.operand);
        }
    }

    void WriteLeaf(const ScriptCondition& leaf) {
        const Phrase& phrase = GetEventPhrase(leaf.EventType);
        // From ScriptSortAscending on, the types are the sort keys of a SELECT: the expression
        // comes first and the direction after it. For events the name comes first.
        if (leaf.EventType >= ScriptSortAscending) {
            WriteValue(leaf.Params[0]);
            Word(phrase.name);
        } else if (leaf.EventType == ScriptEventCustom || leaf.EventType == ScriptEventCustomBool) {
            WriteCustom(leaf);
        } else {
            Word(phrase.name);
            for (const Clause& clause : phrase.clauses) WriteClause(clause, leaf.Params[clause.slot]);
        }
    }

    // They go without their name where the reader knows them by their looks.
    void WriteCustom(const ScriptCondition& leaf) {
        const ScriptValue& first = leaf.Params[0];
        // Relies on the order of ExprOperator, where the comparisons and logical operators must
        // lie between Equal and Or.
        const bool isTest = first.Expr && first.Expr->op >= ExprOperator::Equal && first.Expr->op <= ExprOperator::Or;
        if (leaf.EventType == ScriptEventCustom && first.Expr && !first.Expr->IsConstant()) Word("CUSTOM");
        WriteValue(first);
        // Makes a test out of an expression that isn't one by its outermost operator: x becomes x
        // != 0, while x > 3 stays as it is.
        if (leaf.EventType == ScriptEventCustomBool && !isTest) Word("!= 0");
        if (leaf.Params[1].IsBound())
            WriteValue(leaf.Params[1]);
        else if (leaf.Params[2].IsBound())
            Word("ANYTHING");
        if (leaf.Params[2].IsBound()) WriteValue(leaf.Params[2]);
    }

    void WriteBracketed(const ScriptCondition& condition) {
        text += '(';
        WriteCondition(condition);
        Word(")");
    }

    // Both operands get brackets, so the result doesn't depend on precedence: (a) AND (b), or NOT
    // (a). A condition that isn't a leaf must have its Left.
    void WriteCondition(const ScriptCondition& condition) {
        if (condition.Op == ScriptConditionOp::Leaf) return WriteLeaf(condition);
        // A right operand marks an operator that stands between two conditions. NOT has only the
        // left one, which then follows the word.
        if (condition.Right) WriteBracketed(*condition.Left);
        // Indexed by the enum's value, so the names must keep the order of ScriptConditionOp.
        Word(ConditionOperatorNames[size_t(condition.Op)]);
        WriteBracketed(condition.Right ? *condition.Right : *condition.Left);
    }

    void WriteDefines(const std::vector<ScriptVariable>& defines, const std::string& indent) {
        for (const ScriptVariable& variable : defines) text += indent + "DEFINE " + variable.Declaration(true) + "\n";
        if (!defines.empty()) text += '\n';
    }

    void WriteStatements(const StatementList& statements, int depth, bool moreFollows) {
        // The last statement takes over what the caller knows of the text behind it, since more
        // may follow outside this list. Addresses are compared because statements in the list
        // needn't differ in content.
        for (const ScriptStatement& statement : statements)
            WriteStatement(statement, depth, moreFollows || &statement != &statements.back());
    }

    void WriteNamedBlock(const ScriptBlock& block) {
        text += FormatText("    BLOCK %s %s", GetVariableTypeName(block.ReturnType), Quoted(block.Name));
        for (const ScriptVariable& parameter : block.Parameters) {
            // The address tells the first parameter from the others: it opens the bracket, the
            // rest are preceded by a comma.
            text += &parameter == &block.Parameters[0] ? "(" : ", ";
            text += (parameter.ByReference ? "REF " : "") + parameter.Declaration(false);
        }
        text += block.Parameters.empty() ? "\n" : ")\n";
        WriteDefines(block.Defines, "     ");
        WriteStatements(block.Statements, 3, false);
        text += "    END\n\n";
    }

    // On the next lines, up to the indentation of what ends it.
    void WriteBody(const ScriptBlock* block, int depth, bool moreFollows = false) {
        text += '\n';
        if (block) {
            WriteDefines(block->Defines, std::string(2 * (depth + 1), ' '));
            WriteStatements(block->Statements, depth + 1, moreFollows);
        }
        // END or ELSE follows directly, one level further out than the statements above. This is
        // also done for a missing block, which leaves just a line break.
        Indent(depth);
    }

    void WriteBranch(const ScriptStatement& statement, int depth) {
        text += '(';
        // Without a condition, an empty leaf is written in its place.
        WriteCondition(statement.BranchCondition ? *statement.BranchCondition : ScriptCondition());
        text += ')';
        // With an ELSE to come, a nested branch or loop at the end of this block is followed by a
        // blank line.
        WriteBody(statement.ThenBlock.get(), depth, bool(statement.ElseBlock));
        if (statement.ElseBlock) {
            text += "ELSE";
            WriteBody(statement.ElseBlock.get(), depth);
        }
        Word("END");
    }

    // The type of the loop variable is kept as a number in the second parameter and what is looped
    // over in the first, but the type is written first.
    void WriteForEach(const ScriptStatement& statement, int depth) {
        Word(GetVariableTypeName(ScriptVariableType(statement.Param(1).Bits)));
        WriteValue(statement.Subject);
        Word("IN");
        WriteValue(statement.Param(0));
        WriteBody(statement.ThenBlock.get(), depth);
        Word("END");
    }

    void WriteSelect(const ScriptStatement& statement) {
        // Only the kind of a source matters here: it stands for a whole group of things to search,
        // and its value isn't written.
        for (const ScriptValue& source : statement.Params)
            Word(source.Is(UnitValue)     ? "UNITS"
                 : source.Is(AllUnitType) ? "UNITS INACTIVE"
                 : source.Is(CityValue)   ? "CITIES"
                                          : "TECHS");
        if (statement.SelectNodes.empty()) text += "true==false";  // in capitals the reader wouldn't know them
        for (size_t i = 0; i < statement.SelectNodes.size(); i++) {
            // The first node is the filter and needs no word. Four nodes give: filter ORDER BY key
            // THEN key THEN key.
            Word(i == 0 ? "" : i == 1 ? "ORDER BY" : "THEN");
            WriteCondition(statement.SelectNodes[i]);
        }
        // The leading space is needed after true==false, which was added without one.
        Word(" INTO");
        WriteValue(statement.Subject);
    }

    // The last parameter of EXECUTE FOR and THROW TO says for whom.
    static std::span<const ScriptValue> Arguments(const ScriptStatement& statement, bool lastIsFaction) {
        // Takes one off the end if the last parameter names a faction. With no parameters nothing
        // is taken off, or the size would wrap below zero. The span points into the statement and
        // must not outlive it.
        return std::span(statement.Params)
            .first(statement.Params.size() - (lastIsFaction && !statement.Params.empty()));
    }

    void WriteExecute(const ScriptStatement& statement) {
        const auto arguments = Arguments(statement, statement.Action == ScriptAction::ExecuteFor);
        WriteValue(statement.Subject);
        for (const ScriptValue& argument : arguments) {
            text += &argument == &arguments[0] ? "(" : ", ";
            WriteValue(argument);
        }
        if (!arguments.empty()) Word(")");
        // Equal sizes mean that Arguments held nothing back, so there is no faction to write. This
        // also keeps back() from being called on an empty list.
        if (arguments.size() == statement.Params.size()) return;
        Word("FOR");
        WriteValue(statement.Params.back(), Operand::Faction);
    }

    void WriteThrow(const ScriptStatement& statement) {
        const auto arguments = Arguments(statement, statement.Action == ScriptAction::ThrowTo);
        WriteValue(statement.Subject);
        for (const ScriptValue& argument : arguments) {
            Word("PARM");
            WriteValue(argument);
        }
        if (arguments.size() == statement.Params.size()) return;
        // Globally has a word of its own and goes without TO.
        if (!statement.Params.back().Is(Globally)) Word("TO");
        WriteValue(statement.Params.back(), Operand::Faction);
    }

    void WriteUnitsOfFaction(const ScriptValue& units, const ScriptValue& faction) {
        if (!units.Is(None) && !units.Is(Anything)) {
            Word("FOR");
            WriteValue(units, Operand::Unit);
        }
        // These name their units by themselves, so no faction follows them. For the rest, even
        // when no units were given, OF and the faction are written.
        if (units.Is(UnitValue) || units.Is(Aggressor) || units.Is(Expression)) return;
        Word("OF");
        WriteValue(faction, Operand::Faction);
    }

    // Actions with a form of their own are handled one by one. The others follow the clauses of
    // their phrase, in the order in which the grammar lists them.
    void WriteOperands(const ScriptStatement& statement, int depth) {
        switch (statement.Action) {
            case ScriptAction::Execute:
            case ScriptAction::ExecuteFor:
                return WriteExecute(statement);
            case ScriptAction::Throw:
            case ScriptAction::ThrowTo:
                return WriteThrow(statement);
            case ScriptAction::Message:
                if (statement.Subject.Is(None)) return Word("CLEAR");
                WriteValue(statement.Subject);
                for (const ScriptValue& option : statement.Params) WriteValue(option);
                return;
            case ScriptAction::Suspend:
            case ScriptAction::Resume:
                // The first parameter is either an activity of the AI or a choice of units. An
                // activity is written by itself, and the empty value passed below then leaves out
                // the FOR part.
                if (!IsAIActivity(statement.Param(0).Kind)) {
                    Word("AI");
                    return WriteUnitsOfFaction(statement.Param(0), statement.Subject);
                }
                WriteValue(statement.Param(0));
                return WriteUnitsOfFaction({}, statement.Subject);
            case ScriptAction::AutoAttack:
                if (!statement.Param(0).Bits) Word("DISABLE");
                return WriteUnitsOfFaction(statement.Param(1), statement.Subject);
            case ScriptAction::If:
            case ScriptAction::While:
                return WriteBranch(statement, depth);
            case ScriptAction::ForEach:
                return WriteForEach(statement, depth);
            case ScriptAction::Select:
                return WriteSelect(statement);
            case ScriptAction::Assign:
                if (statement.Subject.Expr) Word(statement.Subject.Expr->Text() + " =");
                WriteValue(statement.Param(0));
                // Ends the line behind the expression, so that the progress words don't run on
                // from it.
                text += '\n';
                return;
            default:
                // CANCEL replaces all the operands, so the clauses are not gone through.
                if (statement.Subject.Is(Cancel)) return WriteValue(statement.Subject);
                for (const Clause& clause : GetActionPhrase(statement.Action).clauses)
                    WriteClause(clause,
                                clause.slot == Clause::Subject ? statement.Subject : statement.Param(clause.slot));
        }
    }

    // A waiting statement gets no words, only the line break that ends it. If just one half of the
    // aggressor is known, both numbers are written: unit 17 without a player gives aggressor 17
    // 255.
    void WriteProgress(const ScriptStatement& statement) {
        if (statement.TriggerState == ScriptStatement::CheckedNotTriggered) text += "   checked_not_triggered";
        if (statement.TriggerState == ScriptStatement::Triggered) {
            text += "   triggered";
            if (statement.AggressorUID != ScriptStatement::NoUnit ||
                statement.AggressorPlayer != ScriptStatement::NoPlayer)
                text += FormatText(" aggressor %d %d", statement.AggressorUID, statement.AggressorPlayer);
        }
        text += '\n';
    }

    // Must be called only for a statement that has an original. Conditions wear down as their
    // events are met, so only those that differ by now are written, and nothing at all while both
    // are still equal.
    void WriteOriginal(const ScriptStatement& statement, int depth) {
        const ScriptStatement& original = *statement.Original;
        const bool trigger = !ScriptCondition::Equals(&original.Trigger, &statement.Trigger);
        const bool deletion =
            original.DeleteWhen && !ScriptCondition::Equals(original.DeleteWhen.get(), statement.DeleteWhen.get());
        if (!trigger && !deletion) return;
        Indent(depth);
        text += "ORIGINAL";
        if (trigger) {
            Word(" EVENT");
            WriteCondition(original.Trigger);
        }
        if (deletion) {
            Word(" DELETE");
            WriteCondition(*original.DeleteWhen);
        }
        text += '\n';
    }

    void WriteStatement(const ScriptStatement& statement, int depth, bool moreFollows) {
        if (DoesNothing(statement)) return;
        // Bound values are named from the list of the innermost statement. Bodies are written
        // recursively, so the outer list is kept here and put back at the end; otherwise the rest
        // of the outer statement would look in the wrong list.
        const auto* outer = std::exchange(m_embedded, &statement.EmbeddedVariables);
        Indent(depth);
        for (const ScriptVariable& variable : statement.EmbeddedVariables) {
            text += "EMBEDDED " + variable.Declaration(true) + "\n";
            Indent(depth);
        }
        // A statement with an original needs its ON EACH even when all of its trigger has been
        // met, or it would read as one that runs only once.
        if (!statement.Trigger.IsEmpty() || statement.Original) {
            Word(statement.Original ? "ON EACH" : "ON");
            WriteCondition(statement.Trigger);
        }
        // For unit actions the subject stands before the name of the action, not among its
        // operands.
        if (IsUnitAction(statement.Action) && !statement.Subject.Is(None)) {
            Word("UNIT");
            WriteValue(statement.Subject);
        }
        if (statement.Action != ScriptAction::Assign) Word(GetActionPhrase(statement.Action).name);
        WriteOperands(statement, depth);
        // Sets a blank line after the END of a branch or loop, but not at the end of a list.
        if (moreFollows && HasBody(statement)) text += '\n';
        if (statement.DeleteWhen && !statement.DeleteWhen->IsEmpty()) {
            text += '\n';
            Indent(depth + 1);
            Word("DELETE WHEN");
            WriteCondition(*statement.DeleteWhen);
            text += '\n';
        }
        WriteProgress(statement);
        if (statement.Original) WriteOriginal(statement, depth + 1);
        m_embedded = outer;
    }

    // Slots from LastUsedEmpty on are left out, so it must not exceed the number of slots; the
    // header line still records the full size. Empty slots before it are written as 0, because a
    // variable's position in the array has to stay the same.
    void WriteVariables(const VariableArray& variables) {
        const int end = variables.LastUsedEmpty();
        text += FormatText("VariableArray AllocatedSize %d MinRetractableIndex %d FirstEmpty %d LastUsedEmpty %d\n",
                           variables.Slots.size(), variables.MinRetractableIndex, variables.FirstEmpty(), end);
        for (const VariableArray::Slot& slot : std::span(variables.Slots).first(end))
            text += slot.variable ? FormatText("%d %s\n", slot.references, slot.variable->Declaration(true)) : "0\n";
        text += "END\n\n";
    }

    const std::vector<ScriptVariable>* m_embedded = nullptr;  // of the statement being written
};

}  // namespace

// An empty script gives an empty text. The move is needed because a member, unlike a local
// variable, would be copied on return.
std::string GetScriptText(const Script& script) {
    ScriptWriter writer;
    if (!script.IsEmpty()) writer.WriteScript(script);
    return std::move(writer.text);
}
