#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Whether two UTF-8 texts are equal without regard to case.
bool EqualNoCase(std::string_view a, std::string_view b);
// The order of two texts without regard to case: below 0, 0, above 0.
int OrderNoCase(std::string_view a, std::string_view b);

char32_t UpperCase(char32_t character);
void UpperCaseUtf8(std::string& text);
void UpperCaseAscii(std::string& text);  // bytes below 128 alone

// The next character of a UTF-8 text, which is cut off its front. A damaged byte gives U+FFFD.
char32_t TakeUtf8(std::string_view& text);
void AppendUtf8(std::string& text, char32_t character);
bool IsValidUtf8(std::string_view text);

// Copies or appends within a buffer of `size` bytes; always ends it, never inside a character. True when the text was
// cut.
bool CopyStringBounded(char* destination, std::string_view source, size_t size);
bool AppendStringBounded(char* destination, std::string_view source, size_t size);
template <size_t Size>
bool CopyStringBounded(char (&destination)[Size], std::string_view source) {
    return CopyStringBounded(destination, source, Size);
}
template <size_t Size>
bool AppendStringBounded(char (&destination)[Size], std::string_view source) {
    return AppendStringBounded(destination, source, Size);
}

// The text's beginning, at most so many bytes; never ends inside a character.
std::string_view CutText(std::string_view text, size_t bytes);

// The beginning of a text that somebody else wrote, for a place of one line: what controls a text becomes a blank, and
// what nobody would see is left out.
std::string TakeLine(std::string_view text, size_t bytes);

void StripQuotes(std::string& text);  // a leading double quote, and then the last one

void RemoveUrls(std::string& text);       // web addresses and dotted host names
void MaskLinksInText(std::string& text);  // asterisks in their place

// These two give one of 16 texts that the calling thread uses in turn.
const char* FormatThousands(int64_t value);     // 1,234,567
const char* FormatCompactNumber(double value);  // magnitude alone: 0, 1.23, 45.6, 7, 789, 12.3K, 4M

// A decimal number of a definition or save: a point, never the locale's comma. False when the text is none.
bool ParseNumber(std::string_view text, double& value);
bool ParseNumber(std::string_view text, int64_t& value);  // exact over all 64 bits; "3.000000" is 3

// Quotes and line ends so that a definition reader gets the same text back.
std::string EscapeQuotedText(std::string_view text);

// For tables that are asked with a view of a text.
struct TextHash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
