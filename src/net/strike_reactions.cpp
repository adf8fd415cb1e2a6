/*
 * Decides how a player responds to a nuclear strike: the attacker is registered, and then either
 * punished for treason or, by a computer player, met with war. AnswerNuclearStrike is the entry
 * and uses the other two.
 */
#include "net/strike_reactions.h"

#include "ai/attack_reports.h"
#include "online/achievements.h"
#include "players/diplomacy_notices.h"
#include "players/player.h"
#include "players/relations.h"
#include "session/player_world_state.h"
#include "units/unit.h"
#include "world/map_struct.h"

bool IsHostileStrikePossible(int player, int attacker) {
    return player != attacker && !IsPermanentAllyOf(player, attacker) && !IsAttackBlockedWith(player, attacker);
}

void PunishTreason(int attacker, int victim) {
    constexpr int Traitor = 23, Betrayers = 35;
    QueueRelationChange(attacker, -1, RelationWar, 0);
    if (attacker == LocalPlayer) MarkAchievementSet(Traitor);
    // Each betrayer has a bit of his own, so attacker 3 adds 8 and a second betrayal by him
    // changes nothing.
    if (victim == LocalPlayer)
        SetAchievementProgress(Betrayers, GetAchievementValue(Betrayers) | int64_t(1) << attacker);
}

void AnswerNuclearStrike(int player, int attacker, const GlobePoint& place, const Unit* target) {
    if (!PlayerTable[player].Active || !IsHostileStrikePossible(player, attacker)) return;
    if (target && target->Owner != player) return;
    bool allied = IsAlliedWith(player, attacker), atWar = IsAtWarWith(player, attacker);
    // In a war where this attacker is already noted, there is nothing new to answer.
    if (atWar && IsInAttackersBitscale(player, attacker)) return;
    // An ally's strike counts only when it is aimed at a unit of this player.
    if (allied && !target) return;
    RegisterNuclearAttacker(player, attacker, true, GetRegionIndexAt(place.mapX, place.mapY));
    if (allied)
        PunishTreason(attacker, player);
    else if (!atWar && PlayerTable[player].AI)
        QueueRelationChange(player, attacker, RelationWar, 0);
}
