/*
 * Works out which subjects a player may put to the vote, and gives them names. ListVoteSubjects
 * first rejects whole types that the alliance or the map rules out, then hands over to one helper
 * for each kind of subject. A subject is a bare number whose meaning depends on the type: a
 * player, an alliance, a policy, a missile type or negated category, a technology's uid, or an
 * index into VoteLengths. CanBePutToVote searches the same list, so what is offered and what is
 * accepted can't drift apart. The lists follow the calling thread's world and can change from one
 * call to the next.
 */
#include <algorithm>

#include "core/text/language.h"
#include "core/threads/world_slot.h"
#include "players/alliance_members.h"
#include "players/player_names.h"
#include "players/vote_results.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_state.h"

// What can be put to the vote, and what it is called.

namespace {

using Subjects = std::vector<int32_t>;

PlayerSet FindWhoCanBeExpelled(int proposer) {
    constexpr int LeastMembers = 3;
    if (IsPeaceTimerActive() || CountAllies(proposer) < LeastMembers) return {};
    // Permanent partners are taken out, as no vote can part them. The proposer himself is removed
    // later, in ListVoteSubjects.
    return GetSideMask(proposer) - GetPermanentSideMask(proposer);
}

// Who stands alone, and who has asked for it.
PlayerSet FindWhoCanBeAdmitted(int proposer) {
    const PlayerSet enemies = GetCombinedEnemyMask(proposer);
    return PlayersWhere([&](int player) {
        // Being an enemy rules out only those who stand alone. Someone whose partnership offer is
        // waiting is listed regardless of enemies and partners.
        return (CountPartners(player) <= 1 && !enemies.Has(player)) || FindAwaitedOffer(player, proposer);
    });
}

Subjects ListOtherAlliances(int proposer) {
    Subjects alliances;
    for (int alliance = 0; alliance < std::ssize(GetCurrentWorld()->alliances); alliance++) {
        const PlayerSet members = GetAllianceMemberMask(alliance);
        // One enemy of the proposer among the members is enough to rule out the whole alliance, as
        // are a single member and the proposer's own membership.
        if (members.Count() > 1 && !members.Has(proposer) && !(members & GetCombinedEnemyMask(proposer)))
            alliances.push_back(alliance);
    }
    return alliances;
}

Subjects ListPolicies(int proposer, bool agreedOn) {
    Subjects policies;
    for (int policy = 0; policy < AlliancePolicies; policy++) {
        if (policy == PolicyBuildOnTerritory && !CurrentMap->AllowBuildingOnAlliedTerritory) continue;
        if (policy == PolicyInstantResearchSharing && !CurrentMap->AllowInstantTechSharing) continue;
        // Policies in force are listed for removal and the others for adoption. The two that the
        // map forbids appear in neither list.
        if (AllianceHasPolicy(proposer, policy) == agreedOn) policies.push_back(policy);
    }
    return policies;
}

// Whole categories first.
Subjects ListMissiles(bool banned) {
    Subjects categories, missiles;
    uint32_t categoryBits = 0;
    for (const MissileType* missile : MissileTypes()) {
        if (missile->ChosenInWorld[CurrentWorldHalf()] != banned) continue;
        // These limits hold for bans only, so that whatever has been banned can also be released.
        if (!banned && (!missile->CanBeLimited || missile->Hidden)) continue;
        missiles.push_back(missile->Id);
        categoryBits |= missile->GenevaCategories;
    }
    // A category is offered if at least one listed missile belongs to it. Its number is negated to
    // keep it apart from missile ids, which is how BanMissiles reads it.
    for (size_t i = 0; i < GenevaCategories.size(); i++)
        if (categoryBits >> i & 1) categories.push_back(-GenevaCategories[i].number);
    categories.insert(categories.end(), missiles.begin(), missiles.end());
    return categories;
}

Subjects ListTechnologies(bool banned) {
    Subjects technologies;
    // Releases come straight from the map's list. A ban is possible only while nobody has
    // researched the technology and it can be researched at all.
    for (const Technology* technology : banned ? CurrentMap->BannedTechnologies : Technologies.all)
        if (banned || (technology->canBeResearched && !BannedInCurrentWorld(*technology) &&
                       !IsResearchedByAnyPlayer(*technology)))
            technologies.push_back(technology->uid);
    return technologies;
}

Subjects ListExtensions(int extensionsSoFar) {
    constexpr int MostExtensions = 3;
    Subjects lengths;
    // Lists indexes, not ticks. After three extensions the condition fails at once and the list
    // stays empty.
    for (int length = 0; length < std::ssize(VoteLengths) && extensionsSoFar < MostExtensions; length++)
        lengths.push_back(length);
    return lengths;
}

Subjects ListReductions(int64_t ticksLeft) {
    if (ticksLeft <= 0) return {};
    Subjects lengths{WholeLength};
    for (int length = int(std::ssize(VoteLengths)) - 1; length >= 0; length--)
        if (VoteLengths[length] < ticksLeft) lengths.push_back(length);
    return lengths;
}

}  // namespace

std::vector<int32_t> ListVoteSubjects(int type, int proposer) {
    if (IsAllianceVote(type) && !IsAllianceActive(GetVotingAlliance(type, proposer))) return {};
    if (BringsPartners(type) && !CurrentMap->AllowAlliances) return {};
    auto others = [&](PlayerSet players) {
        // Keeps only active players and never the proposer, whatever the helpers return.
        const PlayerSet active = (players & GetActivePlayerMask()) - PlayerSet(proposer);
        return Subjects(active.begin(), active.end());
    };
    switch (type) {
        case VoteExpelMember:
            return others(FindWhoCanBeExpelled(proposer));
        case VoteAdmitPartner:
            return others(FindWhoCanBeAdmitted(proposer));
        case VoteMerger:
            return ListOtherAlliances(proposer);
        case VoteAddPolicy:
        case VoteRemovePolicy:
            return ListPolicies(proposer, type == VoteRemovePolicy);
        case VoteRename:
            // A rename has no real subject; 0 merely lets CanBePutToVote find something. The new
            // name travels in the vote itself.
            return {0};
        case VoteBanMissiles:
        case VoteReleaseMissiles:
            return ListMissiles(type == VoteReleaseMissiles);
        case VoteBanTechnology:
        case VoteReleaseTechnology:
            return ListTechnologies(type == VoteReleaseTechnology);
        case VoteLengthenPeace:
            return ListExtensions(CurrentMap->PeaceTimerAddedNum);
        case VoteShortenPeace:
            return ListReductions(GetPeaceTicksLeft());
        case VoteLengthenNoNukes:
            return ListExtensions(CurrentMap->NoNukeTimerAddedNum);
        case VoteShortenNoNukes:
            // While peace also holds, 0 is passed and nothing is offered, so the ban on nukes
            // can't be cut short under a running peace.
            return ListReductions(IsOnlyNoNukesTimerActive() ? GetNoNukesTicksLeft() : 0);
        default:
            return {};
    }
}

int GetVotingAlliance(int type, int proposer) { return IsAllianceVote(type) ? GetAllianceIndex(proposer) : -1; }

bool CanBePutToVote(int type, int subject, int proposer) {
    return std::ranges::count(ListVoteSubjects(type, proposer), subject) > 0;
}

// Players are looked up without a range check and alliances only with an upper one, so the subject
// must already have passed a check such as DiplomaticVote::IsWellFormed.
std::string NameVoteSubject(int type, int32_t subject) {
    constexpr int FirstLengthText = 3227, WholeLengthText = 3234;
    switch (type) {
        case VoteExpelMember:
        case VoteAdmitPartner:
            return GetNameInTexts(PlayerTable[subject]);
        case VoteMerger: {
            const auto& alliances = GetCurrentWorld()->alliances;
            return subject < std::ssize(alliances) ? alliances[subject].name : "";
        }
        case VoteAddPolicy:
        case VoteRemovePolicy:
            return GetUIString(FirstPolicyText + subject);
        case VoteBanMissiles:
        case VoteReleaseMissiles: {
            // The category's number is also the id of its text.
            if (subject < 0) return HasUIString(-subject) ? GetUIString(-subject) : "";
            const MissileType* type = FindMissileTypeById(subject);
            // A missile that belongs to a technology goes by the technology's localized name,
            // otherwise by its own.
            return !type ? "" : type->Tech ? type->Tech->localizedName : type->Name;
        }
        case VoteBanTechnology:
        case VoteReleaseTechnology: {
            const bool isNumber = subject > 0 && subject <= 0xFFFF;
            const Technology* technology = isNumber ? FindTechnologyByUID(uint16_t(subject), false) : nullptr;
            return technology ? technology->localizedName : "";
        }
        default:
            if (subject == WholeLength) return GetUIString(WholeLengthText);
            // The texts follow the order of VoteLengths: index 2 is text 3229, and the last index,
            // 6, is 3233, right before the one for the whole length.
            return subject >= 0 && subject < std::ssize(VoteLengths) ? GetUIString(FirstLengthText + subject) : "";
    }
}
