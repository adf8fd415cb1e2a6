#pragma once

#include "core/color.h"

struct MapStruct;
struct PollutionCloud;
struct WorldState;

// What lies on the ground after explosions: scorch marks, clouds and fallout, and the glow of blasts and launches.
// However many marks overlap, the ground stays readable. Without any on the screen it costs nothing.
void DrawScorchAndPollution(const WorldState& world, const MapStruct& map);

// Gives its radius in km.
float GetCloudColor(const PollutionCloud& cloud, Color& color);
