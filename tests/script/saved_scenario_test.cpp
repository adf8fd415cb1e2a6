/*
 * Checks that a scenario's scripts, with the state they have reached, survive both a save and a
 * snapshot. One test plays a scenario, notes the scripts as text and as a checksum of their bits,
 * writes both forms, empties the world, and reads each form back against its own record.
 */
#include "core/files/crc32.h"
#include "menus/save_games.h"
#include "running_game.h"
#include "script/player_events.h"
#include "script/script_context.h"
#include "session/files/saved_games.h"
#include "ui/message_popup.h"

TEST(SavedScenario, KeepsItsScriptsInASaveAndInASnapshot) {
    RunningGame game("Scenario/NarrowSea/gibraltar.txt");
    game.RunTicks(100);
    game.SetSpeed(0);
    game.Frames(20);
    game.Screenshot("scenario");
    CloseMessagePopup();
    auto scripts = [] { return GetScriptText(GetScriptContext(0)) + GetScriptText(GetScriptContext(3)); };
    // A snapshot doesn't tell from which file a block came, so only its bits can be compared.
    auto bits = [] {
        BitStream stream;
        for (int player : {0, 3}) WritePlayerEventsStream(referenceWorld->players[player], stream);
        return ComputeCrc32(stream.Data(), stream.ByteCount());
    };
    const std::string before = scripts();
    const uint32_t bitsBefore = bits();
    ASSERT_TRUE(WriteSave("SAVES/SAVE1/", "Off Alicante", false));
    BitStream snapshot;
    WriteGameSnapshot(snapshot);

    game.screen.reset();
    ResetWorldToEmpty();
    ASSERT_TRUE(ReadGameSnapshot(snapshot));
    EXPECT_EQ(bits(), bitsBefore);
    ASSERT_TRUE(LoadSinglePlayerSave("SAVES/SAVE1/")) << game.folders.Log();
    EXPECT_EQ(scripts(), before);
    // Forty ticks more give a script that had lost its progress the time to report again.
    game.Enter();
    game.RunTicks(40);
    EXPECT_FALSE(IsMessagePopupOpen()) << "the first report isn't made again";
}
