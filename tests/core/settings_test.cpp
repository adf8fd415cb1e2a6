/*
 * Checks that settings, graphics, usage counters and hotkeys survive the way to disk and back, and
 * that damaged lines cost no more than themselves. The values are global, so tests put them back
 * to their usual state before and after. Reading always starts from files in a TestFolders
 * directory, and complaints are looked up in its log by file and line. The hotkey tests without
 * files work directly on the Hotkeys table.
 */
#include "core/files/settings.h"

#include <sys/stat.h>

#include "core/hotkeys.h"
#include "core/usage_counters.h"
#include "core_folders.h"

// Nobody hands these to the config functions: a Setting takes part in reading and writing by its
// name as soon as it exists.
static Setting<std::string> TestText{"TestText", "usual"};
static Setting<float> TestFloat{"TestFloat", 1.5f};
static Setting<bool> TestSwitch{"TestSwitch", true};
static Setting<std::array<int, 2>> TestPair{"TestPair", {1, 2}};

static void ResetAll() {
    TestText.Reset();
    TestFloat.Reset();
    TestSwitch.Reset();
    TestPair.Reset();
    UsageCounters[int(UsageCounter::Move)] = 0;
    ResetHotkeys();
}

TEST(Settings, SurviveWritingAndReading) {
    const TestFolders folders;
    ResetAll();
    // Backslash, quotes, slashes, letters beyond ASCII and a line break would each spoil the line
    // if written as they are.
    const std::string text = "C:\\new \"quoted\" // äöü\nline";
    folders.Put(folders.User() + "VARN.CFG", "FromTheFuture 1 \"two words\"\n");
    // Read before writing, so that the line with the unknown name is remembered and can be written
    // back at the end of the file.
    ReadConfigFile();
    TestText = text;
    TestFloat = -0.1f;
    TestSwitch = false;
    TestPair = {-3, 4};
    DrawWater = false;
    CountUsage(UsageCounter::Move);
    Hotkeys[0].Slots[2] = {12, KeyRule::Held, KeyRule::Any, KeyRule::NotHeld};
    ASSERT_TRUE(WriteConfigFile());

    const HotkeyBinding bound = Hotkeys[0];
    // Everything is set to something else first, so that the values checked below can only come
    // from the files. DrawWater is no part of ResetAll and is turned by hand.
    ResetAll();
    DrawWater = true;
    ReadConfigFile();
    ReadGraphicsFile();
    ReadHotkeysFile();
    EXPECT_EQ(TestText.Get(), text);
    EXPECT_EQ(TestFloat, -0.1f);
    EXPECT_FALSE(TestSwitch);
    EXPECT_EQ(TestPair.Get(), (std::array{-3, 4}));
    EXPECT_FALSE(DrawWater);
    EXPECT_EQ(UsageCounters[int(UsageCounter::Move)], 1);
    EXPECT_TRUE(std::equal(bound.Slots, bound.Slots + 3, Hotkeys[0].Slots));
    EXPECT_THAT(folders.Text(folders.User() + "VARN.CFG"),
                testing::HasSubstr("\nHelper Move 1\nFromTheFuture 1 \"two words\"\n"));
    EXPECT_EQ(folders.Log(), "");
    // It may hold a password.
    struct stat state {};
    stat(folders.User().c_str(), &state);
    // No rights may remain for the group or for others: 0700 passes, while 0755 would leave 055.
    EXPECT_EQ(state.st_mode & 077, 0u);

    std::filesystem::remove(folders.User() + "GRAPHICS.txt");
    ReadGraphicsFile();
    // Without its file a graphics setting returns to its usual value instead of keeping the last
    // one read.
    EXPECT_TRUE(DrawWater);
    ResetAll();
}

TEST(Settings, DamagedLinesAreNamedAndTheRestIsRead) {
    const TestFolders folders;
    ResetAll();
    folders.Put(folders.User() + "VARN.CFG",
                "\xef\xbb\xbf// a comment\r\n"
                "testfloat 1,5\r\n"
                "TestSwitch maybe\n"
                "TestPair 1\n"
                "TestText \"open\n"
                "Helper Move x\n"
                "TestFloat nan\n"
                "TestFloat 2.5\r\n");
    ReadConfigFile();
    // The comma and nan are refused and leave 1.5 in place; the good last line then counts.
    EXPECT_EQ(TestFloat, 2.5f);
    EXPECT_TRUE(TestSwitch);
    // Unlike the other damaged values, a text without a closing quote is reported and still taken.
    EXPECT_EQ(TestText.Get(), "open");
    for (const char* message : {"(VARN.CFG, 2) Unexpected value of testfloat: it stays 1.5\n", "(VARN.CFG, 3) ",
                                "(VARN.CFG, 4) ", "(VARN.CFG, 5) The text has no closing quote\n", "(VARN.CFG, 7) "})
        EXPECT_THAT(folders.Log(), testing::HasSubstr(message));
    ResetAll();
}

TEST(Hotkeys, MatchByKeyAndRules) {
    const HotkeySlot plain{5, KeyRule::Any, KeyRule::Any, KeyRule::NotHeld};
    EXPECT_TRUE(MatchesHotkeySlot(plain, 5, true, false, false));
    EXPECT_FALSE(MatchesHotkeySlot(plain, 5, false, false, true));
    EXPECT_FALSE(MatchesHotkeySlot(plain, 6, false, false, false));
    // An empty slot must not answer to -1, the number for no key.
    EXPECT_FALSE(MatchesHotkeySlot({}, -1, false, false, false));
}

TEST(Hotkeys, ConflictsAreFound) {
    ResetHotkeys();
    for (const HotkeyBinding& binding : Hotkeys) EXPECT_EQ(binding.CollidingIndex, -1) << binding.TextNumber;
    // A key repeated within one binding is simply cleared. One shared with another binding stays,
    // and each of the two names the other.
    Hotkeys[3].Slots[1] = Hotkeys[3].Slots[0];
    Hotkeys[3].Slots[2] = Hotkeys[9].Slots[0];
    UpdateHotkeyConflicts(3);
    EXPECT_TRUE(Hotkeys[3].Slots[1].IsEmpty());
    EXPECT_EQ(Hotkeys[3].CollidingIndex, 9);
    EXPECT_EQ(Hotkeys[9].CollidingIndex, 3);
    Hotkeys[3].Slots[0] = {-1, KeyRule::Held, KeyRule::Held, KeyRule::Held};
    EXPECT_EQ(FormatHotkeySlot(3, 0), "Shift + Alt + Ctrl");
    ResetHotkeys();
}

TEST(Hotkeys, DamagedLinesKeepTheUsualKeys) {
    const TestFolders folders;
    // A line holds the number of the hotkey and three slots of four numbers each. The second line
    // is too short, 99 is no hotkey, and x is no number.
    folders.Put(folders.User() + "hotkeys.txt",
                "0  1 0 0 0  -1 0 0 0  -1 0 0 0\n1  2 0 0\n99  1 0 0 0  -1 0 0 0  -1 0 0 0\n2 x\n");
    ReadHotkeysFile();
    EXPECT_EQ(Hotkeys[0].Slots[0].Key, 1);
    const int kept = Hotkeys[1].Slots[0].Key;
    ResetHotkeys();
    EXPECT_EQ(Hotkeys[1].Slots[0].Key, kept);
    for (const char* line : {"(hotkeys.txt, 2)", "(hotkeys.txt, 3)", "(hotkeys.txt, 4)"})
        EXPECT_THAT(folders.Log(), testing::HasSubstr(line));
}
