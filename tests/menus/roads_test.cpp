/*
 * Plays the built game through its menus with mouse and keys, and judges it by the files that it
 * writes: saves, results, settings and Fatal.txt. The fixture is the test and the played program
 * in one, so each test has its own process and folders. Start has to come before any click, since
 * it finds the window to which the mouse is sent. QuickSave waits until a game runs and makes its
 * state readable, and LeaveGame brings back the menu for the next road.
 */
#include "build_folders.h"
#include "core/text/text_format.h"
#include "menus/played_program.h"

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

class Roads : public testing::Test, public PlayedProgram {
  protected:
    // The tiles of the new-game screen. MoveTo scales them by two thirds, so {620, 350} is clicked
    // at 413, 233 in the window.
    static constexpr Place Standoff{620, 350}, Conquest{1300, 350}, Blitz{620, 750}, Campaign{1300, 750};
    static constexpr Place FirstListEntry{900, 187};

    // `entry` is where "New game" stands in the column.
    void OpenNewGame(int entry, Place mode) {
        ChooseEntry(entry);
        Click(mode);
    }
    // Needs the new-game screen to be open. The Return in here closes the map list; the caller
    // needs another one to start the game.
    void ChooseSmallMap() {
        Click({1600, 94});
        Click({560, 350});
        Press("Return");
    }
};

TEST_F(Roads, EachModeStartsWithItsOwnRulesAndForces) {
    const struct {
        Place tile;
        const char *mode, *reserve;
    } modes[] = {{Conquest, "GameMode 3344", "ut \"Tank\" 4"},
                 {Blitz, "GameMode 3342", "ut \"Tank\" 10"},
                 {Standoff, "GameMode 3343", "ut \"MissileSilo\" 12"}};
    Start();
    // In a fresh folder there is no game to continue, so "New game" heads the column in the first
    // round.
    int newGameEntry = 0;
    for (const auto& [tile, mode, reserve] : modes) {
        OpenNewGame(newGameEntry, tile);
        Press("Return");
        const std::string save = QuickSave();
        EXPECT_THAT(Text(save + "version.num"), HasSubstr(mode));
        EXPECT_THAT(Text(save + "world.txt"), HasSubstr(reserve)) << mode;
        LeaveGame();
        newGameEntry = 3;  // below Continue, Save and Load
    }
    EXPECT_EQ(Quit(), 0) << Text("Fatal.txt");
}

TEST_F(Roads, AGameIsSavedResumedAfterARestartAndLoaded) {
    Start();
    OpenNewGame(0, Blitz);
    ChooseSmallMap();
    // Sides count from 0, so this is PlayerRace 2 in the saves. The second war is started without
    // this click and has PlayerRace 0, which tells the two apart.
    Click({500, 180});  // the third nation
    Press("Return");
    QuickSave();
    LeaveGame();
    // After a game has been left the column reads Continue 0, Save 1, Load 2 and New game 3.
    ChooseEntry(1);
    Click(FirstListEntry);
    Type("Before the storm");
    Press("Return");
    WaitFor("the save", [&] { return Has("SAVES/SAVE1"); });
    EXPECT_EQ(Text("SAVES/SAVE1/version.num"), "2000\nNAME Before the storm\nGameMode 3342\n");
    QuickSave();  // saving goes back into the game
    LeaveGame();
    ASSERT_EQ(Quit(), 0) << Text("Fatal.txt");

    Start();
    ASSERT_EQ(Quit(), 0);  // which must not cost the game that was kept
    Start();
    ChooseEntry(0);
    EXPECT_THAT(Text(QuickSave() + "world.txt"), HasSubstr("PlayerRace 2"));
    LeaveGame();

    OpenNewGame(3, Conquest);
    ChooseSmallMap();
    Press("Return");
    EXPECT_THAT(Text(QuickSave() + "world.txt"), HasSubstr("PlayerRace 0"));
    LeaveGame();
    // The quick saves of the second war are newer than SAVE1 and would stand above it, so they go
    // before the first entry of the list is clicked.
    for (const char* newer : {"SAVES/QUICK1", "SAVES/QUICK2", "SAVES/QUICK3"}) std::filesystem::remove_all(Path(newer));
    ChooseEntry(2);
    Click(FirstListEntry);
    const std::string loaded = QuickSave();
    EXPECT_THAT(Text(loaded + "world.txt"), HasSubstr("PlayerRace 2"));
    EXPECT_THAT(Text(loaded + "version.num"), HasSubstr("GameMode 3342"));
}

TEST_F(Roads, AGameThatCannotBeKeptIsGivenUpOnlyWhenThePlayerSaysSo) {
    Start();
    OpenNewGame(0, Blitz);
    ChooseSmallMap();
    Press("Return");
    QuickSave();
    LeaveGame();
    // With a plain file in place of the folder, nothing can be written to SAVES/DATA, while the
    // real saves wait under another name.
    std::filesystem::rename(Path("SAVES"), Path("aside"));
    Put("SAVES", "no folder");
    // Not by Quit, which would wait for an end that doesn't come while the question is open.
    Click({330, 1042});  // the way out
    WaitFor("the failure",
            [&] { return Text("Fatal.txt").find("Error opening file SAVES/DATA") != std::string::npos; });
    // The question covers the emblem by which ShowsMenu knows the menu.
    WaitFor("the question", [&] { return !ShowsMenu(); });
    WaitFor("the menu again", [&] { return Click({852, 663}), ShowsMenu(); });  // stays
    // The folder has to be back before Quit, so that leaving can write the war to SAVES/DATA this
    // time.
    std::filesystem::remove(Path("SAVES"));
    std::filesystem::rename(Path("aside"), Path("SAVES"));
    ASSERT_EQ(Quit(), 0);
    EXPECT_THAT(Text("SAVES/DATA/world.txt"), HasSubstr("PlayerRace 0"));
}

TEST_F(Roads, RulesForcesAndRegionsReachTheGame) {
    Start();
    OpenNewGame(0, Conquest);
    ChooseSmallMap();

    Click({486, 982});            // Rules
    Drag({400, 358}, {60, 358});  // no peace at the start
    // The difficulty is clicked at its place after scrolling, so this can't be left out or moved
    // below the click.
    Scroll({500, 600}, 40);
    Click({400, 452});  // Hard
    Press("Return");

    Click({1136, 972});  // Forces
    // Conquest deals 4 tanks, so 3 are expected in the world.
    Click({350, 300});   // one tank less
    Press("Return");

    Click({1440, 94});   // Regions
    // The owner is picked first and then given to the region. Nobody is written as -1 in the remap
    // file.
    Click({1000, 880});  // nobody's...
    Click({150, 115});   // ...is France
    Press("Return");

    // The Returns above each closed a dialog; this one starts the game.
    Press("Return");
    const std::string save = QuickSave(), world = Text(save + "world.txt");
    EXPECT_THAT(world, HasSubstr("Difficulty 3"));
    EXPECT_THAT(world, HasSubstr("\nPeaceTimer 0\n"));
    EXPECT_THAT(world, HasSubstr("ut \"Tank\" 3"));
    EXPECT_THAT(Text(save + "world.txt.remap.txt"), ContainsRegex("\"France\" -1"));
}

TEST_F(Roads, AWonScenarioLeadsToTheNextWithWhatItHasEarned) {
    // This script makes the mission "beachhead" a success, so the test can wait for the victory
    // instead of fighting for it.
    Put("Scenario/NarrowSea/gallia.txt", R"(FOR BOTH MISSION "blockade" ADD 3 MISSION "beachhead" SUCCESS END)");
    Start();
    OpenNewGame(0, Campaign);
    Press("Return");
    EXPECT_THAT(Text(QuickSave() + "version.num"), Not(HasSubstr("GameMode")));
    Press("Escape");  // the briefing
    Press("space");
    WaitFor("the victory", [&] { return Has("Scenario/NarrowSea/gibraltar.txt.result"); });
    EXPECT_THAT(Text("Scenario/NarrowSea/gibraltar.txt.result"), HasSubstr("\"U_Tank\" standard"));
    Press("Escape");  // what came of it
    Press("Escape");

    // The screen with the forces lies before the next battle, so QuickSave sends Return ahead of
    // F5 at each try.
    const std::string world = Text(QuickSave("Return") + "world.txt");  // with the forces on offer
    EXPECT_THAT(world, HasSubstr("Name \"Tripoli\""));
    EXPECT_THAT(world, HasSubstr("tech \"U_Destroyer\" available"));
    EXPECT_THAT(world, HasSubstr("RemainingPoints 3500"));
    EXPECT_THAT(Text("latest_scenario.txt"), HasSubstr("tripoli.txt"));
}

TEST_F(Roads, TheDemoIsKeptWhileALessonIsTakenAndTheWarBeforeItForGood) {
    Start();
    OpenNewGame(0, Blitz);
    ChooseSmallMap();
    Press("Return");
    QuickSave();
    LeaveGame();
    ChooseEntry(6);
    EXPECT_THAT(Text(QuickSave() + "world.txt"), HasSubstr("Name \"Demo\""));
    Press("Escape");  // its briefing
    LeaveGame();
    // Entry 5 leads to the lessons, and entry 0 there is the first of them.
    ChooseEntry(5);
    ChooseEntry(0);
    WaitFor("the lesson", [&] { return Has("TUTORIAL/MISSION1/available.txt"); });
    // The demo goes to DATA, from which it can be resumed, while the Blitz war moves to a numbered
    // slot with a name of its own. No SAVE2 means that the demo was not kept a second time.
    EXPECT_THAT(Text("SAVES/DATA/world.txt"), HasSubstr("Name \"Demo\""));
    EXPECT_THAT(Text("SAVES/SAVE1/world.txt"), HasSubstr("Name \"Middle Sea\""));
    EXPECT_THAT(Text("SAVES/SAVE1/version.num"), ContainsRegex("NAME Left: .*\nGameMode 3342"));
    EXPECT_FALSE(Has("SAVES/SAVE2"));
}

TEST_F(Roads, AcceptedOptionsLastAndCancelledOnesDoNot) {
    constexpr Place GlidingZoom{700, 640}, GlidingMap{700, 674}, Keys{700, 738}, PauseKey{980, 205};
    // No click below touches CapFPS, so it shows whether a line survives when the game writes its
    // settings anew.
    Put("VARN.CFG", Text("VARN.CFG") + "CapFPS 60\n");
    Start();
    Press("o");
    Click(GlidingZoom);
    Drag({880, 418}, {400, 418});  // silence
    Click(Keys);
    Click(PauseKey);
    Press("ctrl+k");
    // The first Return accepts the keys, the second the options from which they were opened.
    Press("Return");
    Press("Return");
    Press("o");
    Click(GlidingMap);
    Press("Escape");
    ASSERT_EQ(Quit(), 0);
    // A second run has to read the settings and write them again without losing any.
    Start();
    ASSERT_EQ(Quit(), 0);
    EXPECT_THAT(Text("VARN.CFG"), testing::AllOf(ContainsRegex("InertialZoom (0|false|No)"), HasSubstr("SoundVolume 0"),
                                                 HasSubstr("CapFPS 60"), ContainsRegex("InertialPan (1|true|Yes)")));
    EXPECT_THAT(Text("hotkeys.txt"), HasSubstr("\n0  11 0 0 1 "));  // K with Ctrl
}

// One at the start costs the mod, one in a map's own mod the map.
TEST_F(Roads, MistakesInModsAreNamedAndLetThePlayerIn) {
    const auto isNamed = [&](const char* mod) {
        return Text("Fatal.txt").find(FormatText("of the mod \"%s\"", mod)) != std::string::npos;
    };
    // Broken is switched on and fails at the start. OfMap is disabled and comes in through the map
    // that asks for it.
    Put("MODS/Broken/info.txt", "MOD \"Broken\"\n");
    Put("MODS/Broken/tech.txt", "[TECHNOLOGY] \"Nothing\"\n");
    Put("MODS/OfMap/info.txt", "MOD \"OfMap\"\n");
    Put("MODS/OfMap/Units/Units.txt", "USE PREVIOUS \"Units/Units.txt\"\n[UNIT] \"Nothing\" Power 1\n");
    Put("mod_config.txt", "MOD \"OfMap\" Disabled Order 0\nMOD \"Broken\" Order 1\n");
    std::string map = TestFolders::Text(std::string(BuiltDataFolder) + "/Maps/middle_sea.txt");
    // The inserted text brings its own line break and goes in before the one of WaterMap, so both
    // words begin a line.
    map.insert(map.find("\nWaterMap "), "\nMapSpecificMod \"OfMap\"");
    Put("Maps/first.txt", map.replace(map.find("Middle Sea"), 10, "A First One"));

    // Start would wait in vain for the menu, since the complaint comes before it.
    Launch();
    WaitFor("the complaint", [&] { return isNamed("Broken") && !ShowsMenu(); });
    WaitFor("the menu", [&] { return ShowsMenu() || (Click({946, 570}), false); });  // without the mod
    WaitForMenu();
    EXPECT_EQ(Text("mod_config.txt"), "MOD \"OfMap\" Disabled Order 0\nMOD \"Broken\" Disabled Order 1\n");
    OpenNewGame(0, Conquest);
    Click({1600, 94});
    Click({560, 320});
    Press("Return");
    WaitFor("the map's complaint", [&] { return isNamed("OfMap"); });
    WaitFor("the menu", [&] { return ShowsMenu() || (Press("Return"), false); });
    EXPECT_EQ(Quit(), 0) << Text("Fatal.txt");
}

TEST_F(Roads, ModsAreSwitchedAndABrokenOneIsSetBack) {
    Put("MODS/Armour/info.txt", "MOD \"Armour\"\n");
    // The changed text turns up in the name of the quick save, which proves that the mod reached
    // the game.
    Put("MODS/Armour/Lang/English/UI.lng", "1173 \"Modded %s\"\n");
    Put("MODS/Broken/info.txt", "MOD \"Broken\"\n");
    Put("MODS/Broken/tech.txt", "[TECHNOLOGY] \"Nothing\"\n");
    Put("mod_config.txt", "MOD \"Armour\" Disabled Order 0\nMOD \"Broken\" Disabled Order 1\n");
    Start();
    // Switches on both mods, one after the other.
    Click({90, 231});
    Click({90, 265});
    WaitFor("the complaint", [&] { return Text("Fatal.txt").find("tech.txt") != std::string::npos && !ShowsMenu(); });
    WaitFor("the menu", [&] { return ShowsMenu() || (Press("Return"), false); });
    // Armour stays on, with two blanks where "Disabled" stood, and Broken is disabled again.
    EXPECT_EQ(Text("mod_config.txt"), "MOD \"Armour\"  Order 0\nMOD \"Broken\" Disabled Order 1\n");

    OpenNewGame(0, Conquest);
    ChooseSmallMap();
    Press("Return");
    EXPECT_THAT(Text(QuickSave() + "version.num"), HasSubstr("NAME Modded"));
}
