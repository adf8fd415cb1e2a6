#pragma once

#include <string>
#include <vector>

#include "hud/hud_drawing.h"

struct GameHud;

// How the nations stand, for the score list, the diplomacy panel and the results.

inline constexpr Color WarColour = PaletteRed;

// Allies, or a nation that stands alone.
struct ScoreGroup {
    int leader = 0;
    int score = 0;
    std::vector<int> members;  // the best first
};
std::vector<ScoreGroup> RankAlliances();  // of the active players, the best first
int GetScore(int player);
std::string GetAllianceName(int member);
Color GetRelationColour(int player);  // to the local player

int GetPopulationPercent(int player);  // of those that it began with
std::string FormatPopulation(int player);
std::string FormatOutputShare(int player, int output);  // 0 production, 1 science, 2 espionage
void DrawStatistic(float x, float y, float side, int icon, const std::string& value);

Box PlaceRightPanel(GameHud& hud, float width, float height);
void DrawScorePanel(GameHud& hud);
