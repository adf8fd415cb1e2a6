#include <filesystem>
#include <fstream>
#include <iterator>

#include <gtest/gtest.h>

#include "build_folders.h"
#include "core_folders.h"
#include "free_match.h"
#include "net/replay_record.h"
#include "session/files/saved_games.h"
#include "session/replay.h"
#include "state/map/city.h"

namespace {

struct Course {
    std::vector<uint32_t> worlds;  // after each frame
    std::string save, replay;
    int nationsLeft = 0;
};

std::string ReadBytes(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

// In the next batch the head world finds that it has nobody left to lead.
void Depopulate(int player) {
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == player) city->Population[0] = city->Population[1] = 0;
}

Course Play(WorldOrder order) {
    constexpr int64_t Length = 6000;
    FreeMatch match({.mode = "Standoff", .setUp = [](GameParameters& setup) {
                         setup.PeaceTimer = setup.NoNukesTimer = 300;
                         setup.AutoSurrenderThreshold = 0.5f;
                     }});
    NoteStartOfReplay();
    OrderOfWorlds = order;
    Course course;
    while (FreeMatch::Tick() < Length) {
        FreeMatch::Frame();
        course.worlds.push_back(WorldFingerprint(*referenceWorld));
        course.worlds.push_back(WorldFingerprint(*headWorld));
        if (course.worlds.size() == 200) Depopulate(2);
    }
    OrderOfWorlds = WorldOrder::InTurn;
    course.nationsLeft = CountActivePlayers();
    WriteWorldText("world.txt");
    course.save = ReadBytes(UserPath("world.txt"));
    EXPECT_TRUE(Session.replayRecorder->WriteFile("game.bin"));
    course.replay = ReadBytes(UserPath("game.bin"));
    return course;
}

}  // namespace

TEST(SideBySide, WorldsThatStepAtTheSameTimePlayTheSameWarAsInTurn) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    const Course behind = Play(WorldOrder::CloseBehind), beside = Play(WorldOrder::SideBySide);
    EXPECT_EQ(behind.nationsLeft, 3);
    EXPECT_EQ(beside.worlds, behind.worlds);
    EXPECT_FALSE(behind.save.empty());
    EXPECT_TRUE(beside.save == behind.save);
    EXPECT_FALSE(behind.replay.empty());
    EXPECT_TRUE(beside.replay == behind.replay);
}
