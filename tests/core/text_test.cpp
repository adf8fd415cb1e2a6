/*
 * Checks the text helpers: letter case and validity of UTF-8, bounded copies, numbers for display,
 * placeholders and links. Each test compares results with fixed expectations and shares nothing
 * with the others.
 */
#include "core/text/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/text/text_format.h"

TEST(Text, LetterCaseOfOtherAlphabets) {
    const struct {
        const char* small;
        const char* capital;
    } pairs[] = {{"range", "RANGE"},      {"überzügig ÿ", "ÜBERZÜGIG Ÿ"},
                 {"żółć ňs", "ŻÓŁĆ ŇS"},  {"ракетаёї", "РАКЕТАЁЇ"},
                 {"άλφα", "ΆΛΦΑ"},        {"việt", "VIỆT"},
                 {"漢字 [x]", "漢字 [X]"}};
    for (const auto& pair : pairs) {
        EXPECT_TRUE(EqualNoCase(pair.small, pair.capital)) << pair.small;
        std::string text = pair.small;
        UpperCaseUtf8(text);
        EXPECT_EQ(text, pair.capital);
    }
    EXPECT_FALSE(EqualNoCase("a", "ab"));
    EXPECT_FALSE(EqualNoCase("ä", "a"));
    EXPECT_LT(OrderNoCase("Bern", "oslo"), 0);
    EXPECT_FALSE(IsValidUtf8("caf\xE9"));
    // The first is a lone Latin-1 byte that begins a sequence without finishing it, the second an
    // overlong form of zero.
    EXPECT_FALSE(IsValidUtf8("\xC0\x80"));
    EXPECT_TRUE(IsValidUtf8("café 𝄞"));
}

TEST(Text, BoundedCopiesEndAtACharacter) {
    // Room for five bytes and the terminator. "Köln" fills it, as ö takes two. After 1234 one byte
    // is left, too few for é, which is dropped whole. The result true means that something was cut
    // off.
    char buffer[6] = "old";
    EXPECT_TRUE(CopyStringBounded(buffer, "Köln am"));
    EXPECT_STREQ(buffer, "Köln");
    EXPECT_TRUE(CopyStringBounded(buffer, "1234é"));
    EXPECT_STREQ(buffer, "1234");
    EXPECT_FALSE(AppendStringBounded(buffer, "5"));
    EXPECT_TRUE(AppendStringBounded(buffer, "6"));
    EXPECT_STREQ(buffer, "12345");
}

TEST(Text, NumbersForPeople) {
    EXPECT_STREQ(FormatThousands(-1234567), "-1,234,567");
    EXPECT_STREQ(FormatThousands(999), "999");
    // The smallest number has no positive counterpart in 64 bits, so it can't just be negated.
    EXPECT_STREQ(FormatThousands(std::numeric_limits<int64_t>::min()), "-9,223,372,036,854,775,808");
    const struct {
        double value;
        const char* text;
    } cases[] = {{0, "0"},
                 {-2.5, "2.50"},
                 {45.64, "45.6"},
                 {25, "25"},
                 {9999, "9999"},
                 {12345, "12.3K"},
                 {2.5e6, "2.50M"},
                 {3.3e8, "330M"},
                 {4.4e11, "440B"},
                 {7e15, "7000T"},
                 {1e300, "9000000000000000000T"}};
    // The sign is dropped and about three digits are kept. Trillions are the last unit, so larger
    // values only grow longer until they are capped.
    for (const auto& c : cases) EXPECT_STREQ(FormatCompactNumber(c.value), c.text);
}

// Texts of language files and mods are no printf formats.
TEST(Text, PlaceholdersTakeWhatTheyGet) {
    EXPECT_EQ(FormatText("%s has %d of %5.2f%%", "Oslo", 3, 4.5), "Oslo has 3 of  4.50%");
    // An argument of the wrong kind is converted or gives 0, and is never read as something it
    // isn't.
    EXPECT_EQ(FormatText("%d and %s and %lld", "12x", 7, 1LL << 40), "0 and 7 and 1099511627776");
    // Placeholders without an argument stay as they are, and so does %n, which would write to
    // memory in printf.
    EXPECT_EQ(FormatText("%s %s %n %", "one"), "one %s %n %");
    // In printf "% s" would be a placeholder with a space flag; here the percent sign stays text.
    EXPECT_EQ(FormatText("100% sure, %-4s|%04d|%x", "ab", -7, 255), "100% sure, ab  |-007|ff");
    // The width is capped, so a text from a mod can't ask for megabytes.
    EXPECT_EQ(FormatText("%9999999s", "x").size(), 200u);
}

TEST(Text, LinksAreRemovedOrMasked) {
    std::string text = "see HTTP://evil.example/x?y=1, www.a.b or site.com/now. Fine.Then 3.5";
    std::string masked = text;
    MaskLinksInText(masked);
    EXPECT_EQ(masked, "see *************************, ******* or site.com/now. Fine.Then 3.5");
    RemoveUrls(text);
    EXPECT_EQ(text, "see ,  or  Fine.Then 3.5");
}
