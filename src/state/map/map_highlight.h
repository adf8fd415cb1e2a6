#pragma once

#include <cstdint>

#include "core/color.h"
#include "core/geometry/globe.h"

struct Unit;

// A pulsing ring that the tutorial draws around a unit or a place.
struct MapHighlight {
    int32_t id = 0;        // the unit's UID; below 0 for places
    Unit* unit = nullptr;  // null for a place
    bool atLastSeen = false;
    GlobePoint position;
    float radius = 0;     // km
    int64_t endTime = 0;  // UI tick
    Color color;
};
