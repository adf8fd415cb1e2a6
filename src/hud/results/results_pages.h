#pragma once

#include <string>
#include <vector>

#include "hud/game_hud.h"

struct City;

// The pages of the results screen behind the table.

void DrawStatisticsChart(ResultsScreen& results, const Box& area);
void DrawChartLegend(ResultsScreen& results, const Box& area);
std::string FormatChartValue(int tab, int value);

void DrawDestroyedCities(ResultsScreen& results, const Box& area);
std::vector<const City*> SortCityStatistics(PlayerSet players, CityOrder order, bool struckOnly);

bool TookPart(int player);  // also who has given up or left
void DrawResultsTitle(std::string_view title, int size);
