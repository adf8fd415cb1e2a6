#pragma once

#include "core/memory/by_player.h"

struct Technology;
struct UnitType;

// The periodic step of one spying player in the head world. The rates are those of all players.
void RunEspionage(int spy, const ByPlayer<float>& espionageShares, int activePlayers);
void RollEspionageEvent(int spy, int target, double ratio, double factor, int activePlayers);
bool IsEspionageActionPossible(int spy, int target, int action);
void PerformEspionageAction(int spy, int target, int action);
void ApplyEspionageResult(int action, int observer, int target, UnitType* type, Technology* technology);
void CopyIntelligence(int kind, int receiver, int target, int source);
