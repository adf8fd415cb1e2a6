/*
 * Reads one expression from a text into a tree by recursive descent. Parse starts at the loosest
 * operators, and each level asks the next tighter one for its operands, down to ParseUnary and
 * ParseOperand; brackets and lists start again at level 0 for what they enclose. The methods share
 * the position in the text, the depth that bounds the recursion, and the first error. A null node
 * means failure and is passed up until Parse returns it.
 */
#include "core/expressions/parser.h"

#include <algorithm>
#include <cctype>

#include "core/text/text.h"

namespace {

// Bytes from 0x80 up count as letters, so names may hold UTF-8 characters. The cast is needed
// because isalpha is undefined for negative values.
bool IsNameStart(char c) {
    return std::isalpha(static_cast<uint8_t>(c)) || c == '_' || static_cast<uint8_t>(c) >= 0x80;
}
bool IsNameLetter(char c) { return IsNameStart(c) || std::isdigit(static_cast<uint8_t>(c)); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

struct OperatorText {
    const char* text;
    ExprOperator op;
};
// By level, the loosest first; longer ones before those that they begin with.
constexpr OperatorText Levels[][5] = {
    {{"||", ExprOperator::Or}},
    {{"&&", ExprOperator::And}},
    {{"==", ExprOperator::Equal}, {"!=", ExprOperator::NotEqual}},
    {{"<=", ExprOperator::LessOrEqual},
     {">=", ExprOperator::GreaterOrEqual},
     {"<", ExprOperator::Less},
     {">", ExprOperator::Greater}},
    {{"+", ExprOperator::Add}, {"-", ExprOperator::Subtract}},
    {{"*", ExprOperator::Multiply}, {"/", ExprOperator::Divide}, {"%", ExprOperator::Modulo}},
};
// Levels run from 0 to 5. TakeOperator knows the arithmetic ones as 4 and up, so a row added
// before them must move that number too.
constexpr int LevelCount = std::size(Levels);
// A nested negation takes two steps of ParseUnary, one for its bracket and one for its minus,
// which is why the limit is twice the levels: 602.
constexpr int MostBrackets = 2 * DeepestExpression + 2;  // a saved game writes them around each operator

}  // namespace

void ExpressionParser::SkipBlanks() {
    while (position < text.size()) {
        std::string_view rest = text.substr(position);
        if (static_cast<uint8_t>(rest[0]) <= ' ')
            ++position;
        else if (rest.starts_with("//"))
            position = std::min(text.find('\n', position), text.size());
        else if (rest.starts_with("/*"))
            position = std::min(text.find("*/", position + 2), text.size() - 2) + 2;
        else
            break;
    }
}

// Blanks stay skipped even when the symbol isn't there; whoever needs the old position must
// restore it, as TakeOperator does.
bool ExpressionParser::Take(std::string_view symbol) {
    SkipBlanks();
    if (!text.substr(position).starts_with(symbol)) return false;
    position += symbol.size();
    return true;
}

// Only the first message is kept, which comes from the innermost place: for "1 +" it is "expected
// expression", and what ParseLevel adds later is dropped.
ExprNode::List::value_type ExpressionParser::Fail(const char* message) {
    if (error.empty()) error = message;
    return nullptr;
}

ExprOperator ExpressionParser::TakeOperator(int level) {
    size_t before = position;
    for (const OperatorText& candidate : Levels[level]) {
        // Shorter rows of the table are filled up with null texts, which must not reach Take.
        if (!candidate.text || !Take(candidate.text)) continue;
        char op = candidate.text[0];
        char next = position < text.size() ? text[position] : 0;
        // Leaves "+=", "++", "--" and "->" untaken, so the expression ends before them. "a--b" is
        // thus no subtraction of a negative, while "a - -b" is.
        bool assigns =
            level >= 4 && (next == '=' || (op == next && (op == '+' || op == '-')) || (op == '-' && next == '>'));
        // "50% " is a percentage.
        bool percent = op == '%' && before + 1 == position && static_cast<uint8_t>(next) <= ' ';
        if (!assigns && !percent) return candidate.op;
        break;
    }
    // Goes back before the blanks too, so that a refused sign leaves no trace for the next level
    // or the caller.
    position = before;
    return ExprOperator::Operand;
}

// Starts at the current position and doesn't reset it. What follows the expression is no error
// here; position stays in front of it for the caller.
std::unique_ptr<ExprNode> ExpressionParser::Parse() {
    error.clear();
    m_depth = 0;
    return ParseLevel(0);
}

std::unique_ptr<ExprNode> ExpressionParser::ParseLevel(int level) {
    if (level == LevelCount) return ParseUnary();
    Node left = ParseLevel(level + 1);
    // The loop makes operators of one level group from the left: "a - b - c" becomes (a - b) - c.
    // Each further term puts another level on top, so the depth is checked every time round.
    while (left) {
        ExprOperator op = TakeOperator(level);
        if (op == ExprOperator::Operand) break;
        Node right = ParseLevel(level + 1);
        if (!right) return Fail("an operator has no second operand");
        left = std::make_unique<ExprNode>(op, std::move(left), std::move(right));
        if (left->IsTooDeep()) return Fail(TooDeepExpression);
    }
    return left;
}

std::unique_ptr<ExprNode> ExpressionParser::ParseUnary() {
    // Every bracket, list and minus passes through here, so this one count bounds the whole
    // recursion. It comes before the descent, since the levels of a node are known only once it is
    // built.
    if (++m_depth > MostBrackets) return Fail(TooDeepExpression);
    Node node;
    if (Take("-")) {
        node = ParseUnary();
        // The sign of a literal goes into its value, so "-5" is one operand and no negation.
        // Negating as unsigned keeps the smallest integer from overflowing.
        if (node && node->op == ExprOperator::Operand && node->value.type == ScriptVariableType::Int)
            node->value.integer = static_cast<int64_t>(-static_cast<uint64_t>(node->value.integer));
        else if (node && node->op == ExprOperator::Operand && node->value.type == ScriptVariableType::Float)
            node->value.point.x = -node->value.point.x;
        else if (node)
            node = std::make_unique<ExprNode>(ExprOperator::Negate, std::move(node));
    } else {
        node = ParseOperand();
    }
    --m_depth;
    return node && node->IsTooDeep() ? Fail(TooDeepExpression) : std::move(node);
}

std::unique_ptr<ExprNode> ExpressionParser::ParseOperand() {
    SkipBlanks();
    if (position >= text.size()) return Fail("expected expression");
    char first = text[position];
    char second = position + 1 < text.size() ? text[position + 1] : 0;
    if (IsDigit(first) || (first == '.' && IsDigit(second))) return ParseNumber();
    if (first == '"') return ParseText();
    if (first == '@') return ParsePoint();
    if (IsNameStart(first) || (first == '#' && IsDigit(second))) return ParseName();
    if (Take("(")) {
        // Brackets leave no node behind; they live on only in the shape of the tree.
        Node inner = ParseLevel(0);
        if (inner && !Take(")")) return Fail("expected )");
        return inner;
    }
    if (Take("{")) {
        auto list = std::make_unique<ExprNode>(ExprValue::OfSet(ScriptVariableType::Undefined));
        return ParseList('}', *list) ? std::move(list) : nullptr;
    }
    return Fail("expected expression");
}

std::unique_ptr<ExprNode> ExpressionParser::ParseNumber() {
    size_t end = position;
    bool real = false;
    for (; end < text.size(); ++end) {
        char c = text[end];
        // An e belongs to the number only if a digit follows, with or without a sign: "2e3" is
        // taken whole, but "3else" stops after the 3.
        bool exponent = (c == 'e' || c == 'E') && end + 1 < text.size() &&
                        (IsDigit(text[end + 1]) || (end + 2 < text.size() && IsDigit(text[end + 2]) &&
                                                    (text[end + 1] == '-' || text[end + 1] == '+')));
        if (exponent) ++end;
        if (!IsDigit(c) && c != '.' && !exponent) break;
        real |= !IsDigit(c);
    }
    std::string_view number = text.substr(position, end - position);
    position = end;
    int64_t whole = 0;
    double value = 0;
    // The leading colons reach the global function, which this method's name hides. A whole number
    // that it can't read as an integer is tried as a float next.
    if (!real && ::ParseNumber(number, whole)) return std::make_unique<ExprNode>(ExprValue::OfInt(whole));
    if (!::ParseNumber(number, value)) return Fail("a number is miswritten");
    return std::make_unique<ExprNode>(ExprValue::OfFloat(static_cast<float>(value)));
}

std::unique_ptr<ExprNode> ExpressionParser::ParseText() {
    std::string read;
    for (++position; position < text.size() && text[position] != '"'; ++position) {
        char c = text[position];
        char next = position + 1 < text.size() ? text[position + 1] : 0;
        // A backslash before any other character is kept as it stands, so "\t" remains two
        // characters.
        if (c == '\\' && (next == '"' || next == '\\' || next == 'n')) {
            c = next == 'n' ? '\n' : next;
            ++position;
        }
        read += c;
    }
    if (position >= text.size()) return Fail("a text has no closing quote");
    ++position;
    return std::make_unique<ExprNode>(ExprValue::OfText(read));
}

std::unique_ptr<ExprNode> ExpressionParser::ParsePoint() {
    ++position;
    // Serves only to collect the list; the point is computed now and keeps no nodes, which is why
    // variables are refused.
    ExprNode numbers;
    const ExprNode::List& list = numbers.arguments;
    if (!Take("(") || !ParseList(')', numbers) || list.size() != 2) return Fail("coordinates need two numbers");
    if (!list[0]->IsConstant() || !list[1]->IsConstant()) return Fail("coordinates must be plain numbers");
    return std::make_unique<ExprNode>(ExprValue::OfPoint({list[0]->EvaluateFloat(), list[1]->EvaluateFloat()}));
}

std::unique_ptr<ExprNode> ExpressionParser::ParseName() {
    size_t end = position + 1;
    while (end < text.size() && IsNameLetter(text[end])) ++end;
    std::string_view name = text.substr(position, end - position);
    position = end;
    auto node = std::make_unique<ExprNode>();
    node->value.type = ScriptVariableType::Name;
    if (name[0] == '#') {
        ::ParseNumber(name.substr(1), node->value.integer);
        return node;
    }
    // Only spaces and tabs may stand between a function and its bracket. After a line break, a
    // bracket doesn't make the name a call.
    size_t open = std::min(text.find_first_not_of(" \t", end), text.size());
    if (open < text.size() && text[open] == '(') {
        position = open + 1;
        node->value.type = ScriptVariableType::Call;
        if (!ParseList(')', *node)) return nullptr;
    } else if (findConstant) {
        // With a table of constants, a bare name becomes its number at once, and an unknown one
        // becomes 0; neither is looked up in the scripts.
        const int64_t* constant = findConstant(name);
        node->value = ExprValue::OfInt(constant ? *constant : 0);
        return node;
    }
    node->value.text = name;
    // The result is ignored: a name that nobody knows doesn't fail the parse. The text has to be
    // set before the lookup.
    node->value.ResolveName();
    return node;
}

// What stands between the brackets, the first of which was taken.
bool ExpressionParser::ParseList(char close, ExprNode& owner) {
    std::string_view end(&close, 1);
    // A list may be empty, but after a comma an element must follow, so "{1, }" fails.
    if (Take(end)) return true;
    do {
        Node element = ParseLevel(0);
        if (!element) return false;
        owner.AddArgument(std::move(element));
    } while (Take(","));
    if (Take(end)) return true;
    Fail("a list has no end");
    return false;
}
