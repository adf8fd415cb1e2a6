#pragma once

#include "rules/unit_type.h"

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

float GetScreenDrawSize(const UnitType& type, const MapStruct& map);  // pixels
float GetModelScreenSize(const UnitType& type);                       // pixels
float GetUnitZoomScale(const MapStruct& map, bool withoutGrowth);
float DrawSizeToPixels(float drawSize);
void ComputePixelSizes(UnitType& type);
void RecomputeUnitTypePixelSizes();  // and labels

const std::string& RefreshDisplayLabel(UnitType& type);
void RefreshUnitTypeDisplayNames();  // after a change of language

// Images of paths and orders on the map.
struct PathImages {
    const AtlasSprite* direction = nullptr;
    const AtlasSprite* directionError = nullptr;
    const AtlasSprite* attack = nullptr;
    const AtlasSprite* nuclearAttack = nullptr;
    const AtlasSprite* follow = nullptr;
    const AtlasSprite* patrolPath = nullptr;
    const AtlasSprite* patrolPoint = nullptr;
    const AtlasSprite* landPatrolPoint = nullptr;
    const AtlasSprite* launch = nullptr;  // of types without one of their own
};
extern PathImages ThePathImages;
void LoadPathImages();

// With a type the panel shows it; with null the last one fades.
void DrawUnitTypeTooltip(UnitType* type, int player, float x, float y);
void DrawModelPreview(float x, float y, float width, float height, UnitModel* model, float alpha);
