#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "script/script_context.h"
#include "script/script_grammar.h"

// Reads script text. Errors are collected with file and line; reading ends with the statement that had the first.
class ScriptReader {
  public:
    // Names that the text doesn't declare are those of `script`.
    ScriptReader(Parser& parser, const Script& script);
    ~ScriptReader();
    ScriptReader(const ScriptReader&) = delete;
    ScriptReader& operator=(const ScriptReader&) = delete;

    void ReadWholeScript(Script& script);
    void ReadBlockAlone(ScriptBlock& block);
    const std::vector<std::string>& Errors() const { return m_errors.texts; }

    // What names mean at the place that is being read.
    int64_t FindVariable(std::string_view name) const;  // 0 for none
    bool FindFunction(std::string_view name, int64_t& id) const;
    ScriptVariableType GetVariableType(int64_t id) const;
    const Script& GetScript() const { return m_script; }

  private:
    // Variables whose ids count on from a base: those of a block, or those embedded in a statement.
    struct Scope {
        int64_t base = 0;
        const std::vector<ScriptVariable>* first = nullptr;
        const std::vector<ScriptVariable>* then = nullptr;
    };
    struct UnknownName {
        std::string name;
        bool isCall = false;
        std::string source;
    };
    // Where a list of statements puts its DEFINEs.
    struct ListOwner {
        std::vector<ScriptVariable>& defines;
        int64_t base;
        size_t parameters = 0;
    };
    enum class Declarations { Allowed, Mixed, NotHere, NotInOriginal };
    enum class Test { Boolean, AnyValue, Required };

    // ---- Words and operands: operand_reader.cpp ----
    template <class... Arguments>
    void Error(const char* format, const Arguments&... arguments) {
        ReportParseErrorText(Source() + FormatText(format, arguments...));
    }
    std::string Source() const;
    bool Failed() const { return !m_errors.texts.empty(); }
    bool TryWords(std::string_view words);  // all or none
    bool TryKind(ScriptValueKind kind) { return TryWords(GetKindWords(kind)); }
    void ExpectWords(std::string_view words);
    bool BeginsNextStatement(std::string_view word);
    bool TryArrow();
    int64_t ReadSignedInt();

    std::unique_ptr<ExprNode> TryExpression(int flags = Parser::AnyExpression);
    ScriptValue ReadExpression(const char* missing = nullptr, ScriptValueKind kind = ScriptValueKind::Expression);
    bool TryQuoted(ScriptValueKind kind, ScriptValue& value);
    ScriptValue ReadRow(ScriptValueKind kind, std::span<const char* const> names, const char* missing);

    ScriptValue ReadOperand(Operand operand);
    ScriptValue ReadUnitParameter();
    ScriptValue ReadUnitId(const char* missing);
    ScriptValue ReadUnitClasses();
    ScriptValue ReadWeaponParameter();
    uint64_t ReadWeaponClass();
    ScriptValue ReadWeaponClasses();
    ScriptValue ReadFactionParameter(ScriptValueKind quoted = ScriptValueKind::PlayerName);
    ScriptValue ReadRegionName(ScriptValueKind computed);
    ScriptValue ReadStringParameter();
    ScriptValue ReadIntegerParameter();
    ScriptValue ReadTechnology();
    ScriptValue ReadMissionName();
    bool TryMissionOutcome(ScriptValue& value);
    ScriptValue ReadMissionChange();
    ScriptValue ReadBuildable();
    int32_t ReadEmbeddedVariable();
    int32_t DeclareEmbeddedVariable(ScriptVariable variable);

    ScriptVariableType ReadVariableType();
    // Without a type when no declaration follows. An initialiser is allowed when there is a place for it.
    ScriptVariable ReadDeclaration(std::unique_ptr<ExprNode>* initialiser);
    bool ReadConstantDeclaration(ScriptVariable& variable);
    ScriptValue ReadVariableReference();

    // ---- Conditions and statements: statement_reader.cpp ----
    void ReadClauses(std::span<const Clause> clauses, ScriptValue& subject, std::vector<ScriptValue>& params);
    ScriptCondition ReadCondition(Test test);
    ScriptCondition ReadTerm(Test test);
    ScriptCondition ReadEventLeaf();
    void ReadLeafClauses(ScriptCondition& leaf, size_t first);
    bool Deepen(int& depth, int limit);

    bool ReadStatement(ScriptStatement& statement, int64_t base);  // false when the text is none
    void ReadEmbeddedDeclarations(ScriptStatement& statement);
    bool ReadAction(ScriptStatement& statement, int64_t base);
    void ReadOperands(ScriptStatement& statement, int64_t base);
    void ReadExecute(ScriptStatement& statement);
    void ReadThrow(ScriptStatement& statement);
    void ReadMessage(ScriptStatement& statement);
    void ReadSuspend(ScriptStatement& statement);
    void ReadUnitsOfFaction(ScriptStatement& statement, bool withUnits);
    void ReadBranch(ScriptStatement& statement, int64_t base);
    void ReadForEach(ScriptStatement& statement, int64_t base);
    void ReadSelect(ScriptStatement& statement);
    bool ReadAssignmentOrCall(ScriptStatement& statement);
    bool ReadAssignment(ScriptStatement& statement, std::unique_ptr<ExprNode> target);
    void ReadProgress(ScriptStatement& statement);
    void ReadOriginal(ScriptStatement& statement);

    // ---- Lists, blocks and files: script_loading.cpp ----
    // True when it ended at END, false before an ELSE.
    bool ReadStatementList(StatementList& statements, const ListOwner& owner, bool elseEnds);
    bool ReadBlockBody(ScriptBlock& block, bool elseEnds);
    bool ReadDefine(StatementList& statements, const ListOwner& owner, bool forAI, bool forPlayer);
    void ReadScriptDefines(StatementList& statements, const ListOwner& owner);
    void ReadBlocks(Script& script, int fileIndex);
    void ReadNamedBlock(ScriptBlock& block);
    void ReadVariableArray(Script& script);
    void ResolveLateNames(StatementList& statements);
    void ReportUnknownNames();

    Parser* m_parser;
    const Script& m_script;
    ParseErrorList m_errors;
    ScriptReader* m_outer;
    std::vector<Parser::CharacterClass> m_outerClasses;

    std::vector<Scope> m_scopes;  // innermost last
    bool m_inSelection = false;   // the properties and functions of a unit are known
    std::vector<UnknownName> m_unknownNames;
    ScriptStatement* m_statement = nullptr;
    Declarations m_declarations = Declarations::NotHere;
    int m_depth = 0;
    int m_brackets = 0;
};
