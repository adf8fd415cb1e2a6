/*
 * Turns an expression tree into script text, and into a stream and back. Text walks the tree
 * through AppendText, which hands constant operands to AppendValue. WriteBits puts each node
 * before its children, and ReadBits rebuilds them in that order, so the two must change together,
 * as must WriteValue and ReadValue. Reading refuses unknown kinds and nesting beyond
 * DeepestNesting, and a failed read leaves the root node cleared.
 */
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "core/expressions/expression.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"

// How expressions are written: as scripts have them, and as bits for saves and peers.

namespace {

// Indexed by the number of an ExprOperator, so the order must be that of the enum: GreaterOrEqual
// is 11 and finds ">=". Operand and Error have no sign.
constexpr const char* OperatorTexts[] = {
    "", "-", "*", "/", "%", "+", "-", "==", ">", "<", "!=", ">=", "<=", "&&", "||", ""};
// Bounds the recursion of reading, whatever the stream holds. Nodes and the sets inside their
// values draw on the same count.
constexpr int DeepestNesting = 400;

// Scripts have no words for the others.
float Finite(float number) { return std::isnan(number) ? 0 : std::clamp(number, -FLT_MAX, FLT_MAX); }

void AppendValue(std::string& text, const ExprValue& value) {
    switch (value.type) {
        case ScriptVariableType::String:
            text += '"' + EscapeQuotedText(value.text.View()) + '"';
            break;
        case ScriptVariableType::Float:
            text += ExprValue::OfFloat(Finite(value.point.x)).GetString();
            break;
        case ScriptVariableType::Coord:
            text += "@" + ExprValue::OfPoint({Finite(value.point.x), Finite(value.point.y)}).GetString();
            break;
        case ScriptVariableType::Unit:
            text += "UNIT(" + std::to_string(value.integer) + ")";
            break;
        case ScriptVariableType::Set:
            text += '{';
            for (const ExprValue& element : value.elements) {
                // Compares addresses, not values, so that an element equal to the first still gets
                // its comma.
                if (&element != &value.elements[0]) text += ", ";
                AppendValue(text, element);
            }
            text += '}';
            break;
        default:
            text += value.GetString();
    }
}

// The type goes first as its enum number, and decides what follows. Renumbering ScriptVariableType
// would therefore change the meaning of streams already written. An undefined value is its type
// byte alone.
void WriteValue(BitStream& stream, const ExprValue& value) {
    stream.WriteByte(static_cast<uint8_t>(value.type));
    switch (value.type) {
        case ScriptVariableType::Int:
        case ScriptVariableType::Unit:
            stream.WriteInt64(value.integer);
            break;
        case ScriptVariableType::Float:
            stream.WriteFloat(value.point.x);
            break;
        case ScriptVariableType::Coord:
            // y goes before x, and ReadValue takes them in the same order.
            stream.WriteFloat(value.point.y);
            stream.WriteFloat(value.point.x);
            break;
        case ScriptVariableType::Set:
            stream.WriteByte(static_cast<uint8_t>(value.elementType));
            stream.WriteUInt32(static_cast<uint32_t>(value.elements.size()));
            for (const ExprValue& element : value.elements) WriteValue(stream, element);
            break;
        case ScriptVariableType::Name:
        case ScriptVariableType::Call:
            // Both the id and the text are kept, the id first; the text is written by the case
            // below.
            stream.WriteInt64(value.integer);
            [[fallthrough]];
        case ScriptVariableType::String:
            stream.WriteString(value.text.View());
            break;
        default:
            break;
    }
}

bool ReadType(BitStream& stream, ScriptVariableType& type) {
    uint8_t read;
    // Call is the last type, so a type added after it is refused here until this bound moves.
    if (!stream.ReadByte(read) || read > static_cast<uint8_t>(ScriptVariableType::Call)) return false;
    type = static_cast<ScriptVariableType>(read);
    return true;
}

// On failure the value may be half filled; ExprNode::ReadBits clears the whole tree then.
bool ReadValue(BitStream& stream, ExprValue& value, int depth) {
    if (depth > DeepestNesting || !ReadType(stream, value.type)) return false;
    switch (value.type) {
        case ScriptVariableType::Int:
        case ScriptVariableType::Unit:
            return stream.ReadInt64(value.integer);
        case ScriptVariableType::Float:
            return stream.ReadFloat(value.point.x);
        case ScriptVariableType::Coord:
            return stream.ReadFloat(value.point.y) && stream.ReadFloat(value.point.x);
        case ScriptVariableType::Set: {
            uint32_t count;
            if (!ReadType(stream, value.elementType) || !stream.ReadCount(count, 8)) return false;
            for (; count > 0; --count)
                if (!ReadValue(stream, value.elements.emplace_back(), depth + 1)) return false;
            return true;
        }
        case ScriptVariableType::Name:
        case ScriptVariableType::Call:
            if (!stream.ReadInt64(value.integer)) return false;
            [[fallthrough]];
        case ScriptVariableType::String:
            return stream.ReadString(value.text);
        default:
            return true;
    }
}

}  // namespace

std::string ExprNode::Text() const {
    std::string text;
    AppendText(text, false);
    return text;
}

// Each operator below another gets brackets, whatever its precedence, so the text shows the shape
// of the tree: a sum of a and a product comes out as "a + (b * c)". Only the outermost operator
// and the elements of a list go without, since nothing beside them could bind to their parts.
void ExprNode::AppendText(std::string& text, bool inside) const {
    if (op == ExprOperator::Error) return;
    if (op != ExprOperator::Operand) {
        if (inside) text += '(';
        if (op == ExprOperator::Negate) {
            text += '-';
            left->AppendText(text, true);
        } else {
            left->AppendText(text, true);
            text += std::string(" ") + OperatorTexts[static_cast<int>(op)] + " ";
            right->AppendText(text, true);
        }
        if (inside) text += ')';
        return;
    }
    bool isCall = value.type == ScriptVariableType::Call;
    if (isCall || value.type == ScriptVariableType::Name) {
        // A name without text is written by its id, such as "#7", which ParseName reads back.
        text += value.text ? value.text.c_str() : "#" + std::to_string(value.integer);
        if (!isCall) return;
    } else if (arguments.empty()) {
        // A set that is a finished value has its elements in the value; a list as written has them
        // in arguments and goes on below.
        return AppendValue(text, value);
    }
    text += isCall ? '(' : '{';
    for (const auto& argument : arguments) {
        if (argument != arguments[0]) text += ", ";
        argument->AppendText(text, false);
    }
    text += isCall ? ')' : '}';
}

void ExprNode::WriteBits(BitStream& stream) const {
    stream.WriteByte(static_cast<uint8_t>(op));
    // No flag tells which children follow: the reader infers it from the operator, one for a
    // negation and two for the others. The value of such a node isn't written.
    if (op != ExprOperator::Operand) {
        if (left) left->WriteBits(stream);
        if (right) right->WriteBits(stream);
        return;
    }
    WriteValue(stream, value);
    // The count is a single byte, so the loop has to stop at the same 255 for the reader to stay
    // in step.
    stream.WriteByte(static_cast<uint8_t>(std::min<size_t>(arguments.size(), 255)));
    for (size_t i = 0; i < std::min<size_t>(arguments.size(), 255); ++i) arguments[i]->WriteBits(stream);
}

bool ExprNode::ReadBits(BitStream& stream) {
    Clear();
    if (ReadBits(stream, 0)) return true;
    Clear();
    return false;
}

bool ExprNode::ReadBits(BitStream& stream, int depth) {
    uint8_t read;
    if (depth > DeepestNesting || !stream.ReadByte(read) || read > static_cast<uint8_t>(ExprOperator::Error))
        return false;
    op = static_cast<ExprOperator>(read);
    auto readNode = [&](std::unique_ptr<ExprNode>& node) {
        node = std::make_unique<ExprNode>();
        if (!node->ReadBits(stream, depth + 1)) return false;
        // The stream doesn't carry the levels; they are worked out from the children upwards, one
        // more than the deepest child has.
        levels = std::max<uint16_t>(levels, node->levels + 1);
        return true;
    };
    if (op == ExprOperator::Error) return true;
    if (op != ExprOperator::Operand) return readNode(left) && (op == ExprOperator::Negate || readNode(right));
    uint8_t count;
    // Passing the depth on lets sets use only what the tree has left: in a node at depth 390, they
    // can nest 10 further.
    if (!ReadValue(stream, value, depth) || !stream.ReadByte(count)) return false;
    for (; count > 0; --count)
        if (!readNode(arguments.emplace_back())) return false;
    return true;
}
