#include "players/relations.h"

#include <algorithm>

#include "core/world_slot.h"
#include "players/player.h"
#include "session/player_world_state.h"
#include "session/world_state.h"

namespace {

// The relation to another player; a permanent alliance for the player itself and where one of them is nobody.
int RelationTo(int player, int other) {
    if (player < 0 || other < 0 || player >= MaxPlayers || other >= MaxPlayers || player == other)
        return RelationAlliance;
    return GetCurrentWorld()->players[player].Relations[other];
}

bool AreTwoPlayers(int player, int other) {
    return player >= 0 && other >= 0 && player < MaxPlayers && other < MaxPlayers && player != other;
}

template <class Test>
uint32_t MaskOfRelations(int player, Test&& test) {
    const auto& relations = GetCurrentWorld()->players[player].Relations;
    uint32_t mask = 0;
    for (int i = 0; i < PlayerCount; i++)
        if (test(relations[i])) mask |= 1u << i;
    return mask;
}

}  // namespace

bool IsAtWarWith(int player, int other) {
    return AreTwoPlayers(player, other) && RelationTo(player, other) <= RelationWar;
}
bool IsNotAlliedWith(int player, int other) { return RelationTo(player, other) <= RelationPeace; }
bool IsAlliedWith(int player, int other) { return RelationTo(player, other) >= RelationPartnership; }
bool IsPermanentAllyOf(int player, int other) { return RelationTo(player, other) >= RelationAlliance; }

uint32_t GetEnemyMask(int player) {
    return MaskOfRelations(player, [](int relation) { return relation <= RelationWar; });
}
uint32_t GetAllyMask(int player) {
    return MaskOfRelations(player, [](int relation) { return relation >= RelationPartnership; });
}

int GetAllianceIndex(int player) { return GetCurrentWorld()->players[player].MyAlliance; }

bool HasAgreementWith(int player, int other, int agreementKind) {
    if (!AreTwoPlayers(player, other)) return false;
    return GetAgreementMask(GetCurrentWorld()->players[player], agreementKind) >> other & 1;
}

void OrderWithdrawal(int player, int other) {
    WorldState* world = GetCurrentWorld();
    world->players[player].ForceWithdrawTick[other] = world->tick + 60;
    world->players[player].blockedRecheckTick = 0;
}

void AddWarStatEvent(int player, int other, int kind) {
    if (!AreTwoPlayers(player, other) || kind < 0 || kind >= WarEventKinds) return;
    WarStat& stat = PlayerTable[player].WarStats[other];
    bool atWar = IsAtWarWith(player, other);
    uint8_t& count = atWar ? stat.ev[kind] : stat.pev[kind];
    if (count < 255) count++;
    if (atWar) stat.eventMask |= 1u << kind;
}
