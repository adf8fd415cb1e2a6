#pragma once

#include <array>
#include <cstdint>

#include "core/memory/by_player.h"

struct Technology;
struct UnitType;

enum EspionageAction {
    RevealUnit = 0,
    RevealConstruction = 1,
    RevealProject = 2,
    StealTechnology = 3,
    RevealUnitInReserve = 4,
    RevealTechnology = 5,
    EspionageActionCount
};

struct EspionageRules {
    double EventProbability = 666.7;
    std::array<int32_t, EspionageActionCount> weight{100, 30, 30, 10, 50, 25};
    std::array<int32_t, EspionageActionCount> success_rate{50, 100, 100, 25, 40, 100};  // percent
};
extern EspionageRules TheEspionageRules;
void LoadEspionageRules();  // "espionage.txt"

// The periodic step of one spying player in the head world. The rates are those of all players.
void RunEspionage(int spy, const ByPlayer<float>& espionageRates, int activePlayers);
void RollEspionageEvent(int spy, int target, double ratio, double factor, int activePlayers);
bool IsEspionageActionPossible(int spy, int target, int action);
void PerformEspionageAction(int spy, int target, int action);
void ApplyEspionageResult(int action, int observer, int target, UnitType* type, Technology* technology);
void CopyIntelligence(int kind, int receiver, int target, int source);
