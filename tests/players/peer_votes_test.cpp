#include <climits>

#include "ai/diplomacy/computer_votes.h"
#include "headless_game.h"
#include "net/message_delivery.h"
#include "net/messages/diplomacy.h"
#include "net/messages/kinds.h"
#include "net/messages/votes.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

// The host plays 0, a peer plays 1 and is a partner of 2. Players 0 and 3 have an alliance of their own.
class PeerVotes : public testing::Test {
  protected:
    static constexpr uint64_t PeerId = 0x0110000100000002;
    static constexpr int Peer = 1, OwnAlliance = 0, OtherAlliance = 1;

    PeerVotes() {
        NetPeer peer;
        peer.peerId = PeerId;
        peer.started = true;
        peer.slot = Peer;
        Session.connectedPeers.push_back(peer);
        PlayerTable[Peer].AI = false;
        ChangeRelation(Peer, 2, RelationPartnership, 0);
        ChangeRelation(0, 3, RelationPartnership, 0);
        Wait();
    }
    ~PeerVotes() override {
        ClearVotes();
        ClearOffers();
    }

    static void Wait() { HeadlessGame::RunTo(headWorld->tick + 2); }

    static VoteRef Propose(int type, int alliance, int subject, int proposer = Peer) {
        BitStream stream;
        StartMessage(stream, ID_VOTE_START);
        stream.WriteUInt32(INT_MAX);
        stream.WriteUInt32(static_cast<uint32_t>(type));
        stream.WriteByte(static_cast<uint8_t>(alliance));
        stream.WriteUInt32(static_cast<uint32_t>(subject));
        stream.WriteByte(static_cast<uint8_t>(proposer));
        stream.WriteInt64(INT64_MIN);
        stream.WriteBit(false);
        stream.WriteBit(false);
        const size_t before = GetVotes().size();
        DispatchMessage(stream.Data(), stream.ByteCount(), PeerId);
        return GetVotes().size() > before ? GetVotes().back() : nullptr;
    }
    static void Agree(const DiplomaticVote& vote) {
        BitStream stream;
        StartMessage(stream, ID_VOTE_CAST);
        stream.WriteUInt32(static_cast<uint32_t>(vote.id));
        stream.WriteByte(Peer);
        stream.WriteBit(true);
        DispatchMessage(stream.Data(), stream.ByteCount(), PeerId);
        Wait();
    }

    HeadlessGame game{"Maps/earth_8.txt"};
};

TEST_F(PeerVotes, NoneHarmsTheHost) {
    int passed = 0;
    for (int type = -1; type <= VoteTypes; type++)
        for (int alliance : {-128, -1, OwnAlliance, OtherAlliance, 127}) {
            for (int subject : {INT_MIN, -4000, -1, 0, Peer, 4, PlayerCount, MaxPlayers, 256, 1 << 20, INT_MAX}) {
                const VoteRef vote = Propose(type, alliance, subject);
                if (!vote) continue;
                EXPECT_GT(vote->id, 0);
                vote->Describe();
                for (int voter = 2; voter < PlayerCount; voter++) DecideComputerVote(*vote, voter);
                vote->yes = SlimPlayerSet::Everybody;
                vote->no = {};
                UpdateVotes();
                passed += vote->closed;
            }
            Wait();
            ClearVotes();
            ClearOffers();
        }
    EXPECT_GT(passed, 5);
}

TEST_F(PeerVotes, BeginAboutWhatThePanelOffersAlone) {
    const auto findWeapon = [](bool limited) {
        return *std::ranges::find(MissileTypes(), limited, [](const MissileType* type) { return type->CanBeLimited; });
    };
    ChangeRelation(Peer, 5, RelationPartnership, 0);
    Wait();
    for (WorldState* world : {headWorld, referenceWorld}) world->peaceTimer = world->tick + 1000;
    EXPECT_FALSE(Propose(VoteExpelMember, OwnAlliance, 2)) << "while nobody can leave against his will";
    for (WorldState* world : {headWorld, referenceWorld}) world->peaceTimer = 0;

    const struct {
        int type, alliance, subject;
        bool taken;
    } cases[] = {
        {VoteAdmitPartner, OwnAlliance, 4, true},
        {VoteAdmitPartner, OwnAlliance, 3, false},  // who has partners of his own
        {VoteAdmitPartner, OwnAlliance, PlayerCount, false},
        {VoteAdmitPartner, OtherAlliance, 4, false},
        {VoteExpelMember, OwnAlliance, 2, true},
        {VoteExpelMember, OwnAlliance, 3, false},
        {VoteExpelMember, OtherAlliance, 3, false},
        {VoteMerger, OwnAlliance, OtherAlliance, true},
        {VoteMerger, OtherAlliance, OwnAlliance, false},
        {VoteAddPolicy, OwnAlliance, PolicyScience, true},
        {VoteAddPolicy, OtherAlliance, PolicyScience, false},
        {VoteRemovePolicy, OwnAlliance, PolicyScience, false},
        {VoteRename, OwnAlliance, 0, true},
        {VoteBanMissiles, -1, findWeapon(true)->Id, true},
        {VoteBanMissiles, -1, findWeapon(false)->Id, false},
        {VoteReleaseMissiles, -1, findWeapon(true)->Id, false},
        {VoteLengthenPeace, -1, 3601, false},
        {VoteLengthenPeace, -1, 2, true},
        {VoteLengthenPeace, -1, 3, false},  // while another length is voted on
        {VoteShortenPeace, -1, 0, false},
        {VoteOther, -1, 0, false},
    };
    for (const auto& entry : cases)
        EXPECT_EQ(Propose(entry.type, entry.alliance, entry.subject) != nullptr, entry.taken)
            << entry.type << " " << entry.alliance << " " << entry.subject;
    EXPECT_FALSE(Propose(VoteLengthenNoNukes, -1, 2, 0)) << "in the host's name";
    SubmitOffer(MakeOffer(3, Peer, {{OfferPartnership, 3}}, {{OfferPartnership, Peer}}), SubmitNewOffer);
    EXPECT_TRUE(Propose(VoteAdmitPartner, OwnAlliance, 3)) << "who has asked for it himself";
}

TEST_F(PeerVotes, LengthenThePeaceThreeTimes) {
    int passed = 0;
    for (int length = 0; length < 6; length++) {
        const VoteRef vote = Propose(VoteLengthenPeace, -1, length);
        if (!vote) continue;
        vote->yes = SlimPlayerSet::Everybody;
        UpdateVotes();
        Wait();
        passed += vote->passed;
    }
    EXPECT_EQ(passed, 3);
}

TEST_F(PeerVotes, CountOnlyWhereThePeerHasASay) {
    for (bool ofAll : {false, true}) {
        StartVote(ofAll ? VoteOther : VoteAddPolicy, ofAll ? -1 : OtherAlliance, 0, nullptr, 0, false);
        const VoteRef vote = GetVotes().back();
        Agree(*vote);
        EXPECT_EQ(vote->HasAnswered(Peer), ofAll);
    }

    StartVote(VoteMerger, OtherAlliance, OwnAlliance, nullptr, Peer, false);
    const VoteRef ofOthers = GetVotes().back();
    Agree(*ofOthers);
    EXPECT_FALSE(ofOthers->HasAnswered(Peer)) << "who asks the others to join has no vote among them";
}

}  // namespace
