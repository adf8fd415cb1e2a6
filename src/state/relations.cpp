#include "state/relations.h"

#include <algorithm>
#include <bit>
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

bool AreTwoPlayers(int player, int other) {
    return player >= 0 && other >= 0 && player < MaxPlayers && other < MaxPlayers && player != other;
}

// The relation to another player; a permanent alliance for the player itself and where one of them is nobody.
int RelationTo(int player, int other) {
    return AreTwoPlayers(player, other) ? GetCurrentWorld()->players[player].Relations[other] : RelationAlliance;
}

template <class Test>
uint32_t MaskOfPlayers(Test&& test) {
    uint32_t mask = 0;
    for (int i = 0; i < PlayerCount; i++)
        if (test(i)) mask |= 1u << i;
    return mask;
}

template <class Test>
uint32_t MaskOfRelations(int player, Test&& test) {
    const auto& relations = GetCurrentWorld()->players[player].Relations;
    return MaskOfPlayers([&](int i) { return test(relations[i]); });
}

constexpr int64_t NoWar = std::numeric_limits<int64_t>::max();

// When the war between two players began; NoWar for partners, 0 in other times of peace.
int64_t GetWarStart(int player, int other) {
    int64_t since = GetCurrentWorld()->players[player].PartnershipFrom[other];
    if (since <= 0) return -since;
    return since == PlayerWorldState::NoPartnership ? 0 : NoWar;
}

bool HasAllianceRight(int player, int other, int policy) {
    return player == other || (IsAlliedWith(player, other) && AllianceHasPolicy(other, policy));
}

std::optional<ByPlayer<uint32_t>> HeldAttackers;  // as they were when the head world began its batch

// What the nation has in mind; for nobody there is nothing.
uint32_t WishOf(int player, uint32_t Player::*mask) {
    return player >= 0 && player < PlayerCount ? PlayerTable[player].*mask : 0;
}

}  // namespace

bool CanDeclareWar(int player, int other) {
    return !IsAtWarWith(player, other) && !IsPermanentAllyOf(player, other) && !IsCeaseFireActive(player, other) &&
           !IsPeaceTimerActive();
}

uint32_t GetSideMask(int player) { return GetAllyMask(player) | 1u << player; }

bool IsAtWarWith(int player, int other) {
    return AreTwoPlayers(player, other) && RelationTo(player, other) <= RelationWar;
}
bool IsAtPeaceWith(int player, int other) { return RelationTo(player, other) == RelationPeace; }
bool IsNotAlliedWith(int player, int other) { return RelationTo(player, other) <= RelationPeace; }
bool IsAlliedWith(int player, int other) { return RelationTo(player, other) >= RelationPartnership; }
bool IsPermanentAllyOf(int player, int other) { return RelationTo(player, other) >= RelationAlliance; }

uint32_t GetEnemyMask(int player) {
    return MaskOfRelations(player, [](int relation) { return relation <= RelationWar; });
}
uint32_t GetLiveEnemyMask(int player) {
    return GetEnemyMask(player) &
           ~MaskOfPlayers([](int i) { return !PlayerTable[i].Active && PlayerTable[i].SurrenderTick != -1; });
}
uint32_t GetAllyMask(int player) {
    return MaskOfRelations(player, [](int relation) { return relation >= RelationPartnership; });
}
uint32_t GetPermanentAllyMask(int player) {
    return MaskOfRelations(player, [](int relation) { return relation >= RelationAlliance; });
}
uint32_t GetCombinedEnemyMask(int player) {
    uint32_t mask = GetEnemyMask(player);
    for (int i = 0; i < PlayerCount; i++)
        if (i != player && IsAlliedWith(i, player)) mask |= GetEnemyMask(i);
    return mask;
}

int CountAllies(int player) { return std::popcount(GetSideMask(player) & GetActivePlayerMask()); }
int CountPartners(int player) { return std::popcount(GetSideMask(player)); }
int GetAllianceLeader(int player) {
    return std::countr_zero((GetAllyMask(player) & GetActivePlayerMask()) | 1u << player);
}
int GetLowestPartner(int player) { return std::countr_zero(GetSideMask(player)); }
int GetAllianceIndex(int player) { return GetCurrentWorld()->players[player].MyAlliance; }

bool HasActiveHumanPartner(int player) {
    return GetSideMask(player) & GetActivePlayerMask() & ~GetActiveAIPlayerMask();
}
bool HasHumanPartner(int player) {
    return GetSideMask(player) & MaskOfPlayers([](int i) { return !PlayerTable[i].AI; });
}

uint32_t GetCeaseFirePlayers(int player) { return GetCeaseFireMask(GetCurrentWorld()->players[player]); }
bool IsWithdrawingFrom(int player, int other) {
    const WorldState& world = *GetCurrentWorld();
    return world.tick < world.players[player].ForceWithdrawTick[other];
}

int64_t GetTicksSinceWarStart(int player, int other) { return GetCurrentWorld()->tick - GetWarStart(player, other); }
int64_t GetWarDuration(int player, int other) {
    if (!IsAtWarWith(player, other)) return -1;
    int64_t ticks = GetTicksSinceWarStart(player, other);
    return ticks > 0 ? ticks : -1;
}

bool HasAgreementWith(int player, int other, int agreementKind) {
    if (!AreTwoPlayers(player, other)) return false;
    return GetAgreementMask(GetCurrentWorld()->players[player], agreementKind) >> other & 1;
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
    if (other < 0 || other >= PlayerCount) return false;
    return (WishOf(player, &Player::BlockedAttackBitscale) >> other & 1) ||
           (PlayerTable[other].BlockedAttackBitscale >> player & 1);
}
bool IsPreferredEnemy(int player, int other) { return WishOf(player, &Player::PreferredEnemyBitscale) >> other & 1; }
uint32_t GetAttackers(int player) {
    return InHeadWorld() && HeldAttackers ? (*HeldAttackers)[player] : PlayerTable[player].AttackersBitscale;
}
bool IsInAttackersBitscale(int player, int other) { return IsPlayer(player) && GetAttackers(player) >> other & 1; }

uint32_t GetAttackableMask(int player) {
    constexpr uint32_t Everybody = 0xFFFF;
    constexpr float DoomedPollution = 0.05f;
    if (!PlayerTable[player].AI) return GetEnemyMask(player);
    float pollution = CurrentMap ? CurrentMap->GlobalPollution : 0;
    int gone = PlayerCount - CountActivePlayers();
    if (pollution > DoomedPollution * std::sqrt(static_cast<float>(gone + 1))) return Everybody;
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
    uint8_t& count = atWar ? stat.ev[event] : stat.pev[event];
    if (count < 255) count++;
    if (atWar) stat.eventMask |= 1u << event;
}
