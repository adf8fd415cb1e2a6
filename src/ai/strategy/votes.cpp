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

namespace {

bool OneIn(int chances) { return RandomBelow(chances) == 0; }

int PickPlayer(uint32_t mask) {
    std::vector<int> players = PlayersOf(mask);
    return players.empty() ? -1 : players[RandomBelow(static_cast<int>(players.size()))];
}

int64_t SumScores(uint32_t players) {
    int64_t sum = 0;
    for (int player : PlayersOf(players)) sum += GetConquestScore(player);
    return sum;
}

// ---- Partners ----

bool ProposeAlliance(int player, int other, bool forced) {
    if (AIVoting[player].alliance[other].ticks > 0) return false;
    if (HasPendingPartnershipRequest(player) || HasPendingPartnershipRequest(other)) return false;
    for (int member : PlayersOf(GetSideMask(other))) RollAllianceVoteTimer(player, member);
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
    const uint32_t possible = GetActivePlayerMask() &
                              ~(GetCombinedEnemyMask(player) | GetSideMask(enemy) | Bit(player)) &
                              PlayersWhere([&](int other) { return AIVoting[player].alliance[other].ticks < 1; });
    const uint32_t fitting =
        possible & ~(NationOf(strategy).AttackersBitscale | NationOf(strategy).PreferredEnemyBitscale) &
        PlayersWhere([](int other) {
            return !IsDominating(other) &&
                   (CountPartners(other) < LargeAlliance || (PlayerTable[other].AI && !HasHumanPartner(other)));
        });
    const int partner = PickPlayer(fitting ? fitting : possible);
    return partner >= 0 && ProposeAlliance(player, partner, false);
}

// A player who stands alone against an alliance looks for help.
bool SeekPartner(const AIStrategy& strategy) {
    const std::vector<int> enemies =
        PlayersOf((NationOf(strategy).PreferredEnemyBitscale | NationOf(strategy).AttackersBitscale) &
                  GetActivePlayerMask() & ~Bit(strategy.player));
    if (enemies.empty() || CountAllies(strategy.player) > 1) return false;
    const int strongest = std::ranges::max(enemies, {}, CountAllies);
    return CountAllies(strongest) > 1 && OneIn(25) && ProposeAllianceAgainst(strategy, strongest);
}

// ---- Policies ----

bool MayProposePolicy(int player, int policy) {
    if (policy == PolicyInstantResearchSharing && !CurrentMap->AllowInstantTechSharing) return false;
    return !AllianceHasPolicy(player, policy) && AIVoting[player].policy[policy].ticks < 1;
}

void StartAIPolicyVote(int player, int policy) {
    const int alliance = GetAllianceIndex(player);
    if (HasOpenVote(VoteAddPolicy, alliance, policy)) return;
    for (int member : PlayersOf(GetSideMask(player)))
        RollPolicyVoteTimer(member, HasActiveHumanPartner(player), policy);
    StartVote(VoteAddPolicy, alliance, policy, "", player, true);
}

void ProposePolicies(const AIStrategy& strategy) {
    const int player = strategy.player;
    auto othersHave = [&](int policy) {
        return GetActivePlayerMask() & ~GetSideMask(player) &
               PlayersWhere([&](int i) { return AllianceHasPolicy(i, policy); });
    };
    const struct {
        AlliancePolicy policy;
        bool wanted;
        int chances;
    } proposals[] = {
        {PolicyRadarData, true, 100},
        {PolicyNuclearAssets, strategy.definition->WantShareNuclear, 200},
        {PolicyInstantResearchSharing, othersHave(PolicyInstantResearchSharing) != 0, 200},
        {PolicyMutualDefence, othersHave(PolicyMutualDefence) != 0, 200},
        {PolicyConstruction, true, 200},
        {PolicyScience, true, 200},
        {PolicyEspionage, true, 200},
    };
    for (const auto& [policy, wanted, chances] : proposals)
        if (wanted && MayProposePolicy(player, policy) && OneIn(chances)) StartAIPolicyVote(player, policy);
}

void TendAlliances() {
    for (int index : PlayersOf(GetActiveAIPlayerMask())) {
        const Player& player = PlayerTable[index];
        const AIStrategy* strategy = GetStrategy(index);
        if (!strategy || player.AIDiplomacySuspended || player.Suspended || strategy->job.countdown > 0) continue;
        if (SeekPartner(*strategy)) return;
        if (CountAllies(index) > 1) ProposePolicies(*strategy);
    }
}

// ---- Coalitions ----

// -1 for nobody.
int FindRunawayLeader() {
    const std::vector<int> active = PlayersOf(GetActivePlayerMask());
    if (active.empty()) return -1;
    const int best = std::ranges::max(active, {}, GetConquestScore);
    return GetConquestLead(best) >= RunawayLead ? best : -1;
}

void OpposeRunawayLeader() {
    constexpr int Period = 600, NormalDifficulty = 2;
    const MapStruct& map = *CurrentMap;
    if (!IsTickPhase(Period, 0) || map.ScenarioInfo || map.GlobalPollution >= 0.25f || IsPeaceTimerActive()) return;
    if (GetGameDifficulty() <= NormalDifficulty || map.ScoringMode != ScoringConquest || !map.AggressiveAISettings)
        return;
    const int leader = FindRunawayLeader();
    if (leader < 0) return;
    if (CountAllies(leader) > 1 && !(GetPermanentAllyMask(leader) & ~Bit(leader)))
        ChangeRelation(leader, -1, RelationWar, 0);
    else
        FormCoalitionAgainst(leader);
}

// Those with a grievance and their allies, and as many others as it takes to match the leader.
uint32_t GatherOpposition(int leader) {
    uint32_t aggrieved = CurrentMap->PlayerNeighbourMasks[leader] | GetEnemyMask(leader);
    for (const auto& region : CurrentMap->Regions)
        if (region->Owner == leader) aggrieved |= Bit(region->OriginalOwner);
    const uint32_t eligible = ~GetSideMask(leader) & ~PlayersWhere(IsDominating);
    uint32_t opposition = 0;
    for (int player : PlayersOf(aggrieved & eligible & GetActiveAIPlayerMask()))
        opposition |= GetSideMask(player) & eligible;
    while (SumScores(opposition) < GetConquestScore(leader)) {
        int recruit = PickPlayer(GetActiveAIPlayerMask() & eligible & ~opposition);
        if (recruit < 0) break;
        opposition |= Bit(recruit);
    }
    return opposition;
}

bool MayProposeRelease(int player, VoteType type) { return AIVoting[player].geneva[type].ticks < 1; }

void ProposeRelease(int player, VoteType type, int32_t subject) {
    if (HasOpenVoteOn(type, subject)) return;
    RollReleaseTimer(player, type);
    StartVoteIfNone(type, GetAllianceIndex(player), subject, player, false);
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

void FormCoalitionAgainst(int leader) {
    for (uint32_t left = GatherOpposition(leader); left;) {
        const int first = std::countr_zero(left);
        const uint32_t others = left & ~Bit(first) & ~GetCombinedEnemyMask(first) & PlayersWhere([&](int other) {
                                    return !(GetCombinedEnemyMask(other) & GetSideMask(first));
                                });
        const uint32_t group = others | Bit(first), speakers = group & GetActiveAIPlayerMask();
        left &= ~group;
        if (!others || !speakers) continue;
        // People come in as somebody's allies and propose nothing by themselves.
        const int speaker = std::countr_zero(speakers);
        const uint32_t invited = group & ~GetSideMask(speaker);
        for (int other : PlayersOf(invited)) ProposeAlliance(speaker, other, true);
        if (invited) continue;
        for (int policy : {PolicyRadarData, PolicyInstantResearchSharing, PolicyMutualDefence, PolicyConstruction,
                           PolicyScience, PolicyEspionage})
            if (MayProposePolicy(speaker, policy)) StartAIPolicyVote(speaker, policy);
    }
}

void JoinAlliesInWar() {
    if (!headWorld || !ClaimHeadWorld()) return;
    const HeadWorldScope scope;  // it has the wars that the last frames declared
    for (int player : PlayersOf(GetActivePlayerMask())) {
        if (!AllianceHasPolicy(player, PolicyMutualDefence)) continue;
        const uint32_t spared = GetCeaseFirePlayers(player) | GetEnemyMask(player) | GetPermanentAllyMask(player);
        for (int enemy : PlayersOf(GetCombinedEnemyMask(player) & GetActivePlayerMask() & ~spared & ~Bit(player)))
            ChangeRelation(player, enemy, RelationWar, 0);
    }
}

void ProposeTechnologyVote(const AIStrategy& strategy) {
    if (!MayProposeRelease(strategy.player, VoteReleaseTechnology)) return;
    const AIStrategyDef& definition = *strategy.definition;
    const AITechLists &nuclear = definition.NuclearTechList, &invasion = definition.InvasionTechList;
    for (const AITechList* list :
         {&nuclear.MinRequired, &invasion.MinRequired, &definition.DomesticRequiredTechs, &nuclear.Target,
          &invasion.Target, &definition.DomesticOptionalTechs, &nuclear.Optional, &invasion.Optional})
        for (const AITechRequirement& entry : *list)
            if (IsListed(CurrentMap->BannedTechnologies, entry.technology))
                return ProposeRelease(strategy.player, VoteReleaseTechnology, entry.technology->uid);
}

void ProposeWeaponVote(const AIStrategy& strategy) {
    constexpr int FewWeapons = 10;
    const int player = strategy.player;
    if (!MayProposeRelease(player, VoteReleaseMissiles) || CountPlayerMissilesSelected(player) <= FewWeapons) return;
    ProposeRelease(player, VoteReleaseMissiles, ChooseWeaponsToRelease(TallyPlayerMissilesSelected(player)));
}
