/*
 * Evaluates script expressions held as trees of nodes, and folds their constant parts in place.
 * Variables and functions are reached through the one ExpressionNames object that
 * SetExpressionNames installs; names must be resolved to ids before they can give a value.
 * Evaluation works from the leaves up: each operator brings its operands to a common type and
 * yields a new value. GetTypes foretells the type of a result without evaluating, so its rules
 * have to stay in step with the arithmetic.
 */
#include "core/expressions/expression.h"

#include <algorithm>
#include <cmath>

#include "core/memory/pool.h"

namespace {

ExpressionNames* Names = nullptr;

// Hands out raw storage of a node's size. The pool is never deleted, so nodes that are freed while
// the program ends still find it.
ObjectPool<std::aligned_storage_t<sizeof(ExprNode), alignof(ExprNode)>>& Nodes() {
    static auto* pool = new ObjectPool<std::aligned_storage_t<sizeof(ExprNode), alignof(ExprNode)>>(1024);
    return *pool;
}

// EvaluateNode gives an empty value for a set nested deeper than this, unless Names agrees to
// handle even SIZE_MAX bytes.
constexpr int DeepestSet = 100;

// Depends on the order of ExprOperator: the comparisons must stay between Equal and Or.
// EvaluateNode deals with And and Or before it asks.
bool IsComparison(ExprOperator op) { return op >= ExprOperator::Equal && op <= ExprOperator::Or; }

// The type in which two operands meet.
ScriptVariableType CommonType(ScriptVariableType a, ScriptVariableType b) {
    using Type = ScriptVariableType;
    // The first type in this list that either operand has wins: Int with Float meets in Float,
    // Coord with String in String. Whatever isn't listed counts as Int.
    for (Type type : {Type::Set, Type::String, Type::Coord, Type::Float})
        if (a == type || b == type) return type;
    return Type::Int;
}

ExprValue AddValues(ExprValue a, const ExprValue& b, ScriptVariableType type) {
    switch (type) {
        case ScriptVariableType::Set: {
            // The left operand is a copy already, so its elements can be moved instead of copied
            // again.
            ExprValue sum = a.type == type ? std::move(a) : a.ConvertTo(type);
            ExprValue more = b.type == type ? b : b.ConvertTo(type);
            // The left set decides the type of the elements, and those of the right one are
            // converted to it. Only a left set without an element type takes over that of the
            // right.
            if (sum.elementType == ScriptVariableType::Undefined) sum.elementType = more.elementType;
            for (const ExprValue& element : more.elements) sum.elements.push_back(element.ConvertTo(sum.elementType));
            return sum;
        }
        case ScriptVariableType::String:
            return ExprValue::OfText(a.GetString() + b.GetString());
        case ScriptVariableType::Coord:
            return ExprValue::OfPoint(a.GetCoord() + b.GetCoord());
        case ScriptVariableType::Float:
            return ExprValue::OfFloat(a.GetFloat() + b.GetFloat());
        default:
            // Added as unsigned numbers, which wrap around on overflow, where signed ones would be
            // undefined behaviour.
            return ExprValue::OfInt(static_cast<int64_t>(uint64_t(a.GetInt()) + uint64_t(b.GetInt())));
    }
}

ExprValue SubtractValues(const ExprValue& a, const ExprValue& b, ScriptVariableType type) {
    // Goes by the left operand, not by the common type: a set on the right alone doesn't make this
    // a difference of sets, and ends as a subtraction of floats below.
    if (a.type == ScriptVariableType::Set) {
        ExprValue rest = a;
        ExprValue gone = b.ConvertTo(ScriptVariableType::Set);
        for (ExprValue& element : gone.elements) element = element.ConvertTo(rest.elementType);
        // Elements that are exactly their integer can be sorted and found by binary search. Every
        // match goes, however often it occurs: {1, 1, 2} less {1} leaves {2}.
        if (rest.HasExactElements()) {
            std::ranges::sort(gone.elements, {}, &ExprValue::integer);
            std::erase_if(rest.elements, [&](const ExprValue& element) {
                return std::ranges::binary_search(gone.elements, element.integer, {}, &ExprValue::integer);
            });
            return rest;
        }
        // The other elements are compared each with each, so the work grows with the product of
        // the sizes: 1,000 by 1,000 makes up to a million comparisons. Names is asked first, and a
        // refusal gives an empty value.
        if (Names && !Names->MayHandle(rest.elements.size() * gone.elements.size() * Names->BytesOfAStep)) return {};
        std::erase_if(rest.elements, [&](const ExprValue& element) {
            return std::ranges::any_of(gone.elements,
                                       [&](const ExprValue& other) { return ExprValue::Equal(element, other); });
        });
        return rest;
    }
    if (type == ScriptVariableType::Coord) return ExprValue::OfPoint(a.GetCoord() - b.GetCoord());
    if (type == ScriptVariableType::Int)
        return ExprValue::OfInt(static_cast<int64_t>(uint64_t(a.GetInt()) - uint64_t(b.GetInt())));
    // Text ends here as well, taken as a float; GetTypes foretells Float for it.
    return ExprValue::OfFloat(a.GetFloat() - b.GetFloat());
}

// A division by zero gives 0, so that no script can spread what is no number.
ExprValue ScaleValues(const ExprValue& a, const ExprValue& b, ExprOperator op, ScriptVariableType type) {
    if (type == ScriptVariableType::Int) {
        int64_t x = a.GetInt();
        int64_t y = b.GetInt();
        if (op == ExprOperator::Multiply) return ExprValue::OfInt(static_cast<int64_t>(uint64_t(x) * uint64_t(y)));
        if (y == 0) return ExprValue::OfInt(0);
        // Taken apart because the lowest 64-bit integer divided by -1 has no signed result, and
        // its remainder is undefined too. Negating as unsigned wraps around instead, and the
        // remainder by -1 is 0 anyway.
        if (y == -1) return ExprValue::OfInt(op == ExprOperator::Modulo ? 0 : static_cast<int64_t>(-uint64_t(x)));
        return ExprValue::OfInt(op == ExprOperator::Modulo ? x % y : x / y);
    }
    auto scale = [op](float x, float y) {
        if (op == ExprOperator::Multiply) return x * y;
        if (y == 0) return 0.0f;
        return op == ExprOperator::Modulo ? std::fmod(x, y) : x / y;
    };
    if (a.type == ScriptVariableType::Coord || b.type == ScriptVariableType::Coord) {
        // Either operand may be the point, and the other gives one factor for both coordinates:
        // (2, 3) * 4 is (8, 12), as is 4 * (2, 3).
        bool pointFirst = a.type == ScriptVariableType::Coord;
        Vec2 point = (pointFirst ? a : b).GetCoord();
        float factor = (pointFirst ? b : a).GetFloat();
        return ExprValue::OfPoint({scale(point.x, factor), scale(point.y, factor)});
    }
    return ExprValue::OfFloat(scale(a.GetFloat(), b.GetFloat()));
}

}  // namespace

// Keeps the bare pointer without owning it, so the object must outlive its use here. With null,
// names and calls evaluate to an empty value and the limits on size aren't asked for.
void SetExpressionNames(ExpressionNames* names) { Names = names; }
ExpressionNames* GetExpressionNames() { return Names; }

// An integer of 0 marks a name or call as unresolved, so one with an id is left alone. Without
// Names it returns true and changes nothing.
bool ExprValue::ResolveName() {
    if (integer != 0 || !Names) return true;
    if (type == ScriptVariableType::Name) {
        integer = Names->FindVariable(text.View());
        int64_t literal;
        // A variable comes before a literal of the same name. A literal turns this value into an
        // Int, and the type is tested below because the literal may itself be 0.
        if (integer == 0 && Names->ResolveLiteral(text.View(), literal)) *this = OfInt(literal);
        if (type == ScriptVariableType::Int || integer != 0) return true;
    } else if (type == ScriptVariableType::Call) {
        int64_t id;
        if (Names->FindFunction(text.View(), id)) {
            // Stored one higher, since 0 is a possible function id but means unresolved here.
            // Whoever passes the id on takes the 1 off again.
            integer = id + 1;
            return true;
        }
    }
    return false;
}

// The first operand must exist; the second is null for a unary operator. Levels are read from both
// before they are moved away, so that field has to be declared ahead of the branches. With leaves
// of 1 level, a + b has 2 and (a + b) * c has 3.
ExprNode::ExprNode(ExprOperator operation, std::unique_ptr<ExprNode> first, std::unique_ptr<ExprNode> second)
    : op(operation),
      levels(1 + std::max(first->levels, second ? second->levels : uint16_t{0})),
      left(std::move(first)),
      right(std::move(second)) {}

ExprNode::~ExprNode() = default;

// The size is ignored because the pool's slots fit ExprNode exactly; a derived class with more
// fields would need its own allocation.
void* ExprNode::operator new(size_t) { return Nodes().Alloc(); }
void ExprNode::operator delete(void* node) {
    Nodes().Free(static_cast<std::aligned_storage_t<sizeof(ExprNode), alignof(ExprNode)>*>(node));
}

void ExprNode::Clear() {
    op = ExprOperator::Operand;
    levels = 1;
    value = {};
    left.reset();
    right.reset();
    arguments.clear();
}

// A deep copy: the two trees share no nodes. The source must not lie below this node, because
// assigning a branch frees the old one.
void ExprNode::Copy(const ExprNode& source) {
    op = source.op;
    levels = source.levels;
    value = source.value;
    left = source.left ? source.left->Clone() : nullptr;
    right = source.right ? source.right->Clone() : nullptr;
    List copies;
    for (const auto& argument : source.arguments) copies.push_back(argument->Clone());
    arguments = std::move(copies);
}

void ExprNode::AddArgument(std::unique_ptr<ExprNode> argument) {
    // Keeps the count one above the deepest argument: a call of 1 level that is given an argument
    // of 3 becomes 4.
    levels = std::max<uint16_t>(levels, argument->levels + 1);
    arguments.push_back(std::move(argument));
}

std::unique_ptr<ExprNode> ExprNode::Clone() const {
    auto copy = std::make_unique<ExprNode>();
    copy->Copy(*this);
    return copy;
}

// Compares the shape of the trees without evaluating them, so a + b and b + a differ. Two null
// branches are equal.
bool ExprNode::Equals(const ExprNode* a, const ExprNode* b) {
    if (!a || !b) return a == b;
    if (a->op != b->op || a->value.type != b->value.type || a->arguments.size() != b->arguments.size()) return false;
    if (a->op == ExprOperator::Operand) {
        // Resolved names and calls are compared by id, and by text only while both are unresolved.
        // Name and the types after it in the enumeration count as named here.
        bool named = a->value.type >= ScriptVariableType::Name;
        if (named ? a->value.integer != b->value.integer || (!a->value.integer && !(a->value.text == b->value.text))
                  : !ExprValue::Equal(a->value, b->value))
            return false;
    }
    for (size_t i = 0; i < a->arguments.size(); ++i)
        if (!Equals(a->arguments[i].get(), b->arguments[i].get())) return false;
    return Equals(a->left.get(), b->left.get()) && Equals(a->right.get(), b->right.get());
}

bool ExprNode::IsConstant() const {
    // Relies on the plain types standing before Undefined in the enumeration. A set whose elements
    // are still argument nodes isn't constant until Simplify has gathered them into its value.
    return op == ExprOperator::Operand && arguments.empty() && value.type < ScriptVariableType::Undefined;
}

// Each node asks those below it once, so that an expression of many levels isn't walked more often with each.
ExprTypes ExprNode::GetTypes(bool withElement) const {
    using Type = ScriptVariableType;
    switch (op) {
        case ExprOperator::Operand:
            if (value.type == Type::Name) {
                if (!Names || !value.integer) return {};
                const Type type = Names->GetVariableType(value.integer);
                return {type,
                        withElement && type == Type::Set ? Names->GetElementType(value.integer) : Type::Undefined};
            }
            if (value.type == Type::Call)
                return Names && value.integer ? Names->GetCallTypes(value.integer - 1, arguments, withElement)
                                              : ExprTypes();
            // For a set written out as a list without a known element type, the first element
            // decides.
            if (withElement && value.elementType == Type::Undefined && !arguments.empty())
                return {value.type, arguments[0]->GetType()};
            return {value.type, value.elementType};
        case ExprOperator::Negate: {
            const Type type = left->GetType();
            return {type == Type::Coord || type == Type::Float ? type : Type::Int};
        }
        case ExprOperator::Add:
        case ExprOperator::Subtract:
        case ExprOperator::Multiply:
        case ExprOperator::Divide:
        case ExprOperator::Modulo: {
            const ExprTypes a = left->GetTypes(withElement), b = right->GetTypes(withElement);
            // Mirrors AddValues, SubtractValues and ScaleValues. A sum is a set if either side is
            // one, but a difference only if the left side is.
            const Type type = CommonType(a.type, b.type);
            const bool isSet =
                op == ExprOperator::Add ? type == Type::Set : op == ExprOperator::Subtract && a.type == Type::Set;
            if (!isSet) {
                // Text and sets that are subtracted, multiplied or divided are computed as floats,
                // except for a set on the left of a subtraction.
                const bool isNumber = op != ExprOperator::Add && (type == Type::String || type == Type::Set);
                return {isNumber ? Type::Float : type};
            }
            auto ofElements = [](const ExprTypes& types) {
                return types.type == Type::Set ? types.element : types.type;
            };
            // The left side's element type goes first and the right's fills in when it is
            // undefined, as in AddValues.
            return {Type::Set, ofElements(a) != Type::Undefined ? ofElements(a) : ofElements(b)};
        }
        case ExprOperator::Error:
            return {};
        default:
            return {Type::Int};
    }
}

// Operands are evaluated through here too, so a text or set that grows too large is replaced by an
// empty value at the node where it happens, before the nodes above can build on it.
ExprValue ExprNode::Evaluate() const {
    ExprValue result = EvaluateNode();
    const bool mayBeLarge = result.type == ScriptVariableType::String || result.type == ScriptVariableType::Set;
    return mayBeLarge && Names && !Names->MayHandle(result.Bytes()) ? ExprValue() : result;
}

ExprValue ExprNode::EvaluateNode() const {
    switch (op) {
        case ExprOperator::Operand:
            break;
        case ExprOperator::Error:
            return {};
        case ExprOperator::Negate: {
            ExprValue operand = left->Evaluate();
            // Computed as 0 less the operand. Anything but a point or a float is negated as an
            // integer, in agreement with GetTypes.
            return SubtractValues(ExprValue::OfInt(0), operand,
                                  operand.type == ScriptVariableType::Coord || operand.type == ScriptVariableType::Float
                                      ? operand.type
                                      : ScriptVariableType::Int);
        }
        case ExprOperator::And:
            // The right side isn't evaluated when the left one settles the result, so a function
            // called there doesn't run. The same goes for Or.
            return ExprValue::OfInt(left->EvalBool() && right->EvalBool());
        case ExprOperator::Or:
            return ExprValue::OfInt(left->EvalBool() || right->EvalBool());
        default: {
            ExprValue a = left->Evaluate();
            ExprValue b = right->Evaluate();
            if (IsComparison(op)) return ExprValue::OfInt(CompareOp(a, b, op));
            ScriptVariableType type = CommonType(a.type, b.type);
            if (op == ExprOperator::Add) return AddValues(std::move(a), b, type);
            if (op == ExprOperator::Subtract) return SubtractValues(a, b, type);
            return ScaleValues(a, b, op, type);
        }
    }
    if (value.type == ScriptVariableType::Name)
        return Names && value.integer ? Names->GetVariable(value.integer) : ExprValue();
    if (value.type == ScriptVariableType::Call) {
        ExprValue result;
        // If the call fails, whatever it has put into the result is dropped.
        if (Names && value.integer && !Names->CallScriptFunction(value.integer - 1, arguments, result)) return {};
        return result;
    }
    if (arguments.empty()) return value;
    ExprValue set = value;
    // Settled before the elements are evaluated, because each is converted to it: in {1, 2.5},
    // with no element type given, the first element makes both Int.
    set.elementType = GetTypes().element;
    for (const auto& element : arguments) set.elements.push_back(element->EvaluateAs(set.elementType));
    // A script may put a set into itself again and again.
    return set.IsNestedDeeperThan(DeepestSet) && (!Names || !Names->MayHandle(SIZE_MAX)) ? ExprValue() : set;
}

int64_t ExprNode::EvaluateInt() const { return Evaluate().GetInt(); }
float ExprNode::EvaluateFloat() const { return Evaluate().GetFloat(); }
std::string ExprNode::EvaluateText() const { return Evaluate().GetString(); }

bool ExprNode::EvalBool() const {
    ExprValue result = Evaluate();
    // A float is tested as it stands and not as an integer, so that 0.5 counts as true.
    return result.type == ScriptVariableType::Float ? result.point.x != 0 : result.GetInt() != 0;
}

ExprValue ExprNode::EvaluateSet(ScriptVariableType elementType) const {
    ExprValue set = Evaluate();
    if (set.type != ScriptVariableType::Set) set = set.ConvertTo(ScriptVariableType::Set);
    // Undefined, or a type after it, leaves the elements as they are.
    if (elementType < ScriptVariableType::Undefined && elementType != set.elementType) {
        for (ExprValue& element : set.elements) element = element.ConvertTo(elementType);
        set.elementType = elementType;
    }
    return set;
}

int ExprNode::Compare(const ExprNode& a, const ExprNode& b) { return ExprValue::Compare(a.Evaluate(), b.Evaluate()); }

bool ExprNode::CompareOp(const ExprValue& a, const ExprValue& b, ExprOperator op) {
    if (op == ExprOperator::Equal || op == ExprOperator::NotEqual) {
        bool numbers = a.type <= ScriptVariableType::Float && b.type <= ScriptVariableType::Float;
        // Two numbers, or two values of one type, meet in their common type. In a mixed pair the
        // left operand decides, so text compared with a number is compared as text. A unit on
        // either side overrides this with Int.
        ScriptVariableType type = numbers || a.type == b.type ? CommonType(a.type, b.type) : a.type;
        if (a.type == ScriptVariableType::Unit || b.type == ScriptVariableType::Unit) type = ScriptVariableType::Int;
        return ExprValue::Equal(a.ConvertTo(type), b.ConvertTo(type)) == (op == ExprOperator::Equal);
    }
    int order;
    if (a.type == ScriptVariableType::Int && b.type == ScriptVariableType::Int) {
        // Integers are compared directly, because a float can't hold all of them: 16,777,217 and
        // 16,777,216 would come out equal.
        order = a.integer < b.integer ? -1 : a.integer > b.integer;
    } else {
        float x = a.GetFloat();
        float y = b.GetFloat();
        order = x < y ? -1 : x > y;
    }
    switch (op) {
        case ExprOperator::Greater:
            return order > 0;
        case ExprOperator::Less:
            return order < 0;
        case ExprOperator::GreaterOrEqual:
            return order >= 0;
        default:
            return order <= 0;
    }
}

// Works from the branches up and replaces each node whose inputs are constant by its value: (1 +
// 2) * x becomes 3 * x. Where a node has to stay, what was folded below it remains folded.
void ExprNode::Simplify(bool bindDynamic, bool bindAll, bool callFunctions) {
    if (left) left->Simplify(bindDynamic, bindAll, callFunctions);
    if (right) right->Simplify(bindDynamic, bindAll, callFunctions);
    bool isCall = value.type == ScriptVariableType::Call;
    for (size_t i = 0; i < arguments.size(); ++i) {
        // An argument taken by reference has to stay a variable; folding it would leave the
        // function a mere value.
        if (isCall && Names && value.integer && Names->TakesReference(value.integer - 1, static_cast<int>(i))) continue;
        arguments[i]->Simplify(bindDynamic, bindAll, callFunctions);
    }
    if (op == ExprOperator::Operand) {
        if (value.type == ScriptVariableType::Name) {
            // A variable is replaced by its present value only on request: all of them with
            // bindAll, or just the dynamic ones with bindDynamic.
            if (!Names || !value.integer || !(bindAll || (bindDynamic && Names->IsDynamic(value.integer)))) return;
        } else if (isCall) {
            // Only built-in functions are called ahead of time, and only when the caller allows
            // it. The arguments needn't be constant for that.
            if (!callFunctions || !Names || !value.integer || !Names->IsBuiltin(value.integer - 1)) return;
        } else {
            for (const auto& element : arguments)
                if (!element->IsConstant()) return;
        }
    } else if (op == ExprOperator::Error || !left->IsConstant() || (right && !right->IsConstant())) {
        return;
    }
    // The result has to be complete before Clear, which deletes the branches and arguments it is
    // computed from.
    ExprValue result = Evaluate();
    Clear();
    value = std::move(result);
}

// The tree is simplified even when the answer is false, and then the number is left untouched. A
// constant of another type, such as a float of 2, isn't accepted.
bool ExprNode::FoldConstantInt(int64_t& number) {
    Simplify();
    if (!IsConstant() || value.type != ScriptVariableType::Int) return false;
    number = value.integer;
    return true;
}
