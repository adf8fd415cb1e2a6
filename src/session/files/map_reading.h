#pragma once

#include "session/files/map_section.h"
#include "state/missile_list.h"

class Parser;

// The longer keys of the map section.
void ReadMapSpecificMod(MapSectionReading& in);
void ReadEditSvg(MapSectionReading& in);
void ReadConditionalWaterMap(MapSectionReading& in);
void ReadLandingPairsKey(MapSectionReading& in);
void ReadHeightMapKey(MapSectionReading& in);
void ReadAvailablePoints(MapSectionReading& in);
void ReadAICacheKey(MapSectionReading& in);
void ReadProcessBorders(MapSectionReading& in);

// Behind the word "mt": a missile type with a count, as maps and players list them. A tolerant read gives no type for
// an unknown name; otherwise that is fatal.
MissileLoadEntry ReadMissileEntry(Parser& reader, bool tolerant);

// The set-up decides on the regions' owners, the names and the portraits; with its regions the players' economies are
// brought to one scale.
void TakeSidesFromSetup(MapStruct& map, GameParameters& setup, bool setupRead);

struct ViewRestrictions {
    float MinScale = 0.75f, MaxScale = 10, CenterX = 0.5f, CenterY = 0.5f, ShiftX = 2, ShiftY = 2;
};
ViewRestrictions ReadRestrictions(Parser& reader);
