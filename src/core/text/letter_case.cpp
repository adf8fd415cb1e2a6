#include <algorithm>

#include "core/text/text.h"

// Capital and small letters of the alphabets that the game's fonts have.

namespace {

struct CaseRange {
    char32_t first;  // small letters
    char32_t last;
    int toCapital;  // PairEvenCapital and PairOddCapital: the capital stands right before the small letter
};
constexpr int PairEvenCapital = 1 << 20;
constexpr int PairOddCapital = PairEvenCapital + 1;

// In the order of the small letters.
constexpr CaseRange Ranges[] = {
    {0x61, 0x7A, -32},
    {0xE0, 0xF6, -32},
    {0xF8, 0xFE, -32},
    {0xFF, 0xFF, 121},
    {0x101, 0x12F, PairEvenCapital},
    {0x133, 0x137, PairEvenCapital},
    {0x13A, 0x148, PairOddCapital},
    {0x14B, 0x177, PairEvenCapital},
    {0x17A, 0x17E, PairOddCapital},
    {0x1CE, 0x1DC, PairOddCapital},
    {0x1DF, 0x1EF, PairEvenCapital},
    {0x1F9, 0x21F, PairEvenCapital},
    {0x223, 0x233, PairEvenCapital},
    {0x247, 0x24F, PairEvenCapital},
    {0x3AC, 0x3AC, -38},
    {0x3AD, 0x3AF, -37},
    {0x3B1, 0x3C1, -32},
    {0x3C3, 0x3CB, -32},
    {0x3CC, 0x3CC, -64},
    {0x3CD, 0x3CE, -63},
    {0x430, 0x44F, -32},
    {0x450, 0x45F, -80},
    {0x461, 0x481, PairEvenCapital},
    {0x48B, 0x4BF, PairEvenCapital},
    {0x4C2, 0x4CE, PairOddCapital},
    {0x4CF, 0x4CF, -15},
    {0x4D1, 0x52F, PairEvenCapital},
    {0x561, 0x586, -48},
    {0x1E01, 0x1E95, PairEvenCapital},
    {0x1EA1, 0x1EFF, PairEvenCapital},
};

// 0 when the letter is no small one of this range.
char32_t CapitalIn(const CaseRange& range, char32_t letter) {
    if (range.toCapital < PairEvenCapital) return letter + range.toCapital;
    bool smallIsOdd = range.toCapital == PairEvenCapital;
    return (letter & 1) == static_cast<char32_t>(smallIsOdd) ? letter - 1 : 0;
}

}  // namespace

char32_t UpperCase(char32_t letter) {
    if (letter < 0x80) return letter >= 'a' && letter <= 'z' ? letter - 32 : letter;
    auto range = std::upper_bound(std::begin(Ranges), std::end(Ranges), letter,
                                  [](char32_t value, const CaseRange& r) { return value < r.first; });
    if (range == std::begin(Ranges) || letter > (--range)->last) return letter;
    char32_t capital = CapitalIn(*range, letter);
    return capital ? capital : letter;
}
