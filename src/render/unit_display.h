#pragma once

#include <cstdint>
#include <string>

struct AtlasSprite;
struct GlobePoint;
struct LazyImage;
struct MapStruct;
struct ModelInstance;
struct Movie;
struct Unit;
struct UnitType;
struct Vec2;
struct Vec3;

// How far the frame that is being drawn lies past the last tick, as a fraction of one.
extern float FrameTickFraction;

// How a unit shows itself to the local player.
const AtlasSprite* GetImage(const Unit& unit);
const AtlasSprite* GetIcon(const Unit& unit);
const Movie* GetMovie(const Unit& unit);
ModelInstance* GetModelInstance(Unit& unit);
float GetDrawSize(const Unit& unit, const MapStruct& map);
float GetIconDrawSize(const Unit& unit, const MapStruct& map);
bool IsTooSmallToDraw(const Unit& unit, const MapStruct& map);
float ScaleByMovieFrame(const Unit& unit, float value);
// Angles on the screen, 0 to 2 pi.
float GetScreenHeading(const Unit& unit, const GlobePoint& place, const Vec3& heading);
float GetScreenFlightAngle(const Unit& unit);
float ScreenAngleOfDirection(const GlobePoint& point, const Vec3& direction, float climb = 0);
void UpdateModelFrame(Unit& unit, float screenHeading);  // the frame of its movie for where it heads
bool HitTestLabel(const Unit& unit, float x, float y);
bool HitTestModel(const Unit& unit, float x, float y);  // where it is drawn as one
void MarkLoadedLauncherSlots(Unit& unit);
extern Unit* HoveredMarkerUnit;  // its mark on the map lies under the mouse

// Marks on the map.
void PlaceOnScreen(Unit& unit, const MapStruct& map);
void DrawSelectionRing(Unit& unit);
void DrawTargetRing(Unit& unit);
void DrawAttackLine(bool highlighted, bool withIcon, const GlobePoint& from, const GlobePoint& to, float iconScale);
void DrawHeadingChevron(const Unit& unit, bool coloured);
