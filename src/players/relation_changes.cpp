#include "players/relation_changes.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/messages/diplomacy.h"
#include "players/alliance_members.h"
#include "players/forces.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/war_stat.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"

// The changes run once in each world; what lies outside the worlds follows one of them alone.

namespace {

struct QueuedChange {
    int player, other, relation, parameter;
};
ByWorld<std::vector<QueuedChange>> queuedChanges;

struct Pair {
    int first, second;

    template <class T>
    void Set(ByPlayer<T> PlayerWorldState::*field, T value) const {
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

// Forces that must leave the other's territory learn of it at once.
void BeginCeaseFire(const Pair& pair, int64_t ticks) {
    pair.Set(&PlayerWorldState::CeaseFire, GetCurrentWorld()->tick + ticks);
    pair.BothWays([](int player, int) { StateOf(player).blockedRecheckTick = 0; });
}

void PardonEarlierShots(int player, int other) {
    PardonFlights(
        [=](int owner, const UnitOrder& flight) { return owner == player && GetStruckPlayer(flight) == other; });
}

void EndWarBetween(const Pair& pair, int duration) {
    pair.BothWays(ApplyPeaceToForces);
    int shortest = CurrentMap ? static_cast<int>(CurrentMap->CeasefireTimeout) : 0;
    BeginCeaseFire(pair, std::max(duration, shortest));
    if (InHeadWorld()) PostRelationEvent(ScriptEventCeaseFire, pair.first, pair.second);
}

void BeginPartnership(const Pair& pair) {
    const WorldState& world = *GetCurrentWorld();
    pair.Set(&PlayerWorldState::PartnershipFrom, world.tick + 1);
    if (world.isHead) {
        PostRelationEvent(ScriptEventAllianceFormed, pair.first, pair.second);
        return;
    }
    Happened.partnershipBegan(pair.first, pair.second);
}

// Allies of an ally are allies. These pairs only follow: but for the end of their wars nothing happens for them.
void ExtendToAlliesOfAllies() {
    auto relation = [](int player, int other) { return StateOf(player).Relations[other]; };
    auto raise = [&](const Pair& pair, int level) {
        const int before = relation(pair.first, pair.second);
        pair.Set(&PlayerWorldState::Relations, level);
        if (before == RelationWar) pair.BothWays(ApplyPeaceToForces);
        if (before == RelationPeace) pair.BothWays(CallOffAttacks);
        if (before < RelationPartnership) pair.BothWays(PardonEarlierShots);
    };
    for (int i = 0; i < PlayerCount; i++)
        for (int j = 0; j < PlayerCount; j++)
            for (int k = 0; k < PlayerCount; k++) {
                if (i == j || i == k || j == k) continue;
                for (int level : {RelationPartnership, RelationAlliance})
                    if (relation(j, i) >= level && relation(k, i) >= level && relation(j, k) < level)
                        raise({j, k}, level);
            }
}

void BreakPartnership(const Pair& pair, bool tiedGoWithSecond) {
    if (!InHeadWorld()) Happened.partnershipBroken(pair.first, pair.second);

    const auto [side, otherSide] = PartSides(pair.first, pair.second, tiedGoWithSecond);
    for (int i : side)
        for (int j : otherSide) {
            if (!IsAlliedWith(i, j)) continue;
            const bool isLeaver = tiedGoWithSecond && i == pair.first;
            if (!InHeadWorld() && !isLeaver) Happened.partnersTornApart(i, j);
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
        OnRelationChanged(player, other);
    });
}

}  // namespace

std::pair<PlayerSet, PlayerSet> PartSides(int player, int other, bool tiedGoWithOther) {
    PlayerSet side(player), otherSide(other);
    bool nextTiedToPlayer = player > other;
    for (int i = 0; i < PlayerCount; i++) {
        if (i == player || i == other) continue;
        int toPlayer = StateOf(i).Relations[player], toOther = StateOf(i).Relations[other];
        if (std::max(toPlayer, toOther) < RelationPartnership) continue;
        bool withPlayer = toOther < toPlayer;
        if (toPlayer == toOther && !tiedGoWithOther) {
            withPlayer = nextTiedToPlayer;
            nextTiedToPlayer = !nextTiedToPlayer;
        }
        (withPlayer ? side : otherSide).Add(i);
    }
    return {side, otherSide};
}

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
        if (before == RelationPeace) pair.BothWays(CallOffAttacks);
        if (before < RelationPartnership) {
            pair.BothWays(PardonEarlierShots);
            JoinAlliances(player, other);
        }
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
    const int64_t shortest = CurrentMap ? static_cast<int>(CurrentMap->PeaceTreatyTimeout) : 0;
    const int64_t left = StateOf(player).CeaseFire[other] - GetCurrentWorld()->tick;
    BeginCeaseFire({player, other}, std::max({int64_t{duration}, shortest, left}));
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
    DropFromAlliance(player);
    CallOffStrikesOnCities(player);
    loser.Score = -2000;
    loser.ScoreExtra = 0;
    if (loser.SurrenderTick != -1) return;
    loser.SurrenderTick = UITick + 240;
    Happened.sideSurrendered(player);
}

// Who is at war already asks for none: there may be peace by the time that the request is answered.
void QueueRelationChange(int player, int other, int relation, int parameter) {
    if (relation == RelationWar && other >= 0 && IsAtWarWith(player, other)) return;
    std::vector<QueuedChange>& changes = queuedChanges[CurrentWorldHalf()];
    for (QueuedChange& queued : changes) {
        bool samePair =
            (queued.player == player && queued.other == other) || (queued.player == other && queued.other == player);
        if (samePair && queued.relation == relation) {
            queued.parameter = parameter;
            return;
        }
    }
    changes.push_back({player, other, relation, parameter});
}

void DiscardQueuedRelationChanges() { queuedChanges = {}; }

void ApplyQueuedRelationChanges() {
    for (const QueuedChange& change : std::exchange(queuedChanges[CurrentWorldHalf()], {})) {
        if (!headWorld || HasSurrendered(change.player) || HasSurrendered(change.other)) continue;
        // A request would be the player's own, of which nobody needs to tell him.
        WhenHeadWorldRests([change] {
            const HeadWorldScope scope;
            const int parameter = change.relation == RelationWar ? AnswersAttack : change.parameter;
            ChangeRelation(change.player, change.other, change.relation, parameter);
        });
    }
}
