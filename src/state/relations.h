#pragma once

#include <cstdint>

#include "core/memory/player_set.h"
#include "state/alliance.h"

enum WarEvent : uint8_t;

// How players stand to each other in the calling thread's world. A player is permanently allied with itself.

bool IsAtWarWith(int player, int other);
bool IsAtPeaceWith(int player, int other);
bool IsNotAlliedWith(int player, int other);  // war or peace
bool IsAlliedWith(int player, int other);     // partnership or more
bool IsPermanentAllyOf(int player, int other);

PlayerSet GetEnemyMask(int player);
PlayerSet GetLiveEnemyMask(int player);  // without those who surrendered
PlayerSet GetAllyMask(int player);
PlayerSet GetSideMask(int player);  // the player and its allies
PlayerSet GetPermanentAllyMask(int player);
PlayerSet GetPermanentSideMask(int player);  // the player and its permanent allies
PlayerSet GetCombinedEnemyMask(int player);  // also the enemies of its allies
// Against whom its alliance binds it to go to war. A treaty puts that off.
PlayerSet GetWarsToJoin(int player);

// Each counts the player itself.
int CountAllies(int player);        // active ones
int CountPartners(int player);      // all
int GetAllianceLeader(int player);  // the first active one of the player and its allies
int GetLowestPartner(int player);   // likewise, active or not
int GetAllianceIndex(int player);   // -1 for none
bool HasActiveHumanPartner(int player);
bool HasHumanPartner(int player);

PlayerSet GetCeaseFirePlayers(int player);
bool CanDeclareWar(int player, int other);
bool IsWithdrawingFrom(int player, int other);
bool MustGoOnPaying(int payer, int payee);             // reparations
int64_t GetTicksSinceWarStart(int player, int other);  // far below 0 while they are partners
int64_t GetWarDuration(int player, int other);         // -1 unless at war

// False for the player itself.
bool HasAgreementWith(int player, int other, int agreementKind);
inline bool SharesIntelligenceWith(int player, int other) {
    return HasAgreementWith(player, other, IntelligenceAgreementKind);
}
inline bool SharesRadarWith(int player, int other) { return HasAgreementWith(player, other, RadarDataAgreementKind); }

// What an alliance makes possible. True for the player itself.
bool SeesRadarOf(int player, int other);
bool CanShareTechInstantlyWith(int player, int other);
bool IsMutualDefenceAlly(int player, int other);
bool CanBuildOnTerritoryOf(int player, int other);

// What a computer player's strategy says. False for players without one.
bool IsAttackBlockedWith(int player, int other);
bool IsPreferredEnemy(int player, int other);
PlayerSet GetAttackers(int player);  // who have attacked it
bool IsInAttackersBitscale(int player, int other);
PlayerSet GetAttackableMask(int player);
// The reference world may note further attackers while the head world steps: that one goes by those of now, until they
// are released.
void HoldAttackers(bool hold);

// Counts what the other one does, in the war or in the time before it.
void AddWarStatEvent(int player, int other, WarEvent event);
