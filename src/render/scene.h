#pragma once

#include "core/geometry/transform.h"

struct MapStruct;

// The space in which everything on the map stands. x and y are pixels of the screen as it would show the ground from
// straight above; z is pixels towards that viewer, 0 on the flat map and at the nearest point of the globe.

// From the scene to the screen, in every view.
Mat4 GetSceneProjection(const MapStruct& map);
float GetViewTilt(const MapStruct& map);  // radians from straight above

// Of the globe: how far towards the viewer, in radii from its centre, its visible part begins.
float GetHorizonDepth(const MapStruct& map);

// What the batch gets from now on lies on the ground, its z above it. Without a tilt that is the screen itself.
void UseViewProjection(const MapStruct& map);
// One unit is one pixel of the display, from the upper left corner; nothing is transformed.
void RestoreScreenProjection();
void UseProjection(const Mat4& projection);

// The altitude in km, or that of the drawn relief where this is higher.
float LiftOntoRelief(const MapStruct& map, float mapX, float mapY, float altitude);
float GetSceneHeight(const MapStruct& map, float altitude);  // pixels above the sea
// On the copy of the flat map that is nearest to the screen's centre.
Vec3 PlaceInScene(const MapStruct& map, float mapX, float mapY, float altitude);
// Adds what brings a thing that stands upright at the origin to that place.
void StandInScene(const MapStruct& map, const Vec3& place, Mat4& transform);

// A point as MapStruct::WorldToScreen gives it, on its way through the tilt.
struct ViewedPoint {
    Vec2 screen;
    float height = 0;    // its z for the batch
    float nearness = 1;  // how much larger things look there; 0 behind the viewer or the horizon
};
ViewedPoint ViewPoint(const MapStruct& map, const Vec3& point);
