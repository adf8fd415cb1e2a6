/*
 * Follows votes from their start through casting and the deadline to their effect on treaties,
 * timers and alliances, and checks the timers of computer voters. Begin() opens a vote and
 * Finish() casts the given answers, moves both worlds to the deadline, settles the vote with
 * UpdateVotes() and then calls Follow(). Answers are bit masks in which bit 0 is player 0. Several
 * tests change global tables or overrides and put them back before they end.
 */
#include "net/messages/votes.h"

#include "ai/diplomacy/computer_votes.h"
#include "diplomacy_fixture.h"
#include "net/messages/diplomacy.h"
#include "players/alliance_members.h"

class Votes : public Diplomacy {
  protected:
    // Gives the newest open vote, or null if there is none. If StartVote() adds nothing while
    // others are open, an older one comes back, so callers that care check the id or the number of
    // votes.
    VoteRef Begin(int type, int alliance, int subject, int proposer) {
        StartVote(type, alliance, subject, nullptr, proposer, false);
        return GetVotes().empty() ? nullptr : GetVotes().back();
    }
    // The votes as the other players cast them; then time passes.
    void Finish(const VoteRef& vote, uint32_t yes, uint32_t no) {
        // A mask of 0b110 stands for players 1 and 2. Who is in neither mask casts nothing, and
        // who is in both says yes.
        for (int i = 0; i < Players; i++)
            if ((yes | no) >> i & 1) vote->Cast(i, yes >> i & 1);
        // Both clocks go to the deadline, so the vote ends even if answers are still missing.
        map.world.tick = vote->deadline;
        head.tick = vote->deadline;
        UpdateVotes();
        Follow();
    }
};

// HasPassed() tells how the vote would end now, IsDecided() whether that is final. With two for
// and one against among five, the two who are silent can still turn it, so it passes so far but
// isn't decided. Under consensus four yes votes aren't final either, while a single no is.
TEST_F(Votes, AreDecidedAsSoonAsNothingCanChange) {
    struct {
        int type;
        uint16_t yes, no;
        bool consensus, decided, passed;
    } cases[] = {
        {VoteBanMissiles, 0b00111, 0, false, true, true},
        {VoteBanMissiles, 0b00011, 0b00100, false, false, true},
        {VoteBanMissiles, 0b00011, 0b11100, false, true, false},
        {VoteBanMissiles, 0b01111, 0, true, false, true},
        {VoteBanMissiles, 0b11111, 0, true, true, true},
        {VoteBanMissiles, 0b01111, 0b10000, true, true, false},
        {VoteAddPolicy, 0b00001, 0, false, false, true},
        {VoteAddPolicy, 0b00001, 0b00010, false, true, false},
    };
    // Players 0 and 1 become the alliance that the policy cases need: one yes leaves the partner
    // to be heard, and one no from the partner settles it.
    Relate(0, 1, RelationPartnership);
    for (const auto& entry : cases) {
        map->GenevaRequiresConsensus = entry.consensus;
        DiplomaticVote vote;
        vote.type = entry.type;
        vote.alliance = IsAllianceVote(entry.type) ? GetAllianceIndex(0) : -1;
        vote.deadline = 5000;
        vote.yes.bits = entry.yes;
        vote.no.bits = entry.no;
        EXPECT_EQ(vote.IsDecided(), entry.decided) << entry.yes << " " << entry.no;
        EXPECT_EQ(vote.HasPassed(), entry.passed) << entry.yes << " " << entry.no;
    }
}

TEST_F(Votes, ChangeTheWorldWhenTheyPass) {
    VoteRef vote = Begin(VoteLengthenPeace, -1, 4, 0);
    ASSERT_TRUE(vote);
    // The proposer's own yes is counted from the start, hence bit 0.
    EXPECT_TRUE(vote->id == 12 && vote->yes.bits == 1);
    Begin(VoteLengthenPeace, -1, 4, 1);  // on the same matter
    EXPECT_EQ(GetVotes().size(), 1u);
    // With the proposer that makes three of five, a majority.
    Finish(vote, 0b110, 0);
    EXPECT_TRUE(vote->ended && vote->passed);
    for (const WorldState* world : {&head, &map.world})
        EXPECT_TRUE(world->peaceTimer == 8200 + 216000 && world->noNukesTimer == world->peaceTimer);
    EXPECT_EQ(map->PeaceTimerAddedNum, 1);
    // A vote that has ended stays in the list for a while. After 180 more ticks UpdateVotes()
    // drops it.
    map.world.tick += 180;
    UpdateVotes();
    EXPECT_TRUE(GetVotes().empty());

    Relate(0, 1, RelationPartnership);
    Relate(0, 2, RelationPartnership);
    Finish(Begin(VoteAddPolicy, GetAllianceIndex(0), PolicyScience, 0), 0b10, 0);
    // The agreement also binds players 1 and 2 to each other, though neither proposed it.
    EXPECT_TRUE(HasAgreementWith(1, 2, ResearchAgreementKind));
    // A refused policy leaves player 1 with a multiplier of 1.5 on the timer for it.
    Finish(Begin(VoteAddPolicy, GetAllianceIndex(0), PolicyRadarData, 0), 0, 0b110);
    EXPECT_TRUE(!SharesRadarWith(1, 2) && AIVoting[1].policy[PolicyRadarData].multiplier == 1.5f);

    // Two that end before the reference world has followed.
    for (int policy : {PolicyConstruction, PolicyMutualDefence}) {
        const VoteRef vote = Begin(VoteAddPolicy, GetAllianceIndex(0), policy, 0);
        // With the proposer all three members have answered, so UpdateVotes() can settle the vote
        // without the deadline.
        for (int voter : {1, 2}) vote->Cast(voter, true);
        UpdateVotes();
    }
    Follow();
    for (int policy : {PolicyScience, PolicyConstruction, PolicyMutualDefence})
        EXPECT_TRUE(AllianceHasPolicy(1, policy)) << policy;

    // The peace that was voted above would still be running in both worlds.
    for (WorldState* world : {&head, &map.world}) world->peaceTimer = 0;
    Finish(Begin(VoteExpelMember, GetAllianceIndex(0), 2, 0), 0b10, 0);
    // One group per player, with a dash for the player itself: 0 and 1 keep relation 2, while
    // player 2 has relation 1 with both.
    EXPECT_EQ(Relations(3), "-21 2-1 11-");
}

TEST_F(Votes, WhoHasHadNoTimeToThinkAnswersAtTheEnd) {
    Relate(0, 1, RelationPartnership);
    // The override has to last until Finish() has settled the vote, as the computers' refusal is
    // wanted at the deadline. It is global and is put back afterwards.
    CurrentDiplomacyOverride = ComputersDeclineAll;
    const VoteRef vote = Begin(VoteAddPolicy, GetAllianceIndex(0), PolicyScience, 0);
    Finish(vote, 0, 0);
    CurrentDiplomacyOverride = DiplomacyNormal;
    EXPECT_TRUE(vote->ended && !vote->passed);
}

TEST_F(Votes, WhoSaysNothingHasNotAgreed) {
    // Player 0 is human here, so nobody answers for him and his silence mustn't count as a yes.
    PlayerTable[0].AI = false;
    Relate(0, 1, RelationPartnership);
    const VoteRef vote = Begin(VoteAddPolicy, GetAllianceIndex(1), PolicyMutualDefence, 1);
    Finish(vote, 0, 0);
    EXPECT_TRUE(vote->ended && !vote->passed);
}

TEST_F(Votes, NobodyIsThrownOutOfAnAllianceByOnePartnerAlone) {
    for (Player& player : PlayerTable) player.AI = false;
    Relate(0, 1, RelationPartnership);
    // The alliance has two members and one of them is the subject, so the proposer's yes is the
    // only one there is.
    const VoteRef vote = Begin(VoteExpelMember, GetAllianceIndex(0), 1, 0);
    ASSERT_TRUE(vote);
    Finish(vote, 0, 0);
    EXPECT_TRUE(vote->ended);
    EXPECT_EQ(Relations(2), "-2 2-");
}

TEST_F(Votes, AnAllianceDecidesWhomItAdmits) {
    Relate(0, 1, RelationPartnership);
    SubmitOffer(MakeOffer(2, 0, {{OfferPartnership, 2}}, {{OfferPartnership, 0}}), SubmitNewOffer);
    OfferRef offer = FindOfferFromTo(2, 0);
    ASSERT_TRUE(offer && offer->RequiresConfirmationFromAllies);
    // The offer from outside waits for the allies of player 0. UpdateOffers() opens their vote,
    // and a yes from player 1 lifts the condition.
    UpdateOffers();
    ASSERT_EQ(GetVotes().size(), 1u);
    Finish(GetVotes()[0], 0b10, 0);
    EXPECT_FALSE(offer->RequiresConfirmationFromAllies);

    // Two alliances ask one another before they become one.
    Relate(3, 4, RelationPartnership);
    int own = GetAllianceIndex(0), other = GetAllianceIndex(3);
    Finish(Begin(VoteMerger, own, other, 0), 0b10, 0);
    // The yes of the first alliance opens the same question in the second, with the two indices
    // exchanged. Only after 3 and 4 agree as well are players 4 and 1 allied.
    ASSERT_TRUE(HasOpenVote(VoteMerger, other, own));
    Finish(GetVotes().back(), 0b11000, 0);
    EXPECT_TRUE(IsAlliedWith(4, 1));
}

TEST_F(Votes, VotingTimersAreKept) {
    Parser reader =
        Parser::FromText(R"(alliance "B" 500 mult 2 intell 3 policy 6 70 geneva 9 80 mult 0.5 geneva 77 1)", "voting");
    ReadAIVotingWeights(reader, 0);
    EXPECT_TRUE(reader.AtEnd());
    // A reference, so it also shows the timer rolled below. The letter B has become index 1, and a
    // policy that the text doesn't name keeps -1.
    const VotingTimers& timers = AIVoting[0];
    EXPECT_TRUE(timers.alliance[1].ticks == 500 && timers.alliance[1].multiplier == 2);
    EXPECT_TRUE(timers.policy[6].ticks == 70 && timers.geneva[9].multiplier == 0.5f && timers.policy[0].ticks == -1);
    RollAllianceVoteTimer(0, 1);
    EXPECT_TRUE(timers.alliance[1].ticks >= 72000 && timers.alliance[1].ticks <= 216000);
    // The table is global, and later tests would meet these weights.
    AIVoting[0] = {};
}
