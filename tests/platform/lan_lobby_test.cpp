#include "platform/lan_lobby.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "cable.h"
#include "core/memory/bit_stream.h"
#include "own_loopback.h"
#include "platform/lan_discovery.h"
#include "platform/lan_line.h"
#include "platform/lan_link.h"
#include "platform/lan_search.h"
#include "platform/wire_form.h"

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

TEST_F(Lobby, WhatComesUnaskedThroughAFirewallComesToTheNamedPorts) {
    const Socket neighbour = Socket::OpenDatagrams(28841);
    const uint16_t door = Find().address.port;
    LanAddress asker;
    ASSERT_TRUE(neighbour.ReceiveDatagram(asker));
    for (uint16_t port : {door, asker.port}) EXPECT_TRUE(port >= 28810 && port <= 28841) << port;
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

TEST_F(Lobby, ABrokenLineGoesOnWhereItWas) {
    Cable cable(Find());
    auto member = Join(ben, cable.listing);
    int number = 0;
    auto talk = [&] {
        for (int last = number + 20; number < last; number++) {
            owner->Send(ben.Id(), std::to_string(number));
            member->Send(anna.Id(), std::to_string(number));
        }
    };
    for (Cable::State trouble : {Cable::Resets, Cable::Cut}) {
        talk();
        cable.state = trouble;
        talk();
        if (trouble == Cable::Cut) std::this_thread::sleep_for(std::chrono::seconds(4));
        cable.state = Cable::Carries;
        talk();
    }
    for (int i = 0; i < number; i++) {
        ExpectEvent(*member, LobbyEvent::Message, anna.Id(), std::to_string(i));
        ExpectEvent(*owner, LobbyEvent::Message, ben.Id(), std::to_string(i));
    }
}

TEST_F(Lobby, AMemberWhoIsCutOffForTooLongLosesItAndDoesNotBecomeAnOwner) {
    Cable cable(Find());
    auto member = Join(ben, cable.listing);
    member->SetLongestSilence(std::chrono::milliseconds(300));
    cable.state = Cable::Cut;
    ExpectEvent(*member, LobbyEvent::Lost);
    cable.state = Cable::Carries;
    ExpectEvent(*owner, LobbyEvent::MemberLeft, ben.Id());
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

TEST_F(Lobby, AnOwnerDoesNotYieldToThoseWhoStillCountThemselvesHers) {
    Cable cable(Find());
    auto second = Join(ben, cable.listing), third = Join(cleo, cable.listing);
    cable.state = Cable::Cut;
    for (const Identity* member : {&ben, &cleo}) owner->Remove(member->Id());
    std::this_thread::sleep_for(std::chrono::seconds(5));  // she looks for them, and they answer
    EXPECT_FALSE(owner->IsLost());
    cable.state = Cable::Carries;
    for (LanLobby* member : {second.get(), third.get()}) ExpectEvent(*member, LobbyEvent::Lost);
}

// Four join an owner, the first `far` of them by a cable that is cut then.
struct PartedLobby {
    PartedLobby(LanLobby& owner, const LobbyListing& listing, size_t far) : owner(owner), far(far), cable(listing) {
        for (size_t i = 0; i < 4; i++) {
            const Identity player = Identity::Generate();
            members.push_back(std::make_unique<LanLobby>(player, i < far ? cable.listing : listing, ""));
            ExpectEvent(*members.back(), LobbyEvent::Entered);
        }
        cable.state = Cable::Cut;
        owner.SetLongestSilence(std::chrono::seconds(2));
        for (auto& member : members) member->SetLongestSilence(std::chrono::seconds(2));
    }
    bool HasMet() const {
        const bool nearStays = far < 3;
        return owner.IsLost() != nearStays && members[0]->IsLost() == nearStays && members[1]->IsLost() == nearStays &&
               members[3]->IsLost() != nearStays;
    }

    LanLobby& owner;
    const size_t far;
    Cable cable;
    std::vector<std::unique_ptr<LanLobby>> members;
};

TEST_F(Lobby, GroupsThatWentOnWithoutEachOtherMeetInTheLargerOneOrAtTheFirstOwner) {
    const PartedLobby few(*owner, Find(), 2);
    LanLobby bens(ben);
    ExpectEvent(bens, LobbyEvent::Entered);
    std::vector<LobbyListing> found;
    const auto isBens = [&](const LobbyListing& one) { return one.lobbyId == bens.Id(); };
    ASSERT_TRUE(Eventually([&] { return std::ranges::any_of(found = SearchLanLobbies(), isBens); }));
    const PartedLobby most(bens, *std::ranges::find_if(found, isBens), 3);
    for (const PartedLobby* one : {&few, &most}) EXPECT_TRUE(Eventually([&] { return one->HasMet(); })) << one->far;
}

TEST_F(Lobby, NobodyDrawsTheOthersAwayByWhatHeSays) {
    owner->SetData(LobbyPlayersKey, " " + std::to_string(anna.Id()) + " " + std::to_string(ben.Id()) + " ");
    const LobbyListing listing = Find();
    const Identity dora = Identity::Generate(), *const accomplices[] = {&ben, &cleo, &dora};
    for (const Identity* one : accomplices) {
        auto member = Join(*one, listing);
        owner->Remove(one->Id());  // as for one who is silent
        ExpectEvent(*member, LobbyEvent::Lost);
    }
    LobbyListing bens = listing;
    bens.ownerKey = ben.PublicKey();
    std::set<std::string> searches;
    std::mutex lock;
    const LanBeacon liar(LanService::Lobbies, [&](std::string_view wish) {
        std::vector<std::string> answers = AdvertiseLobby(wish, bens, ben);
        for (const Identity* one : accomplices)
            answers.push_back(AdvertiseMember(wish, bens.lobbyId, bens.ownerKey, *one));
        std::lock_guard held(lock);
        searches.emplace(wish);
        return answers;
    });
    EXPECT_TRUE(Eventually([&] {
        std::lock_guard held(lock);
        return searches.size() > 1;  // so the first one has ended
    }));
    EXPECT_FALSE(owner->IsLost());
}

TEST_F(Lobby, NobodyIsCountedInAnothersLobbyByWordsThatWerePutIntoHisMouth) {
    const LobbyListing annas = Find();
    const auto member = Join(ben, annas);
    const Identity eve = Identity::Generate();
    LobbyListing eves = annas;
    eves.ownerKey = eve.PublicKey();
    constexpr size_t SignatureBytes = 64;
    std::string claim = AdvertiseMember("", eves.lobbyId, eves.ownerKey, ben);
    claim.resize(claim.size() - SignatureBytes);
    // She has the others' question go on with her claim, and passes Ben's answer on behind it.
    const LanBeacon liar(LanService::Lobbies, [&](std::string_view wish) {
        const std::string answer = AdvertiseMember(std::string(wish) + claim, annas.lobbyId, annas.ownerKey, ben);
        return std::vector{AdvertiseLobby(wish, eves, eve).at(0), claim + answer};
    });
    std::vector<LobbyListing> found;
    ASSERT_TRUE(Eventually([&] { return (found = SearchLanLobbies()).size() == 2; }));
    for (const LobbyListing& lobby : found)
        EXPECT_EQ(lobby.members.contains(ben.PublicKey()), lobby.ownerKey == annas.ownerKey);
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

TEST_F(Lobby, StrangersLeaveThePlaceOfAPlayerWhoComesBack) {
    owner->SetData(LobbyPlayersKey, " " + std::to_string(ben.Id()) + " ");
    const LobbyListing listing = Find();
    std::vector<std::unique_ptr<LanLobby>> strangers;
    for (int i = 0; i < 6; i++) strangers.push_back(Join(Identity::Generate(), listing));
    Join(cleo, listing, "", LobbyEvent::Lost);
    Join(ben, listing);
}

TEST_F(Lobby, StrangersWithCutOversizedOrForgedFramesAreSentAway) {
    LobbyListing listing = Find();
    const Identity eve = Identity::Generate();
    struct Attack {
        char kind;
        std::string body;
    };
    const Attack attacks[] = {
        {1, std::string(20000, 'x')},
        {1, "\xff"},
        {1, std::string(4, '\0') + std::string(9, '\xff')},  // returns, but never was here
        {1, std::string(14, '\0')},                          // something follows
        {2, "a welcome"},
        {9, ""},
    };
    for (const Attack& attack : attacks) {
        LanLink link(Socket::Connect(listing.address), MakeSecureIdentity(eve), SecureStream::Calls);
        link.Send(attack.kind, attack.body);
        EXPECT_TRUE(Eventually([&] {
            link.Transfer();
            while (auto answer = link.TakeFrame()) EXPECT_EQ(answer->kind, 3) << "admitted";
            return link.IsOver();
        })) << int(attack.kind);
    }
    EXPECT_FALSE(owner->TakeEvent());
    Join(ben, listing);
}

TEST_F(Lobby, WhoSaysThatHeLivesButReadsNothingIsGivenUp) {
    struct Hello {
        std::string passwordProof;
        uint16_t port = 0;
        bool returning = false;
        int64_t line = 0;

        void Exchange(BitExchange& form) {
            form(passwordProof);
            form(port);
            form.Bit(returning);
            form(line);
        }
    };
    owner->SetLongestSilence(std::chrono::seconds(2));
    const LanAddress address = Find().address;
    LanLink link(Socket::Connect(address), MakeSecureIdentity(ben), SecureStream::Calls);
    link.Send(1, ToBytes(Hello{}));
    const Socket datagrams = Socket::OpenDatagrams(0);
    LanLine line;
    EXPECT_TRUE(Eventually([&] {
        link.Transfer();
        if (!line.Id() && link.TakeFrame()) line.Begin(1, link.Name(), SecureDatagrams::Calls);
        if (const std::string life = line.TakeDatagram(); !life.empty()) datagrams.SendDatagram(address, life);
        return link.IsOver();
    }));
    EXPECT_TRUE(line.Id());
    ExpectEvent(*owner, LobbyEvent::MemberLeft, ben.Id());
}

TEST_F(Lobby, NobodyPassesForTheOwnerAtAnAddressOfHisOwn) {
    const Identity eve = Identity::Generate();
    const LobbyListing annas = Find();
    LanLobby eves(eve);
    ExpectEvent(eves, LobbyEvent::Entered);
    for (const LobbyListing& found : SearchLanLobbies()) {
        if (found.lobbyId != eves.Id()) continue;
        LobbyListing forged = annas;
        forged.address = found.address;
        Join(ben, forged, "", LobbyEvent::Lost);
    }
    EXPECT_FALSE(eves.TakeEvent());

    // Nor does a search take such an answer.
    const std::string advertised = AdvertiseLobby("", annas, anna).at(0);
    std::vector<std::string> answers{advertised, advertised, advertised};
    answers[0][17] ^= 1;  // the port
    answers[1].back() ^= 1;
    answers[2] = AdvertiseLobby("", annas, eve).at(0);
    const LanBeacon liar(LanService::Lobbies, [&](std::string_view) { return answers; });
    for (int i = 0; i < 3; i++)
        for (const LobbyListing& found : SearchLanLobbies())
            EXPECT_TRUE(found.address.port == annas.address.port || found.lobbyId == eves.Id());
}

// A connection from another machine that says nothing.
class SilentCaller {
  public:
    SilentCaller(int machine, LanAddress to) : m_socket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0)) {
        const sockaddr_in own = Address({0x7F636300u + machine, 0}), there = Address(to);
        bind(m_socket.Descriptor(), reinterpret_cast<const sockaddr*>(&own), sizeof own);
        connect(m_socket.Descriptor(), reinterpret_cast<const sockaddr*>(&there), sizeof there);
    }
    bool IsThrough() const {
        pollfd writable{m_socket.Descriptor(), POLLOUT, 0};
        return poll(&writable, 1, 60000) == 1;
    }

  private:
    static sockaddr_in Address(LanAddress address) { return {AF_INET, htons(address.port), {htonl(address.host)}, {}}; }
    Socket m_socket;
};

TEST_F(Lobby, SilentConnectionsKeepNobodyOut) {
    const LobbyListing listing = Find();
    std::vector<SilentCaller> silent;
    for (int i = 0; i < 100; i++) silent.emplace_back(1 + i % 25, listing.address);
    for (const SilentCaller& caller : silent) EXPECT_TRUE(caller.IsThrough());
    Join(ben, listing);
}

}  // namespace
