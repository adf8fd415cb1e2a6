#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "ai/map/points.h"

class Parser;
struct MapStruct;

// A ring of distances for which some categories get points.
struct AIDistanceBand {
    int maximum = 0, minimum = 0;  // range units
    uint32_t categories = 0;

    bool Serves(int category) const { return categories >> category & 1; }
};

// What the file after "generate from" says about the making of the computer players' map.
struct AIMapSettings {
    static constexpr size_t MostBands = 32;

    // A region with fewer places on the grid of evaluation gets further ones.
    int MIN_AI_LAND_POINTS = 10, MIN_AI_SEA_POINTS = 10, MIN_AI_SHORE_POINTS = 2;
    int MISSILE_DEFENCE_DIST = 1000;  // range units
    int SATELLITE_RANGE = 1000;       // range units to either side of an orbit's track
    int WATER_SEGMENT = -1;           // the connection area of the main ocean; -1: the largest
    // Half sides of squares, in 4096ths of the map's width.
    float BORDER_DIST = 10, WIDE_BORDER_DIST = 40, WIDE_BORDER_MIN_DIST = 20, SHORE_DIST = 32, INLAND_SHORE_DIST = 48;

    // The most points of a list, by category and first side.
    std::array<std::array<int, AISideCount>, AIPointCategoryCount> quotas{};
    std::vector<AIDistanceBand> bands;  // a distance beyond one band reaches none of the later ones
};

// MIN_POSITIONING_DISTANCE goes to the map.
AIMapSettings ReadAIMapSettings(Parser& reader, MapStruct& map);
