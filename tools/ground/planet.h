#pragma once

#include <string>

#include "grid.h"
#include "outlines.h"

// What is known of the Earth's ground, in grids of about 9 km, ready to be looked up at any point.
struct Planet {
    Outlines coasts;

    // Land, in metres
    Grid height;     // where the survey is good it is sharp, elsewhere calm
    Grid broad;      // the same over 1.25 degrees: plateaus
    Grid roughness;  // how much the height varies nearby
    Grid hill;       // how far the height lies from its surroundings of 20 km

    // Climate
    Grid july, january;  // degrees Celsius at sea level
    Grid rain;           // mm a year
    Grid rivers;         // 1 at a river, 0 from 9 km on
    Grid fields;         // how densely people live: the decimal logarithm of a sum over the towns

    // Water and ice, as shares of each cell
    Grid lakes, ice;
    Grid shelves;  // Antarctica with its floating ice

    // Sea floor: its height (below 0), calm and calmer, and how near the land is, as three blurs
    Grid floor, ridges;
    Grid coastNear, coastMiddle, coastFar;
};

// `inputs` is the folder with the source pictures and tables.
Planet ReadPlanet(const std::string& inputs);
