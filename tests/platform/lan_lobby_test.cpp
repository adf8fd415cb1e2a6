#include "platform/lan_lobby.h"

#include <sys/socket.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "cable.h"
#include "own_loopback.h"
#include "platform/lan_link.h"

namespace {

LobbyEvent NextEvent(LanLobby& lobby) {
    std::optional<LobbyEvent> event;
    EXPECT_TRUE(Eventually([&] { return bool(event = lobby.TakeEvent()); }));
    return event.value_or(LobbyEvent());
}

void ExpectEvent(LanLobby& lobby, LobbyEvent::Kind kind, uint64_t member = 0, const std::string& bytes = "") {
    LobbyEvent event = NextEvent(lobby);
    EXPECT_EQ(event.kind, kind);
    EXPECT_EQ(event.member, member);
    EXPECT_TRUE(event.bytes == bytes);
}

class Lobby : public testing::Test {
  protected:
    Lobby() {
        UseOwnLoopback();
        owner = std::make_unique<LanLobby>(anna);
        ExpectEvent(*owner, LobbyEvent::Entered);
    }
    LobbyListing Find() {
        std::vector<LobbyListing> found;
        EXPECT_TRUE(Eventually([&] { return (found = SearchLanLobbies()).size() == 1; }));
        return found.at(0);
    }
    std::unique_ptr<LanLobby> Join(const Identity& who, const LobbyListing& lobby, const char* password = "",
                                   LobbyEvent::Kind answer = LobbyEvent::Entered) {
        auto member = std::make_unique<LanLobby>(who, lobby, password);
        ExpectEvent(*member, answer);
        return member;
    }

    Identity anna = Identity::Generate(), ben = Identity::Generate(), cleo = Identity::Generate();
    std::unique_ptr<LanLobby> owner;
};

TEST_F(Lobby, IsFoundWithItsDataAndCarriesMessagesOfAnySizeInOrder) {
    owner->SetData("NAME", "Anna's game");
    LobbyListing listing = Find();
    EXPECT_EQ(listing.lobbyId, owner->Id());
    EXPECT_EQ(listing.data["NAME"], "Anna's game");
    EXPECT_TRUE(listing.address.IsLoopback());
    auto member = Join(ben, listing), other = Join(cleo, listing);

    const std::string snapshot = RandomBytes(20 << 20);
    for (const std::string& bytes : {std::string("a"), snapshot, std::string("z")}) owner->Send(ben.Id(), bytes);
    for (const std::string& bytes : {std::string("a"), snapshot, std::string("z")})
        ExpectEvent(*member, LobbyEvent::Message, anna.Id(), bytes);
    EXPECT_FALSE(member->Send(cleo.Id(), "past the owner"));

    member->Send(anna.Id(), "last words");
    member.reset();
    ExpectEvent(*owner, LobbyEvent::Message, ben.Id(), "last words");
    ExpectEvent(*owner, LobbyEvent::MemberLeft, ben.Id());
    ExpectEvent(*other, LobbyEvent::MemberLeft, ben.Id());
}

TEST_F(Lobby, PassesToTheOldestMemberWhoThenReachesTheOthers) {
    owner->SetData("STATUS", "3");
    LobbyListing listing = Find();
    auto second = Join(ben, listing), third = Join(cleo, listing);
    owner.reset();
    for (LanLobby* member : {second.get(), third.get()}) {
        LobbyEvent event = NextEvent(*member);
        EXPECT_EQ(event.member, anna.Id());
        EXPECT_EQ(event.owner, ben.Id());
    }
    EXPECT_TRUE(second->Send(cleo.Id(), "down"));
    EXPECT_TRUE(third->Send(ben.Id(), "up"));
    ExpectEvent(*third, LobbyEvent::Message, ben.Id(), "down");
    ExpectEvent(*second, LobbyEvent::Message, cleo.Id(), "up");

    LobbyListing passed = Find();
    EXPECT_EQ(passed.lobbyId, listing.lobbyId);
    EXPECT_EQ(passed.data["STATUS"], "3");
    Join(anna, passed);
}

TEST_F(Lobby, TheLastMemberIsTheOwnerAsSoonAsTheOwnerHasGone) {
    auto member = Join(ben, Find());
    const LanClock::time_point start = LanClock::now();
    owner.reset();
    EXPECT_EQ(NextEvent(*member).owner, ben.Id());
    EXPECT_LT(LanClock::now() - start, std::chrono::seconds(10)) << "only silence makes him wait";
}

TEST_F(Lobby, AMemberWhoseLinkBreaksLosesItAndDoesNotBecomeAnOwner) {
    for (Cable::State trouble : {Cable::Resets, Cable::Cut}) {
        Cable cable(Find());
        auto member = Join(ben, cable.listing);
        if (trouble == Cable::Cut) member->SetLongestSilence(std::chrono::milliseconds(300));
        cable.state = trouble;
        ExpectEvent(*member, LobbyEvent::Lost);
        cable.state = Cable::Carries;
        ExpectEvent(*owner, LobbyEvent::MemberLeft, ben.Id());
    }
}

TEST_F(Lobby, MembersWhoAllHearNothingOfTheOwnerGoOnTogether) {
    Cable cable(Find());
    auto second = Join(ben, cable.listing), third = Join(cleo, cable.listing);
    owner->Send(ben.Id(), "behind the news of the third");
    ExpectEvent(*second, LobbyEvent::Message, anna.Id(), "behind the news of the third");
    cable.state = Cable::Cut;
    for (LanLobby* member : {second.get(), third.get()}) member->SetLongestSilence(std::chrono::seconds(2));
    for (LanLobby* member : {second.get(), third.get()}) EXPECT_EQ(NextEvent(*member).owner, ben.Id());
    EXPECT_TRUE(third->Send(ben.Id(), "up"));
    ExpectEvent(*second, LobbyEvent::Message, cleo.Id(), "up");
}

TEST_F(Lobby, AMemberWhoIsRemovedOrReplacedDoesNotTakeItOver) {
    LobbyListing listing = Find();
    auto stale = Join(ben, listing), fresh = Join(ben, listing);
    ExpectEvent(*stale, LobbyEvent::Lost);
    ExpectEvent(*owner, LobbyEvent::MemberLeft, ben.Id());
    owner->Remove(ben.Id());
    ExpectEvent(*fresh, LobbyEvent::Lost);
}

TEST_F(Lobby, OnlyNewcomersNeedThePasswordWhichNobodyCanRead) {
    owner->SetData(LobbyPasswordKey, MakePasswordLock("sesame"));
    LobbyListing listing = Find();
    EXPECT_THAT(listing.data[LobbyPasswordKey], testing::Not(testing::HasSubstr("sesame")));
    Join(ben, listing, "barley", LobbyEvent::Lost);
    Join(ben, listing, "sesame");
    Join(ben, listing, "");
}

TEST_F(Lobby, StrangersWithCutOversizedOrForgedFramesAreSentAway) {
    LobbyListing listing = Find();
    auto frame = [](char kind, const std::string& body) {
        return std::string{char(body.size()), 0, 0, 0, kind} + body;
    };
    auto text = [](const std::string& bytes) { return std::string{0, char(bytes.size())} + bytes; };
    const std::string attacks[] = {
        std::string("\xff\xff\xff\x7f\x02", 5),
        frame(4, "a message before any hello"),
        frame(2, "\xff"),
        frame(2, text(ben.PublicKey()) + text(cleo.Sign("lobby")) + text("") + "123"),
        frame(3, "a state"),
    };
    for (const std::string& attack : attacks) {
        Socket socket = Socket::Connect(listing.address);
        ASSERT_TRUE(Eventually([&] { return send(socket.Descriptor(), attack.data(), attack.size(), 0) > 0; }));
        LanLink link(std::move(socket));
        EXPECT_TRUE(Eventually([&] {
            link.Transfer();
            while (auto answer = link.TakeFrame()) EXPECT_NE(answer->kind, 3) << "admitted";
            return link.IsOver();
        }));
    }
    EXPECT_FALSE(owner->TakeEvent());
    Join(ben, listing);
}

}  // namespace
