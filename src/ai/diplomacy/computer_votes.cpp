/*
 * Decides how computer players vote and keeps the waits before they propose again.
 * DecideComputerVote lets a Voter gather weights for yes and no, then compares them or draws
 * between them; LetComputerPlayersVote casts the answer and tells it to the others. A refusal is
 * remembered and repeated until AgeComputerVoteMemory has counted it down. The waits stand in
 * AIVoting for each player and are rolled with a multiplier that grows when votes on a policy
 * fail.
 */
#include "ai/diplomacy/computer_votes.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/war_assessment.h"
#include "core/files/file.h"
#include "core/random.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "net/messages/votes.h"
#include "net/network_game.h"
#include "players/alliance_members.h"
#include "players/economy/economy.h"
#include "players/offers.h"
#include "players/vote_results.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

ByPlayer<VotingTimers> AIVoting;

// ---- Timers ----

namespace {

// At the 60 ticks a second that Voter::Timer reckons with, these are 1,200 and 4,000 seconds.
constexpr int ShortWait = 72000, LongWait = 240000;  // ticks

int Roll(float minimum, const VotingTimer& timer, float extra, int unit) {
    // The multiplier stretches the random part but not the extra: a draw of 0.5 with minimum 0.5,
    // multiplier 1 and extra 1 gives 2 waits, or 144,000 ticks of the short kind.
    float waits = (RandomUnitFloat() + minimum) * timer.multiplier + extra;
    return static_cast<int>(std::lround(waits * static_cast<float>(unit)));
}

void ReadTimer(Parser& reader, VotingTimer* timer) {
    VotingTimer unused;
    // An entry that belongs nowhere is still read to its end, into a timer that is thrown away, so
    // that the reader stays in step with the text.
    if (!timer) timer = &unused;
    timer->ticks = static_cast<int32_t>(reader.ReadInt());
    if (reader.MatchKeyword("mult")) timer->multiplier = reader.ReadFloat();
}

template <size_t Size>
VotingTimer* TimerAt(std::array<VotingTimer, Size>& timers, int64_t index) {
    // Null outside the array, which ReadTimer takes as an entry to skip.
    return index >= 0 && index < static_cast<int64_t>(Size) ? &timers[index] : nullptr;
}

// A timer left out comes back as the default, since reading starts from fresh timers.
bool IsWorthWriting(const VotingTimer& timer) { return timer.ticks > 0 || timer.multiplier != 1; }

}  // namespace

void ReadAIVotingWeights(Parser& reader, int player) {
    // Entries go into fresh timers that replace the player's old ones at the end, so what the text
    // leaves out returns to its default. With an invalid player the text is read all the same.
    VotingTimers timers;
    while (reader.MatchKeyword("alliance"))
        ReadTimer(reader, TimerAt(timers.alliance, GetPlayerIndexById(reader.ReadString(), true)));
    // These keywords are read over together with their numbers. The groups are looked for in a
    // fixed order, alliance, these, policy and geneva, which the writer has to keep to.
    for (const char* dropped : {"intell", "nuclear", "science"})
        if (reader.MatchKeyword(dropped)) reader.ReadInt();
    while (reader.MatchKeyword("policy")) ReadTimer(reader, TimerAt(timers.policy, reader.ReadInt()));
    while (reader.MatchKeyword("geneva")) ReadTimer(reader, TimerAt(timers.geneva, reader.ReadInt()));
    if (player >= 0 && player < MaxPlayers) AIVoting[player] = timers;
}

void WriteAIVotingWeights(FileStruct& file, int player) {
    const VotingTimers& timers = AIVoting[player];
    for (int i = 0; i < PlayerCount; i++)
        if (const VotingTimer& timer = timers.alliance[i]; IsWorthWriting(timer))
            file.Printf("  alliance \"%s\" %d mult %f\n", PlayerTable[i].Id.c_str(), timer.ticks, timer.multiplier);
    for (int i = 0; i < AlliancePolicies; i++)
        if (const VotingTimer& timer = timers.policy[i]; IsWorthWriting(timer))
            file.Printf("  policy %d %d mult %f\n", i, timer.ticks, timer.multiplier);
    // Vote types numbered below VoteBanMissiles are not written.
    for (int i = VoteBanMissiles; i < VoteTypes; i++)
        if (const VotingTimer& timer = timers.geneva[i]; IsWorthWriting(timer))
            file.Printf("  geneva %d %d mult %f\n", i, timer.ticks, timer.multiplier);
}

void ExchangeVotingTimers(BitExchange& form) {
    auto exchange = [&](auto& timers) {
        for (VotingTimer& timer : timers) {
            form(timer.ticks);
            form(timer.multiplier);
        }
    };
    // Goes through the slots of all possible players and not just the present ones, so the amount
    // exchanged doesn't depend on PlayerCount. The order of the values is the format.
    for (VotingTimers& timers : AIVoting) {
        exchange(timers.alliance);
        exchange(timers.policy);
        exchange(timers.geneva);
    }
}

void RollAllianceVoteTimer(int player, int other) {
    VotingTimer& timer = AIVoting[player].alliance[other];
    // A human partner on the other side adds one whole short wait, whatever the multiplier.
    timer.ticks = Roll(0.5f, timer, HasActiveHumanPartner(other) ? 1 : 0, ShortWait);
}
void RollPolicyVoteTimer(int player, bool urgent, int policy) {
    VotingTimer& timer = AIVoting[player].policy[policy];
    timer.ticks = Roll(0.25f, timer, urgent ? 0.75f : 0, ShortWait);
}
void RollReleaseTimer(int player, int voteType) {
    VotingTimer& timer = AIVoting[player].geneva[voteType];
    timer.ticks = Roll(0.25f, timer, 0, LongWait);
}

// Puts off proposals that are close: only timers below dueBelow are rolled again, and longer waits
// stay as they are. Outside the head world nothing happens.
void RollReleaseTimers(int voteType, int dueBelow) {
    if (!InHeadWorld()) return;
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].Active && PlayerTable[i].AI && AIVoting[i].geneva[voteType].ticks < dueBelow)
            RollReleaseTimer(i, voteType);
}

void RememberPolicyVote(const DiplomaticVote& vote, bool passed) {
    for (int i = 0; i < PlayerCount; i++) {
        if (!PlayerTable[i].Active || !IsAlliedWith(i, vote.proposer)) continue;
        float& multiplier = AIVoting[i].policy[vote.subject].multiplier;
        // Takes effect at the next roll, as the ticks stay untouched. Two failures give 2.25: a
        // draw of 0.5 then waits 121,500 ticks instead of 54,000. One success sets it back to 1.
        multiplier = passed ? 1 : multiplier * 1.5f;
    }
}

// ---- Answers ----

namespace {

// A no is repeated for a while when the same question comes again. Only the main thread votes.
struct Refusal {
    int32_t type, subject, alliance, proposer, player;
    int countdown;

    // The proposer counts too: the same question from another player is weighed afresh.
    bool IsAbout(const DiplomaticVote& vote, int voter) const {
        return type == vote.type && subject == vote.subject && alliance == vote.alliance && proposer == vote.proposer &&
               player == voter;
    }
};
std::vector<Refusal> refusals;

// Counted in calls of AgeComputerVoteMemory.
int RollMemory() { return RandomShort() % 1000 + 200; }

// What speaks for each answer; the voter draws between them.
struct Weights {
    // The even start means that a vote nothing speaks for or against is a fair draw, or a no where
    // the weights are compared.
    float yes = 100, no = 100;

    // Leaves nothing on the other side, so that neither the comparison nor the draw can go against
    // it.
    void Decide(bool agrees) {
        yes = agrees ? 100 : 0;
        no = agrees ? 0 : 100;
    }
};

struct Voter {
    const DiplomaticVote& vote;
    const int player;
    // Worked out from player, so it has to stay declared after it.
    const AIStrategy& strategy = StrategyOf(player);

    // Ranges from 100 for a neutral player to 650 for an attacker who is also a preferred enemy.
    float GetDislike(int other) const {
        bool attacker = GetAttackers(player).Has(other), enemy = PlayerTable[player].PreferredEnemyBitscale.Has(other);
        return (attacker ? 600.0f : 100.0f) + (enemy ? 50.0f : 0);
    }
    // Two shared attackers and one shared preferred enemy give 125.
    float GetCommonEnemies(int other) const {
        const PlayerSet attackers = GetAttackers(player) & GetAttackers(other);
        const PlayerSet preferred =
            PlayerTable[player].PreferredEnemyBitscale & PlayerTable[other].PreferredEnemyBitscale;
        return 50.0f * static_cast<float>(attackers.Count()) + 25.0f * static_cast<float>(preferred.Count());
    }

    void Expulsion(Weights& weights) const {
        if (IsPermanentAllyOf(player, vote.subject)) return weights.Decide(true);
        // With an attacker as subject, a neutral proposer and no common enemies, 600 stands
        // against 100.
        weights.yes = GetDislike(vote.subject);
        weights.no = IsPermanentAllyOf(player, vote.proposer) ? 100 : GetDislike(vote.proposer);
        weights.no += GetCommonEnemies(vote.subject);
    }

    void Admission(Weights& weights) const {
        const int other = vote.subject;
        // An invalid subject keeps the even weights.
        if (other < 0 || other >= PlayerCount) return;
        const AIStrategy& others = StrategyOf(other);
        const bool computer = PlayerTable[other].AI;
        if (computer && others.WartimeEconomy.active) return weights.Decide(true);
        // With more than two partners a human applicant is turned away, and a computer player too
        // if the voter has a human partner.
        if (CountPartners(player) > 2 && (HasHumanPartner(player) || !computer)) return weights.Decide(false);
        weights.no = GetDislike(other);
        weights.yes += GetCommonEnemies(other);
        const float balance = GetPowerBalance(player, other, true, GetGlobalTension());
        if (strategy.ForceGlobalAttackBitscale.Has(other) || others.ForceGlobalAttackBitscale.Has(player)) {
            // A forced target on either side all but settles it: a computer applicant still gets
            // 50 for yes below, against more than 50,000 for no.
            weights.no += std::max(500 * (balance - 0.5f), 0.0f) + 50000;
            weights.yes = 0;
        } else if (balance >= 0.5f) {
            // A balance of 0.5 is even. At 0.7 the voter is stronger and 100 goes to no; at 0.3
            // the same 100 goes to yes.
            weights.no += 500 * (balance - 0.5f);
        } else {
            weights.yes += 500 * (0.5f - balance);
        }
        if (computer) weights.yes += 50;
    }

    void Merger(Weights& weights) const {
        const PlayerSet own = GetSideMask(player), others = GetAllianceMemberMask(vote.subject);
        // Active players without the active computer players are the humans: one of them on either
        // side rules the merger out.
        if ((own | others) & (GetActivePlayerMask() - GetActiveAIPlayerMask())) return weights.Decide(false);
        auto strength = [&](PlayerSet players, int which) {
            // Starts at 1 so that two sides without strength share evenly instead of dividing by
            // zero.
            float sum = 1;
            for (int i : players) sum += GetCachedStrength(i, player, which);
            return sum;
        };
        const float scale[] = {250, 500};
        for (int which = 0; which < 2; which++) {
            // Sums of 100 against 300 make a share of 0.25, which adds 62.5 to yes in the first
            // round and 125 in the second. The stronger side is the one that objects.
            float ours = strength(own, which), share = ours / (ours + strength(others, which));
            (share < 0.5f ? weights.yes : weights.no) += scale[which] * std::fabs(share - 0.5f);
        }
    }

    void Policy(Weights& weights) const {
        const bool adds = vote.type == VoteAddPolicy;
        if (vote.subject == PolicyNuclearAssets) {
            // Blocking is asked first, so it wins where a strategy has both traits. With neither,
            // the policy is weighed like the others.
            const StrategyTraits traits = GetStrategyTraits(player);
            if (traits.BlockShareNuclear) return weights.Decide(!adds);
            if (traits.WantShareNuclear) return weights.Decide(adds);
        }
        for (int i = 0; i < PlayerCount; i++) {
            if (i == player || !PlayerTable[i].Active || !IsAlliedWith(i, player)) continue;
            WarAssessment assessment;
            if (!AssessWar(assessment, player, i, false, false)) continue;
            // Adds up what the agreement means to the voter as giver and as taker. A gain of 0.2
            // puts 100 on yes when the policy is to be added and on no when it is to be removed.
            float gain = ValueOfferItem(assessment, OfferCooperationAgreement, vote.subject, player, i, false) -
                         ValueOfferItem(assessment, OfferCooperationAgreement, vote.subject, i, player, true);
            ((gain > 0) == adds ? weights.yes : weights.no) += 500 * std::fabs(gain);
        }
    }

    void Missiles(Weights& weights) const {
        // Who needs the weapons wants to keep them, and nobody else to have them.
        const WeaponDependence own = GetWeaponDependence(player, vote.subject);
        const float keep = own.own + own.shared, take = GetWeaponDependence(vote.proposer, vote.subject).own;
        const bool bans = vote.type == VoteBanMissiles;
        (bans ? weights.no : weights.yes) += keep;
        (bans ? weights.yes : weights.no) += take;
    }

    void Research(Weights& weights) const {
        const bool bans = vote.type == VoteBanTechnology;
        // The range is checked before the cast, which would otherwise turn 65,537 into technology
        // 1.
        const Technology* technology = vote.subject > 0 && vote.subject <= 0xFFFF
                                           ? FindTechnologyByUID(static_cast<uint16_t>(vote.subject), false)
                                           : nullptr;
        if (!technology) return;
        bool low = false;
        if (TechnologyNotWanted(player, technology, low)) return weights.Decide(!bans);
        const float own = (low ? 10 : 500) * GetTechnologyValue(*technology, player);
        const float others = 500 * GetTechnologyValue(*technology, vote.proposer);
        (bans ? weights.no : weights.yes) += others;
        (bans ? weights.yes : weights.no) += own;
    }

    // Who is stronger than the others has no use for a truce.
    void Timer(Weights& weights) const {
        const bool lengthens = vote.type == VoteLengthenPeace || vote.type == VoteLengthenNoNukes;
        const bool nukes = vote.type == VoteLengthenNoNukes || vote.type == VoteShortenNoNukes;
        const float scale = lengthens ? 50 : 500;
        if (lengthens) {
            const int64_t peace = std::max<int64_t>(GetPeaceTicksLeft(), 0) + std::max(GetProposedTicks(vote), 0);
            auto seconds = static_cast<float>(peace / 60);
            // Takes the place of the starting 100, and the longer the peace would be, the more
            // speaks against it: 300 seconds give 200, 1,200 seconds give 1,400.
            weights.no = seconds > 600 ? seconds + 200 : seconds / 6 + 150;
        }
        for (int i = 0; i < PlayerCount; i++) {
            if (i == player || !PlayerTable[i].Active || IsAlliedWith(i, player)) continue;
            // A lead of -0.1 over one opponent adds 5 to yes for lengthening, but 50 to no for
            // shortening.
            float lead = GetPowerBalance(player, i, true, nukes ? 1 : 0) - 0.5f;
            ((lead < 0) == lengthens ? weights.yes : weights.no) += scale * std::fabs(lead);
        }
        if (lengthens) return;
        // Shortening gets 500 against it until the map's peace timer has run out, and 50 in favour
        // afterwards. Without a map it is not early.
        bool early = CurrentMap && GetCurrentWorld()->tick < CurrentMap->PeaceTimer;
        (early ? weights.no : weights.yes) += early ? 500 : 50;
    }

    Weights Weigh() const {
        Weights weights;
        switch (vote.type) {
            case VoteExpelMember:
                Expulsion(weights);
                break;
            case VoteAdmitPartner:
                Admission(weights);
                break;
            case VoteMerger:
                Merger(weights);
                break;
            case VoteAddPolicy:
            case VoteRemovePolicy:
                Policy(weights);
                break;
            case VoteRename:
                // Against the starting 100 for no, 150 is a yes three times in five, and 5,100
                // nearly a certain one.
                weights.yes = IsNetworkGame() ? 150 : 5100;
                break;
            case VoteBanMissiles:
            case VoteReleaseMissiles:
                Missiles(weights);
                break;
            case VoteBanTechnology:
            case VoteReleaseTechnology:
                Research(weights);
                break;
            case VoteOther:
                break;
            // Types not named above are weighed as votes on peace or nuclear timers, so a new type
            // needs its own case.
            default:
                Timer(weights);
        }
        return weights;
    }
};

}  // namespace

bool TechnologyNotWanted(int player, const Technology* technology, bool& low) {
    bool wanted = false;
    low = false;
    // All entries are looked at, since a technology may be listed more than once. One positive
    // entry that is not researched yet makes it wanted; one at zero or below sets low even then. A
    // technology that isn't listed is not wanted.
    for (const TechnologyLink& entry : GetTechnologyPriorities(player)) {
        if (entry.technology != technology) continue;
        if (entry.value <= 0)
            low = true;
        else if (!IsTechnologyResearched(*technology, player))
            wanted = true;
    }
    return !wanted;
}

bool DecideComputerVote(const DiplomaticVote& vote, int player) {
    // Asked first, so a forced vote passes even in a scenario or while computer players decline
    // everything.
    if (vote.forced || CurrentDiplomacyOverride == ComputersAcceptAll) return true;
    if (CurrentDiplomacyOverride == ComputersDeclineAll || (CurrentMap && CurrentMap->ScenarioInfo)) return false;
    const Weights weights = Voter{vote, player}.Weigh();
    // Where all players must agree chance is left out: the heavier side wins and a tie is a no.
    // Otherwise 300 for yes against 100 for no agrees three times in four.
    if (!IsAllianceVote(vote.type) && (!CurrentMap || CurrentMap->GenevaRequiresConsensus))
        return weights.yes > weights.no;
    return RandomUnitFloat() * (weights.yes + weights.no) < weights.yes;
}

void LetComputerPlayersVote(DiplomaticVote& vote, bool now) {
    if (CurrentDiplomacyOverride == DiplomacyFrozen || vote.type == VoteOther) return;
    for (int i = 0; i < PlayerCount; i++) {
        if (!PlayerTable[i].Active || !PlayerTable[i].AI || vote.HasAnswered(i)) continue;
        if (IsAllianceVote(vote.type) && GetAllianceIndex(i) != vote.alliance) continue;
        // Each call gives a player about one chance in 150 to answer, unless the answer is wanted
        // now.
        if (!now && RandomShort() % 150 != 11) continue;  // they take their time
        auto refusal = std::ranges::find_if(refusals, [&](const Refusal& entry) { return entry.IsAbout(vote, i); });
        bool agrees = false;
        if (refusal != refusals.end())
            refusal->countdown = RollMemory();
        else if (DecideComputerVote(vote, i))
            agrees = true;
        else
            refusals.push_back({vote.type, vote.subject, vote.alliance, vote.proposer, i, RollMemory()});
        vote.Cast(i, agrees);
        HeadWorldScope inHeadWorld;
        Tell(VoteAnswer{vote.id, i, agrees});
    }
}

void AgeComputerVoteMemory() {
    // Counts down inside the test, which works because each entry is tested exactly once.
    std::erase_if(refusals, [](Refusal& entry) { return --entry.countdown <= 0; });
}
void ClearComputerVoteMemory() { refusals.clear(); }
