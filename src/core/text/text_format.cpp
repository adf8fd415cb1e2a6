/*
 * Fills printf-like placeholders from typed values without trusting the format to match them.
 * FormatTextWith copies plain text and hands each % to ParsePlaceholder; Fill then converts the
 * next argument to the type the placeholder's letter asks for and builds its own format for
 * snprintf. So a %d given a text or a %s given a number still passes snprintf a value of the right
 * type.
 */
#include "core/text/text_format.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "core/text/text.h"

int64_t TextArgument::AsInteger() const {
    if (m_kind == Integer) return m_integer;
    // Casting a real beyond 64 bits is undefined, so such values give 0; NaN fails the comparison
    // and gives 0 as well.
    if (m_kind == Real) return std::fabs(m_real) < 0x1p63 ? static_cast<int64_t>(m_real) : 0;
    int64_t value = 0;
    ParseNumber(m_text, value);
    return value;
}

double TextArgument::AsReal() const {
    if (m_kind == Integer) return static_cast<double>(m_integer);
    if (m_kind == Real) return m_real;
    double value = 0;
    ParseNumber(m_text, value);
    return value;
}

std::string TextArgument::AsText() const {
    if (m_kind == Text) return std::string(m_text);
    if (m_kind == Integer) return std::to_string(m_integer);
    char buffer[64];
    std::snprintf(buffer, sizeof buffer, "%g", m_real);
    return buffer;
}

namespace {

struct Placeholder {
    std::string flags;
    int width = 0;
    int precision = -1;
    char kind = 0;    // 0: none
    size_t size = 0;  // of what stands in the format
};

int TakeNumber(std::string_view format, size_t& i) {
    int number = 0;
    // Digits beyond the limit are still consumed: 999 goes 9, 99, 200, and the sum can't overflow
    // however many follow.
    for (; i < format.size() && format[i] >= '0' && format[i] <= '9'; ++i)
        number = std::min(number * 10 + (format[i] - '0'), 200);
    return number;
}

// The text begins with '%'.
Placeholder ParsePlaceholder(std::string_view format) {
    Placeholder place;
    size_t i = 1;
    while (i < format.size() && std::strchr("-+#0", format[i]) && place.flags.size() < 5) place.flags += format[i++];
    place.width = TakeNumber(format, i);
    // A point without digits means precision 0, while -1 stays for no point at all.
    if (i < format.size() && format[i] == '.') place.precision = TakeNumber(format, ++i);
    while (i < format.size() && std::strchr("hlLqjzt", format[i])) ++i;
    // Length marks are skipped because Fill sets its own: "%I64d" and "%hd" both end up as "%lld".
    if (format.substr(i, 3) == "I64") i += 3;
    if (i < format.size() && std::strchr("diuxXcsfFeEgG%", format[i])) {
        place.kind = format[i];
        place.size = i + 1;
    }
    return place;
}

std::string Fill(const Placeholder& place, const TextArgument& argument) {
    // Width and precision travel as arguments: "%-8.3f" becomes "%-*.*f" with 8 and 3.
    std::string format = "%" + place.flags + "*";
    if (place.precision >= 0) format += ".*";
    auto print = [&](const char* type, auto value) {
        format += type;
        auto call = [&](char* buffer, size_t size) {
            return place.precision >= 0
                       ? std::snprintf(buffer, size, format.c_str(), place.width, place.precision, value)
                       : std::snprintf(buffer, size, format.c_str(), place.width, value);
        };
        // The first call only measures, and an error counts as length 0; the second also writes
        // the ending zero, hence size + 1.
        std::string text(std::max(call(nullptr, 0), 0), 0);
        call(text.data(), text.size() + 1);
        return text;
    };
    switch (place.kind) {
        case 's':
            return print("s", argument.AsText().c_str());
        case 'c':
            if (argument.GetKind() == TextArgument::Text) return print("s", argument.AsText().c_str());
            return std::string(1, static_cast<char>(argument.AsInteger()));
        case 'f':
        case 'F':
        case 'e':
        case 'E':
        case 'g':
        case 'G':
            return print(std::string(1, place.kind).c_str(), argument.AsReal());
        default:
            // The integer letters d, i, u, x and X land here, and "ll" must match the long long
            // that is passed.
            return print((std::string("ll") + place.kind).c_str(), static_cast<long long>(argument.AsInteger()));
    }
}

}  // namespace

std::string FormatTextWith(std::string_view format, std::initializer_list<TextArgument> arguments) {
    std::string text;
    auto argument = arguments.begin();
    while (!format.empty()) {
        size_t plain = std::min(format.find('%'), format.size());
        text += format.substr(0, plain);
        format.remove_prefix(plain);
        if (format.empty()) break;
        Placeholder place = ParsePlaceholder(format);
        if (place.kind == '%') {
            text += '%';
        } else if (place.kind && argument != arguments.end()) {
            text += Fill(place, *argument++);
        } else {
            // At least the % itself is consumed, or the loop would never end: "%y" gives "%" and
            // then "y" as plain text. A "%d" without a value is copied whole.
            place.size = std::max<size_t>(place.size, 1);
            text += format.substr(0, place.size);
        }
        format.remove_prefix(place.size);
    }
    return text;
}
