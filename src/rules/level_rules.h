#pragma once

#include <cstdint>
#include <utility>
#include <vector>

class Parser;
struct Technology;

// A value of a player that grows slowly up to what his research allows.
struct LevelProgressionRules {
    using Entries = std::vector<std::pair<Technology*, float>>;

    float MinLevel = 0.1f;
    float MaxLevel = 1;
    float NormalizeLevel = 0;
    float NormalizePower = 1;
    int32_t NumLevels = 2;
    float AutoGrowth = 1.0f / 10800;
    float NextLevelMultiplier = 1.5f;
    Entries Cap;
    Entries Add;
    Entries GrowthMult;
    Entries Level;
};
extern LevelProgressionRules ProductionEfficiencyRules;
extern LevelProgressionRules TechLevelRules;

void LoadProductionRules();  // "ProductionEfficiency.txt" and "TechLevels.txt"

// Everything is about the research in the calling thread's world.
float GetEffectiveLevel(const LevelProgressionRules& rules, float value, int player);
int GetLevelIndex(const LevelProgressionRules& rules, float value, int player);
void Grow(const LevelProgressionRules& rules, float amount, int player, float& value);

void GetTechLevelAndFraction(float value, int player, int& level, float& fraction);
void GetPlayerTechLevel(int player, int& level, float& fraction);
void SetPlayerTechLevel(int player, float value);  // research costs what it does at that level
Technology* GetTechLevelTechnology(int index);
bool IsTechLevelTechnology(const Technology* technology);
