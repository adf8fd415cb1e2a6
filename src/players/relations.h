#pragma once

#include <cstdint>

#include "players/alliance.h"

// How players stand to each other in the calling thread's world. A player is permanently allied with itself.

bool IsAtWarWith(int player, int other);
bool IsNotAlliedWith(int player, int other);  // war or peace
bool IsAlliedWith(int player, int other);     // partnership or more
bool IsPermanentAllyOf(int player, int other);
uint32_t GetEnemyMask(int player);
uint32_t GetAllyMask(int player);
int GetAllianceIndex(int player);  // -1 for none

// False for the player itself.
bool HasAgreementWith(int player, int other, int agreementKind);

// The player's forces must leave the other's territory.
void OrderWithdrawal(int player, int other);

// Counts an event of the war, or of the time before it. Kinds 0 to 4 are hits by the explosion classes.
void AddWarStatEvent(int player, int other, int kind);
