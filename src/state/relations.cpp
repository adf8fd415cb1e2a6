/*
 * Works out how players stand to each other from the Relations of the calling thread's world, and
 * adds what the computer players have in mind from PlayerTable. The pair tests go through
 * RelationTo, which takes any index; the relation masks go through PlayersWithRelation, which
 * indexes the world directly and so needs a valid player. Rights among allies join a relation with
 * a policy of the other one's alliance. HoldAttackers keeps a copy of the attackers, which
 * GetAttackers gives to the head world in place of the live sets.
 */
#include "state/relations.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "core/threads/world_slot.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/world_state.h"

namespace {

// The limit is MaxPlayers and not PlayerCount, so slots that take no part still have a relation
// here, while the masks leave them out.
bool AreTwoPlayers(int player, int other) {
    return player >= 0 && other >= 0 && player < MaxPlayers && other < MaxPlayers && player != other;
}

// The relation to another player; a permanent alliance for the player itself and where one of them is nobody.
int RelationTo(int player, int other) {
    return AreTwoPlayers(player, other) ? GetCurrentWorld()->players[player].Relations[other] : RelationAlliance;
}

template <class Test>
PlayerSet PlayersWithRelation(int player, Test&& test) {
    const auto& relations = GetCurrentWorld()->players[player].Relations;
    return PlayersWhere([&](int other) { return test(relations[other]); });
}

constexpr int64_t NoWar = std::numeric_limits<int64_t>::max();

// When the war between two players began; NoWar for partners, 0 in other times of peace.
int64_t GetWarStart(int player, int other) {
    int64_t since = GetCurrentWorld()->players[player].PartnershipFrom[other];
    // The beginning of a war is stored negated: -1200 means tick 1200, so at tick 5000 the war has
    // lasted 3800. A positive value belongs to a partnership.
    if (since <= 0) return -since;
    return since == PlayerWorldState::NoPartnership ? 0 : NoWar;
}

bool HasAllianceRight(int player, int other, int policy) {
    // RelationTo makes nobody an ally, but AllianceHasPolicy refuses an index of -1, so nobody
    // grants a player no right.
    return player == other || (IsAlliedWith(player, other) && AllianceHasPolicy(other, policy));
}

std::optional<ByPlayer<PlayerSet>> HeldAttackers;  // as they were when the head world began its batch

// What the nation has in mind; for nobody there is nothing.
PlayerSet WishOf(int player, PlayerSet Player::*wish) {
    return IsPlayer(player) ? PlayerTable[player].*wish : PlayerSet();
}

}  // namespace

bool CanDeclareWar(int player, int other) {
    // Nobody and the player itself are ruled out here as permanent allies.
    return !IsAtWarWith(player, other) && !IsPermanentAllyOf(player, other) && !IsCeaseFireActive(player, other) &&
           !IsPeaceTimerActive();
}

// The player's own entry in Relations is read like the others and needn't say alliance, so the
// player is added here.
PlayerSet GetSideMask(int player) { return GetAllyMask(player) | PlayerSet(player); }
PlayerSet GetPermanentSideMask(int player) { return GetPermanentAllyMask(player) | PlayerSet(player); }

bool IsAtWarWith(int player, int other) {
    return AreTwoPlayers(player, other) && RelationTo(player, other) <= RelationWar;
}
bool IsAtPeaceWith(int player, int other) { return RelationTo(player, other) == RelationPeace; }
bool IsNotAlliedWith(int player, int other) { return RelationTo(player, other) <= RelationPeace; }
bool IsAlliedWith(int player, int other) { return RelationTo(player, other) >= RelationPartnership; }
bool IsPermanentAllyOf(int player, int other) { return RelationTo(player, other) >= RelationAlliance; }

PlayerSet GetEnemyMask(int player) {
    return PlayersWithRelation(player, [](int relation) { return relation <= RelationWar; });
}
// An inactive enemy whose SurrenderTick is still -1 stays in the mask.
PlayerSet GetLiveEnemyMask(int player) { return GetEnemyMask(player) - PlayersWhere(HasSurrendered); }
PlayerSet GetAllyMask(int player) {
    return PlayersWithRelation(player, [](int relation) { return relation >= RelationPartnership; });
}
PlayerSet GetPermanentAllyMask(int player) {
    return PlayersWithRelation(player, [](int relation) { return relation >= RelationAlliance; });
}
PlayerSet GetCombinedEnemyMask(int player) {
    PlayerSet enemies = GetEnemyMask(player);
    // Goes one step only, to those whose own relation to the player is a partnership or more.
    // Their enemies may include allies of the player.
    for (int i = 0; i < PlayerCount; i++)
        if (i != player && IsAlliedWith(i, player)) enemies |= GetEnemyMask(i);
    return enemies;
}
PlayerSet GetWarsToJoin(int player) {
    if (!AllianceHasPolicy(player, PolicyMutualDefence)) return {};
    // If player 0 is at war with 2, and its ally 1 with 2 and 3, only 3 remains. Permanent allies
    // are taken out in case two of them fight each other; mere partners are not.
    return (GetCombinedEnemyMask(player) & GetActivePlayerMask()) - GetEnemyMask(player) - GetPermanentSideMask(player);
}

int CountAllies(int player) { return (GetSideMask(player) & GetActivePlayerMask()).Count(); }
int CountPartners(int player) { return GetSideMask(player).Count(); }
int GetAllianceLeader(int player) {
    // The player is added after the filter, so there is an answer even when neither it nor an ally
    // is active.
    return ((GetAllyMask(player) & GetActivePlayerMask()) | PlayerSet(player)).First();
}
int GetLowestPartner(int player) { return GetSideMask(player).First(); }
int GetAllianceIndex(int player) { return GetCurrentWorld()->players[player].MyAlliance; }

bool HasActiveHumanPartner(int player) {
    return bool(GetSideMask(player) & (GetActivePlayerMask() - GetActiveAIPlayerMask()));
}
bool HasHumanPartner(int player) { return bool(GetSideMask(player) & PlayersWhere(IsHuman)); }

PlayerSet GetCeaseFirePlayers(int player) { return GetCeaseFireMask(GetCurrentWorld()->players[player]); }
bool IsWithdrawingFrom(int player, int other) {
    const WorldState& world = *GetCurrentWorld();
    return world.tick < world.players[player].ForceWithdrawTick[other];
}

bool MustGoOnPaying(int payer, int payee) {
    const WorldState& world = *GetCurrentWorld();
    const std::vector<Reparation>& debts = world.players[payer].Reparations;
    const auto debt = std::ranges::find(debts, payee, &Reparation::creditor);
    // Without an entry nothing is due. With one, the payer is bound until the renewal tick, and
    // beyond it while a cease-fire runs.
    return debt != debts.end() && (IsCeaseFireActive(payer, payee) || world.tick < debt->renewalTick);
}

int64_t GetTicksSinceWarStart(int player, int other) { return GetCurrentWorld()->tick - GetWarStart(player, other); }
int64_t GetWarDuration(int player, int other) {
    if (!IsAtWarWith(player, other)) return -1;
    int64_t ticks = GetTicksSinceWarStart(player, other);
    // In the very tick in which the war begins 0 ticks have passed, and that gives -1 too.
    return ticks > 0 ? ticks : -1;
}

bool HasAgreementWith(int player, int other, int agreementKind) {
    if (!AreTwoPlayers(player, other)) return false;
    return GetAgreementMask(GetCurrentWorld()->players[player], agreementKind).Has(other);
}
bool SeesRadarOf(int player, int other) {
    return player == other || (IsAlliedWith(player, other) && SharesRadarWith(player, other));
}
bool CanShareTechInstantlyWith(int player, int other) {
    return player == other || (CurrentMap && CurrentMap->AllowInstantTechSharing &&
                               HasAllianceRight(player, other, PolicyInstantResearchSharing));
}
bool IsMutualDefenceAlly(int player, int other) { return HasAllianceRight(player, other, PolicyMutualDefence); }
bool CanBuildOnTerritoryOf(int player, int other) {
    return player == other || (CurrentMap && CurrentMap->AllowBuildingOnAlliedTerritory &&
                               HasAllianceRight(player, other, PolicyBuildOnTerritory));
}

bool IsAttackBlockedWith(int player, int other) {
    // A block by either side is enough, and WishOf gives an empty set for an index that is no
    // player.
    return WishOf(player, &Player::BlockedAttackBitscale).Has(other) ||
           WishOf(other, &Player::BlockedAttackBitscale).Has(player);
}
bool IsPreferredEnemy(int player, int other) { return WishOf(player, &Player::PreferredEnemyBitscale).Has(other); }
PlayerSet GetAttackers(int player) {
    // Other worlds get the live set even while a copy is held.
    return InHeadWorld() && HeldAttackers ? (*HeldAttackers)[player] : PlayerTable[player].AttackersBitscale;
}
bool IsInAttackersBitscale(int player, int other) { return IsPlayer(player) && GetAttackers(player).Has(other); }

PlayerSet GetAttackableMask(int player) {
    constexpr float DoomedPollution = 0.05f;
    if (!PlayerTable[player].AI) return GetEnemyMask(player);
    float pollution = CurrentMap ? CurrentMap->GlobalPollution : 0;
    int gone = PlayerCount - CountActivePlayers();
    // The bound grows with the number of players who are out: 0.05 with none gone, 0.1 with three.
    // Above it everybody is a target, allies and the player itself included.
    if (pollution > DoomedPollution * std::sqrt(static_cast<float>(gone + 1))) return PlayerSet::Everybody;
    return GetEnemyMask(player) | GetAttackers(player);
}

void HoldAttackers(bool hold) {
    HeldAttackers.reset();
    if (!hold) return;
    HeldAttackers.emplace();
    for (int player = 0; player < PlayerCount; player++)
        (*HeldAttackers)[player] = PlayerTable[player].AttackersBitscale;
}

void AddWarStatEvent(int player, int other, WarEvent event) {
    if (!AreTwoPlayers(player, other)) return;
    WarStat& stat = PlayerTable[player].WarStats[other];
    bool atWar = IsAtWarWith(player, other);
    std::lock_guard hold(stat.lock);
    // War and the time before it have separate counters, which stop at 255 instead of wrapping to
    // 0. Only events in war set a bit of eventMask: event 3 sets the one of value 8.
    uint8_t& count = atWar ? stat.ev[event] : stat.pev[event];
    if (count < 255) count++;
    if (atWar) stat.eventMask |= 1u << event;
}
