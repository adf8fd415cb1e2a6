#include "online/lobby_list.h"

#include "core/version.h"
#include "core_folders.h"
#include "net/network_session.h"
#include "online/leaderboard.h"
#include "online/reconnect_file.h"
#include "online/user_management.h"

namespace {

using testing::ElementsAre;

LobbyListing Listing(const std::string& name, int status, LobbyData more = {}) {
    more.insert({{"NAME", name}, {"STATUS", std::to_string(status)}, {"V103", "103"}, {"VER", VersionText}});
    return {.lobbyId = std::hash<std::string>()(name), .ownerKey = name, .address = {}, .data = more};
}

std::vector<std::string> Names(const std::vector<LobbyEntry>& entries, std::string_view search = "") {
    std::vector<std::string> names;
    for (const LobbyEntry& entry : entries)
        if (FilterLobbyEntry(entry, search)) names.push_back(entry.Name);
    return names;
}

class Lobbies : public testing::Test {
    void TearDown() override { BrowserSettings = {}; }

  protected:
    TestFolders folders;
};

TEST_F(Lobbies, AreListedSortedAndFilteredAndNoStrangerStopsTheSearch) {
    const std::string own = PeerIdToText(GetOwnIdentity().Id());
    BrowserSettings.LobbySortKey = ByName;
    LobbyList list = CollectLobbyEntries({
        Listing("Running", LobbyInGame, {{"NUM_PLAYERS", "2000000000"}, {"PLAYER0", "Zoë"}, {"GAME_MODE", "77"}}),
        Listing("Open", LobbyOpen, {{"PASSWORD", "lock"}, {"MAP_PATH", "../../etc/passwd"}}),
        Listing("Unpublished", LobbyCreated),
        Listing("Future", LobbyOpen, {{"V103", "104"}}),
        Listing("Saved by others", LobbyOfSavedGame),
        Listing("Saved", LobbyOfSavedGame, {{"NUM_ALLOWED_PLAYERS", "1"}, {"A_P_0", own}}),
    });
    EXPECT_TRUE(list.newerVersionSeen);
    ASSERT_THAT(Names(list.entries), ElementsAre("Open", "Running", "Saved"));
    EXPECT_THAT(Names(list.entries, "OË"), ElementsAre("Running"));
    EXPECT_FALSE(IsLobbyCompatible(list.entries[1]));
    BrowserSettings.LobbySortReversed = BrowserSettings.HidePasswordedLobbies = true;
    ResortLobbyList(list.entries);
    EXPECT_THAT(Names(list.entries), ElementsAre("Saved", "Running"));
}

TEST_F(Lobbies, AFullGameLetsInOnlyWhoBelongsToIt) {
    auto entry = [](int status, const char* players, const std::string& seats = " ") {
        return *ReadLobbyEntry(
            Listing("Game", status, {{"NUM_PLAYERS", players}, {"SPECTATORS_ALLOWED", "1"}, {LobbyPlayersKey, seats}}));
    };
    EXPECT_EQ(GetLobbyJoinRefusal(entry(LobbyOpen, "12")), JoinAllowed);
    EXPECT_EQ(GetLobbyJoinRefusal(entry(LobbyOpen, "13")), JoinRefused);
    const LobbyEntry running = entry(LobbyInGame, "13");
    EXPECT_EQ(GetLobbyJoinRefusal(running), NoRoomForSpectators);
    const LobbyEntry own = entry(LobbyInGame, "13", " 5 " + PeerIdToText(GetOwnIdentity().Id()) + " ");
    EXPECT_EQ(GetLobbyJoinRefusal(own), JoinAllowed);
    const LobbyData ofSave{{"SPECTATORS_ALLOWED", "1"}, {"NUM_ALLOWED_PLAYERS", "1"}, {"A_P_0", "5"}};
    EXPECT_EQ(GetLobbyJoinRefusal(*ReadLobbyEntry(Listing("Loaded", LobbyInGame, ofSave))), JoinRefused);
    WriteReconnectFileForEntry(running);
    EXPECT_EQ(GetLobbyJoinRefusal(running), JoinAllowed);

    const std::string path = folders.User() + ReconnectFileName, whole = TestFolders::Text(path);
    for (const std::string& damaged : {whole.substr(0, whole.size() - 1), "\xff\xff\xff\x7f" + whole.substr(4)}) {
        TestFolders::Put(path, damaged);
        EXPECT_FALSE(ReadReconnectFile());
    }
}

TEST(Leaderboard, ShowsTheTopAndThePlayersAroundTheOwnRank) {
    std::vector<LeaderboardEntry> entries;
    for (int rank = 1; rank <= 48; rank++) entries.push_back({.own = rank == 35, .rank = rank, .name = ""});
    ChooseLeaderboardRows(entries);
    for (const LeaderboardEntry& entry : entries) {
        EXPECT_EQ(entry.shown, entry.rank <= 13 || (entry.rank >= 29 && entry.rank <= 41)) << entry.rank;
        EXPECT_EQ(entry.gapBefore, entry.rank == 29) << entry.rank;
    }
}

}  // namespace
