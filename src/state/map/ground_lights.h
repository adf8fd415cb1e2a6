#pragma once

#include <vector>

#include "core/geometry/globe.h"

struct MapStruct;

// A place where the lights of cities stay dimmed.
struct LightDamageArea {
    GlobePoint point;
    float radius;  // radians
};

struct GroundLights {
    bool BlendAlpha = false;  // damage dims the lights' opacity instead of their colour
    float BlendPower = 0.5f;
    std::vector<LightDamageArea> AffectedAreas;  // in the order in which they were applied

    bool Has(const GlobePoint& point, float radius) const;
};

void DimLightsAround(MapStruct& map, const GlobePoint& point, float radius);  // for good
void RestoreLights(MapStruct& map);                                           // of a map that goes back in time
