#pragma once

#include <cstdint>
#include <list>

#include "core/great_circle.h"

// One great-circle arc of a route. Steps keep their addresses while others come and go.
struct RouteStep {
    int32_t tag = 0;           // 0 an ordinary or water leg, 1 a landing step, 2 the land leg after it
    bool onDrawMatch = false;  // lies on the polyline that was matched last when the route was drawn
    GreatCircleArc arc{};
};

// The path that a moving unit follows over the globe. Lengths are angles in radians.
struct Route {
    GlobePoint start;
    GlobePoint end;
    float total = 0;                  // of all steps
    float processed = 0;              // already travelled
    bool stale = false;               // the unit has come into another connection area since the steps were made
    const void* drawMatch = nullptr;  // the polyline that onDrawMatch speaks of
    std::list<RouteStep> steps;
};
