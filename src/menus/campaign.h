#pragma once

#include <string>

// The scenario that follows the one played, and the player who plays it.
extern std::string NextScenarioPath;
extern int NextScenarioSide;

// Keeps how far the campaign has come, with its score.
void UpdateLatestScenario(const char* nextScenario, int rating);
