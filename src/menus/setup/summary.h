#pragma once

#include <string>
#include <string_view>

struct Box;
struct GameParameters;
struct SideListWidget;

constexpr int SummaryTextSize = 2;

// What the new-game screen and the game room tell of a set-up: the sides, and under them the rules. Takes its place
// from the column.
void DrawSidesAndSummary(SideListWidget& sides, const GameParameters& setup, bool singlePlayer, Box& column);
// Each gives the height that it used.
float DrawSetupSummaryLine(float x, float y, int labelText, std::string_view value, int size);
float DrawTechLevelChooser(const GameParameters& setup, float x, float y, int size, int& hoveredLevel);
void DrawTechLevelTooltip(int level);

std::string FormatSetupTime(float ticks);
std::string FormatSetupTimer(float ticks);  // or that there is none
std::string FormatSetupPercent(float factor);
std::string FormatOccupationThreshold(float threshold);
