#include "ai/strategy/votes.h"

#include <bit>

#include "ai/diplomacy/computer_votes.h"
#include "ai/plans/missile_counts.h"
#include "ai/steps.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "net/messages/diplomacy.h"
#include "net/messages/votes.h"
#include "players/economy/economy.h"
#include "rules/missiles/missile_type.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

bool OneIn(int chances) { return RandomBelow(chances) == 0; }

int PickPlayer(PlayerSet players) {
    return players ? *std::ranges::next(players.begin(), RandomBelow(players.Count())) : -1;
}

int64_t SumScores(PlayerSet players) {
    int64_t sum = 0;
    for (int player : players) sum += GetConquestScore(player);
    return sum;
}

// ---- Partners ----

bool ProposeAlliance(int player, int other, bool forced) {
    if (AIVoting[player].alliance[other].ticks > 0) return false;
    if (HasPendingPartnershipRequest(player) || HasPendingPartnershipRequest(other)) return false;
    for (int member : GetSideMask(other)) RollAllianceVoteTimer(player, member);
    const bool otherHasAllies = CountAllies(other) > 1;
    if (CountAllies(player) > 1) {
        StartVoteIfNone(otherHasAllies ? VoteMerger : VoteAdmitPartner, GetAllianceIndex(player),
                        otherHasAllies ? GetAllianceIndex(other) : other, player, forced);
        return true;
    }
    DiplomaticOffer offer = MakeOffer(player, other, {{OfferPartnership, player}}, {{OfferPartnership, other}});
    offer.ForcedAccept = forced;
    offer.RequiresConfirmationFromAllies = otherHasAllies;
    SubmitOffer(offer, SubmitNewOffer);
    return true;
}

bool ProposeAllianceAgainst(const AIStrategy& strategy, int enemy) {
    constexpr int LargeAlliance = 3;
    const int player = strategy.player;
    if (HasPendingPartnershipRequest(player)) return false;
    const PlayerSet asked = PlayersWhere([&](int other) { return AIVoting[player].alliance[other].ticks >= 1; });
    const PlayerSet possible =
        GetActivePlayerMask() - GetCombinedEnemyMask(player) - GetSideMask(enemy) - PlayerSet(player) - asked;
    const PlayerSet unfit = PlayersWhere([](int other) {
        return IsDominating(other) ||
               (CountPartners(other) >= LargeAlliance && (!PlayerTable[other].AI || HasHumanPartner(other)));
    });
    const PlayerSet fitting =
        possible - NationOf(strategy).AttackersBitscale - NationOf(strategy).PreferredEnemyBitscale - unfit;
    const int partner = PickPlayer(fitting ? fitting : possible);
    return partner >= 0 && ProposeAlliance(player, partner, false);
}

// A player who stands alone against an alliance looks for help.
bool SeekPartner(const AIStrategy& strategy) {
    const PlayerSet enemies = (NationOf(strategy).PreferredEnemyBitscale | NationOf(strategy).AttackersBitscale) &
                              (GetActivePlayerMask() - PlayerSet(strategy.player));
    if (!enemies || CountAllies(strategy.player) > 1) return false;
    const int strongest = std::ranges::max(enemies, {}, CountAllies);
    return CountAllies(strongest) > 1 && OneIn(25) && ProposeAllianceAgainst(strategy, strongest);
}

// ---- Policies ----

// What all members share by agreements of their own needs no vote.
bool IsSharedByAll(PlayerSet members, int policy) {
    for (int member : members)
        if (members - PlayerSet(member) - GetAgreementMask(StateOf(member), policy)) return false;
    return true;
}

bool MayProposePolicy(int player, int policy) {
    return CanBePutToVote(VoteAddPolicy, policy, player) && AIVoting[player].policy[policy].ticks < 1 &&
           !IsSharedByAll(GetSideMask(player), policy);
}

void StartAIPolicyVote(int player, int policy) {
    if (!StartVoteIfNone(VoteAddPolicy, GetAllianceIndex(player), policy, player, true)) return;
    for (int member : GetSideMask(player)) RollPolicyVoteTimer(member, HasActiveHumanPartner(player), policy);
}

void ProposePolicies(const AIStrategy& strategy) {
    const int player = strategy.player;
    auto othersHave = [&](int policy) {
        return bool((GetActivePlayerMask() - GetSideMask(player)) &
                    PlayersWhere([&](int i) { return AllianceHasPolicy(i, policy); }));
    };
    const struct {
        AlliancePolicy policy;
        bool wanted;
        int chances;
    } proposals[] = {
        {PolicyRadarData, true, 100},
        {PolicyNuclearAssets, strategy.definition->WantShareNuclear, 200},
        {PolicyInstantResearchSharing, othersHave(PolicyInstantResearchSharing), 200},
        {PolicyMutualDefence, othersHave(PolicyMutualDefence), 200},
        {PolicyConstruction, true, 200},
        {PolicyScience, true, 200},
        {PolicyEspionage, true, 200},
    };
    for (const auto& [policy, wanted, chances] : proposals)
        if (wanted && MayProposePolicy(player, policy) && OneIn(chances)) StartAIPolicyVote(player, policy);
}

void TendAlliances() {
    for (int index : GetActiveAIPlayerMask()) {
        const Player& player = PlayerTable[index];
        const AIStrategy* strategy = GetStrategy(index);
        if (!strategy || player.AIDiplomacySuspended || player.Suspended || strategy->job.countdown > 0) continue;
        if (SeekPartner(*strategy)) return;
        if (CountAllies(index) > 1) ProposePolicies(*strategy);
    }
}

// ---- Coalitions ----

void OpposeRunawayLeader() {
    constexpr int Period = 600;
    if (!IsTickPhase(Period, 0) || CurrentMap->GlobalPollution >= 0.25f || IsPeaceTimerActive()) return;
    const PlayerSet active = GetActivePlayerMask();
    if (!active) return;
    const int leader = std::ranges::max(active, {}, GetConquestScore);
    if (!IsTooStrongForPartners(leader)) return;
    if (CountAllies(leader) > 1 && !(GetPermanentAllyMask(leader) - PlayerSet(leader)))
        ChangeRelation(leader, -1, RelationWar, 0);
    else
        FormCoalitionAgainst(leader);
}

// Those with a grievance and their allies, and as many others as it takes to match the leader.
PlayerSet GatherOpposition(int leader) {
    PlayerSet aggrieved = CurrentMap->PlayerNeighbourMasks[leader] | GetEnemyMask(leader);
    for (const auto& region : CurrentMap->Regions)
        if (region->Owner == leader) aggrieved.Add(region->OriginalOwner);
    const PlayerSet eligible = PlayerSet::Everybody - GetSideMask(leader) - PlayersWhere(IsDominating);
    PlayerSet opposition;
    for (int player : (aggrieved & eligible & GetActiveAIPlayerMask())) opposition |= GetSideMask(player) & eligible;
    while (SumScores(opposition) < GetConquestScore(leader)) {
        int recruit = PickPlayer(GetActiveAIPlayerMask() & (eligible - opposition));
        if (recruit < 0) break;
        opposition.Add(recruit);
    }
    return opposition;
}

bool MayProposeRelease(int player, VoteType type) { return AIVoting[player].geneva[type].ticks < 1; }

void ProposeRelease(int player, VoteType type, int32_t subject) {
    if (StartVoteIfNone(type, -1, subject, player, false)) RollReleaseTimer(player, type);
}

// A category that several of the weapons belong to, else the most numerous weapon.
int32_t ChooseWeaponsToRelease(const MissileList& banned) {
    uint32_t seen = 0;
    for (const MissileLoadEntry& entry : banned) {
        const uint32_t categories = entry.type->GenevaCategories;
        if (categories & seen) return -GenevaCategories[std::countr_zero(categories)].number;
        seen |= categories;
    }
    return std::ranges::max(banned, {}, &MissileLoadEntry::Count).type->Id;
}

}  // namespace

void ResetAIGlobals() {
    AIVoting = {};
    UseIntermediatePointForInvasion = false;
}

void CountDownVotingTimers() {
    auto countDown = [](auto&& timers) {
        for (VotingTimer& timer : timers)
            if (timer.ticks > INT32_MIN) timer.ticks--;
    };
    for (VotingTimers& timers : AIVoting) {
        countDown(timers.alliance);
        countDown(timers.policy);
        countDown(std::span(timers.geneva).subspan(VoteBanMissiles));
    }
}

void RunAIAllianceDecisions() {
    constexpr float TooFoulForTreaties = 0.05f;
    if (!CurrentMap->AllowAlliances) return;
    if (CurrentMap->GlobalPollution < TooFoulForTreaties) TendAlliances();
    OpposeRunawayLeader();
}

bool IsTooStrongForPartners(int player) {
    constexpr int NormalDifficulty = 2;
    const MapStruct& map = *CurrentMap;
    return !map.ScenarioInfo && GetGameDifficulty() > NormalDifficulty && map.ScoringMode == ScoringConquest &&
           map.AggressiveAISettings && GetConquestLead(player) >= RunawayLead;
}

void FormCoalitionAgainst(int leader) {
    for (PlayerSet left = GatherOpposition(leader); left;) {
        const int first = left.First();
        const PlayerSet opposed =
            PlayersWhere([&](int other) { return bool(GetCombinedEnemyMask(other) & GetSideMask(first)); });
        const PlayerSet others = left - PlayerSet(first) - GetCombinedEnemyMask(first) - opposed;
        const PlayerSet group = others | PlayerSet(first), speakers = group & GetActiveAIPlayerMask();
        left -= group;
        if (!others || !speakers) continue;
        // People come in as somebody's allies and propose nothing by themselves.
        const int speaker = speakers.First();
        const PlayerSet invited = group - GetSideMask(speaker);
        for (int other : invited) ProposeAlliance(speaker, other, true);
        if (invited) continue;
        for (int policy : {PolicyRadarData, PolicyInstantResearchSharing, PolicyMutualDefence, PolicyConstruction,
                           PolicyScience, PolicyEspionage})
            if (MayProposePolicy(speaker, policy)) StartAIPolicyVote(speaker, policy);
    }
}

void JoinAlliesInWar() {
    if (!headWorld || !ClaimHeadWorld()) return;
    const HeadWorldScope scope;  // it has the wars that the last frames declared
    for (int player : GetActivePlayerMask())
        for (int enemy : GetWarsToJoin(player) - GetCeaseFirePlayers(player))
            ChangeRelation(player, enemy, RelationWar, 0);
}

void ProposeTechnologyVote(const AIStrategy& strategy) {
    if (!MayProposeRelease(strategy.player, VoteReleaseTechnology)) return;
    const std::vector<int32_t> banned = ListVoteSubjects(VoteReleaseTechnology, strategy.player);
    const AIStrategyDef& definition = *strategy.definition;
    const AITechLists &nuclear = definition.NuclearTechList, &invasion = definition.InvasionTechList;
    for (const AITechList* list :
         {&nuclear.MinRequired, &invasion.MinRequired, &definition.DomesticRequiredTechs, &nuclear.Target,
          &invasion.Target, &definition.DomesticOptionalTechs, &nuclear.Optional, &invasion.Optional})
        for (const AITechRequirement& entry : *list)
            if (IsListed(banned, entry.technology->uid))
                return ProposeRelease(strategy.player, VoteReleaseTechnology, entry.technology->uid);
}

void ProposeWeaponVote(const AIStrategy& strategy) {
    constexpr int FewWeapons = 10;
    const int player = strategy.player;
    if (!MayProposeRelease(player, VoteReleaseMissiles) || CountPlayerMissilesSelected(player) <= FewWeapons) return;
    ProposeRelease(player, VoteReleaseMissiles, ChooseWeaponsToRelease(TallyPlayerMissilesSelected(player)));
}
