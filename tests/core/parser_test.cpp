/*
 * Checks the reader of definition files: words, numbers, texts, colours, comments, conditions,
 * used files and error messages. Most tests feed a string to Text and call the reader in the order
 * of the words, so a call that takes a word too many or too few makes the following checks fail.
 * Errors go to the log, are gathered by a ParseErrorList while one is alive, and become a
 * DataError under a GuardedLoad. The last test reads a whole record through a DefinitionFormat,
 * which rests on the same reader.
 */
#include "core/text/parser.h"

#include <clocale>

#include <gtest/gtest.h>

#include "core/color.h"
#include "core/expressions/expression.h"
#include "core/failure.h"
#include "core/geometry/globe.h"
#include "core/text/definition_format.h"
#include "core/text/text.h"
#include "core_folders.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

static Parser Text(std::string text) { return Parser::FromText(std::move(text), "test.txt"); }

TEST(Parser, PartsWordsAndSkipsComments) {
    Parser reader = Text("\xEF\xBB\xBF  one // two\n/* three\n four */ [FIVE]/*x*/ a/b \"six  seven\" // eight");
    EXPECT_EQ(reader.ReadWord(), "one");
    reader.Rewind();
    // With false the word is only looked at, so the next call can match it again.
    EXPECT_TRUE(reader.MatchKeyword("ONE", false));
    EXPECT_TRUE(reader.MatchKeyword("One"));
    EXPECT_FALSE(reader.MatchKeyword("[FIVE"));
    EXPECT_TRUE(reader.MatchKeyword("[five]"));
    EXPECT_EQ(reader.LineNumber(), 3);
    EXPECT_EQ(reader.ReadName(), "a/b");
    EXPECT_FALSE(reader.AtEnd());
    EXPECT_EQ(reader.ReadString(), "six  seven");
    EXPECT_TRUE(reader.AtEnd());
    EXPECT_EQ(reader.ReadWord(), "");
    EXPECT_FALSE(reader.MatchKeyword(""));
}

TEST(Parser, ReadsNumbersWhateverTheLocale) {
    // The German locale writes a decimal comma, which must not change how 1.5 is read. The result
    // is null if the system doesn't have this locale, and then nothing needs setting back.
    const char* before = std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    Parser reader = Text(
        "3.000000 -7 9007199254740993 18446744073709551615 1.5 -2.25e1 -nan(ind) True Speed Speed next "
        "-9223372036854775808");
    reader.AddConstant("SPEED", 40);
    EXPECT_EQ(reader.ReadInt(), 3);
    EXPECT_EQ(reader.ReadInt(), -7);
    // This is 2^53 + 1, which a double can't hold, so whole numbers must not pass through one. The
    // next, 2^64 - 1, wraps round to -1.
    EXPECT_EQ(reader.ReadInt(), 9007199254740993);
    EXPECT_EQ(reader.ReadInt(), -1);
    EXPECT_EQ(reader.ReadFloat(), 1.5f);
    EXPECT_EQ(reader.ReadFloat(), -22.5f);
    EXPECT_TRUE(std::isnan(reader.ReadFloat()));
    EXPECT_TRUE(reader.ReadBoolValue());
    EXPECT_EQ(reader.ReadInt(), 40);
    EXPECT_EQ(reader.ReadFloat(), 40);
    // Asked this way, a word that is no number gives 0 and stays unread. TryReadInt leaves both
    // the word and the variable alone, so "next" can still be matched.
    EXPECT_EQ(reader.ReadInt(true), 0);
    int value = 5;
    EXPECT_FALSE(reader.TryReadInt(value));
    EXPECT_EQ(value, 5);
    EXPECT_TRUE(reader.MatchKeyword("next"));
    EXPECT_EQ(reader.ReadInt(), std::numeric_limits<int64_t>::min());
    if (before) std::setlocale(LC_NUMERIC, "C");
}

TEST(Parser, TextsSurviveWritingAndReading) {
    for (const char* text : {"plain", "say \"hello\"", "C:\\new\\", "two\nlines", "ends in \\\"", ""}) {
        Parser reader = Text("\"" + EscapeQuotedText(text) + "\" after");
        // The preset shows that an empty text is really stored. Matching "after" shows that the
        // reading stopped at the right quote, also for the text that ends in a backslash and a
        // quote.
        std::string read = "unread";
        EXPECT_TRUE(reader.TryReadString(read));
        EXPECT_EQ(read, text);
        EXPECT_TRUE(reader.MatchKeyword("after"));
    }
}

TEST(Parser, ReadsLinesColoursAndPlaces) {
    Parser reader = Text("NAME  My game \r\nRGB 255 0 51 RGBA 0 255 0 51 #0000ff \"00ff0033\" word 1.25 2 7 a,b} (x)");
    reader.MatchKeyword("name");
    // The spaces before the text and the carriage return are dropped, while the space at its end
    // stays.
    EXPECT_EQ(reader.ReadLine(), "My game ");
    // Channels run from 0 to 255 and are divided by 255, so 51 gives 0.2, as does hexadecimal 33.
    // Colours without an alpha take the 0.5 passed to ReadColor.
    const Color expected[] = {{1, 0, 0.2f, 0.5f}, {0, 1, 0, 0.2f}, {0, 0, 1, 0.5f}, {0, 1, 0, 0.2f}};
    for (const Color& color : expected) {
        Color read;
        EXPECT_TRUE(reader.ReadColor(read, 0.5f));
        EXPECT_EQ(read, color);
    }
    Color untouched;
    // A word that is no colour is left for the next read.
    EXPECT_FALSE(reader.ReadColor(untouched));
    EXPECT_EQ(reader.ReadName(), "word");
    GlobePoint point;
    reader.ReadGlobePosition(point);
    // X goes round the globe, so 1.25 becomes 0.25, while Y is held at its limit: 2 becomes
    // MaxMapY.
    EXPECT_EQ(point.mapX, 0.25f);
    EXPECT_EQ(point.mapY, MaxMapY);
    EXPECT_EQ(point.height, 7);
    reader.SetSeparatorCharacters(",}");
    EXPECT_EQ(reader.ReadName(), "a");
    EXPECT_EQ(reader.ReadName(), "b");
    // A Single character is a word by itself, so "(x)" parts into three without any spaces.
    reader.SetCharacterClass('(', Parser::Single);
    reader.SetCharacterClass(')', Parser::Single);
    EXPECT_TRUE(reader.MatchChar('('));
    EXPECT_EQ(reader.ReadName(), "x");
    EXPECT_TRUE(reader.ExpectChar(')'));
}

TEST(Parser, FieldsLeaveOutTheirComments) {
    Parser reader = Text("/* a */ Old/* ; */ Town// ;\n;12 /* open");
    // A semicolon inside a comment doesn't end the field. The one that does is left unread, and
    // without one the field runs to the end of the text.
    EXPECT_EQ(reader.ReadUntil(';'), "Old Town\n");
    EXPECT_TRUE(reader.MatchChar(';'));
    EXPECT_EQ(reader.ReadUntil(';'), "12 ");
}

TEST(Parser, ErrorsNameFileAndLine) {
    const TestFolders folders;
    Parser reader = Text("Range 5\nSpeed fast\nEND \"open\nnext");
    {
        ParseErrorList errors;
        reader.SkipWord();
        // A failed ExpectKeyword or ReadInt still moves past the word it met. The SkipWord calls
        // after them therefore step over Speed and END, not over 5 and fast.
        EXPECT_FALSE(reader.ExpectKeyword("six"));
        reader.SkipWord();
        EXPECT_EQ(reader.ReadInt(), 0);
        reader.SkipWord();
        // A text without a closing quote ends with its line, so "next" is not swallowed.
        EXPECT_EQ(reader.ReadString(), "open");
        EXPECT_THAT(errors.texts,
                    ElementsAre("(test.txt, 1) Expected six, found 5", "(test.txt, 2) Unexpected ident found: fast\n",
                                "(test.txt, 3) A text has no closing quote\n"));
    }
    EXPECT_THAT(folders.Log(), HasSubstr("Error parsing file: (test.txt, 2)"));
    Parser cut = Text("one\n/* two");
    cut.SkipWord();
    EXPECT_TRUE(cut.AtEnd());
    EXPECT_THAT(folders.Log(), HasSubstr("(test.txt, 2) A comment has no end"));
    GuardedLoad guard;
    EXPECT_THROW(reader.ReadInt(), DataError);
}

TEST(Parser, ConditionsChooseWhatIsRead) {
    Parser reader = Text(
        "IF Level > 2 && !x a ENDIF"  // no expression: reported and skipped
        " IF Level >= 3 b IF 0 c ELSE d ENDIF ELSE e IF 1 f ENDIF ENDIF"
        " IF Unknown g ELSE h ENDIF i ENDIF");
    reader.AddConstant("Level", 3);
    ParseErrorList errors;
    std::string read;
    // SkipConditionals has to run before each word. The check inside sends the loop round again
    // when a word of a condition comes up, so that it isn't read as a name. The last ENDIF has no
    // IF and ends the loop.
    while (reader.SkipConditionals() || !reader.MatchKeyword("ENDIF", false)) {
        if (reader.MatchKeyword("ENDIF", false) || reader.MatchKeyword("ELSE", false) ||
            reader.MatchKeyword("IF", false))
            continue;
        read += reader.ReadName();
    }
    // Level >= 3 holds and gives b, IF 0 leads to d, and the outer ELSE is skipped with the IF
    // inside it. An unknown name counts as false without an error, hence h.
    EXPECT_EQ(read, "bdhi");
    EXPECT_EQ(errors.texts.size(), 1u);
}

TEST(Parser, UsedFilesShareConstantsAndCannotGoRoundForEver) {
    const TestFolders folders;
    folders.Put(folders.Data() + "Units/main.txt", "First Use \"Units\\Second.txt\" Last USE \"gone.txt\" After");
    folders.Put(folders.Data() + "Units/second.txt", "Big");
    folders.Put(folders.Data() + "round.txt", "USE \"round.txt\"");
    folders.Put(folders.Data() + "twice.txt", "USE \"twice.txt\" USE \"twice.txt\"");
    Parser reader;
    // A reader without a file answers with false and 0 and logs nothing.
    EXPECT_TRUE(reader.Failed());
    EXPECT_FALSE(reader.MatchKeyword("First"));
    EXPECT_EQ(reader.ReadInt() + reader.ReadFloat(), 0);
    EXPECT_EQ(folders.Log(), "");
    ASSERT_TRUE(reader.OpenFile("units/MAIN.txt"));
    reader.AddConstant("Big", 100);
    EXPECT_EQ(reader.ReadUseDirective(), nullptr);
    EXPECT_TRUE(reader.MatchKeyword("First"));
    auto used = reader.ReadUseDirective();
    ASSERT_TRUE(used);
    // The used file holds only the word Big, which is a constant of the file that uses it.
    EXPECT_EQ(used->ReadInt(), 100);
    EXPECT_EQ(reader.LastUseDirective(), "Use \"Units\\Second.txt\"");
    EXPECT_TRUE(reader.MatchKeyword("Last"));
    used = reader.ReadUseDirective();
    // A missing file still gives a reader, but one that has failed; null means only that no USE
    // comes next.
    EXPECT_TRUE(used && used->Failed());
    EXPECT_THAT(folders.Log(), HasSubstr("MAIN.txt, 1) The file gone.txt can't be opened"));
    EXPECT_TRUE(reader.MatchKeyword("After"));

    ASSERT_TRUE(reader.OpenFile("round.txt"));
    ParseErrorList errors;
    // Each step destroys the parser that led to the new one, so a used file must carry along
    // whatever stops the round.
    auto round = std::make_unique<Parser>(std::move(reader));
    while (auto next = round->ReadUseDirective()) round = std::move(next);
    EXPECT_EQ(errors.texts.size(), 1u);

    // A few files that use each other more than once would take years.
    ASSERT_TRUE(reader.OpenFile("twice.txt"));
    // Each reading of twice.txt starts two more, so n levels mean 2^n readings. A limit on depth
    // wouldn't help here, one on the amount read does.
    const std::function<void(Parser&)> readAll = [&](Parser& file) {
        while (auto next = file.ReadUseDirective()) readAll(*next);
    };
    readAll(reader);
    EXPECT_THAT(errors.texts, Contains(HasSubstr("More than 64 MB")));
}

namespace {

struct Ship {
    float range = 0;
    int crew = 0;
    bool fast = false;
    std::string name;
    std::vector<int> guns;
};

}  // namespace

TEST(Parser, AFormatIsSaidOnce) {
    // A keyword is bound to a member, if need be with a conversion, or to a function for what a
    // plain assignment can't do, such as adding a gun at every mention.
    const DefinitionFormat<Ship> format{
        {"Range", &Ship::range, Kilometres},
        {"Crew", &Ship::crew},
        {"Fast", &Ship::fast},
        {"Name", &Ship::name},
        {"Gun", [](Parser& reader, Ship& ship) { ship.guns.push_back(static_cast<int>(reader.ReadInt())); }},
    };
    Parser reader =
        Text("gun 3 NAME \"Tide\" IF 1 Range 20480 ELSE Range 1 ENDIF Crew 12 Fast true Gun 4 [SHIP] Crew 1");
    Ship ship;
    format.Read(reader, ship);
    // Kilometres turns a distance into an angle on the globe: 20480 km is half the way round,
    // which is Pi.
    EXPECT_FLOAT_EQ(ship.range, Pi);
    EXPECT_EQ(ship.crew, 12);
    EXPECT_TRUE(ship.fast);
    EXPECT_EQ(ship.name, "Tide");
    EXPECT_THAT(ship.guns, ElementsAre(3, 4));
    // Reading stops at the next section and leaves its heading unread, so the Crew 1 after it
    // doesn't replace the 12.
    EXPECT_TRUE(reader.MatchKeyword("[SHIP]"));
}
