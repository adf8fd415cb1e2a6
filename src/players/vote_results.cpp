/*
 * Turns a decided vote into its consequences. CloseVote settles the count, and in a process with a
 * head world it announces the outcome and passes a won vote to CarryOut, which changes relations,
 * offers or policies, or sends out a resolution. ApplyVoteResult is the other half: it puts a
 * resolution of all players into force in the calling thread's world, so it works on that world's
 * half of the ban flags and on its timers. What belongs to the map and not to a world, such as the
 * list of banned technologies and the extension counters, is written from one of the two worlds
 * alone.
 */
#include "players/vote_results.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "core/threads/world_slot.h"
#include "net/messages/diplomacy.h"
#include "net/messages/votes.h"
#include "players/alliance_members.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/awaited_answers.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/schedule.h"

// How a vote ends, and what a passed one does.

namespace {

void AdmitPartner(const DiplomaticVote& vote) {
    // An offer that already waits for this vote is confirmed, so that no second one is made beside
    // it. Only without one does the proposer make a new offer, with partnership on both sides.
    if (OfferRef offer = FindAwaitedOffer(vote.subject, vote.proposer))
        return SubmitOffer(*offer, ConfirmOfferByAllies);
    DiplomaticOffer offer =
        MakeOffer(vote.proposer, vote.subject, {{OfferPartnership, vote.proposer}}, {{OfferPartnership, vote.subject}});
    offer.ForcedAccept = vote.forced;
    SubmitOffer(offer, SubmitNewOffer);
}

// First the proposer's own alliance agrees, then the other one is asked. Who has left his doesn't speak for it.
void MergeInTwoSteps(const DiplomaticVote& vote) {
    const int own = GetAllianceIndex(vote.proposer);
    // Say alliance 2 votes to merge with 5. The proposer is in 2, so a vote opens in 5 with
    // subject 2, and the next check ends this call because 2 is not 5. When 5 agrees, the
    // proposer's alliance equals the subject, and a member of 5 becomes his partner. If he has
    // changed alliance meanwhile, neither step applies.
    if (own == vote.alliance && !HasOpenVote(VoteMerger, vote.subject, vote.alliance))
        StartVote(VoteMerger, vote.subject, vote.alliance, nullptr, vote.proposer, vote.forced);
    if (own != vote.subject) return;
    int member = FirstPlayerOfMask(GetAllianceMemberMask(vote.alliance));
    if (member >= 0) ChangeRelation(member, vote.proposer, RelationPartnership, 0);
}

// The head world has the policies of votes that ended a moment ago.
void ChangePolicy(const DiplomaticVote& vote, bool on) {
    const auto& alliances = headWorld->alliances;
    if (vote.alliance < 0 || vote.alliance >= static_cast<int>(alliances.size())) return;
    if (vote.subject < 0 || vote.subject >= AlliancePolicies) return;
    // One bit for each policy: with policies 5, adding policy 1 gives 7, and removing policy 2
    // gives 1. The bounds checks above keep both the index and the shift valid.
    int policies = alliances[vote.alliance].Policies, bit = 1 << vote.subject;
    RequestAllianceUpdate(vote.alliance, on ? policies | bit : policies & ~bit, nullptr);
}

void CarryOut(const DiplomaticVote& vote) {
    switch (vote.type) {
        case VoteExpelMember:
            // The member may have left while the vote ran, so membership is looked up again before
            // war is declared.
            if (!IsPeaceTimerActive() && GetAllianceIndex(vote.subject) == vote.alliance)
                ChangeRelation(vote.subject, -1, RelationWar, 0);
            return;
        case VoteAdmitPartner:
            return AdmitPartner(vote);
        case VoteMerger:
            return MergeInTwoSteps(vote);
        case VoteAddPolicy:
        case VoteRemovePolicy:
            return ChangePolicy(vote, vote.type == VoteAddPolicy);
        case VoteRename:
            return RequestAllianceUpdate(vote.alliance, 0, vote.name.c_str());
        case VoteLengthenPeace:
        case VoteShortenPeace:
        case VoteLengthenNoNukes:
        case VoteShortenNoNukes:
            // Sends ticks and not the index into VoteLengths, because ApplyVoteResult adds or
            // subtracts the value as it is.
            return TellOrAsk(VoteResolution{vote.type, GetProposedTicks(vote)});
        default:
            return TellOrAsk(VoteResolution{vote.type, vote.subject});
    }
}

// Silence is a no. Clients say so themselves, maybe too late.
void CountTheSilent(DiplomaticVote& vote) {
    for (int player = 0; player < PlayerCount; player++) {
        if (!IsActiveHuman(player) || !vote.Awaits(player)) continue;
        vote.Cast(player, false);
        const HeadWorldScope scope;
        Tell(VoteAnswer{vote.id, player, false});
    }
}

// ---- Resolutions of all players ----

void BanMissiles(int32_t subject, bool banned) {
    // A flag for each half of the world: the other world keeps its own until it applies the result
    // itself.
    auto set = [&](MissileType& type) { type.ChosenInWorld[CurrentWorldHalf()] = banned; };
    if (subject >= 0) {
        if (MissileType* type = FindMissileTypeById(subject)) set(*type);
        return;
    }
    // A negative subject is minus a category's number. The category's position in the list, not
    // its number, picks the bit: the third one gives 1 << 2, or 4. A ban by category passes over
    // types that can't be limited, while a release reaches them too.
    auto category = std::ranges::find(GenevaCategories, -subject, &WeaponCategory::number);
    if (category == GenevaCategories.end()) return;
    uint32_t bit = 1u << (category - GenevaCategories.begin());
    for (MissileType* type : MissileTypes())
        if (type->GenevaCategories & bit && (type->CanBeLimited || !banned)) set(*type);
}

// Of the calling thread's world alone, as the other one may have researched more.
void FollowBans() {
    for (int player = 0; player < PlayerCount; player++) RecomputeProjectedValues(player);
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        // Only ever lowers the values: a unit above its new limit is cut down to it, but a release
        // gives nothing back here.
        unit.power = std::min(unit.power, GetPowerForUnit(*unit.Type, unit));
        unit.RangeLeft = std::min(unit.RangeLeft, GetRangeForUnit(*unit.Type, unit));
    }
    ResetContactSchedules();  // radars may reach less far
}

// From what is shown, and from what stands behind it until it has been answered.
void DropBannedResearch() {
    WorldState& world = *GetCurrentWorld();
    const auto drop = [&] {
        // Empty entries are null and stay in the list; only technologies that are banned now are
        // taken out.
        for (PlayerWorldState& state : std::span(world.players).first(PlayerCount))
            std::erase_if(state.CurrentResearch,
                          [](const Technology* technology) { return technology && BannedInCurrentWorld(*technology); });
    };
    drop();
    const AnsweredEconomyScope answered(world);
    drop();
}

// The map keeps a list of what votes have banned.
void BanTechnology(Technology& technology) {
    const WorldHalf half = CurrentWorldHalf();
    // Remembers what was allowed before, since the ban spreads to successors and the newly banned
    // ones couldn't be told from the older ones afterwards.
    std::vector<Technology*> allowed;
    std::ranges::copy_if(Technologies.all, std::back_inserter(allowed),
                         [&](const Technology* other) { return !other->banned[half]; });
    BanWithSuccessors(technology, half);
    // Only the reference half writes to the map's list, or a technology would be entered once for
    // each world. Those without points are left out.
    if (half == WorldHalf::Reference && CurrentMap)
        for (Technology* other : allowed)
            if (other->banned[half] && other->points > 0) CurrentMap->BannedTechnologies.push_back(other);
    DropBannedResearch();
    FollowBans();
}

void ReleaseTechnology(Technology& technology) {
    const WorldHalf half = CurrentWorldHalf();
    // The release also frees prerequisites, so the map's list is then filtered by the flags
    // instead of losing just this one entry.
    UnbanWithPrerequisites(technology, half);
    if (half == WorldHalf::Reference && CurrentMap)
        std::erase_if(CurrentMap->BannedTechnologies, [](const Technology* other) { return !other->banned.reference; });
    FollowBans();
}

// A ceiling of 2^40 ticks, so that repeated extensions can't grow a timer without limit.
constexpr int64_t LongestTimer = int64_t(1) << 40;

void Lengthen(int64_t& timer, int32_t ticks) {
    int64_t now = GetCurrentWorld()->tick;
    // A timer that has run out is extended from now. At tick 1000, 3600 ticks turn a timer of 0
    // into 4600 and one of 5000 into 8600. Negative ticks count as 0.
    timer = std::min(std::max(timer, now) + std::max(ticks, 0), LongestTimer);
}
void Shorten(int64_t& timer, int32_t ticks) {
    // At tick 1000, a timer of 5000 shortened by 3600 ends at 1400. Shortened by 10800 it would
    // lie in the past and becomes 0.
    timer -= std::max(ticks, 0);
    if (timer < GetCurrentWorld()->tick) timer = 0;
}

// Counted once, though both worlds of a process apply the result.
void CountExtension(int MapSettings::*counter) {
    if (InHeadWorld()) return;
    // ListExtensions compares these counters with its limit, so counting twice would use up the
    // extensions too early.
    if (CurrentMap) (*CurrentMap.*counter)++;
    Happened.timeProlonged();
}

}  // namespace

int32_t GetProposedTicks(const DiplomaticVote& vote) {
    // Index 2 means 36000 ticks. Anything outside the table, WholeLength among it, is returned
    // unchanged as a number of ticks.
    const bool byIndex = vote.subject >= 0 && vote.subject < std::ssize(VoteLengths);
    return byIndex ? VoteLengths[vote.subject] : vote.subject;
}

OfferRef FindAwaitedOffer(int player, int other) {
    OfferRef offer = FindOfferOffering(OfferPartnership, player, other);
    return offer ? offer : FindOfferRequesting(OfferPartnership, player, other);
}

void CloseVote(DiplomaticVote& vote) {
    // Must come before Close, which replaces the deadline that HasRunOut looks at. The missing
    // answers must also be in before HasPassed counts them.
    if (headWorld && vote.HasRunOut()) {
        LetComputerPlayersVote(vote, true);  // the time to vote runs faster than they think when the game does
        CountTheSilent(vote);
    }
    vote.Close();
    if (!headWorld) {
        // Without a head world the process only answers no for its own player if he still owes an
        // answer. It works out no result of its own.
        if (!vote.ended && vote.Awaits(LocalPlayer)) CastVote(vote.id, false);
        return;
    }

    const bool passed = vote.HasPassed();
    {
        HeadWorldScope inHeadWorld;
        Tell(VoteEnds{vote.id, passed});
    }
    if (passed)
        CarryOut(vote);
    else if (vote.type == VoteAdmitPartner)
        if (OfferRef offer = FindAwaitedOffer(vote.subject, vote.proposer)) SubmitOffer(*offer, DeclineOffer);

    // Remembered whether it passed or failed, unlike the effects above.
    if (vote.type == VoteAddPolicy && vote.subject >= 0 && vote.subject < AlliancePolicies)
        RememberPolicyVote(vote, passed);
    Happened.voteConcluded(vote);
}

void ApplyVoteResult(int type, int value) {
    WorldState& world = *GetCurrentWorld();
    Technology* technology = nullptr;
    // Uids have 16 bits and 0 is none, so other values leave the pointer null and the cases below
    // then change no technology.
    if ((type == VoteBanTechnology || type == VoteReleaseTechnology) && value > 0 && value <= 0xFFFF)
        technology = FindTechnologyByUID(static_cast<uint16_t>(value), false);
    switch (type) {
        case VoteBanMissiles:
            BanMissiles(value, true);
            RollReleaseTimers(VoteReleaseMissiles, 1);
            break;
        case VoteReleaseMissiles:
            BanMissiles(value, false);
            break;
        case VoteBanTechnology:
            if (technology) BanTechnology(*technology);
            RollReleaseTimers(VoteReleaseTechnology, 1);
            break;
        case VoteReleaseTechnology:
            if (technology) ReleaseTechnology(*technology);
            break;
        case VoteLengthenPeace:
            Lengthen(world.peaceTimer, value);
            // The ban on nukes must last at least as long as peace does. Shortening peace has no
            // such step and leaves the other timer alone.
            world.noNukesTimer = std::max(world.noNukesTimer, world.peaceTimer);
            CountExtension(&MapSettings::PeaceTimerAddedNum);
            break;
        case VoteShortenPeace:
            Shorten(world.peaceTimer, value);
            break;
        case VoteLengthenNoNukes:
            Lengthen(world.noNukesTimer, value);
            CountExtension(&MapSettings::NoNukeTimerAddedNum);
            break;
        case VoteShortenNoNukes:
            Shorten(world.noNukesTimer, value);
            break;
        default:
            break;
    }
    // Reached for every type, also for one that changed nothing above.
    MarkAIStrategiesForReplan();
}
