/*
 * Checks the menu code that reads the player's files: save slots, maps, campaigns with their
 * results, and the list of display modes. The fixture writes small files into the folders of a
 * TestFolders object, and the listing functions find them there. File times decide the order of
 * the saves, so the slots are given their ages by hand.
 */
#include <chrono>

#include "core/files/settings.h"
#include "core_folders.h"
#include "menus/main/campaign.h"
#include "menus/options/display_change.h"
#include "menus/save_slots.h"
#include "state/game_parameters.h"
#include "state/world_events.h"

using testing::ElementsAre;

class MenuFiles : public testing::Test {
  protected:
    // The first line is the version, and the name repeats the folder so that lists can be compared
    // by it. A larger minutesAgo makes an older save.
    void PutSlot(const std::string& slot, int version, int minutesAgo = 0) {
        const std::string file = folders.User() + "SAVES/" + slot + "/version.num";
        folders.Put(file, std::to_string(version) + "\nNAME " + slot + "\n");
        std::filesystem::last_write_time(file, std::chrono::file_clock::now() - std::chrono::minutes(minutesAgo));
    }
    void PutMap(const std::string& path, const std::string& name) {
        folders.Put(path, "MAP Name \"" + name + "\" WaterMap \"w\" TextureMap \"t\" END");
    }
    template <class List, class Field>
    static std::vector<std::string> Column(const List& list, Field field) {
        std::vector<std::string> column;
        for (const auto& entry : list) column.push_back(entry.*field);
        return column;
    }
    // With saving true the autosaves are left out of the list.
    static std::vector<std::string> Slots(bool saving) {
        return Column(ListSaveSlots(saving, false), &SaveSlotInfo::Name);
    }

    TestFolders folders;
};

TEST_F(MenuFiles, SlotsAreListedNewestFirstUpToTheFirstGap) {
    // SAVE2 and SAVE3 have other versions and are not listed, but they don't end the numbering.
    // The missing SAVE5 does, so SAVE6 is not reached. Ages of 10, 20 and 30 minutes give the
    // order.
    PutSlot("SAVE1", 2000, 30);
    PutSlot("SAVE2", 0);
    PutSlot("SAVE3", 1234);
    PutSlot("SAVE4", 2000, 10);
    PutSlot("SAVE6", 2000);
    PutSlot("AUTO4", 2000, 20);
    EXPECT_THAT(Slots(true), ElementsAre("SAVE4", "SAVE1"));
    EXPECT_THAT(Slots(false), ElementsAre("SAVE4", "AUTO4", "SAVE1"));
    // A global, so it is put back before the other checks.
    InverseSaveOrder = true;
    EXPECT_THAT(Slots(true), ElementsAre("SAVE1", "SAVE4"));
    InverseSaveOrder = false;

    // Version 0 counts as a free folder, 1234 does not.
    EXPECT_EQ(FindFreeSaveFolder(false), "SAVES/SAVE2");
    PutSlot("SAVE2", 2000);
    EXPECT_EQ(FindFreeSaveFolder(false), "SAVES/SAVE5") << "a save of another version is not written over";
    folders.Put(folders.User() + "SAVES/SAVE2/version.num", "");  // the world beside it may be whole
    EXPECT_EQ(FindFreeSaveFolder(false), "SAVES/SAVE5");
    // Version -1 in the first slot ends the list there, although SAVE4 is still whole.
    PutSlot("SAVE1", -1);
    EXPECT_THAT(Slots(true), testing::IsEmpty());
}

TEST_F(MenuFiles, TheOldestAutosaveGoesAndTheNewestIsResumed) {
    PutSlot("AUTO1", 2000, 5);
    PutSlot("AUTO2", 2000, 9);
    // An unused number goes first. Once all three are taken, the oldest is given up: AUTO2, at 9
    // minutes.
    EXPECT_EQ(PickRotatingSlot("AUTO", false), "SAVES/AUTO3");
    PutSlot("AUTO3", 2000, 7);
    EXPECT_EQ(PickRotatingSlot("AUTO", false), "SAVES/AUTO2");
    PutSlot("DATA", 2000, 1);
    EXPECT_EQ(FindNewestResumeSave()->Name, "DATA");
    MarkSlotDeleted(ResumeSaveFolder, "DELETED");
    EXPECT_EQ(FindNewestResumeSave()->Name, "AUTO1");
}

TEST_F(MenuFiles, OnlyWholeMapsAreListedAndThePlayersOwnComeFirst) {
    // The player's a.txt hides the one of the same name. The others lack a name or pictures, or
    // are no text.
    PutMap(folders.Data() + "Maps/a.txt", "Theirs");
    PutMap(folders.User() + "MAPS/a.txt", "Mine");
    PutMap(folders.Data() + "Maps/b.txt", "");
    folders.Put(folders.Data() + "Maps/c.txt", "MAP Name \"No picture\" END");
    folders.Put(folders.Data() + "Maps/d.bin", std::string(100, '\xFF'));
    EXPECT_THAT(Column(ListMaps(), &MapInfoEntry::name), ElementsAre("Mine"));
}

TEST_F(MenuFiles, ResultsUnlockACampaignAndAddUpToItsScore) {
    for (const char* map : {"1", "2", "3"}) PutMap(folders.Data() + "Scenario/War/" + map, map);
    folders.Put(folders.Data() + "Scenario/bare.txt", "Scenario Name \"No picture\" MAP \"Scenario/War/1\"");
    folders.Put(folders.Data() + "Scenario/war.txt",
                "Scenario Name \"The \\\"War\\\"\" Image \"i.png\" Faction 2 MAP \"Scenario/War/1\" MAP \"lost\"\n"
                "MAP \"Scenario/War/2\" Image \"j.png\" MAP \"Scenario/War/3\"");
    folders.Put(folders.User() + "Scenario/War/1.result", "3\n\n");
    folders.Put(folders.User() + "Scenario/War/3.result", "1\n\n");
    ASSERT_EQ(ListScenarios().size(), 1u);
    ScenarioEntry war = ListScenarios()[0];
    ASSERT_THAT(Column(war.maps, &MapInfoEntry::name), ElementsAre("1", "2", "3"));
    // Map 2 has no result yet, so map 3 stays locked and its own result counts as 0.
    EXPECT_EQ(std::tuple(war.FirstOpenMap(), war.IsUnlocked(1), war.IsUnlocked(2), war.maps[2].result),
              std::tuple(1u, true, false, 0));

    folders.Put(folders.User() + "Scenario/War/2.result", "5\n\n");
    war = ListScenarios()[0];
    // With every map won, the answer starts again at 0.
    EXPECT_EQ(war.FirstOpenMap(), 0u);
    GameParameters setup;
    ChooseScenarioMap(setup, war, 2);
    // The score adds up the maps before the chosen one, 3 + 5 = 8, without its own 1. The side
    // comes from Faction.
    EXPECT_EQ(std::tuple(setup.MapPath, setup.SelectedSide, setup.ScenarioTotalScore),
              std::tuple("Scenario/War/3", 2, 8));
    Happened.scenarioWon("next", 4);
    EXPECT_EQ(ReadLatestScenarioScore("next"), 12);
    EXPECT_EQ(FindLatestScenario({ScenarioEntry(), war}), 1u);
}

TEST(DisplayModes, AreWideAndListedOnceFromTheLargest) {
    // 1024 x 768 (1.33) and 1600 x 1100 (1.45) are too narrow, 1280 x 800 (1.6) is wide enough.
    EXPECT_THAT(BuildDisplayModeList({{1280, 720}, {1024, 768}, {1920, 1080}, {1600, 1100}, {1280, 800}, {1280, 720}}),
                ElementsAre(DesktopMode, DisplayMode{1920, 1080}, DisplayMode{1280, 800}, DisplayMode{1280, 720}));
}
