#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry/vector_math.h"
#include "core/text/pooled_string.h"

class BitStream;
class ExprNode;
struct Unit;

// The type of a value. Names and calls stand only in expressions.
enum class ScriptVariableType : int32_t { Int, Float, String, Coord, Set, Unit, Undefined, Name, Call };

struct ExprTypes {
    ScriptVariableType type = ScriptVariableType::Undefined;
    ScriptVariableType element = ScriptVariableType::Undefined;  // of a set
};

// A value of an expression or a script.
struct ExprValue {
    ScriptVariableType type = ScriptVariableType::Undefined;
    ScriptVariableType elementType = ScriptVariableType::Undefined;  // of a set
    // Also the id of a unit, which holds in every world, and the id that a name or call was resolved to; a call's is
    // one higher. 0 is none.
    int64_t integer = 0;
    Vec2 point;                       // map x and y of a coordinate; a float stands in x
    PooledString text;                // a string, or the name
    std::vector<ExprValue> elements;  // of a set

    ExprValue() = default;
    static ExprValue OfInt(int64_t value);
    static ExprValue OfFloat(float value);
    static ExprValue OfText(std::string_view value);
    static ExprValue OfPoint(Vec2 value);
    static ExprValue OfUnit(const Unit* value);
    static ExprValue OfUnitId(uint32_t uid);
    static ExprValue OfSet(ScriptVariableType elementType, std::vector<ExprValue> elements = {});

    // Every type converts to every other; an undefined value to 0, an empty text, the point (0, 0) or no unit.
    int64_t GetInt() const;
    float GetFloat() const;
    std::string GetString() const;
    Vec2 GetCoord() const;
    Unit* GetUnit() const;
    ExprValue ConvertTo(ScriptVariableType target) const;
    size_t Bytes() const;  // in memory, with all that it holds
    bool IsNestedDeeperThan(int sets) const;
    // Units and whole numbers, of which large sets consist. Others are equal within a tolerance, or by their text.
    bool HasExactElements() const {
        return elementType == ScriptVariableType::Int || elementType == ScriptVariableType::Unit;
    }

    // Below 0, 0 or above 0. Equality allows for rounding; a tolerant one for more of it, and for letter case.
    static int Compare(const ExprValue& a, const ExprValue& b);
    static bool Equal(const ExprValue& a, const ExprValue& b, bool tolerant = false);

    // Looks a name or call up unless that was done: false when nobody knows it.
    bool ResolveName();
};

// What the names in an expression mean. The scripts provide one while they run; conditions in definition files need
// none.
class ExpressionNames {
  public:
    virtual ~ExpressionNames() = default;

    // A bare name's id, or 0; it may also be a literal number. Functions count from 0.
    virtual int64_t FindVariable(std::string_view name) = 0;
    virtual bool FindFunction(std::string_view name, int64_t& id) = 0;
    virtual bool ResolveLiteral(std::string_view name, int64_t& value) = 0;

    virtual ScriptVariableType GetVariableType(int64_t id) = 0;
    virtual ScriptVariableType GetElementType(int64_t id) = 0;
    virtual ExprValue GetVariable(int64_t id) = 0;
    virtual bool IsDynamic(int64_t id) = 0;  // a block's own variable or one of the running event

    using Arguments = std::vector<std::unique_ptr<ExprNode>>;
    virtual ExprTypes GetCallTypes(int64_t id, const Arguments& arguments, bool withElement) = 0;
    virtual bool IsBuiltin(int64_t id) = 0;
    virtual bool TakesReference(int64_t id, int argument) = 0;  // the function may change the variable given there
    virtual bool CallScriptFunction(int64_t id, const Arguments& arguments, ExprValue& result) = 0;
    // Whether the script that runs may still make, or look through, texts and sets of so many bytes. To compare two
    // elements, or look at one, is a step.
    static constexpr size_t BytesOfAStep = 16;
    virtual bool MayHandle(size_t bytes) = 0;

    virtual Unit* FindUnit(int64_t uid) = 0;
    virtual Unit* FindUnitByName(std::string_view name) = 0;
    virtual Unit* FindUnitAt(Vec2 point) = 0;
    virtual int64_t GetUnitId(const Unit* unit) = 0;
    virtual Vec2 GetUnitPoint(const Unit* unit) = 0;
};
void SetExpressionNames(ExpressionNames* names);  // null: none
ExpressionNames* GetExpressionNames();

enum class ExprOperator : uint8_t {
    Operand,
    Negate,
    Multiply,
    Divide,
    Modulo,
    Add,
    Subtract,
    Equal,
    Greater,
    Less,
    NotEqual,
    GreaterOrEqual,
    LessOrEqual,
    And,
    Or,
    Error
};

// How many levels an expression may have: each term of a sum is one. All that walks it calls itself.
constexpr int DeepestExpression = 300;
constexpr char TooDeepExpression[] = "the expression has more than 300 levels";

// A node of an expression. It owns what hangs below it.
class ExprNode {
  public:
    using List = std::vector<std::unique_ptr<ExprNode>>;

    ExprOperator op = ExprOperator::Operand;
    uint16_t levels = 1;             // with this one; folding may leave fewer
    ExprValue value;                 // of an operand; an error's text
    std::unique_ptr<ExprNode> left;  // a negation has this one alone
    std::unique_ptr<ExprNode> right;
    List arguments;  // of a call, or the elements of a list as they are written

    ExprNode() = default;
    explicit ExprNode(ExprValue operand) : value(std::move(operand)) {}
    ExprNode(ExprOperator operation, std::unique_ptr<ExprNode> first, std::unique_ptr<ExprNode> second = nullptr);
    ~ExprNode();

    static void* operator new(size_t size);
    static void operator delete(void* node);

    void Clear();
    std::unique_ptr<ExprNode> Clone() const;
    void Copy(const ExprNode& source);
    static bool Equals(const ExprNode* a, const ExprNode* b);

    void AddArgument(std::unique_ptr<ExprNode> argument);
    bool IsTooDeep() const { return levels > DeepestExpression; }
    bool IsConstant() const;
    ScriptVariableType GetType() const { return GetTypes(false).type; }
    ExprTypes GetTypes(bool withElement = true) const;

    // In the current world and script.
    ExprValue Evaluate() const;
    ExprValue EvaluateAs(ScriptVariableType type) const { return Evaluate().ConvertTo(type); }
    int64_t EvaluateInt() const;
    float EvaluateFloat() const;
    std::string EvaluateText() const;
    bool EvalBool() const;
    ExprValue EvaluateSet(ScriptVariableType elementType = ScriptVariableType::Undefined) const;

    static int Compare(const ExprNode& a, const ExprNode& b);
    static bool CompareOp(const ExprValue& a, const ExprValue& b, ExprOperator op);

    bool FoldConstantInt(int64_t& number);  // into one constant node; false when it isn't constant
    // Folds what is constant. Variables are replaced by their values: those of a block or event, or all of them;
    // built-in functions are called when asked.
    void Simplify(bool bindDynamic = false, bool bindAll = false, bool callFunctions = false);

    std::string Text() const;  // as scripts write it
    void WriteBits(BitStream& stream) const;
    bool ReadBits(BitStream& stream);

  private:
    ExprValue EvaluateNode() const;
    void AppendText(std::string& text, bool inside) const;
    bool ReadBits(BitStream& stream, int depth);
};
