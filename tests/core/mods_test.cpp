/*
 * Checks how mods and mounted layers are found, ordered and switched, and how their files and
 * texts lie over those of the game. A test builds a small user and data folder through
 * TestFolders, calls RescanMods and then reads names, files or texts back. The mod list, the
 * mounted layers, Locale and the language tables are global, so each test ends by freeing what it
 * loaded. Language tables are loaded after the scan, because the mods found there add to them.
 */
#include "core/files/mods.h"

#include <functional>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core_folders.h"

static std::vector<std::string> ActiveMods() {
    std::vector<std::string> names;
    for (const auto& mod : ModList())
        if (IsModActive(mod.get())) names.push_back(mod->Name);
    return names;
}

TEST(Mods, KeepOrderSwitchesAndExclusions) {
    const TestFolders folders;
    // For A, B and C name[1] is the terminator, so they are written bare, as in MOD A. The last
    // name contains quotes and goes in quoted and escaped, while its folder is just D.
    for (const char* name : {"A", "B", "C", "D \"x\""})
        folders.Put(folders.User() + "MODS/" + std::string(name).substr(0, 1) + "/info.txt",
                    "MOD " + std::string(name[1] ? "\"D \\\"x\\\"\"" : name));
    folders.Put(folders.User() + "MODS/C/info.txt", "MOD \"C\"\nExcludes \"B\"\nStaticSwitch 2657\n");
    folders.Put(folders.User() + "MODS/broken/info.txt", "MOD");
    folders.Put(
        folders.User() + "mod_config.txt",
        "MOD \"C\" Order 2147483647\nMOD \"A\" Disabled Order 0\nMOD \"B\"  Order 1\nMOD gone Order 0\nMOD x\n");
    RescanMods();
    // A is disabled by its line, and C gives way because it excludes B, which is active. D has no
    // line in mod_config.txt and is active all the same.
    EXPECT_THAT(ActiveMods(), testing::ElementsAre("B", "D \"x\""));
    EXPECT_EQ(FindMod("C")->Conflict, "B");
    EXPECT_EQ(FindMod("C")->StaticSwitch, 2657);
    EXPECT_THAT(folders.Log(),
                testing::AllOf(testing::HasSubstr("(mod_config.txt, 5) "), testing::HasSubstr("broken/info.txt, 1) ")));
    EXPECT_FALSE(ModsAllowAchievements());

    // With B off nothing stands against C any more. Order -1 puts D before C, whose order is the
    // largest int. The second scan has to find both changes in the written file.
    FindMod("B")->Disabled = true;
    FindMod("D \"x\"")->Order = -1;
    ASSERT_TRUE(WriteModConfig());
    RescanMods();
    EXPECT_THAT(ActiveMods(), testing::ElementsAre("D \"x\"", "C"));
    FreeMods();
}

TEST(Mods, MountedLayersStandFirstAndOutliveARescan) {
    const TestFolders folders;
    folders.Put(folders.User() + "MODS/A/info.txt", "MOD \"A\"\n");
    folders.Put(folders.Data() + "GameMode/Blitz/info.txt", "MODE \"Blitz\"\n");
    RescanMods();
    EXPECT_EQ(MountDataLayer("GameMode/Nothing", false), nullptr);
    // The folder on disk is GameMode/Blitz, so a layer is found whatever the case of the name
    // asked for.
    ModRecord* const layer = MountDataLayer("gamemode/blitz", false);
    ASSERT_NE(layer, nullptr);
    RescanMods();
    EXPECT_THAT(ActiveMods(), testing::ElementsAre("Blitz", "A"));
    EXPECT_TRUE(UnmountDataLayer(layer));
    // A layer that is no longer mounted is refused with false, so unmounting twice does no harm to
    // the list.
    EXPECT_FALSE(UnmountDataLayer(layer));

    // No real map is built. The same pointer value goes to the load and to the unmount, so it can
    // only serve to tell which map a mod belongs to; nothing may be read through it as a
    // MapStruct.
    const MapStruct* const map = reinterpret_cast<const MapStruct*>(folders.User().c_str());
    FindMod("A")->Disabled = true;
    EXPECT_EQ(LoadMapSpecificMod("gone", map, false), nullptr);
    // A map gets its mod even though the player disabled it. Once the map lets go, A is inactive
    // again but still listed, which is why ModList keeps one entry.
    ASSERT_NE(LoadMapSpecificMod("A", map, false), nullptr);
    EXPECT_THAT(ActiveMods(), testing::ElementsAre("A"));
    UnmountMapMods(map);
    EXPECT_THAT(ActiveMods(), testing::IsEmpty());
    EXPECT_EQ(ModList().size(), 1u);
    FreeMods();
}

// Each layer says its own name and takes in those below it.
TEST(Mods, AddToTheGameToItsModesAndToEachOtherHoweverTheyArePacked) {
    const std::string names[] = {"a.txt", "GameMode/Blitz/a.txt"};
    for (const std::string& name : names)
        for (int packed = 0; packed < 8; packed++) {
            // The bits of packed choose who keeps the file in a pack: 1 the game, 2 mod A, 4 mod
            // B. With 5, for example, the game and B are packed and A has a loose file. The
            // player's own file is loose in all eight rounds.
            const TestFolders folders;
            const auto put = [&](const std::string& place, const std::string& text, const char* pack) {
                const std::string content = "USE PREVIOUS \"" + name + "\" " + text;
                if (pack)
                    folders.PutPack(place + pack, {{name, content}});
                else
                    folders.Put(place + name, content);
            };
            folders.PutPack(folders.Data() + "Pack150", {{"GameMode/Blitz/info.txt", "MODE \"Blitz\""}});
            if (packed & 1)
                folders.PutPack(folders.Data() + "Pack150",
                                {{"GameMode/Blitz/info.txt", "MODE \"Blitz\""}, {name, "game"}});
            else
                folders.Put(folders.Data() + name, "game");
            for (const char* mod : {"A", "B"})
                folders.Put(folders.User() + "MODS/" + mod + "/info.txt", "MOD \"" + std::string(mod) + "\"");
            put(folders.User() + "MODS/A/", "A", packed & 2 ? "mod" : nullptr);
            put(folders.User() + "MODS/B/", "B", packed & 4 ? "mod" : nullptr);
            put(folders.User(), "player", nullptr);
            // The mode's info.txt exists only inside Pack150, so the packs must be open before the
            // mode can be mounted.
            OpenDataPacks();
            RescanMods();
            ASSERT_NE(MountDataLayer("GameMode/Blitz", false), nullptr);
            std::string read;
            // A std::function, because the lambda calls itself for each used file. It reads the
            // used file to its end before taking its own word, so words come out from the lowest
            // layer upwards.
            const std::function<void(Parser&)> take = [&](Parser& reader) {
                while (std::unique_ptr<Parser> used = reader.ReadUseDirective()) take(*used);
                read += std::string(reader.ReadWord()) + " ";
            };
            Parser reader;
            reader.OpenFile("a.txt");
            take(reader);
            // The player's file is opened first and leads to A, then B, then the game, which gives
            // this order on the way back. A stands above B. For the second name, a.txt is found
            // through the mounted mode.
            EXPECT_EQ(read, "game B A player ") << name << packed;
            CloseDataPacks();
            FreeMods();
        }
}

TEST(Language, ModsOfOtherLanguagesOnlyFillGaps) {
    const TestFolders folders;
    folders.Put(folders.Data() + "Lang/English/UI.lng", "1 \"Yes\"\n");
    folders.Put(folders.User() + "MODS/D/info.txt", "MOD \"D\"\n");
    folders.Put(folders.User() + "MODS/D/Lang/Deutsch/UI.lng", "1 \"Ja\"\n2 \"Nein\"\n3 \"Panzer\"\n");
    folders.Put(folders.User() + "MODS/F/info.txt", "MOD \"F\"\n");
    folders.Put(folders.User() + "MODS/F/Lang/English/UI.lng", "3 \"Tank\"\n4 \"Ship\"\n");
    folders.Put(folders.User() + "MODS/F/Lang/French/UI.lng", "1 \"Oui\"\n");
    RescanMods();
    // Locale has to be set before the tables are loaded, since the load goes by it. The texts are
    // copied into strings, so a later load can't change a result.
    const auto texts = [](const char* language) {
        Locale = language;
        LoadLanguageTables();
        return std::vector<std::string>{GetUIString(1), GetUIString(2), GetUIString(3), GetUIString(4)};
    };
    EXPECT_THAT(texts("English"), testing::ElementsAre("Yes", "Nein", "Tank", "Ship"));
    EXPECT_THAT(texts("Deutsch"), testing::ElementsAre("Ja", "Nein", "Panzer", "Ship"));
    // The chosen language comes first, then English, then whatever is left. Text 3 has no French,
    // so F's English Tank beats D's Panzer; text 2 exists in Deutsch only and is shown in every
    // language.
    EXPECT_THAT(texts("French"), testing::ElementsAre("Oui", "Nein", "Tank", "Ship"));
    Locale.Reset();
    FreeLanguageTables();
    FreeMods();
}

TEST(Language, TextsComeFromTheGameAndItsMods) {
    const TestFolders folders;
    const std::string english = folders.Data() + "Lang/English/", russian = folders.Data() + "Lang/Russian/";
    folders.Put(english + "codepage.table", "Name \"English\"\nCode ENG\n");
    folders.Put(english + "UI.lng", "1 \"Error\"\n36 \"OK \\\"fine\\\"\"\nx \"bad\"\n9999 \"too far\"\n");
    folders.Put(english + "city.lng", "\"Koeln\" \"Cologne\"\n");
    folders.Put(english + "loading.lng", "\"A tip\"\nImage \"Images/one.png\"\n");
    // The table maps single bytes to Unicode: 0xC4 becomes U+0414 and 0xE0 becomes U+0430, so the
    // two bytes of text 1 below are read as "Да".
    folders.Put(russian + "codepage.table", "Name \"Русский\"\nCode RUS\n0xC4 0x0414\n0xE0 0x0430\n");
    folders.Put(russian + "UI.lng", "1 \"\xc4\xe0\"\n");
    folders.Put(folders.User() + "MODS/A/info.txt", "MOD \"A\"\n");
    folders.Put(folders.User() + "MODS/A/lang/ENGLISH/ui.lng", "1 \"Failure\"\n");
    folders.Put(folders.User() + "MODS/A/lang/ENGLISH/unit.lng", "\"Tank\" \"Panzer\"\n");
    Locale.Reset();
    RescanMods();
    LoadLanguageTables();
    EXPECT_STREQ(GetUIString(1), "Failure");
    EXPECT_STREQ(GetUIString(36), "OK \"fine\"");
    EXPECT_STREQ(GetUIString(2), "UI string missing.");
    EXPECT_STREQ(GetUIString(-1), "UI string missing.");
    EXPECT_STREQ(GetLocalizedName("Koeln"), "Cologne");
    EXPECT_STREQ(GetLocalizedName("Tank"), "Panzer");
    EXPECT_EQ(GetLocalizedName("Truck"), nullptr);
    EXPECT_STREQ(TranslateKeyedText("Truck"), "Truck");
    EXPECT_THAT(LoadingTexts.Entries, testing::ElementsAre("A tip"));
    EXPECT_THAT(LoadingImages.Entries, testing::ElementsAre("Images/one.png"));
    EXPECT_THAT(folders.Log(), testing::AllOf(testing::HasSubstr("(Lang/English/UI.lng, 3)"),
                                              testing::HasSubstr("(Lang/English/UI.lng, 4)")));

    std::string name;
    // Codes such as ENG come from codepage.table. The text given for the current language wins
    // over the one named by ID, although UI text 1 exists.
    Parser::FromText("Name ID 1 Name ENG \"own\" Name RUS \"other\"", "test.txt").ReadLocalizedText("Name", name);
    EXPECT_EQ(name, "own");

    ASSERT_EQ(LanguageList().size(), 2u);
    EXPECT_EQ(LanguageList()[1].Display, "Русский");
    FindMod("A")->Disabled = true;
    SetLanguage(1);
    EXPECT_STREQ(GetUIString(1), "Да");
    EXPECT_STREQ(CurrentLanguageCode(), "RUS");
    EXPECT_TRUE(LanguageList()[1].Current);
    // Locale keeps the folder's name, not the displayed one.
    EXPECT_EQ(Locale.Get(), "Russian");

    Locale = "Klingon";
    LoadLanguageTables();
    // An unknown language falls back to English, and the fallback is written into Locale too.
    EXPECT_EQ(Locale.Get(), "English");
    FreeLanguageTables();
    FreeMods();
}
