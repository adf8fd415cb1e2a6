/*
 * Makes, converts, compares and measures the values that expressions work with. A maker sets the
 * type and the one field that goes with it: whole numbers and unit ids share integer, while a
 * float lives in point.x. The getters read a value of one type as another and lean on each other,
 * and ConvertTo joins a getter to a maker. A unit is kept as an id and looked up again through
 * GetExpressionNames at each reading, so the answer can change between two calls.
 */
#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/expressions/expression.h"
#include "core/text/text.h"

using Type = ScriptVariableType;

ExprValue ExprValue::OfInt(int64_t value) {
    ExprValue result;
    result.type = Type::Int;
    result.integer = value;
    return result;
}

ExprValue ExprValue::OfFloat(float value) {
    ExprValue result;
    result.type = Type::Float;
    result.point.x = value;
    return result;
}

ExprValue ExprValue::OfText(std::string_view value) {
    ExprValue result;
    result.type = Type::String;
    result.text = value;
    return result;
}

ExprValue ExprValue::OfPoint(Vec2 value) {
    ExprValue result;
    result.type = Type::Coord;
    result.point = value;
    return result;
}

// A null unit, or a call while there are no names to ask, gives id 0. ConvertTo takes that id as
// no unit.
ExprValue ExprValue::OfUnit(const Unit* value) {
    ExpressionNames* names = GetExpressionNames();
    return OfUnitId(value && names ? static_cast<uint32_t>(names->GetUnitId(value)) : 0);
}

ExprValue ExprValue::OfUnitId(uint32_t uid) {
    ExprValue result;
    result.type = Type::Unit;
    result.integer = uid;
    return result;
}

ExprValue ExprValue::OfSet(Type elementType, std::vector<ExprValue> elements) {
    ExprValue result;
    result.type = Type::Set;
    result.elementType = elementType;
    result.elements = std::move(elements);
    return result;
}

namespace {

float Length(Vec2 point) { return std::sqrt(point.x * point.x + point.y * point.y); }

// Casting a double that doesn't fit into int64_t is undefined, so a magnitude of 2^63 or more
// gives 0. NaN fails the comparison too and also gives 0.
int64_t Truncate(double value) { return std::fabs(value) < 0x1p63 ? static_cast<int64_t>(value) : 0; }

// The number that a text begins with, or 0.
template <class T>
T LeadingNumber(std::string_view text) {
    // from_chars takes neither leading blanks nor a plus sign, so they are skipped here: " +12abc"
    // gives 12. If nothing else is in the text, npos is cut down to the text's end and the value
    // stays 0.
    size_t first = std::min(text.find_first_not_of(" \t+"), text.size());
    T value = 0;
    std::from_chars(text.data() + first, text.data() + text.size(), value);
    return value;
}

// The first two unsigned numbers in a text, whatever stands around them.
Vec2 PointInText(std::string_view text) {
    // Signs are passed over like other characters, so "(-3.5, 4)" gives 3.5 and 4. The fixed
    // format knows no exponent: "1e5" is read as 1 and 5. With fewer than two numbers the result
    // is a default Vec2.
    float numbers[2];
    for (float& number : numbers) {
        size_t first = text.find_first_of("0123456789");
        if (first == text.npos) return {};
        text.remove_prefix(first);
        auto end = std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed).ptr;
        text.remove_prefix(end - text.data());
    }
    return {numbers[0], numbers[1]};
}

// The longest float has 39 digits before the point; with a sign, the point and six decimals that
// makes 47 characters, so the buffer suffices.
std::string FloatText(float value) {
    char buffer[64];
    return {buffer, std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, 6).ptr};
}

// Gives -1, 0 or 1. NaN is neither smaller nor larger than anything and so counts as equal.
int Order(auto a, auto b) { return a < b ? -1 : b < a; }

}  // namespace

int64_t ExprValue::GetInt() const {
    switch (type) {
        case Type::Int:
            return integer;
        case Type::Float:
            return Truncate(point.x);
        case Type::String:
            return LeadingNumber<int64_t>(text.View());
        case Type::Coord:
            // A point counts as its distance from the origin: (3, 4) gives 5.
            return Truncate(Length(point));
        case Type::Set:
            return static_cast<int64_t>(elements.size());
        case Type::Unit:
            // The id counts while its unit can still be found, otherwise the result is 0.
            return GetUnit() ? integer : 0;
        default:
            return 0;
    }
}

float ExprValue::GetFloat() const {
    switch (type) {
        case Type::Float:
            return point.x;
        case Type::String:
            return LeadingNumber<float>(text.View());
        case Type::Coord:
            return Length(point);
        default:
            // Whole numbers, sets and units take the way through GetInt. Above 2^24 a float can't
            // hold each whole number: 16777217 becomes 16777216.
            return static_cast<float>(GetInt());
    }
}

std::string ExprValue::GetString() const {
    switch (type) {
        case Type::Int:
        case Type::Unit:
            return std::to_string(GetInt());
        case Type::Float:
            return FloatText(point.x);
        case Type::String:
            return text.c_str();
        case Type::Coord:
            return "(" + FloatText(point.x) + ", " + FloatText(point.y) + ")";
        case Type::Set: {
            constexpr size_t Longest = 8192;
            std::string list = "{";
            for (const ExprValue& element : elements) {
                if (list.size() > 1) list += ", ";
                list += element.GetString();
                // The length is tested after an element is added, so the list can overshoot. The
                // resize then cuts it to 8191 characters, and the closing brace makes 8192. Inner
                // sets are bounded the same way.
                if (list.size() >= Longest) break;
            }
            list.resize(std::min(list.size(), Longest - 1));
            return list + "}";
        }
        default:
            return {};
    }
}

Vec2 ExprValue::GetCoord() const {
    switch (type) {
        case Type::Coord:
            return point;
        case Type::String:
            return PointInText(text.View());
        case Type::Set:
            return elements.empty() ? Vec2() : elements[0].GetCoord();
        case Type::Unit: {
            const Unit* unit = GetUnit();
            // The names need no test here, because GetUnit gives a unit only if they exist.
            return unit ? GetExpressionNames()->GetUnitPoint(unit) : Vec2();
        }
        default:
            return {GetFloat(), 0};
    }
}

Unit* ExprValue::GetUnit() const {
    ExpressionNames* names = GetExpressionNames();
    if (!names) return nullptr;
    switch (type) {
        case Type::Int:
        case Type::Unit:
            return names->FindUnit(integer);
        case Type::Float:
            // Rounds to the nearest id, unlike GetInt, which cuts the fraction off: 6.7 looks for
            // unit 7, not 6.
            return names->FindUnit(Truncate(std::round(point.x)));
        case Type::String: {
            Unit* named = names->FindUnitByName(text.View());
            // A name goes before a number: text "12" finds a unit named 12 first, and unit id 12
            // only if there is none.
            return named ? named : names->FindUnit(GetInt());
        }
        case Type::Coord:
            return names->FindUnitAt(point);
        case Type::Set:
            return elements.empty() ? nullptr : elements[0].GetUnit();
        default:
            return nullptr;
    }
}

ExprValue ExprValue::ConvertTo(Type target) const {
    if (target == type) return *this;
    switch (target) {
        case Type::Int:
            return OfInt(GetInt());
        case Type::Float:
            return OfFloat(GetFloat());
        case Type::String:
            return OfText(GetString());
        case Type::Coord:
            return OfPoint(GetCoord());
        case Type::Unit:
            return OfUnit(GetUnit());
        case Type::Set: {
            // This relies on the order of the enum: a type from Undefined on has no value to put
            // into a set.
            if (type >= Type::Undefined) return OfSet(Type::Undefined);
            // No unit becomes an empty set, not a set with one element of id 0, so that its size
            // is 0.
            bool none = type == Type::Unit && !integer;
            return OfSet(type, none ? std::vector<ExprValue>() : std::vector<ExprValue>{*this});
        }
        default:
            return *this;
    }
}

size_t ExprValue::Bytes() const {
    // Elements of these types own no further memory, so the set's size follows from their count
    // without a walk: three ints take four times sizeof. Sets of other types are added up element
    // by element.
    const bool isFlat = type != Type::Set || elementType < Type::String || elementType == Type::Unit;
    if (isFlat) return sizeof *this * (1 + elements.size()) + text.View().size();
    size_t bytes = sizeof *this;
    for (const ExprValue& element : elements) bytes += element.Bytes();
    return bytes;
}

// An empty set counts as a level too. {{1}} is nested deeper than 1 but not deeper than 2. The
// descent stops once the limit is passed, however deep the value goes on.
bool ExprValue::IsNestedDeeperThan(int sets) const {
    if (type != Type::Set) return false;
    if (sets == 0) return true;
    return elementType == Type::Set && std::ranges::any_of(elements, [sets](const ExprValue& element) {
               return element.IsNestedDeeperThan(sets - 1);
           });
}

// Orders values of different types as well: a set comes after anything else, and the rest compare
// as floats, so text "10" is above the int 9. Two texts compare by characters, which puts "10"
// before "9". Points compare by length, so (3, 4) and (5, 0) give 0 although Equal tells them
// apart.
int ExprValue::Compare(const ExprValue& a, const ExprValue& b) {
    if (a.type != b.type) {
        if (a.type == Type::Set || b.type == Type::Set) return a.type == Type::Set ? 1 : -1;
        return Order(a.GetFloat(), b.GetFloat());
    }
    switch (a.type) {
        case Type::Int:
        case Type::Unit:
            return Order(a.integer, b.integer);
        case Type::Float:
        case Type::Coord:
            return Order(a.GetFloat(), b.GetFloat());
        case Type::String:
            return Order(a.text.View(), b.text.View());
        case Type::Set: {
            // The element type decides first, then the first differing element, then the size: {2}
            // is above {1, 5}, and {1, 2} is below {1, 2, 3}.
            if (a.elementType != b.elementType) return Order(a.elementType, b.elementType);
            size_t shorter = std::min(a.elements.size(), b.elements.size());
            for (size_t i = 0; i < shorter; ++i)
                if (int order = Compare(a.elements[i], b.elements[i])) return order;
            return Order(a.elements.size(), b.elements.size());
        }
        default:
            return 0;
    }
}

// Types must match: int 1 and float 1.0 are not equal here, though Compare gives 0 for them.
// Tolerance widens the float limits and ignores the case of letters, also inside sets.
bool ExprValue::Equal(const ExprValue& a, const ExprValue& b, bool tolerant) {
    if (a.type != b.type) return false;
    // The test for x == y is needed for infinities, whose difference is NaN. The limit is
    // absolute: from 2 up, neighbouring floats lie at least 2.3841858e-7 apart, so without
    // tolerance only identical ones pass.
    auto near = [](float x, float y, float limit) { return x == y || std::fabs(x - y) < limit; };
    switch (a.type) {
        case Type::Int:
        case Type::Unit:
            return a.integer == b.integer;
        case Type::Float:
            return near(a.point.x, b.point.x, tolerant ? 1.1920929e-5f : 2.3841858e-7f);
        case Type::Coord: {
            float limit = tolerant ? 1.1920929e-5f : 1.1920929e-6f;
            return near(a.point.x, b.point.x, limit) && near(a.point.y, b.point.y, limit);
        }
        case Type::String:
            return tolerant ? EqualNoCase(a.text.View(), b.text.View()) : a.text == b.text;
        case Type::Set:
            return a.elementType == b.elementType &&
                   std::equal(a.elements.begin(), a.elements.end(), b.elements.begin(), b.elements.end(),
                              [=](const ExprValue& x, const ExprValue& y) { return Equal(x, y, tolerant); });
        default:
            return true;
    }
}
