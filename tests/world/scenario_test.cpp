#include <gmock/gmock.h>

#include "menus/main/campaign.h"
#include "rule_data.h"
#include "session/files/map_checksum.h"
#include "small_map.h"
#include "state/map/terrain_type_map.h"
#include "state/technology.h"
#include "world/scenario_info.h"

using testing::HasSubstr;

static constexpr const char* Scenario = R"(ScenarioInfo BriefingText "Take the \"hill\""
    Primary Mission "hold" Text ID 12 Decreasing Value 10 ValueToComplete 6
    Secondary Mission Hidden Value 10 ProductionPoints 100
    Primary Mission Value 4 ValueToComplete 2 Status 0
    ON Success Text "Won" ON Failure2 Text "Lost twice" ON Failure Text "Lost"
    EndGameCountdown 500 ProceedTo "Scenario/next.txt" )";

TEST(Scenario, ReadsBackWhatItWrites) {
    SmallMap map(SmallMap::Text(Scenario));
    ASSERT_TRUE(map->ScenarioInfo);
    ScenarioInfo& info = *map->ScenarioInfo;
    EXPECT_EQ(info.PrimaryMissions[1].Name, "primary 1");
    EXPECT_EQ(info.SecondaryMissions[0].Name, "secondary 0");
    EXPECT_EQ(info.PrimaryMissions[0].Status, MissionCompleted);
    EXPECT_EQ(info.ResultFileName, "Maps/small.txt.result");
    EXPECT_EQ(info.Outcomes[OutcomeFailure2].Text, "Lost twice");
    info.EndTick = 1500;
    map.world.tick = 1200;
    referenceWorld = &map.world;
    auto write = [&] {
        FileStruct file;
        file.Open("scenario.txt", "wt", true);
        info.Write(file);
        file.Close();
        return TestFolders::Text(map.folders.User() + "scenario.txt");
    };
    std::string first = write();
    EXPECT_THAT(first, HasSubstr("EndGameCountdown 300\n"));
    Parser reader = Parser::FromText(first, "Maps/small.txt");
    reader.ExpectKeyword("ScenarioInfo");
    info = std::move(*ScenarioInfo::Read(reader, ""));
    EXPECT_TRUE(reader.AtEnd());
    EXPECT_EQ(write(), first);
    referenceWorld = nullptr;
}

TEST(Scenario, MissionsAreDecidedInTheirWorld) {
    SmallMap map(SmallMap::Text(Scenario));
    ScenarioInfo& info = *map->ScenarioInfo;
    EXPECT_EQ(info.GetMissionState(), 4);
    info.FindMission("PRIMARY 1")->AddProgress(7);
    EXPECT_EQ(info.PrimaryMissions[1].CurrentCompletion, 4);
    EXPECT_EQ(info.GetMissionState(), 0);
    map.world.isHead = true;
    EXPECT_EQ(info.GetMissionState(), 4);
    info.FindMission("hold")->AddProgress(4);
    EXPECT_EQ(info.HeadPrimaryMissions[0].Status, MissionCompleted);
    info.FindMission("hold")->AddProgress(1);
    EXPECT_TRUE(IsScenarioFailed(info));
    map.world.isHead = false;
    EXPECT_FALSE(IsScenarioFailed(info));
}

TEST(Scenario, AWonOneKeepsItsBestRating) {
    SmallMap map(SmallMap::Text(Scenario));
    ScenarioInfo& info = *map->ScenarioInfo;
    auto rating = [&] {
        info.WriteResult();
        return TestFolders::Text(map.folders.User() + "Maps/small.txt.result").substr(0, 2);
    };
    EXPECT_EQ(rating(), "");
    EXPECT_EQ(NextScenarioPath, map.setup.MapPath);
    info.PrimaryMissions[1].SetStatus(MissionCompleted, 0);
    EXPECT_EQ(rating(), "2\n");  // 6 of 16
    EXPECT_EQ(NextScenarioPath, "Scenario/next.txt");
    info.SecondaryMissions[0].SetStatus(MissionCompleted, 0);
    EXPECT_EQ(rating(), "5\n");
    info.SecondaryMissions[0].Status = MissionRunning;
    EXPECT_EQ(rating(), "5\n");
}

TEST(Scenario, TheNextOneStartsWithWhatWasWon) {
    RuleData rules;
    ASSERT_EQ(rules.Load(), "");
    TestFolders::Put(UserFolder() + "first.result",
                     R"(3 ProductionPoints 400 TechLevel 2 Techs "U_Tank" allocated 0.5 "Gone" available END)");
    ScenarioInfo info;
    info.TransitionFileName = "first.result";
    GameParameters setup;
    const float before = setup.TotalPointsToDistribute;
    EXPECT_EQ(info.ApplyTransitionFile(setup), 400);
    EXPECT_EQ(setup.TotalPointsToDistribute, before + 200);
    EXPECT_EQ(setup.TechLevel, 2);
    ASSERT_EQ(setup.GrantedTechnologies.size(), 1u);
    const auto& [technology, points] = setup.GrantedTechnologies[0];
    EXPECT_EQ(technology->name, "U_Tank");
    EXPECT_EQ(points, technology->points / 2);
}

TEST(Terrain, TypesMergeIntoEarlierOnes) {
    TestFolders folders;
    FileStruct file;
    file.Open("terrain", "wb", true);
    std::vector<int32_t> cells(32);
    for (int i = 0; i < 32; i++) cells[i] = i % 4;
    EncodedMapRaster::FromCells(8, cells)->Write(file);
    file.Write("\0\0\0", 3);
    file.Close();
    Parser reader = Parser::FromText(R"("terrain" Terrain "A" Color RGB 128 64 255 Terrain "B" StringIDX 5 Group "a"
        Terrain "C" Group "B" Next)",
                                     "map.txt");
    auto types = TerrainTypeMap::Read(reader, false);
    EXPECT_TRUE(reader.MatchKeyword("Next"));
    TerrainTypeMap::Sample sample;
    ASSERT_TRUE(types->SampleCached(3.5f / 8, 0.1f, sample));
    EXPECT_EQ(sample.raw, 3);
    EXPECT_EQ(sample.type, 2);
    EXPECT_FALSE(types->SampleCached(3.6f / 8, 0.1f, sample));
    ASSERT_TRUE(types->SampleCached(2.5f / 8, 0.1f, sample));
    EXPECT_EQ(sample.type, 1);
    EXPECT_EQ(types->FindAndMark("b"), 2);
    EXPECT_TRUE(types->Types[1].Used);
    file.Open("out", "wt", true);
    types->Write(file);
    file.Close();
    EXPECT_THAT(TestFolders::Text(folders.User() + "out"),
                HasSubstr("Terrain \"B\"  NameIDX 5  Color RGBA 255 255 255 255  Group \"A\"\n"));
}

TEST(Checksum, CoversWhatShapesTheGame) {
    SmallMapFiles files;
    std::string text = SmallMapFiles::Text();
    files.Put("Maps/a.txt", text);
    uint32_t first, second;
    ASSERT_TRUE(ComputeMapChecksum("Maps/a.txt", first));
    auto changed = [&](const std::string& newText) {
        ClearMapChecksumCache();
        files.Put("Maps/a.txt", newText);
        EXPECT_TRUE(ComputeMapChecksum("Maps/a.txt", second));
        return first != second;
    };
    auto replaced = [&](const std::string& from, const std::string& to) {
        std::string copy = text;
        return copy.replace(copy.find(from), from.size(), to);
    };
    EXPECT_FALSE(changed(text));
    EXPECT_TRUE(changed(replaced("Ada;1000000", "Ada;1000001")));
    EXPECT_TRUE(changed(replaced("\nEND\n\nEND", "\nEND\nHOST_TOLERANCE 30\nEND")));
    EXPECT_FALSE(changed(replaced("\"Small\"", "\"Other name\"")));
    files.Put("Maps/used.txt", text);
    EXPECT_FALSE(changed("MAP Name \"Of a mod\" USE \"Maps/used.txt\""));
    auto layerMatters = [&](const char* name) {
        FileStruct file;
        file.Open(name, "rb", true);
        auto raster = EncodedMapRaster::Read(file), edited = std::make_unique<EncodedMapRaster>(*raster);
        file.Close();
        edited->SetCell({1, 1}, 77);
        bool matters = false;
        for (auto* version : {edited.get(), raster.get()}) {
            file.Open(name, "wb", true);
            version->Write(file);
            file.Close();
            matters |= changed(text);
        }
        return matters;
    };
    EXPECT_TRUE(layerMatters("Maps/land.cmap"));
    EXPECT_FALSE(layerMatters("Maps/water.cmap"));

    // Broken ones say so and end nothing.
    for (const std::string& broken : {std::string("MAP"), replaced("Cities", "Towns"),
                                      replaced("OwnershipMap", "LandingPairs \"missing\" OwnershipMap")}) {
        ClearMapChecksumCache();
        files.Put("Maps/a.txt", broken);
        EXPECT_FALSE(ComputeMapChecksum("MAPS/A.TXT", second));
    }
    EXPECT_FALSE(ComputeMapChecksum("Maps/none.txt", second));
    EXPECT_EQ(second, 0u);
    ClearMapChecksumCache();
}
