#pragma once

#include "rules/units/unit_type.h"

struct AtlasSprite;
struct MapStruct;
struct Movie;
struct UnitModel;

// How unit types look to a player, whose research may have changed it.
const AtlasSprite* GetIconForPlayer(const UnitType& type, int player);
const AtlasSprite* GetMovieIconForPlayer(const UnitType& type, int player);
const AtlasSprite* GetRoundIconForPlayer(const UnitType& type, int player);
const AtlasSprite* GetIconForTechnology(const UnitType& type, int player, const Technology* technology);
const Movie* GetMovieForPlayer(const UnitType& type, int player);
const Movie* GetAbstractMovieForPlayer(const UnitType& type, int player);
UnitModel* GetModelForPlayer(const UnitType& type, int player);
UnitModel* GetModelForUnit(const UnitType& type, const Unit& unit);
bool HasModelForUnit(const UnitType& type, const Unit& unit);  // one with a part that turns to aim

float GetScreenDrawSize(const UnitType& type, const MapStruct& map);  // pixels
float GetModelScreenSize(const UnitType& type);                       // pixels
float GetUnitZoomScale(const MapStruct& map, bool withoutGrowth);
float DrawSizeToPixels(float drawSize);
void ComputePixelSizes(UnitType& type);
void RecomputeUnitTypePixelSizes();  // and labels

const std::string& RefreshDisplayLabel(UnitType& type);
void RefreshUnitTypeDisplayNames();  // after a change of language
