#pragma once

#include <vector>

struct LightDamageArea;
struct Pixels;
struct Vec3;

// Lights of cities, with an opacity of their own, and the places where they went out.

// Lays the lights over the ground's colours.
void BlendLights(Pixels& colours, const Pixels& lights);
// How much of the lights is left at a point.
float GetLightLeft(const std::vector<LightDamageArea>& areas, float power, const Vec3& point);
// Dims the lights of a picture that covers this part of the map.
void DimLights(Pixels& lights, const std::vector<LightDamageArea>& areas, float power, bool opacity, float west,
               float east, float north, float south);
