#include "players/strike_reactions.h"

#include "players/relation_changes.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"

bool IsHostileStrikePossible(int player, int attacker) {
    return player != attacker && !IsPermanentAllyOf(player, attacker) && !IsAttackBlockedWith(player, attacker);
}

void PunishTreason(int attacker, int victim) {
    QueueRelationChange(attacker, -1, RelationWar, 0);
    Happened.allyStruck(attacker, victim);
}

void NoteBlastOnLand(int player, int attacker, const GlobePoint& place, const Unit* target) {
    if (PlayerTable[attacker].AI) ForgetLimitedAttack(attacker, player);
    if (player == attacker) return;
    const bool allied = IsAlliedWith(player, attacker);
    const bool betrayed = IsHostileStrikePossible(player, attacker) && target && target->Owner == player;
    if (allied ? !betrayed : IsInAttackersBitscale(player, attacker)) return;
    NoteAttackingPlayer(player, attacker, true, GetRegionIndexAt(place.mapX, place.mapY));
    if (allied) PunishTreason(attacker, player);
}

// A treaty outlasts what was fired before it.
void AnswerNuclearStrike(int player, int attacker, const GlobePoint& place, const Unit* target) {
    if (!PlayerTable[player].Active || !IsHostileStrikePossible(player, attacker)) return;
    if (target && target->Owner != player) return;
    bool allied = IsAlliedWith(player, attacker), atWar = IsAtWarWith(player, attacker);
    if (atWar && IsInAttackersBitscale(player, attacker)) return;
    if (allied && !target) return;
    NoteAttackingPlayer(player, attacker, true, GetRegionIndexAt(place.mapX, place.mapY));
    if (allied)
        PunishTreason(attacker, player);
    else if (!atWar && PlayerTable[player].AI && !IsCeaseFireActive(player, attacker))
        QueueRelationChange(player, attacker, RelationWar, 0);
}
