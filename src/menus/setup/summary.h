#pragma once

#include <string>
#include <string_view>

struct GameParameters;

// What the new-game screen and the game room tell of a set-up's rules. Each gives the height that it used.
float DrawSetupSummaryLine(float x, float y, int labelText, std::string_view value, int size);
float DrawSetupRulesSummary(const GameParameters& setup, float x, float y, int size);
float DrawSetupTimersSummary(const GameParameters& setup, float x, float y, int size);
float DrawTechLevelChooser(const GameParameters& setup, float x, float y, int size, int& hoveredLevel);
void DrawTechLevelTooltip(int level);

std::string FormatSetupTime(float ticks);
std::string FormatSetupTimer(float ticks);  // or that there is none
std::string FormatSetupPercent(float factor);
std::string FormatOccupationThreshold(float threshold);
