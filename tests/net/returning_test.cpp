#include "headless_game.h"
#include "net/messages/chat.h"
#include "net/messages/departure.h"
#include "net/messages/peer_forms.h"
#include "net/messages/reconnect.h"
#include "remote_wire.h"
#include "session/peers.h"
#include "state/game_parameters.h"
#include "state/player_kind.h"

namespace {

TEST(Returning, NobodyComesBackAsAnotherWhoseIdHeHasHit) {
    HeadlessGame game;
    RemoteWire& wire = ConnectWire(0, 1);
    FindConnectedPeer(WirePeer)->accountId = "Ben";
    FindConnectedPeer(WirePeer)->idText = PeerIdToText(WirePeer);
    HandlePeerDeparture(WirePeer, false);
    wire.closed.clear();
    NetPeer named;
    named.idText = PeerIdToText(WirePeer);
    named.accountId = "Ben";
    const BitStream request = Encode(RejoinWish{{named}});

    wire.account = "Eve";
    Receive(request, WirePeer);
    EXPECT_FALSE(FindConnectedPeer(WirePeer));
    EXPECT_EQ(wire.closed, std::vector{WirePeer}) << "there he would keep Ben out";
    wire.account = "Ben";
    Receive(request, WirePeer);
    ASSERT_TRUE(FindConnectedPeer(WirePeer));
    EXPECT_EQ(FindConnectedPeer(WirePeer)->slot, 1);
}

TEST(Returning, NobodyComesBackToTheSeatOfAnotherWhoOnlyWatchedUnderHisName) {
    HeadlessGame game;
    ConnectWire(0, 1);
    GetSessionSetup().AllowObservers = true;
    FindConnectedPeer(WirePeer)->idText = PeerIdToText(WirePeer);
    NetPeer named;
    named.idText = PeerIdToText(WirePeer);
    const BitStream request = Encode(RejoinWish{{named}});
    constexpr uint64_t Eve = WirePeer + 1;
    Receive(request, Eve);
    for (uint64_t leaving : {WirePeer, Eve}) HandlePeerDeparture(leaving, false);
    Receive(request, WirePeer);
    ASSERT_TRUE(FindConnectedPeer(WirePeer));
    EXPECT_EQ(FindConnectedPeer(WirePeer)->slot, 1);
}

TEST(Returning, WhoDropsOutWhileSomebodyComesToWatchKeepsHisSide) {
    HeadlessGame game;
    ConnectWire(0, 1, true);
    constexpr uint64_t Third = WirePeer + 1;
    NetPeer third;
    third.peerId = Third;
    third.idText = PeerIdToText(Third);
    third.slot = 2;
    Session.connectedPeers.push_back(third);
    Session.sessionState = EnteringLobby;
    Session.joinPhase = AwaitingWorld;

    Receive(Encode(PeerLeaves{Third}), WireHost);
    EXPECT_FALSE(FindConnectedPeer(Third));
    EXPECT_FALSE(PlayerTable[2].Active);
    Receive(Encode(RejoinAccepts{third.idText, Third, ""}), WireHost);
    ASSERT_TRUE(FindConnectedPeer(Third));
    EXPECT_EQ(FindConnectedPeer(Third)->slot, 2);
    EXPECT_TRUE(PlayerTable[2].Active);
}

TEST(Returning, WhoHasSurrenderedComesBackToWatch) {
    HeadlessGame game;
    ConnectWire(0, 1);
    GetSessionSetup().AllowObservers = true;
    NetPeer named;
    named.idText = FindConnectedPeer(WirePeer)->idText = PeerIdToText(WirePeer);
    auto wait = [] { HeadlessGame::RunTo(referenceWorld->tick + 60); };
    Receive(Encode(SideSurrenders{1}), WirePeer);
    wait();
    EXPECT_TRUE(HasSurrendered(1));
    HandlePeerDeparture(WirePeer, false);
    Receive(Encode(RejoinWish{{named}}), WirePeer);
    wait();
    EXPECT_TRUE(HasSurrendered(1));
    ASSERT_TRUE(FindConnectedPeer(WirePeer));
    EXPECT_EQ(FindConnectedPeer(WirePeer)->slot, -1);
}

TEST(CommonPace, AWorldNeverGoesBackWhateverItsProgramSays) {
    HeadlessGame game;
    HeadlessGame::RunTo(40);
    ConnectWire(0, 1);
    const struct {
        int64_t told, counts;
    } reports[] = {{30, 30}, {5, 30}, {-7, 30}, {INT64_MAX, referenceWorld->tick}, {0, referenceWorld->tick}};
    for (const auto& [told, counts] : reports) {
        BitStream pong = Encode(Pong{});  // which leaves out what can't be
        pong.WriteInt64(told);
        Receive(pong, WirePeer);
        EXPECT_EQ(FindConnectedPeer(WirePeer)->reachedTick, counts) << told;
    }
}

}  // namespace
