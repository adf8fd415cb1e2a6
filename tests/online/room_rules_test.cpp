/*
 * Hands encoded peer messages to Receive as if the guest had sent them, and checks what the host's
 * side makes of them: seats, names, spectators and the setup of a side. Two tests start the hosted
 * game directly instead. The fixture connects a host and one guest. Session, setup and tournament
 * are globals, so the loops put the guest back to a known state before each case.
 */
#include <set>

#include "headless_game.h"
#include "net/messages/peer_forms.h"
#include "net/messages/room.h"
#include "online/hosted_game.h"
#include "online/room_messages.h"
#include "online/tournament.h"
#include "remote_wire.h"
#include "rules/technologies/registry.h"
#include "state/count_limits.h"

namespace {

// The rules of a new game that say who takes part, and as whom.
class RoomRules : public testing::Test {
  protected:
    RoomRules() {
        // A static local, so listening begins once for the whole program however many tests build
        // the fixture.
        static const bool listening = (ListenForGameRoom(), true);
        EXPECT_TRUE(listening);
        ConnectWire(0, 1);
        Guest().idText = PeerIdToText(WirePeer);
    }

    // Looked up anew at each call, because tests erase and re-add the peer; a kept reference would
    // dangle. He must be connected when this is called.
    static NetPeer& Guest() { return *FindConnectedPeer(WirePeer); }

    HeadlessGame game;
};

TEST_F(RoomRules, WhoseRatingIsTooLowGetsNoNation) {
    Session.sessionState = InGameRoom;
    GetSessionSetup().MinAllowedRating = 40;
    // The limit itself is enough: 39 stays at -1, without a seat, while 40 gets the wished seat 2.
    const struct { int rating, slot; } guests[] = {{39, -1}, {40, 2}};
    for (const auto& [rating, slot] : guests) {
        Guest().slot = -1;
        Guest().baseRating = rating;
        Receive(Encode(SeatWish{WirePeer, 2}), WirePeer);
        EXPECT_EQ(Guest().slot, slot) << rating;
    }
}

TEST_F(RoomRules, ATournamentMatchIsPlayedByThoseWhoMayMeetInIt) {
    CurrentTournament = ParseTournamentDescription("ID=7;players=4");
    auto& slots = CurrentTournament->slots;
    for (int i = 0; i < 4; i++) slots[i].playerId = std::to_string(i);
    // Slot 2 has beaten slot 3 by 900 to 10. So 0 and 1 may still meet, 2 and 3 have already done
    // so, 0 and 2 aren't paired in the first round, and the stranger has no slot at all.
    slots[2].matches = slots[3].matches = {{"2_1", 1, {{2, 900}, {3, 10}}}};
    Session.sessionState = InGameRoom;
    const struct {
        const char *host, *guest;
        bool may;
    } pairs[] = {{"0", "1", true}, {"0", "2", false}, {"2", "3", false}, {"0", "stranger", false}};
    for (const auto& [host, guest, may] : pairs) {
        GetSessionSetup().TournamentId = host;
        Guest().slot = -1;
        Guest().accountId = guest;
        Receive(Encode(SeatWish{WirePeer, 2}), WirePeer);
        EXPECT_EQ(Guest().slot, may ? 2 : -1) << guest;
    }
    ReleaseTournament();
}

TEST_F(RoomRules, NobodyPassesForAnotherByHisName) {
    FindConnectedPeer(WireHost)->name = "Anna";
    GetSessionSetup().AllowObservers = true;
    NetPeer eve = Guest();
    // A right-to-left override and a zero-width space, both invisible. They are expected to vanish
    // while the plain space stays, and the rest still counts as the host's "Anna", hence the
    // "(2)".
    eve.name = "\u202E Anna\u200B";
    const std::pair<SessionState, BitStream> wishes[] = {{InGameRoom, Encode(JoinWish{{eve}})},
                                                         {InGame, Encode(RejoinWish{{eve}})}};
    for (const auto& [state, wish] : wishes) {
        // The guest must be unknown, so that the wish itself brings him in; the second pass
        // removes the one whom the first admitted.
        std::erase_if(Session.connectedPeers, [](const NetPeer& peer) { return peer.peerId == WirePeer; });
        Session.sessionState = state;
        Receive(wish, WirePeer);
        EXPECT_EQ(Guest().name, " Anna (2)");
    }
}

TEST_F(RoomRules, StrangersWatchOnlyWhereSpectatorsAreAllowed) {
    // Encoded before the removal, since Guest() needs him connected.
    const BitStream request = Encode(RejoinWish{{Guest()}});
    std::erase_if(Session.connectedPeers, [](const NetPeer& peer) { return peer.peerId == WirePeer; });
    // The refusal comes first: once admitted, he would still be connected when the second case is
    // checked.
    for (bool allowed : {false, true}) {
        GetSessionSetup().AllowObservers = allowed;
        Receive(request, WirePeer);
        EXPECT_EQ(FindConnectedPeer(WirePeer) != nullptr, allowed);
    }
}

TEST_F(RoomRules, NobodyBringsWhatHisEditorDoesNotOffer) {
    Session.sessionState = InGameRoom;
    GameParameters& setup = GetSessionSetup();
    setup.ApplyMapSettings();
    // So many points that the budget refuses nothing, which leaves the other limits to do it.
    setup.TotalPointsToDistribute = 1e9f;
    MissileType* shells = FindMissileTypeByName("TankGun", true);  // which cost nothing
    // Close to the largest int32_t, 2,147,483,647, so adding two such counts would overflow it.
    constexpr int32_t Many = 2'000'000'000;
    const UnitTypeCountList units{MakeUnitTypeCount(shells->CompanionUnitType, Many),
                                  MakeUnitTypeCount(CityUnitType, Many)};
    const TechnologyLinkList technologies(9, {FindTechnologyByName("E_Universities", true), 0});
    // Nine equal entries each of shells and technologies must shrink to one, with the shells'
    // count cut to MostInReserve; neither unit type may remain.
    Receive(Encode(SideSetup{1, {units, MissileList(9, {shells, Many}), technologies}}), WirePeer);
    EXPECT_TRUE(setup.Side[1].units.empty());
    ASSERT_EQ(setup.Side[1].missiles.size(), 1u);
    EXPECT_EQ(setup.Side[1].missiles[0].Count, MostInReserve);
    EXPECT_EQ(setup.Side[1].technologies.size(), 1u);
}

TEST_F(RoomRules, WhoHasNoSeatLeavesAsAGameWithoutSpectatorsBegins) {
    for (bool allowed : {true, false}) {
        // The first start has changed the session, so the second case connects the two again.
        ConnectWire(0, 1);
        Guest().slot = -1;
        GetSessionSetup().AllowObservers = allowed;
        StartHostedGame(true);
        EXPECT_EQ(FindConnectedPeer(WirePeer) != nullptr, allowed);
    }
}

TEST_F(RoomRules, RandomNationsAreDealtAsTheGameBegins) {
    for (bool random : {false, true}) {
        GetSessionSetup().RandomSide = random;
        std::set<int> nations;
        // If only two nations were dealt with even odds, twenty equal results would come once in
        // 2^19 runs, so one nation throughout means that nothing was dealt.
        for (int start = 0; start < 20; start++) {
            ConnectWire(0, 1);
            for (NetPeer& peer : Session.connectedPeers) peer.ready = true;
            // The previous start may have moved the local player along with the host's seat.
            LocalPlayer = 0;
            StartHostedGame(true);
            EXPECT_EQ(LocalPlayer, FindConnectedPeer(WireHost)->slot);
            EXPECT_FALSE(PlayerTable[Guest().slot].AI);
            nations.insert(Guest().slot);
        }
        EXPECT_EQ(nations.size() > 1, random);
    }
}

}  // namespace
