/*
 * Turns script text into a Script by way of a Parser, and reports what can't be read.
 * ReadWholeScript sets the order: leading declarations, blocks, the main list of statements, then
 * the check for unknown names, and only after that the late names and the table of variables. A
 * reader hooks itself into ScriptRuntime and changes the parser's character classes for as long as
 * it lives, so readers have to end in the reverse order of their making. Variables are known by
 * number, and ReadDefine, FindVariable and GetVariableType must all count the same way.
 */
#include <algorithm>
#include <utility>

#include "core/log.h"
#include "core/text/text.h"
#include "script/builtins.h"
#include "script/scoped_value.h"
#include "script/script_reader.h"
#include "script/script_runtime.h"

namespace {

// Words of their own in scripts; the last one is a blank, so that 50% reads as 50.
constexpr std::string_view Signs = "(){},;+-\"%";
constexpr size_t LongestReport = 8192, LongestQuote = 63;

// As it is written, else in capitals; the latest declaration counts. -1 for none.
int64_t FindDeclared(const std::vector<ScriptVariable>* variables, std::string_view name) {
    if (!variables) return -1;
    std::string capitals(name);
    UpperCaseAscii(capitals);
    // Each spelling goes through the whole list before the next is tried, so an exact match beats
    // a later one in capitals. With Foo and then FOO declared, Foo gives 0, while foo gives 1 by
    // way of its capitals.
    for (std::string_view spelling : {name, std::string_view(capitals)})
        for (int64_t i = std::ssize(*variables) - 1; i >= 0; i--)
            if ((*variables)[i].Name == spelling) return i;
    return -1;
}

// Triggers are tested before the first statement runs, so constants stand in their variables from the start.
void BuildVariableArray(Script& script) {
    for (const ScriptVariable& declared : script.Defines) script.Variables.AllocateSlot(declared);
    script.Variables.MinRetractableIndex = int32_t(script.Defines.size());
    // Initialisers that stand before the first statement with a Source are handled here. The loop
    // stops at that statement, so an initialiser behind it puts nothing into its variable yet.
    for (const ScriptStatement& statement : script.Statements) {
        if (statement.Source) break;  // the author's own
        const ExprNode& initialiser = *statement.Params[0].Expr;
        ScriptVariable* variable = script.Variables.Find(GetVariableId(statement.Subject.Expr.get()));
        // An initialiser that isn't constant can't be given in advance; its variable waits until
        // the assignment runs.
        if (initialiser.IsConstant()) variable->AssignConstant(initialiser.value);
    }
}

void ReportTogether(const std::string& file, const std::vector<std::string>& errors) {
    std::string joined;
    // Each error ends in exactly one added newline or its own, so the next one starts on a fresh
    // line before the whole is cut to length.
    for (const std::string& error : errors) joined += error.ends_with('\n') ? error : error + '\n';
    ReportParseErrorText(FormatText("(%s)\n%s", file, CutText(joined, LongestReport)));
}

}  // namespace

ScriptReader::ScriptReader(Parser& parser, const Script& script)
    : m_parser(&parser), m_script(script), m_outer(std::exchange(ScriptRuntime.reader, this)) {
    // The former classes are kept in the order of Signs, because the destructor puts them back by
    // the same index.
    for (char sign : Signs) {
        m_outerClasses.push_back(parser.GetCharacterClass(sign));
        parser.SetCharacterClass(sign, sign == Signs.back() ? Parser::Blank : Parser::Single);
    }
}

// The parser must outlive the reader, and m_parser must again be the one given to the constructor.
// ReadBlocks sees to the latter by swapping it only for the length of a scope.
ScriptReader::~ScriptReader() {
    for (size_t i = 0; i < Signs.size(); i++) m_parser->SetCharacterClass(Signs[i], m_outerClasses[i]);
    ScriptRuntime.reader = m_outer;
}

// ---- Names ----

int64_t ScriptReader::FindVariable(std::string_view name) const {
    // Gives the variable's number, or 0 for none. Inside a selection a built-in property comes
    // before anything declared; elsewhere it is the last resort, so a script can declare a
    // variable of the same name.
    if (int64_t property = m_inSelection ? FindBuiltinProperty(name, true) : 0) return property;
    for (auto scope = m_scopes.rbegin(); scope != m_scopes.rend(); ++scope) {
        // The second list is searched first, so a variable defined in a block hides a parameter of
        // that name. Parameters are numbered from the base and the others follow them: with base
        // 100 and two parameters, the second defined variable is 100 + 2 + 1 = 103.
        if (int64_t i = FindDeclared(scope->then, name); i >= 0) return scope->base + std::ssize(*scope->first) + i;
        if (int64_t i = FindDeclared(scope->first, name); i >= 0) return scope->base + i;
    }
    const int64_t defined = FindDeclared(&m_script.Defines, name);
    // One is added since 0 means not found. It agrees with the base of 1 that ReadWholeScript
    // gives to the script's own list.
    return defined >= 0 ? defined + 1 : FindBuiltinProperty(name, false);
}

bool ScriptReader::FindFunction(std::string_view name, int64_t& id) const {
    id = m_inSelection ? FindBuiltinFunction(name, true) : -1;
    // Outside a selection a block hides a built-in function of the same name. Here a negative
    // number means none, as 0 is the first block.
    if (id < 0) id = m_script.FindBlock(name);
    if (id < 0) id = FindBuiltinFunction(name, false);
    return id >= 0;
}

ScriptVariableType ScriptReader::GetVariableType(int64_t id) const {
    auto typeAt = [](const std::vector<ScriptVariable>* variables, int64_t i) {
        return variables && i >= 0 && i < std::ssize(*variables) ? (*variables)[i].Type()
                                                                 : ScriptVariableType::Undefined;
    };
    for (auto scope = m_scopes.rbegin(); scope != m_scopes.rend(); ++scope) {
        // Undoes the numbering of FindVariable. With base 100 and two parameters, 103 gives i = 3
        // and behind = 1, the second defined variable; 101 gives behind = -1 and is looked up
        // among the parameters.
        const int64_t i = id - scope->base, behind = i - std::ssize(*scope->first);
        const ScriptVariableType type = behind < 0 ? typeAt(scope->first, i) : typeAt(scope->then, behind);
        if (type != ScriptVariableType::Undefined) return type;
    }
    return typeAt(&m_script.Defines, id - 1);
}

// Blocks and the script's variables may be named before they are declared.
void ScriptReader::ResolveLateNames(StatementList& statements) {
    ForEachNode(statements, [](ExprNode& node) {
        // Relies on the order of the enumeration: Name and whatever comes after it count as
        // unresolved. Run this only when all declarations have been read.
        if (node.value.type >= ScriptVariableType::Name) node.value.ResolveName();
    });
}

void ScriptReader::ReportUnknownNames() {
    // After a failed read the declarations further on are unread, and names that depend on them
    // would be reported for nothing.
    if (Failed()) return;
    for (const UnknownName& unknown : m_unknownNames) {
        int64_t id = 0;
        // The second look finds what has been declared since the name was met. No block's scope is
        // open by now, so just the script's variables, blocks and built-ins count.
        if (unknown.isCall ? !FindFunction(unknown.name, id) : !FindVariable(unknown.name))
            ReportParseErrorText(unknown.source + FormatText("Undefined %s: %s\n",
                                                             unknown.isCall ? "function" : "variable", unknown.name));
    }
}

// ---- Lists and blocks ----

// Behind DEFINE. An initialiser becomes a statement. False, with nothing read, when no type follows.
bool ScriptReader::ReadDefine(StatementList& statements, const ListOwner& owner, bool forAI, bool forPlayer) {
    std::unique_ptr<ExprNode> initialiser;
    ScriptVariable variable = ReadDeclaration(&initialiser);
    if (variable.Type() == ScriptVariableType::Undefined) return false;
    // Has to be taken before the push, while the size is still the index of the new variable. The
    // third variable of the script gets 1 + 0 + 2 = 3.
    const int64_t id = owner.base + int64_t(owner.parameters + owner.defines.size());
    owner.defines.push_back(variable);
    if (!initialiser) return true;
    ScriptStatement& assignment = statements.emplace_back();
    assignment.Action = ScriptAction::Assign;
    assignment.Subject = ScriptValue::OfExpression(MakeVariableReference(variable.Name, id));
    assignment.Params.push_back(ScriptValue::OfExpression(std::move(initialiser)));
    assignment.ForAI = forAI;
    assignment.ForPlayer = forPlayer;
    return true;
}

// In front of the blocks. A declaration of an unknown type is passed over.
void ScriptReader::ReadScriptDefines(StatementList& statements, const ListOwner& owner) {
    while (!Failed() && TryWords("DEFINE|DEF")) {
        if (ReadDefine(statements, owner, true, true)) continue;
        // ReadDefine has left the type unread, so type, name and initialiser are skipped one by
        // one. For DEFINE Foo x = 3 this drops Foo, x and 3, and the loop can go on to the next
        // declaration.
        m_parser->ReadName();
        m_parser->ReadVariableName();
        if (m_parser->MatchChar('=')) ReadExpression();
    }
}

// Returns false only when ELSE ended the list; END and a failure both give true, so a caller has
// to ask Failed() as well. What FOR sets holds for the statements and declarations behind it until
// the next FOR.
bool ScriptReader::ReadStatementList(StatementList& statements, const ListOwner& owner, bool elseEnds) {
    bool forAI = true, forPlayer = false;
    while (!Failed() && !m_parser->MatchKeyword("END")) {
        if (elseEnds && m_parser->MatchKeyword("ELSE", false)) return false;
        if (m_parser->MatchChar(';')) continue;
        if (m_parser->AtEnd()) {
            Error("Expected END, found the end of the file\n");
        } else if (m_parser->MatchKeyword("FOR")) {
            // AI leaves forPlayer false and forAI true, PLAYER the reverse. If neither word
            // follows, both are true and BOTH is required.
            forPlayer = !m_parser->MatchKeyword("AI");
            forAI = !forPlayer || !m_parser->MatchKeyword("PLAYER");
            if (forAI && forPlayer) m_parser->ExpectKeyword("BOTH");
        } else if (TryWords("DEFINE|DEF")) {
            if (!ReadDefine(statements, owner, forAI, forPlayer))
                ReportParseErrorText(FormatText("Error in DEFINE statement %s\n", m_parser->Place()));
        } else if (ScriptStatement statement; ReadStatement(statement, owner.base)) {
            statement.ForAI = forAI;
            statement.ForPlayer = forPlayer;
            statements.push_back(std::move(statement));
        } else if (!Failed()) {
            const std::string word(m_parser->ReadWord());
            // Taken before ReadLine moves the parser on. Within a single call the order of the
            // arguments would be open, and the place might be that of the next line.
            const std::string place = m_parser->Place();
            ReportParseErrorText(FormatText("Error reading event %s -> \"%s\"\n", place,
                                            CutText(word + " " + m_parser->ReadLine(), LongestQuote)));
        }
        // 65535 entries pass in either list, one more is an error.
        if (std::max(statements.size(), owner.defines.size()) > UINT16_MAX) Error("the script is too long\n");
    }
    return true;
}

bool ScriptReader::ReadBlockBody(ScriptBlock& block, bool elseEnds) {
    // The scope points at the block's own lists, so a variable is known as soon as ReadDefine has
    // added it. The block must not move in memory until the scope is popped.
    m_scopes.push_back({block.VariableBase, &block.Parameters, &block.Defines});
    const bool ended =
        ReadStatementList(block.Statements, {block.Defines, block.VariableBase, block.Parameters.size()}, elseEnds);
    m_scopes.pop_back();
    if (block.Parameters.size() + block.Defines.size() > ScriptBlock::MaxVariables)
        Error("too many variables in a block (max %d allowed)\n", ScriptBlock::MaxVariables);
    return ended;
}

// Behind BLOCK.
void ScriptReader::ReadNamedBlock(ScriptBlock& block) {
    block.ReturnType = ReadVariableType();
    if (!m_parser->TryReadString(block.Name)) block.Name = m_parser->ReadName();
    if (m_parser->MatchChar('(')) {
        while (!Failed()) {
            const bool byReference = TryWords("REF");
            ScriptVariable parameter = ReadDeclaration(nullptr);
            // The first thing that is no declaration ends the list of parameters. Commas between
            // them may be left out.
            if (parameter.Type() == ScriptVariableType::Undefined) break;
            parameter.ByReference = byReference;
            block.Parameters.push_back(std::move(parameter));
            m_parser->MatchChar(',');
        }
        m_parser->MatchChar(')');
    }
    ReadBlockBody(block, false);
}

void ScriptReader::ReadBlocks(Script& script, int fileIndex) {
    while (!Failed()) {
        if (TryWords("BLOCK")) {
            ScriptBlock& block = script.Blocks.emplace_back();
            block.FileIndex = fileIndex;
            ReadNamedBlock(block);
        } else if (std::unique_ptr<Parser> used = m_parser->ReadUseDirective()) {
            // File 0 is the script itself. Only its own directives are listed, and whatever a used
            // file uses in turn counts under the directive that led there: all blocks reached
            // through the second one get index 2.
            if (fileIndex == 0) script.UsedFiles.push_back(m_parser->LastUseDirective());
            ScopedValue inFile(m_parser, used.get());
            ReadBlocks(script, fileIndex ? fileIndex : int(script.UsedFiles.size()));
            if (!Failed() && !used->AtEnd() && !used->MatchKeyword("END"))
                LogWarning("Only the blocks of a script can be used; the rest of it stays unread from %s on\n",
                           used->Place().c_str());
        } else {
            return;
        }
    }
}

// Behind VariableArray, in a saved game.
void ScriptReader::ReadVariableArray(Script& script) {
    auto readNumber = [&](const char* keyword) { return m_parser->ExpectKeyword(keyword) ? m_parser->ReadInt() : 0; };
    const int64_t size = readNumber("AllocatedSize"), permanent = readNumber("MinRetractableIndex");
    readNumber("FirstEmpty");
    const int64_t end = readNumber("LastUsedEmpty");
    // The numbers must satisfy permanent <= end <= size <= MaxSlots, with one permanent slot for
    // each declared variable. This is tested before the resize, so a bad number never sets the
    // size of the table.
    if (permanent != std::ssize(script.Defines) || end < permanent || size < end || size > VariableArray::MaxSlots)
        return Error("the table of variables doesn't fit the script\n");

    VariableArray& variables = script.Variables;
    variables.Slots.resize(size);
    variables.MinRetractableIndex = int32_t(permanent);
    for (int slot = 0; slot < end && !Failed(); slot++) {
        const auto references = int32_t(ReadSignedInt());
        // A released slot is written as its count alone, with no declaration behind it. Permanent
        // slots have one whatever their count.
        if (references <= 0 && slot >= permanent) continue;
        ScriptVariable variable;
        if (!ReadConstantDeclaration(variable)) Error("dynamic initialization not allowed for variable table\n");
        // The saved count only tells whether the slot is in use. CountVariableReferences works out
        // the real ones below, which it can because the statements are already in the script.
        variables.SetSlot(slot, std::move(variable), 1);
    }
    if (!Failed()) m_parser->ExpectKeyword("END");
    script.CountVariableReferences();
}

void ScriptReader::ReadWholeScript(Script& script) {
    const ListOwner owner{script.Defines, 1};
    StatementList statements;
    ReadScriptDefines(statements, owner);
    ReadBlocks(script, 0);
    ReadStatementList(statements, owner, false);
    ReportUnknownNames();
    if (Failed()) return;

    // The statements are kept apart until the whole text has been read without failure. They must
    // be in the script before the names are resolved and the variables are filled.
    script.Insert(script.Statements, script.Statements.end(), std::move(statements));
    ResolveLateNames(script.Statements);
    for (ScriptBlock& block : script.Blocks) ResolveLateNames(block.Statements);
    if (TryWords("VariableArray"))
        ReadVariableArray(script);
    else
        BuildVariableArray(script);
}

void ScriptReader::ReadBlockAlone(ScriptBlock& block) {
    // Only the body is read. The name and the parameters are whatever the caller has put into the
    // block.
    ReadBlockBody(block, false);
    ReportUnknownNames();
}

Script LoadScriptContext(Parser& parser, int player) {
    Script script;
    script.Player = player;
    std::vector<std::string> errors;
    {
        // The reader ends before the errors are reported, so by then the outer reader and the
        // parser's former classes are back. That is why the errors are copied out.
        ScriptReader reader(parser, script);
        reader.ReadWholeScript(script);
        errors = reader.Errors();
    }
    if (errors.empty()) return script;
    ReportTogether(parser.FileName(), errors);
    // One error is enough to drop everything that was read; the caller gets an empty script.
    return {};
}

bool ReadScriptFileBlock(const char* file, const Script& script, ScriptBlock& block) {
    Parser parser;
    if (!parser.OpenFile(file)) return false;
    // Declared behind the parser so that it is destroyed first, as its destructor still uses the
    // parser. When this returns false, the block may be partly filled.
    ScriptReader reader(parser, script);
    reader.ReadBlockAlone(block);
    return reader.Errors().empty();
}
