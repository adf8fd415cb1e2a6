#pragma once

struct AIMapSurvey;
struct MapStruct;

// The overlay that shows a category of places for computer players to the maker of a map.
void PrepareAIMapOverlay(MapStruct& map, const AIMapSurvey& survey);
void DrawAIMapOverlay(int category);
