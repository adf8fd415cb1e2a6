/*
 * Compares, cuts, cleans, formats and parses UTF-8 text. Comparison, capitals, validation and line
 * cleaning all step through a text with TakeUtf8, which turns a damaged sequence into U+FFFD and
 * still moves on. The cutting and bounded copying share CharacterBorder, so they don't split a
 * well-formed character. The two formatters return pointers into one ring of buffers per thread,
 * so their results are short-lived. Number parsing tries a cheap exact path for short decimals
 * first, then std::from_chars, and the integer form falls back on the floating-point one.
 */
#include "core/text/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <span>

namespace {

// Bytes from 0x80 up map to themselves, so the bytes of longer UTF-8 characters pass through the
// table unchanged.
constexpr std::array<uint8_t, 256> MakeAsciiCapitals() {
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; ++i) table[i] = i >= 'a' && i <= 'z' ? i - 32 : i;
    return table;
}
constexpr std::array<uint8_t, 256> AsciiCapitals = MakeAsciiCapitals();

// Where a text of at most `size` bytes may end without parting a character.
size_t CharacterBorder(std::string_view text, size_t size) {
    // Past this test text[size] exists, and it is the first byte left out. While that is a
    // continuation byte the cut would fall inside a character. For "aé" (61 C3 A9) and size 2,
    // text[2] is A9, so the cut moves back to 1 and only "a" stays.
    if (text.size() <= size) return text.size();
    while (size > 0 && (text[size] & 0xC0) == 0x80) --size;
    return size;
}

// The longest grouped int64_t, -9,223,372,036,854,775,808, takes 26 characters and the final null.
constexpr size_t RingBufferSize = 32;
// A result stays good until the sixteenth later call on the same thread, counting both formatters.
// Copy it to keep it longer or to hand it to another thread.
char* NextRingBuffer() {
    thread_local char buffers[16][RingBufferSize];
    thread_local unsigned next = 0;
    return buffers[next++ % 16];
}

// Both ends belong to the range.
struct CharacterRange {
    char32_t first, last;
};
// Controls, the ends of lines and paragraphs, and blanks of all widths
constexpr CharacterRange BlankCharacters[] = {{0, 0x20},        {0x7F, 0xA0},     {0x1680, 0x1680},
                                              {0x2000, 0x200A}, {0x2028, 0x2029}, {0x202F, 0x202F},
                                              {0x205F, 0x205F}, {0x2800, 0x2800}, {0x3000, 0x3000}};
// Marks of direction, joiners, fillers and the like; the last stands for damaged bytes
constexpr CharacterRange UnseenCharacters[] = {
    {0xAD, 0xAD},     {0x34F, 0x34F},   {0x61C, 0x61C},     {0x115F, 0x1160},   {0x17B4, 0x17B5},  {0x180B, 0x180F},
    {0x200B, 0x200F}, {0x202A, 0x202E}, {0x2060, 0x206F},   {0x3164, 0x3164},   {0xFE00, 0xFE0F},  {0xFEFF, 0xFEFF},
    {0xFFA0, 0xFFA0}, {0xFFF0, 0xFFFD}, {0x1BCA0, 0x1BCA3}, {0x1D173, 0x1D17A}, {0xE0000, 0xE0FFF}};

bool IsIn(std::span<const CharacterRange> ranges, char32_t character) {
    return std::ranges::any_of(
        ranges, [=](const CharacterRange& range) { return character >= range.first && character <= range.last; });
}

}  // namespace

// Only the sign of the result has a meaning. Letters compare as capitals, so '_' (95) comes after
// "a" (65).
int OrderNoCase(std::string_view a, std::string_view b) {
    size_t i = 0;
    size_t shorter = std::min(a.size(), b.size());
    for (; i < shorter; ++i) {
        uint8_t x = a[i];
        uint8_t y = b[i];
        // Everything before i is ASCII in both texts, so i is a character border in each and
        // decoding can start there.
        if ((x | y) >= 0x80) break;
        if (AsciiCapitals[x] != AsciiCapitals[y]) return AsciiCapitals[x] - AsciiCapitals[y];
    }
    a.remove_prefix(i);
    b.remove_prefix(i);
    while (!a.empty() && !b.empty()) {
        char32_t x = UpperCase(TakeUtf8(a));
        char32_t y = UpperCase(TakeUtf8(b));
        if (x != y) return x < y ? -1 : 1;
    }
    // With one text used up the shorter comes first: "ab" against "abc" gives 0 - 1 = -1.
    return static_cast<int>(!a.empty()) - static_cast<int>(!b.empty());
}

bool EqualNoCase(std::string_view a, std::string_view b) {
    if (a.size() == b.size()) {  // mostly they are the very same
        size_t i = 0;
        while (i < a.size() && a[i] == b[i]) ++i;
        if (i == a.size()) return true;
    }
    // Different sizes don't settle it, since a capital can take another number of UTF-8 bytes than
    // its small letter.
    return OrderNoCase(a, b) == 0;
}

// The text must not be empty. At least one byte is removed each time, so loops over it end. After
// damage just one byte goes, and reading resumes at the next.
char32_t TakeUtf8(std::string_view& text) {
    constexpr char32_t Damaged = 0xFFFD;
    uint8_t first = text[0];
    int more = first < 0x80 ? 0 : first >= 0xC2 && first < 0xE0 ? 1 : first >= 0xE0 && first < 0xF0 ? 2 : 3;
    // C0 and C1 could only begin overlong forms, and bytes above F4 would pass U+10FFFF; 80 to BF
    // can't begin a character.
    if (first >= 0x80 && (first < 0xC2 || first > 0xF4)) {
        text.remove_prefix(1);
        return Damaged;
    }
    // The mask keeps the payload of the first byte: 0x1F, 0x0F or 0x07 for one, two or three more
    // bytes. For C3 A9 that is 3, and 3 << 6 | 0x29 gives 0xE9.
    char32_t character = more ? first & (0x3F >> more) : first;
    for (int i = 1; i <= more; ++i) {
        if (text.size() <= static_cast<size_t>(i) || (text[i] & 0xC0) != 0x80) {
            text.remove_prefix(1);
            return Damaged;
        }
        character = character << 6 | (text[i] & 0x3F);
    }
    constexpr char32_t Least[] = {0, 0x80, 0x800, 0x10000};
    // Refuses overlong forms, such as E0 80 80 for 0, and surrogates.
    if (character < Least[more] || character > 0x10FFFF || (character >= 0xD800 && character < 0xE000)) {
        text.remove_prefix(1);
        return Damaged;
    }
    text.remove_prefix(more + 1);
    return character;
}

void AppendUtf8(std::string& text, char32_t c) {
    if (c < 0x80) {
        text += static_cast<char>(c);
    } else if (c < 0x800) {
        text += {static_cast<char>(0xC0 | c >> 6), static_cast<char>(0x80 | (c & 0x3F))};
    } else if (c < 0x10000) {
        text += {static_cast<char>(0xE0 | c >> 12), static_cast<char>(0x80 | (c >> 6 & 0x3F)),
                 static_cast<char>(0x80 | (c & 0x3F))};
    } else {
        text += {static_cast<char>(0xF0 | c >> 18), static_cast<char>(0x80 | (c >> 12 & 0x3F)),
                 static_cast<char>(0x80 | (c >> 6 & 0x3F)), static_cast<char>(0x80 | (c & 0x3F))};
    }
}

bool IsValidUtf8(std::string_view text) {
    while (!text.empty()) {
        if (static_cast<uint8_t>(text[0]) < 0x80) {
            text.remove_prefix(1);
        } else if (TakeUtf8(text) == 0xFFFD) {
            return false;
        }
    }
    return true;
}

// A character without another capital is copied as its old bytes, which also keeps damaged bytes
// as they were. The result is built apart because a capital may differ in length.
void UpperCaseUtf8(std::string& text) {
    std::string capitals;
    capitals.reserve(text.size());
    for (std::string_view rest = text; !rest.empty();) {
        std::string_view before = rest;
        char32_t character = TakeUtf8(rest);
        char32_t capital = UpperCase(character);
        if (capital == character)
            capitals += before.substr(0, before.size() - rest.size());
        else
            AppendUtf8(capitals, capital);
    }
    text = std::move(capitals);
}

void UpperCaseAscii(std::string& text) {
    for (char& c : text) c = static_cast<char>(AsciiCapitals[static_cast<uint8_t>(c)]);
}

// Gives true when something was cut off. `size` counts the final null; with 0 nothing is written.
// The source may overlap the destination.
bool CopyStringBounded(char* destination, std::string_view source, size_t size) {
    if (size == 0) return !source.empty();
    size_t length = CharacterBorder(source, size - 1);
    std::memmove(destination, source.data(), length);
    destination[length] = 0;
    return length < source.size();
}

std::string_view CutText(std::string_view text, size_t bytes) { return text.substr(0, CharacterBorder(text, bytes)); }

// The limit counts source bytes before the cleaning, so the line may come out shorter. Each blank,
// line ends included, becomes one space and rows of them aren't merged; unseen characters and
// damaged bytes vanish.
std::string TakeLine(std::string_view text, size_t bytes) {
    text = CutText(text, bytes);
    std::string line;
    while (!text.empty()) {
        const std::string_view before = text;
        const char32_t character = TakeUtf8(text);
        if (IsIn(UnseenCharacters, character)) continue;
        line += IsIn(BlankCharacters, character) ? " " : before.substr(0, before.size() - text.size());
    }
    return line;
}

bool AppendStringBounded(char* destination, std::string_view source, size_t size) {
    size_t length = strnlen(destination, size);
    // No null within `size`: there is no room, and the destination stays as it is.
    if (length == size) return !source.empty();
    return CopyStringBounded(destination + length, source, size - length);
}

void StripQuotes(std::string& text) {
    if (text.empty() || text[0] != '"') return;
    text.erase(0, 1);
    // A closing quote goes only if there was an opening one; a lone quote leaves an empty text.
    if (!text.empty() && text.back() == '"') text.pop_back();
}

const char* FormatThousands(int64_t value) {
    char digits[24];
    char* end = std::to_chars(digits, digits + sizeof digits, value).ptr;
    char* buffer = NextRingBuffer();
    char* out = buffer;
    for (char* digit = digits; digit < end; ++digit) {
        *out++ = *digit;
        // A comma follows a digit when a multiple of three digits remains: 1234567 has six left
        // after the 1 and three after the 4. The test for '-' prevents "-,123".
        if (*digit != '-' && digit + 1 < end && (end - digit - 1) % 3 == 0) *out++ = ',';
    }
    *out = 0;
    return buffer;
}

// The sign is dropped. 9999 stays whole, 12345 gives 12.3K, 2500000 gives 2.50M, and 999999 gives
// 999K since values from 100 up are truncated.
const char* FormatCompactNumber(double value) {
    char* buffer = NextRingBuffer();
    value = std::fabs(value);
    const char* suffix = "";
    if (value >= 10000) {
        constexpr struct {
            double below;
            double unit;
            const char* suffix;
        } Units[] = {{1e6, 1e3, "K"}, {1e9, 1e6, "M"}, {1e12, 1e9, "B"}, {HUGE_VAL, 1e12, "T"}};
        for (const auto& unit : Units) {
            // The second test lets infinity, which isn't below HUGE_VAL, take the last unit.
            if (value < unit.below || unit.below == HUGE_VAL) {
                value /= unit.unit;
                suffix = unit.suffix;
                break;
            }
        }
    }
    char* end = buffer;
    // Leaves room for the suffix letter and the null.
    char* limit = buffer + RingBufferSize - 2;
    // NaN must be caught here, before the cast to an integer; the cap of 9e18 below keeps large
    // values in its range.
    if (value == 0 || std::isnan(value))
        *end++ = '0';
    else if (value < 100 && (*suffix || value != std::trunc(value)))
        end = std::to_chars(buffer, limit, value, std::chars_format::fixed, value < 10 ? 2 : 1).ptr;
    else
        end = std::to_chars(buffer, limit, static_cast<int64_t>(std::min(value, 9e18))).ptr;
    // Also ends the text when the suffix is empty, as to_chars writes no null.
    std::strcpy(end, suffix);
    return buffer;
}

namespace {

// Takes the sign and gives whether it was a minus.
inline bool TakeSign(std::string_view& text) {
    bool signedText = !text.empty() && (text[0] == '-' || text[0] == '+');
    bool negative = signedText && text[0] == '-';
    text.remove_prefix(signedText);
    return negative;
}

// Plain decimals with few digits, which is most of them: whole / 10^places is then exact. False for any other text.
inline bool ParseDecimal(std::string_view text, uint64_t& whole, int& places) {
    // Whole numbers below 10^15 and the powers up to 1e15 are exact in a double, so the single
    // division rounds just once. In longer texts `whole` may wrap, but the digit count then
    // rejects them.
    constexpr size_t MostDigits = 15;
    size_t point = text.size();
    whole = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        unsigned digit = static_cast<uint8_t>(text[i]) - '0';
        if (digit < 10)
            whole = whole * 10 + digit;
        else if (text[i] == '.' && point == text.size())
            point = i;
        else
            return false;
    }
    places = point == text.size() ? 0 : static_cast<int>(text.size() - point - 1);
    // "." has no digit and fails, while "5." and ".5" pass.
    size_t digits = text.size() - (point != text.size());
    return digits > 0 && digits <= MostDigits;
}

}  // namespace

// On failure `value` is left alone. "12.50" reads as 1250 with two places, so 1250 / 100 = 12.5.
bool ParseNumber(std::string_view text, double& value) {
    constexpr double Powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    std::string_view digits = text;
    bool negative = TakeSign(digits);
    uint64_t whole;
    int places;
    if (ParseDecimal(digits, whole, places)) {
        double read = static_cast<double>(whole) / Powers[places];
        value = negative ? -read : read;
        return true;
    }
    double read;
    auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), read);
    // from_chars takes a minus of its own, so a second sign as in "+-5" has to be refused here.
    if (digits.starts_with('-') || end != digits.data() + digits.size() || digits.empty()) return false;
    // from_chars reports too large and too small alike and leaves `read` unset, so the text
    // decides: 1e400 gives HUGE_VAL, 1e-400 gives 0.
    if (error == std::errc::result_out_of_range) {
        bool tiny =
            digits.find_first_not_of("0.") > 1 || digits.find("e-") != digits.npos || digits.find("E-") != digits.npos;
        read = tiny ? 0 : HUGE_VAL;
    } else if (error != std::errc()) {
        return false;
    }
    value = negative ? -read : read;
    return true;
}

bool ParseNumber(std::string_view text, int64_t& value) {
    std::string_view digits = text;
    bool negative = TakeSign(digits);
    uint64_t whole;
    int places;
    if (!ParseDecimal(digits, whole, places) || places > 0) {
        auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), whole);
        if (error != std::errc() || end != digits.data() + digits.size()) {
            double real;
            // Fractions and exponents arrive here: "12.9" gives 12 and "1e3" gives 1000. The
            // negated comparison refuses NaN too.
            if (!ParseNumber(text, real) || !(std::fabs(real) < 0x1p63)) return false;
            value = static_cast<int64_t>(real);
            return true;
        }
    }
    // Unsigned negation wraps, so "-9223372036854775808" gives the least int64_t, and
    // 18446744073709551615 becomes -1.
    value = static_cast<int64_t>(negative ? -whole : whole);  // one above the signed range was written as unsigned
    return true;
}

// Writes the escapes that Parser documents for quoted texts, without the enclosing quotes.
// Carriage returns are dropped, so a CR LF pair becomes a single \n.
std::string EscapeQuotedText(std::string_view text) {
    std::string escaped;
    escaped.reserve(text.size());
    for (char c : text) {
        if (c == '"' || c == '\\') escaped += '\\';
        if (c == '\n')
            escaped += "\\n";
        else if (c != '\r')
            escaped += c;
    }
    return escaped;
}
