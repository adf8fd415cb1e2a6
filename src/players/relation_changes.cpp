#include <algorithm>

#include "ai/ai_strategy.h"
#include "ai/strategy_record.h"
#include "core/world_slot.h"
#include "menus/tutorial.h"
#include "online/achievements.h"
#include "players/alliances.h"
#include "players/forces.h"
#include "players/player.h"
#include "players/relations.h"
#include "players/war_stat.h"
#include "script/script_events.h"
#include "session/player_world_state.h"
#include "session/world_state.h"
#include "ui/ui_clock.h"
#include "world/map_struct.h"

// The changes run once in each world; what lies outside the worlds follows one of them alone.

namespace {

constexpr int AchievementAlliedSince = 2, AchievementAlliedPlayers = 56;

PlayerWorldState& StateOf(int player) { return GetCurrentWorld()->players[player]; }

struct Pair {
    int first, second;

    template <class T>
    void Set(std::array<T, MaxPlayers> PlayerWorldState::*field, T value) const {
        (StateOf(first).*field)[second] = value;
        (StateOf(second).*field)[first] = value;
    }
    template <class Action>
    void BothWays(Action&& action) const {
        action(first, second);
        action(second, first);
    }
};

bool CanChangeRelation(int player, int other) {
    return player >= 0 && other >= 0 && player < PlayerCount && other < PlayerCount && player != other;
}

void EndWarBetween(const Pair& pair, int duration) {
    pair.BothWays(ApplyPeaceToForces);
    const WorldState& world = *GetCurrentWorld();
    int shortest = CurrentMap ? static_cast<int>(CurrentMap->CeasefireTimeout) : 0;
    pair.Set(&PlayerWorldState::CeaseFire, world.tick + std::max(duration, shortest));
    if (world.isHead) PostRelationEvent(ScriptEventCeaseFire, pair.first, pair.second);
}

void BeginPartnership(const Pair& pair) {
    const WorldState& world = *GetCurrentWorld();
    pair.Set(&PlayerWorldState::PartnershipFrom, world.tick + 1);
    if (world.isHead) {
        PostRelationEvent(ScriptEventAllianceFormed, pair.first, pair.second);
        return;
    }
    pair.BothWays([&](int player, int other) {
        if (player != LocalPlayer) return;
        RaiseTutorialEvent("ALLIANCE FORMED", other);
        InitAchievementProgress(AchievementAlliedSince, world.tick);
    });
    SetAchievementProgress(AchievementAlliedPlayers,
                           GetAchievementValue(AchievementAlliedPlayers) | 1 << pair.first | 1 << pair.second);
}

// Allies of an ally are allies. These pairs only follow: nothing else happens for them.
void ExtendToAlliesOfAllies() {
    auto relation = [](int player, int other) { return StateOf(player).Relations[other]; };
    for (int i = 0; i < PlayerCount; i++)
        for (int j = 0; j < PlayerCount; j++)
            for (int k = 0; k < PlayerCount; k++) {
                if (i == j || i == k || j == k) continue;
                for (int level : {RelationPartnership, RelationAlliance})
                    if (relation(j, i) >= level && relation(k, i) >= level && relation(j, k) < level)
                        Pair{j, k}.Set(&PlayerWorldState::Relations, level);
            }
}

void BreakPartnership(const Pair& pair, bool tiedGoWithSecond) {
    if (!GetCurrentWorld()->isHead && (pair.first == LocalPlayer || pair.second == LocalPlayer))
        ClearAchievementProgress(AchievementAlliedSince);

    uint32_t side = 1u << pair.first, otherSide = 1u << pair.second;
    bool nextTiedToFirst = pair.first > pair.second;
    for (int i = 0; i < PlayerCount; i++) {
        if (i == pair.first || i == pair.second) continue;
        int toFirst = StateOf(i).Relations[pair.first], toSecond = StateOf(i).Relations[pair.second];
        if (std::max(toFirst, toSecond) < RelationPartnership) continue;
        bool withFirst = toSecond < toFirst;
        if (toFirst == toSecond && !tiedGoWithSecond) {
            withFirst = nextTiedToFirst;
            nextTiedToFirst = !nextTiedToFirst;
        }
        (withFirst ? side : otherSide) |= 1u << i;
    }
    for (int i = 0; i < PlayerCount; i++)
        for (int j = 0; j < PlayerCount; j++) {
            if (!(side >> i & 1) || !(otherSide >> j & 1) || !IsAlliedWith(i, j)) continue;
            Pair{i, j}.Set<int32_t>(&PlayerWorldState::Relations, RelationPeace);
            Pair{i, j}.BothWays([](int player, int other) { ClearAgreementsWith(StateOf(player), other); });
        }
    RegroupAlliancesAfterSplit(side, otherSide, pair.first, pair.second);
}

void BeginWarBetween(const Pair& pair) {
    const WorldState& world = *GetCurrentWorld();
    pair.Set(&PlayerWorldState::PartnershipFrom, -world.tick);
    pair.BothWays([](int player, int other) { SetReparation(StateOf(player), other, 0); });
    pair.BothWays([](int player, int other) {
        if (!AllianceHasPolicy(player, PolicyMutualDefence)) return;
        for (int i = 0; i < PlayerCount; i++)
            if (IsAlliedWith(i, player) && !IsCeaseFireActive(i, other)) SetRelation(i, other, RelationWar, 0, false);
    });
    if (world.isHead) {
        PostRelationEvent(ScriptEventWarStarted, pair.first, pair.second);
        return;
    }
    pair.BothWays([](int player, int other) {
        BeginWar(player, other);
        if (AIStrategy* strategy = GetStrategy(player)) OnRelationChanged(*strategy, other);
    });
}

}  // namespace

void SetRelation(int player, int other, int relation, int duration, bool tiedGoWithOther) {
    if (!CanChangeRelation(player, other) || relation < RelationWar || relation > RelationAlliance) return;
    const Pair pair{player, other};
    const int before = StateOf(player).Relations[other];
    if (before == relation || before >= RelationAlliance) return;
    pair.Set(&PlayerWorldState::Relations, relation);

    if (before == RelationWar)
        EndWarBetween(pair, duration);
    else if (relation == RelationWar || relation == RelationAlliance)
        pair.Set<int64_t>(&PlayerWorldState::CeaseFire, 0);

    if (relation == RelationPartnership) BeginPartnership(pair);
    if (relation >= RelationPartnership) {
        if (before < RelationPartnership) JoinAlliances(player, other);
        ExtendToAlliesOfAllies();
        if (relation == RelationAlliance) pair.Set(&PlayerWorldState::PartnershipFrom, PlayerWorldState::NoPartnership);
        return;
    }

    if (before >= RelationPartnership) BreakPartnership(pair, tiedGoWithOther);
    pair.BothWays([](int one, int two) { ClearAgreementsWith(StateOf(one), two); });
    if (relation == RelationWar)
        BeginWarBetween(pair);
    else
        pair.Set(&PlayerWorldState::PartnershipFrom, PlayerWorldState::NoPartnership);
}

void ExtendCeaseFire(int player, int other, int duration) {
    if (!CanChangeRelation(player, other)) return;
    int relation = StateOf(player).Relations[other];
    if (relation != RelationPeace && relation != RelationPartnership) return;
    int shortest = CurrentMap ? static_cast<int>(CurrentMap->PeaceTreatyTimeout) : 0;
    Pair{player, other}.Set(&PlayerWorldState::CeaseFire, GetCurrentWorld()->tick + std::max(duration, shortest));
}

void OrderWithdrawal(int player, int other) {
    if (!CanChangeRelation(player, other)) return;
    StateOf(player).ForceWithdrawTick[other] = GetCurrentWorld()->tick + 60;
    StateOf(player).blockedRecheckTick = 0;
}

void LeaveAlliance(int player) {
    // One break is enough: whoever is as close to the other members stays with them.
    for (int i = 0; i < PlayerCount; i++)
        if (i != player && IsAlliedWith(i, player) && !IsPermanentAllyOf(i, player))
            return SetRelation(player, i, RelationPeace, 0, true);
}

void Surrender(int player) {
    Player& loser = PlayerTable[player];
    loser.Active = false;
    for (int i = 0; i < PlayerCount; i++) {
        if (!PlayerTable[i].Active) continue;
        const Pair pair{player, i};
        pair.BothWays([](int one, int two) {
            SetReparation(StateOf(one), two, 0);
            ClearWar(PlayerTable[one].WarStats[two]);
        });
        pair.Set<int32_t>(&PlayerWorldState::Relations, RelationPeace);
        pair.Set<int64_t>(&PlayerWorldState::CeaseFire, 0);
    }
    loser.Score = -2000;
    loser.ScoreExtra = 0;
    if (loser.SurrenderTick == -1) loser.SurrenderTick = UITick + 240;
}
