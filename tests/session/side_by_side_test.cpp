#include <filesystem>
#include <fstream>
#include <iterator>

#include <gtest/gtest.h>

#include "build_folders.h"
#include "core_folders.h"
#include "free_match.h"
#include "net/replay_record.h"
#include "own_process.h"
#include "session/files/saved_games.h"
#include "session/replay.h"
#include "state/map/city.h"

namespace {

std::string ReadBytes(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

// In the next batch the head world finds that it has nobody left to lead.
void Depopulate(int player) {
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == player) city->Population[0] = city->Population[1] = 0;
}

// Leaves the save and, in another file, what both worlds were after each frame and what the replay holds.
void Play(WorldOrder order, const std::string& name) {
    constexpr int64_t Length = 3000, Fall = 1000;
    FreeMatch match({.mode = "Standoff", .setUp = [](GameParameters& setup) {
                         setup.PeaceTimer = setup.NoNukesTimer = 300;
                         setup.AutoSurrenderThreshold = 0.5f;
                     }});
    NoteStartOfReplay();
    OrderOfWorlds = order;
    std::ofstream course(UserPath((name + ".course").c_str()), std::ios::binary);
    for (bool fallen = false; FreeMatch::Tick() < Length;) {
        FreeMatch::Frame();
        course << FreeMatch::Tick() << ' ' << WorldFingerprint(*referenceWorld) << ' ' << WorldFingerprint(*headWorld)
               << '\n';
        if (FreeMatch::Tick() > Fall && !std::exchange(fallen, true)) Depopulate(2);
    }
    EXPECT_EQ(CountActivePlayers(), 3);
    for (const ReplayBlock* block : Session.replayRecorder->applied)
        course << block->tick << ' ' << ComputeCrc32(block->data.data(), block->data.size()) << '\n';
    WriteWorldText("world.txt");  // which holds its own name
    std::filesystem::rename(UserPath("world.txt"), UserPath((name + ".save").c_str()));
}

}  // namespace

TEST(SideBySide, WorldsThatStepAtTheSameTimePlayTheSameWarAsInTurn) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    RunApart([] { Play(WorldOrder::CloseBehind, "behind"); });
    RunApart([] { Play(WorldOrder::SideBySide, "beside"); });
    for (const char* what : {".course", ".save"}) {
        const std::string behind = ReadBytes(UserPath((std::string("behind") + what).c_str()));
        EXPECT_GT(behind.size(), 10'000u);
        EXPECT_TRUE(ReadBytes(UserPath((std::string("beside") + what).c_str())) == behind) << what;
    }
}
