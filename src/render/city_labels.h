#pragma once

#include <vector>

struct Box;
struct MapStruct;

// Names and marks of cities, which PlaceCities has placed.

int PickCityLabelFontSize(const MapStruct& map, float& scale);
void LayOutCityLabels(MapStruct& map, int fontSize, float scale);
bool CoversCityName(const Box& box);                   // one that shows
std::vector<Box> GetTownPlaces(const MapStruct& map);  // on the screen, of models and names
void DrawCityNames(MapStruct& map, int fontSize, float scale);
void DrawCityBadges(MapStruct& map, int fontSize);
// 1 from afar, 0 close to the ground, where cities are models.
float GetCityLabelAlpha(const MapStruct& map);
float GetFirstCityLabelScale(const MapStruct& map);  // from which zoom on cities show their names
bool CityLabelsFadingIn(const MapStruct& map);
