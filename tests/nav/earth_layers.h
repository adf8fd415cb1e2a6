/*
 * Builds the movement layers of the real Earth from a picture and picks random journeys on them
 * for tests. EarthLayer turns each pixel's red value into a set of passers, fills one grid per
 * layer and hands it to MakeLayer. RandomJourneys then samples the finished raster, so its places
 * agree with what the layer itself holds.
 */
#pragma once

#include <array>
#include <fstream>
#include <iterator>
#include <random>

#include "build_folders.h"
#include "graph/pixels.h"
#include "nav/connection_grid.h"
#include "nav/layer_graph.h"
#include "nav/layer_making.h"
#include "state/map/map_struct.h"

// The movement layers of the real Earth, as its map has them, made once.
inline const MadeLayer& EarthLayer(int layer) {
    // The first call builds all the layers, and later calls return references into the same array,
    // which lasts until the program ends.
    static const std::array<MadeLayer, MovementLayerCount> layers = [] {
        std::ifstream file(std::string(SourceFolder) + "/tools/earth/inputs/layers.png", std::ios::binary);
        std::vector<char> bytes((std::istreambuf_iterator<char>(file)), {});
        Pixels picture = DecodePixels(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()).value();
        // By the red part of the colour: 1 ships, 2 submarines, 4 ground units.
        auto whoPasses = [](uint8_t red) {
            // The results are sums of the bits: red 96 gives 6 = 2 + 4, so submarines and ground
            // units pass but ships don't.
            switch (red) {
                case 58:
                    return 2;
                case 24:
                    return 3;
                case 126:
                    return 4;
                case 96:
                    return 6;
                case 230:
                    return 7;
                default:
                    return 0;
            }
        };
        // Picked by layer number, so the order of the rows must follow the layer constants.
        struct {
            int passers;
            float smooth, filter;
        } rules[] = {{1, 950, 42500}, {4, 1240, 142000}, {2, 860, 42500}};
        std::array<MadeLayer, MovementLayerCount> made;
        for (int layer = 0; layer < MovementLayerCount; layer++) {
            ConnectionGrid grid(picture.width);
            for (int row = 0; row < grid.Rows(); row++)
                for (int column = 0; column < grid.Columns(); column++) {
                    bool passes = whoPasses(*picture.At(column, row)) & rules[layer].passers;
                    // On the land layer water means where ground units can't pass, so the test is
                    // turned round there. Red 126 gives 4: passable for ground units, hence not
                    // water.
                    grid.SetWater(column, row, passes != (layer == LandLayer));
                }
            made[layer] = MakeLayer(grid, layer, rules[layer].smooth, rules[layer].filter);
        }
        return made;
    }();
    return layers[layer];
}

struct Journey {
    GlobePoint from, to;
};

// Between random places of the layer that are joined.
inline std::vector<Journey> RandomJourneys(int layer, int count, unsigned seed) {
    const EncodedMapRaster& raster = *EarthLayer(layer).raster;
    std::mt19937 random(seed);
    // Keeps 24 random bits, which a float holds exactly, so the result is at least 0 and stays
    // below 1.
    auto uniform = [&] { return float(random() >> 8) / (1 << 24); };
    auto place = [&] {
        while (true) {
            // An even spread of z gives an even spread over the sphere, without crowding at the
            // poles. The level is the circle's radius at that height: 0.8 for z = 0.6.
            float z = uniform() * 2 - 1, longitude = uniform() * 2 * Pi, level = std::sqrt(1 - z * z);
            GlobePoint point(Vec3{std::cos(longitude) * level, std::sin(longitude) * level, z});
            int found = DecodeCellTerrainClass(raster.SampleAt(point.mapX, point.mapY));
            // Tries again until the terrain fits, so the layer must have some. The submerged layer
            // looks for water as well.
            if (found == (layer == LandLayer ? TerrainLand : TerrainWater)) return point;
        }
    };
    auto area = [&](const GlobePoint& point) {
        return DecodeCellConnectionArea(raster.SampleAt(point.mapX, point.mapY));
    };
    std::vector<Journey> journeys;
    while (int(journeys.size()) < count) {
        Journey journey{place(), place()};
        // Pairs in different connection areas have no way between them. Both ends are then drawn
        // anew, and the same seed still gives the same journeys.
        if (area(journey.from) == area(journey.to)) journeys.push_back(journey);
    }
    return journeys;
}
