#include "core/version.h"
#include "online/lobby_list.h"
#include "online/multiplayer.h"
#include "online/reconnect_file.h"
#include "online/user_management.h"
#include "own_loopback.h"
#include "platform/lan_discovery.h"
#include "platform/lan_search.h"
#include "running_game.h"
#include "session/view/loading_screen.h"
#include "ui/message_popup.h"

namespace {

// A running game at whose door nobody answers.
class SilentHost {
  public:
    explicit SilentHost(const LobbyData& more) {
        LobbyData data{{"STATUS", std::to_string(LobbyInGame)}, {"GAME_MODE", "0"}};
        data.insert(more.begin(), more.end());
        m_listing = {.lobbyId = 7, .ownerKey = m_owner.PublicKey(), .address = {0, m_door.Port()}, .data = data};
    }
    LobbyListing Find() const {
        std::vector<LobbyListing> found;
        EXPECT_TRUE(Eventually([&] { return !(found = SearchLanLobbies()).empty(); }));
        return found.at(0);
    }

  private:
    const Identity m_owner = Identity::Generate();
    const Socket m_door = Socket::Listen();
    LobbyListing m_listing;
    const LanBeacon m_beacon{LanService::Lobbies,
                             [this](std::string_view wish) { return AdvertiseLobby(wish, m_listing, m_owner); }};
};

TEST(Entering, OnlyWhoGivesUpHearsNothingAndHeMayContinueLater) {
    UseOwnLoopback();
    RunningGame game("Maps/middle_sea.txt");
    game.screen.reset();
    AcceptedVersions = {VersionText};
    NetworkWaitBackground = [] {
        if (Session.sessionState == EnteringLobby) UseHands("key Escape");
    };
    const struct {
        LobbyData data;
        const char* answer;
    } hosts[] = {{{{"VER", VersionText}}, ""},
                 {{{"VER", "0.9"}}, "Your game data differ from the host's."},
                 {{{"VER", VersionText}, {"V103", "104"}}, "Your game data differ from the host's."}};
    for (const auto& [data, answer] : hosts) {
        const SilentHost host(data);
        LobbyEntry entry;
        entry.listing = host.Find();
        JoinGameRoom(entry, "");
        EXPECT_EQ(MessagePopupState.text, "");
        WriteReconnectFileForEntry(entry);
        EXPECT_EQ(ReconnectToGame(), !*answer);
        EXPECT_EQ(MessagePopupState.text, answer);
        EXPECT_TRUE(IsReconnectAvailable());
        MessagePopupState = {};
    }
    NetworkWaitBackground = nullptr;
}

}  // namespace
