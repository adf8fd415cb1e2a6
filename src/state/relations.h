#pragma once

#include <cstdint>

#include "state/alliance.h"

// How players stand to each other in the calling thread's world. A player is permanently allied with itself.

bool IsAtWarWith(int player, int other);
bool IsAtPeaceWith(int player, int other);
bool IsNotAlliedWith(int player, int other);  // war or peace
bool IsAlliedWith(int player, int other);     // partnership or more
bool IsPermanentAllyOf(int player, int other);

uint32_t GetEnemyMask(int player);
uint32_t GetLiveEnemyMask(int player);  // without those who surrendered
uint32_t GetAllyMask(int player);
uint32_t GetSideMask(int player);  // the player and its allies
uint32_t GetPermanentAllyMask(int player);
uint32_t GetCombinedEnemyMask(int player);  // also the enemies of its allies

// Each counts the player itself.
int CountAllies(int player);        // active ones
int CountPartners(int player);      // all
int GetAllianceLeader(int player);  // the first active one of the player and its allies
int GetLowestPartner(int player);   // likewise, active or not
int GetAllianceIndex(int player);   // -1 for none
bool HasActiveHumanPartner(int player);
bool HasHumanPartner(int player);

uint32_t GetCeaseFirePlayers(int player);
bool CanDeclareWar(int player, int other);
bool IsWithdrawingFrom(int player, int other);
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
bool IsInAttackersBitscale(int player, int other);
uint32_t GetAttackableMask(int player);

// Whether the player sees units of the other that stay in its territory. Any unit will do for the local player when
// `anyForLocal` is set.
bool HasForeignUnitsInTerritory(int player, int other, bool anyForLocal);

// The one way between war, peace, partnership and permanent alliance, with all that follows. It runs once in each
// world: scripts hear of it from the head world; statistics, computer players and war plans from the reference world.
// The cease-fire after a war lasts `duration` ticks at least. When a partnership breaks, allies who are equally close
// to both go with `other` if tied to it, else they part in turn.
void SetRelation(int player, int other, int relation, int duration, bool tiedGoWithOther);
void ExtendCeaseFire(int player, int other, int duration);  // a peace treaty
// The player's forces must leave the other's territory.
void OrderWithdrawal(int player, int other);
void LeaveAlliance(int player);
void Surrender(int player);

// Changes of relations that follow from a message wait for the end of the world's tick. Where the game isn't decided
// they come to nothing.
void QueueRelationChange(int player, int other, int relation, int parameter);
void ApplyQueuedRelationChanges();
void DiscardQueuedRelationChanges();

// Counts an event of the war, or of the time before it. Kinds 0 to 4 are hits by the explosion classes.
void AddWarStatEvent(int player, int other, int kind);
