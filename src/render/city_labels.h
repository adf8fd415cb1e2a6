#pragma once

struct Box;
struct MapStruct;
struct MissileType;
struct Unit;

// Names and marks of cities, and what a strike of the selected unit would do to them.

int PickCityLabelFontSize(const MapStruct& map, float& scale);
// The selected unit's best weapon against cities, its own or one that it carries; null without one.
const MissileType* FindBestStrikeWeapon(const MapStruct& map, Unit*& carrier);
void LayoutCityLabels(MapStruct& map, int fontSize, float scale, const MissileType* weapon, Unit* carrier);
bool CoversCityName(const Box& box);  // one that shows
void DrawCityNames(MapStruct& map, int fontSize, float scale);
void DrawCityBadges(MapStruct& map, int fontSize);
// 1 from afar, 0 close to the ground, where cities are models.
float GetCityLabelAlpha(const MapStruct& map);
float GetFirstCityLabelScale(const MapStruct& map);  // from which zoom on cities show their names
bool CityLabelsFadingIn(const MapStruct& map);
