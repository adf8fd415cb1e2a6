/*
 * Reads the operands of script statements from the text and turns them into ScriptValues: a kind
 * with an expression, a name, bits or a rules record. ReadOperand picks the reader for the kind of
 * operand; most readers try keywords, then a quoted name, then a general expression, and fold
 * constants so that only the rest is worked out when the script runs. They all move one shared
 * parser, so a reader that looks ahead has to commit or rewind before another goes on. Unknown
 * names are collected with their place, and variables declared behind an arrow are added to the
 * current statement.
 */
#include <algorithm>
#include <cstring>

#include "core/log.h"
#include "core/text/text.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "script/builtins.h"
#include "script/script_reader.h"
#include "state/map/map_struct.h"
#include "state/player.h"

using enum ScriptValueKind;

namespace {

// Simplifies the expression in place, so the caller's value holds the shorter tree even when the
// answer is false. A read that failed has no Expr and counts as no text.
bool IsConstantText(const ScriptValue& value) {
    if (!value.Expr) return false;
    value.Expr->Simplify();
    return value.Expr->IsConstant() && value.Expr->value.type == ScriptVariableType::String;
}

// UNIT(123) is how a unit is written where a bare number would be taken for one.
void FoldUnitLiteral(ExprNode& node) {
    if (node.value.type != ScriptVariableType::Call || node.arguments.size() != 1) return;
    const ExprValue& argument = node.arguments[0]->value;
    // A call holds its function's number plus one, which leaves zero for a name that isn't known;
    // TryExpression relies on that. UNIT(x) with anything but a literal integer stays a call.
    if (node.value.integer - 1 != FindBuiltinFunction("UNIT", false) || argument.type != ScriptVariableType::Int)
        return;
    node.value = ExprValue::OfUnitId(uint32_t(argument.integer));
    // The argument lives in this list, so the list may be emptied only after its number has been
    // taken.
    node.arguments.clear();
}

}  // namespace

// ---- Words ----

std::string ScriptReader::Source() const { return m_parser->Place() + " "; }

// Some words that may go on with a statement can begin the next one too. The reader stands behind the word.
bool ScriptReader::BeginsNextStatement(std::string_view word) {
    auto follows = [&](const char* keyword) { return m_parser->MatchKeyword(keyword, false); };
    // X with an operator behind it, as in X = 5, is a variable at the start of a new statement and
    // no longer a word of this one.
    if (EqualNoCase(word, "X"))
        return std::ranges::any_of(std::string_view("=+-*/"),
                                   [&](char sign) { return m_parser->MatchChar(sign, false); });
    // ON opens a new statement when EACH or the name of an event follows.
    if (EqualNoCase(word, "ON")) return follows("EACH") || FindEventType(m_parser->NextWord()) != ScriptEventTypeCount;
    if (!EqualNoCase(word, "FOR")) return false;
    // FOR AI, FOR PLAYER and FOR BOTH open a new statement, unless a variable has that very name:
    // then FOR still belongs to the current one.
    return (follows("AI") || follows("PLAYER") || follows("BOTH")) && !FindVariable(m_parser->NextWord());
}

// Matches a phrase word by word, or takes nothing at all. Each word may have several spellings, as
// in ANY|ANYTHING, and may be optional.
bool ScriptReader::TryWords(std::string_view words) {
    bool any = false;
    for (const ClauseWord& word : SplitClauseWords(words)) {
        auto follows = [&](std::string_view spelling) { return m_parser->MatchKeyword(spelling, false); };
        const bool found = std::ranges::any_of(word.spellings, follows);
        // A word that matches is read before the test, since BeginsNextStatement judges by what
        // stands behind it. A word that opens the next statement fails the whole phrase, even if
        // it was optional.
        if (found ? BeginsNextStatement(m_parser->ReadWord()) : !word.optional) {
            m_parser->Rewind();
            return false;
        }
        // A phrase of optional words only can pass without a single match; the result is then
        // false, although nothing went wrong.
        any |= found;
    }
    m_parser->Commit();
    return any;
}

// Unlike TryWords this takes words as it goes and never rewinds, so call it only once the
// statement can't be anything else. A missing word is named by its first spelling.
void ScriptReader::ExpectWords(std::string_view words) {
    for (const ClauseWord& word : SplitClauseWords(words)) {
        auto takes = [&](std::string_view spelling) { return m_parser->MatchKeyword(spelling); };
        if (!std::ranges::any_of(word.spellings, takes) && !word.optional) m_parser->ExpectKeyword(word.spellings[0]);
    }
}

// A minus without '>' behind it is put back, so that it can still be read as part of something
// else.
bool ScriptReader::TryArrow() {
    const bool found = m_parser->ReadChar() == '-' && m_parser->TakeChar(false) == '>';
    if (found)
        m_parser->TakeChar();
    else
        m_parser->Rewind();
    return found;
}

int64_t ScriptReader::ReadSignedInt() {
    const bool negative = m_parser->MatchChar('-');
    // The sign is applied to an unsigned number, where negation wraps: a magnitude of 2^63 becomes
    // the lowest int64_t instead of overflowing.
    const auto number = uint64_t(m_parser->ReadInt());
    return int64_t(negative ? -number : number);
}

// ---- Expressions ----

std::unique_ptr<ExprNode> ScriptReader::TryExpression(int flags) {
    // Null says that no expression stands here and leaves it to the caller whether that is an
    // error.
    std::unique_ptr<ExprNode> expression = m_parser->ReadExpression(flags);
    if (!expression) return nullptr;
    ForEachNode(*expression, [&](ExprNode& node) {
        // Folding goes first because it replaces the node's value, and the tests below must see
        // what the node is then.
        FoldUnitLiteral(node);
        ExprValue& value = node.value;
        const bool isCall = value.type == ScriptVariableType::Call;
        if (value.type == ScriptVariableType::String) {
            std::string text = value.text.c_str();
            m_parser->RecodeText(text);
            value.text = text;
        } else if ((isCall || value.type == ScriptVariableType::Name) && !value.integer) {
            // Not an error yet: the name is kept with its place, and whether it was meant as a
            // function, for a later decision.
            m_unknownNames.push_back({value.text.c_str(), isCall, Source()});
        }
        // Calls have their own limit; other nodes, such as lists, may hold up to 255 elements.
        if (node.arguments.size() > (isCall ? MaxCallArguments : UINT8_MAX))
            Error(isCall ? "too many arguments in a call\n" : "too many elements in a list\n");
    });
    return expression;
}

// The message in missing is for text where no expression begins; null leaves the wording to the
// parser. After a failure the value has no Expr, which callers must test before they use it.
ScriptValue ScriptReader::ReadExpression(const char* missing, ScriptValueKind kind) {
    std::unique_ptr<ExprNode> expression = TryExpression();
    if (expression) return ScriptValue::OfExpression(std::move(expression), kind);
    // What begins like an expression and is none has a better word for its fault.
    const std::string_view next = m_parser->NextWord();
    // After an opening bracket, brace, '@' or quote the parser reads once more and reports for
    // itself: a broken "(3 +" gets its own message and not "expected unit ID".
    if (!missing || (!next.empty() && std::strchr("({@\"", next[0])))
        m_parser->ReadExpressionReporting();
    else
        Error("%s", missing);
    return {};
}

// Leaves value untouched when no quoted text follows, so callers can go on to the next form.
bool ScriptReader::TryQuoted(ScriptValueKind kind, ScriptValue& value) {
    std::string text;
    if (!m_parser->TryReadString(text)) return false;
    value = ScriptValue::OfText(kind, text);
    return true;
}

// The value carries the number of the matching row. Row 0 is used when none matches, so the result
// is within the table even after the error.
ScriptValue ScriptReader::ReadRow(ScriptValueKind kind, std::span<const char* const> names, const char* missing) {
    const std::optional<int> row = m_parser->MatchOneOf(names);
    if (!row) Error("%s", missing);
    return {kind, uint64_t(row.value_or(0))};
}

// ---- Operands ----

ScriptValue ScriptReader::ReadOperand(Operand operand) {
    // Cases that break out of the switch may be followed by an arrow and a variable to bind; cases
    // that return can't be.
    ScriptValue value;
    switch (operand) {
        case Operand::Unit:
            value = ReadUnitParameter();
            break;
        case Operand::Weapon:
            value = ReadWeaponParameter();
            break;
        case Operand::Faction:
            value = ReadFactionParameter();
            break;
        case Operand::Target:
            // Without REGION a quoted name may be a player or a region, and the kind
            // PlayerOrRegionName keeps that open.
            value = TryWords("REGION") ? ReadRegionName(RegionValue) : ReadFactionParameter(PlayerOrRegionName);
            break;
        case Operand::Region:
            value = TryWords("ANY|ANYTHING") ? Anything : ReadRegionName(Expression);
            break;
        case Operand::Casualties:
            // The word may be left out: the value is Killed either way.
            TryKind(Killed);
            value = Killed;
            break;
        case Operand::Binding:
            // The word alone leaves the value empty. Only an arrow behind it makes the value
            // Anything, so an operand that binds nothing can be told apart.
            TryKind(Anything);
            break;
        case Operand::OneRegion:
            return ReadRegionName(RegionValue);
        case Operand::String:
            return ReadStringParameter();
        case Operand::Integer:
            return ReadIntegerParameter();
        case Operand::Technology:
            return ReadTechnology();
        case Operand::MissionName:
            return ReadMissionName();
        case Operand::MissionOutcome:
            // A missing outcome means the same as Anything.
            return TryKind(Anything) || !TryMissionOutcome(value) ? Anything : value;
        case Operand::MissionChange:
            return ReadMissionChange();
        case Operand::WeaponUse:
            return ReadRow(AutoAttackMode, WeaponUseNames, "expected AutoAttack type\n");
        case Operand::OnOrOff: {
            const bool on = m_parser->MatchEitherKeyword("ON", "TRUE");
            if (!on && !m_parser->MatchEitherKeyword("OFF", "FALSE")) Error("expected ON or OFF\n");
            return ScriptValue::OfInteger(on);
        }
        case Operand::Buildable:
            return ReadBuildable();
        default:
            return ReadExpression();
    }
    if (TryArrow()) {
        if (operand == Operand::Binding) value = Anything;
        value.BoundVariable = ReadEmbeddedVariable();
    }
    return value;
}

ScriptValue ScriptReader::ReadUnitParameter() {
    if (TryKind(Anything)) return Anything;
    if (TryKind(Aggressor)) return Aggressor;
    ScriptValue value;
    for (ScriptValueKind kind : {AnyUnitType, AllUnitType}) {
        if (!TryKind(kind)) continue;
        // Only the any form can go on with a list of classes in braces; the all form needs the
        // name of one type.
        if (kind == AnyUnitType && m_parser->MatchChar('{')) return ReadUnitClasses();
        const std::string name = m_parser->ReadString();
        value.Kind = kind;
        value.UnitType = FindUnitTypeByName(name, MissingNamesTolerated);
        if (!value.UnitType) Error("Unit Type not found %s\n", name);
        return value;
    }
    // Quoted text that no keyword introduced is the name of a city, never of a unit type.
    return TryQuoted(CityName, value) ? value : ReadUnitId("expected unit ID\n");
}

// A constant becomes a UnitValue at once, so 12 gives Index 12. Anything else stays an expression
// and is evaluated when the statement runs.
ScriptValue ScriptReader::ReadUnitId(const char* missing) {
    ScriptValue value = ReadExpression(missing);
    int64_t uid = 0;
    if (!value.Expr || !value.Expr->FoldConstantInt(uid)) return value;
    value = UnitValue;
    value.Index = int32_t(uid);
    return value;
}

// Reads on behind the opening brace. Commas are skipped wherever they stand, and empty braces give
// a set without bits.
ScriptValue ScriptReader::ReadUnitClasses() {
    ScriptValue value(UnitClassSet);
    while (!m_parser->MatchChar('}')) {
        if (m_parser->MatchChar(',')) continue;
        const std::optional<int> unitClass = m_parser->MatchOneOf(MakeUnitClassNameList());
        if (!unitClass) {
            Error("expected unit class\n");
            // Leaving here matters: a word that isn't a class is not taken, so the loop would meet
            // it again for ever.
            break;
        }
        value.Bits |= ClassBit(*unitClass);
    }
    return value;
}

// The first entry that matches wins, so a phrase that another one begins with has to stand behind
// the longer one in the table. Zero means no match.
uint64_t ScriptReader::ReadWeaponClass() {
    for (const WeaponClassName& name : GetWeaponClassNames())
        if (TryWords(name.words)) return name.bits;
    return 0;
}

// Behind ANY.
ScriptValue ScriptReader::ReadWeaponClasses() {
    ScriptValue value(Weapon);
    // Without a brace just one class may follow ANY; with one, the bits of all listed classes are
    // joined.
    if (!m_parser->MatchChar('{')) {
        value.Bits = ReadWeaponClass();
        if (!value.Bits) Error("expected '{' after ANY\n");
        return value;
    }
    while (!m_parser->MatchChar('}')) {
        if (m_parser->MatchChar(',')) continue;
        const uint64_t bits = ReadWeaponClass();
        if (!bits) {
            Error("expected missile type\n");
            break;
        }
        value.Bits |= bits;
    }
    return value;
}

ScriptValue ScriptReader::ReadWeaponParameter() {
    // TryWords has taken ANY by now and there is no way back: a class or a brace must follow.
    if (TryWords("ANY")) return ReadWeaponClasses();
    if (uint64_t bits = ReadWeaponClass()) return {Weapon, bits};
    if (TryKind(Anything)) return Anything;
    for (ScriptValueKind kind : {GenevaCategory, AICategory}) {
        if (!TryKind(kind)) continue;
        const std::string name = m_parser->ReadString();
        const int row = FindWeaponCategory(kind == AICategory ? AICategories : GenevaCategories, name);
        if (row < 0) Error("wrong %s category - %s\n", kind == AICategory ? "AI Weapon" : "Geneva", name);
        // The row serves as a bit number in NamesMissileType, row 3 testing bit 3. The -1 of a
        // failed search must not reach the unsigned field.
        return {kind, uint64_t(std::max(row, 0))};
    }
    std::string name;
    if (!m_parser->TryReadString(name)) return ReadExpression("expected missile type\n");
    ScriptValue value(Weapon);
    value.MissileType = FindMissileTypeByName(name, false);
    // An unknown name must not leave as a Weapon with a null MissileType, because NamesMissileType
    // compares pointers and would match nothing.
    if (value.MissileType) return value;
    LogWarning("%sThere is no missile type %s: any weapon will do\n", Source().c_str(), name.c_str());
    return Anything;
}

ScriptValue ScriptReader::ReadFactionParameter(ScriptValueKind quoted) {
    // The longer ones before those that they begin with.
    for (ScriptValueKind kind : {AnyoneButPermanentAlly, AnyoneButAlly, AnyoneElse, Anyone, PermanentAlly, AllyPlusMe,
                                 Ally, EnemyPlusNeutral, Enemy, Neutral, Aggressor, Me}) {
        if (!TryKind(kind)) continue;
        // The full phrases were tried earlier in the list, so BUT here, like PLUS below, means
        // that the word behind it is missing or wrong.
        if (kind == Anyone && TryWords("BUT")) Error("expected ALLY\n");
        if ((kind == Ally || kind == Enemy) && TryWords("PLUS")) ExpectWords(kind == Ally ? "ME" : "NEUTRAL");
        return kind;
    }
    if (TryWords("PERMANENT")) Error("expected ALLY\n");
    ScriptValue value;
    if (TryQuoted(quoted, value)) return value;
    value = ReadExpression("expected faction ID\n");
    int64_t player = 0;
    if (!value.Expr || !value.Expr->FoldConstantInt(player)) return value;
    // A constant outside 0 to MaxPlayers - 1 gives None without an error.
    if (player < 0 || player >= MaxPlayers) return None;
    // The players that follow this one in the file aren't counted yet.
    value = PlayerValue;
    value.Index = -1;
    // Checked against MaxPlayers only; ResolveFactionMask compares it with PlayerCount when the
    // statement runs, and a player who isn't in the game then yields an empty set.
    value.PlayerIndex = int32_t(player);
    return value;
}

// The kind in computed marks a region that has to be worked out; a quoted one is always a
// RegionName.
ScriptValue ScriptReader::ReadRegionName(ScriptValueKind computed) {
    ScriptValue value;
    return TryQuoted(RegionName, value) ? value : ReadExpression("expected region name\n", computed);
}

ScriptValue ScriptReader::ReadStringParameter() {
    ScriptValue value = ReadExpression("expected string expression\n");
    return IsConstantText(value) ? ScriptValue::OfText(StringValue, value.Expr->value.text.View()) : value;
}

ScriptValue ScriptReader::ReadIntegerParameter() {
    ScriptValue value = ReadExpression("expected integer expression\n");
    int64_t number = 0;
    return value.Expr && value.Expr->FoldConstantInt(number) ? ScriptValue::OfInteger(number) : value;
}

ScriptValue ScriptReader::ReadTechnology() {
    if (TryKind(Anything)) return Anything;
    ScriptValue value = ReadStringParameter();
    // A name that must be computed can't be looked up yet, so its expression is passed on as it
    // is.
    if (!value.Is(StringValue)) return value;
    Technology* technology = FindTechnologyByName(value.Text.View(), MissingNamesTolerated);
    if (!technology) Error("Technology not found %s\n", value.Text.View());
    return ScriptValue::OfTechnology(technology);
}

ScriptValue ScriptReader::ReadMissionName() {
    for (ScriptValueKind kind : {AnyPrimary, AnySecondary})
        if (TryKind(kind)) return kind;
    // Stands behind the two kinds above, since a bare ANY would take the first word of a longer
    // phrase that begins with it.
    return TryWords("ANY|ANYTHING") ? Anything : ReadStringParameter();
}

// The value must come in as None, because the result is judged by whether it still is. FAIL TYPE 3
// gives the failure kind for 3, and FAIL alone the one for 0.
bool ScriptReader::TryMissionOutcome(ScriptValue& value) {
    if (TryKind(Success))
        value = Success;
    else if (TryKind(Fail))
        value = FailureKind(TryWords("TYPE") ? ReadSignedInt() : 0);
    return !value.Is(None);
}

ScriptValue ScriptReader::ReadMissionChange() {
    ScriptValue value;
    if (TryMissionOutcome(value)) return value;
    for (ScriptValueKind kind : {FinalSuccess, Unhide})
        if (TryKind(kind)) return kind;
    for (ScriptValueKind kind : {SetValue, Points, Timer})
        if (TryKind(kind)) return ReadExpression(nullptr, kind);
    // ADD may be left out: the expression behind it gives the same value with or without it.
    TryWords("ADD");
    return ReadExpression();
}

// Accepts one name for a unit type or a missile type. A name that is computed stays an expression.
ScriptValue ScriptReader::ReadBuildable() {
    ScriptValue value = ReadExpression("expected unit type or missily type\n");
    if (!IsConstantText(value)) return value;
    const std::string name = value.Expr->value.text.c_str();
    UnitType* type = FindUnitTypeByName(name, false);
    // A unit type with a companion missile counts as that missile. The missile names are searched
    // only when no unit type has the name.
    value = type && !type->CompanionMissile ? AnyUnitType : Weapon;
    if (value.Is(AnyUnitType))
        value.UnitType = type;
    else
        value.MissileType = type ? type->CompanionMissile : FindMissileTypeByName(name, false);
    if (!value.UnitType && !value.MissileType) Error("expected unit type or missile type\n");
    return value;
}

// ---- Variables ----

// Behind the arrow.
int32_t ScriptReader::ReadEmbeddedVariable() {
    m_parser->ExpectChar('(');
    std::vector<ScriptVariable>& variables = m_statement->EmbeddedVariables;
    int64_t id = ScriptValue::Unbound;
    // Three forms are accepted: #number, a type with a new name, or the bare name of a variable
    // that this statement has already declared. After an error the id stays Unbound.
    if (m_parser->MatchChar('#')) {
        id = ReadSignedInt();
    } else if (ScriptVariable declared = ReadDeclaration(nullptr); declared.Type() != ScriptVariableType::Undefined) {
        id = DeclareEmbeddedVariable(std::move(declared));
    } else if (auto known = std::ranges::find(variables, m_parser->ReadVariableName(), &ScriptVariable::Name);
               known != variables.end()) {
        // Ids follow the place in the list: the third variable gets FirstEmbeddedVariable + 2.
        id = FirstEmbeddedVariable + (known - variables.begin());
    } else {
        Error("error reading embedded parameter variable\n");
    }
    if (GetVariableType(id) == ScriptVariableType::Set) Error("-> to set is not implemented.\n");
    m_parser->ExpectChar(')');
    return int32_t(id);
}

int32_t ScriptReader::DeclareEmbeddedVariable(ScriptVariable variable) {
    std::vector<ScriptVariable>& variables = m_statement->EmbeddedVariables;
    // The order of the tests decides which message is given; only the last branch adds the
    // variable. As ids are places in this list, it may grow only at its end, or operands read
    // before would point to other variables.
    if (m_declarations == Declarations::Mixed)
        Error("incorrect mix of embedded variable definitions\n");
    else if (m_declarations != Declarations::Allowed)
        Error("embedded variable are not allowed %s\n",
              m_declarations == Declarations::NotHere ? "here" : "in ORIGINAL");
    else if (std::ranges::find(variables, variable.Name, &ScriptVariable::Name) != variables.end())
        Error("duplicated embedded variable: %s. Remove variable type if you mean the same variable.\n", variable.Name);
    else if (variables.size() == MaxEmbeddedVariables)
        Error("too many embedded variables\n");
    else
        variables.push_back(std::move(variable));
    return int32_t(FirstEmbeddedVariable + std::ssize(variables) - 1);
}

ScriptVariableType ScriptReader::ReadVariableType() {
    // There is no type for bool: such a variable is an Int.
    if (m_parser->MatchKeyword("bool")) return ScriptVariableType::Int;
    int type = 0;
    // Undefined has to stay behind the types that can be named, because it ends the search and is
    // the answer when no name matches.
    while (type < int(ScriptVariableType::Undefined) &&
           !m_parser->MatchKeyword(GetVariableTypeName(ScriptVariableType(type))))
        type++;
    return ScriptVariableType(type);
}

ScriptVariable ScriptReader::ReadDeclaration(std::unique_ptr<ExprNode>* initialiser) {
    const ScriptVariableType type = ReadVariableType();
    // No type means no declaration, and ReadEmbeddedVariable goes on to try the text as a known
    // name.
    if (type == ScriptVariableType::Undefined) return {};
    ScriptVariable variable(m_parser->ReadVariableName(), type);
    if (variable.Name.empty()) Error("expected the name of a variable\n");
    if (!m_parser->MatchChar('=')) return variable;
    // The initialiser goes to the caller's pointer and not into the variable; a null argument says
    // that none is allowed here.
    if (!initialiser)
        Error("Assignment not allowed here\n");
    else if ((*initialiser = std::move(ReadExpression().Expr)))
        (*initialiser)->Simplify();
    return variable;
}

// False without a type, or with an initialiser that would have to be worked out.
bool ScriptReader::ReadConstantDeclaration(ScriptVariable& variable) {
    std::unique_ptr<ExprNode> initialiser;
    variable = ReadDeclaration(&initialiser);
    if (initialiser && !initialiser->IsConstant()) return false;
    if (initialiser) variable.AssignConstant(initialiser->value);
    return variable.Type() != ScriptVariableType::Undefined;
}

ScriptValue ScriptReader::ReadVariableReference() {
    std::string name = m_parser->ReadVariableName();
    int64_t id = FindVariable(name);
    // A name with '#' right behind it gives way to the number: speed#12 refers to 12 and the name
    // is dropped.
    if ((name.empty() || m_parser->TakeChar(false) == '#') && m_parser->MatchChar('#')) {
        name.clear();
        id = m_parser->ReadInt();
    } else if (name.empty()) {
        Error("expected the name of a variable\n");
    } else if (!id) {
        // The reference is still made, with id 0, and the name is kept for later as in
        // TryExpression.
        m_unknownNames.push_back({name, false, Source()});
    }
    return ScriptValue::OfExpression(MakeVariableReference(name, id));
}
