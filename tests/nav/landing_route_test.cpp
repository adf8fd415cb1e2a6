/*
 * Lays one block of land on an otherwise watery grid, makes the water and the land layer from it
 * and lets the two landing builders plan from a table of places. Each case compares the tags in
 * order, the sum of the step angles and both ends with what is expected.
 */
#include <gtest/gtest.h>

#include "nav/connection_grid.h"
#include "nav/layer_making.h"
#include "nav/path_search.h"
#include "state/map/map_struct.h"
#include "state/units/route.h"

// An island 90 degrees long on the equator; a ship comes from the west.
TEST(LandingRoute, HasAWaterLegALandingAndALandLeg) {
    MapStruct map;
    map.BOARD_TOLERANCE = 400;
    for (int layer : {WaterLayer, LandLayer}) {
        ConnectionGrid grid(256);
        for (int column = 0; column < 256; column++)
            for (int row = 0; row < 128; row++)
                grid.SetWater(column, row, column < 128 || column >= 192 || std::abs(row - 64) > 16);
        MadeLayer made = MakeLayer(grid, layer, 400, 0);
        map.CPGraphSlots[layer] = made.graph;
        map.MovementRasters[layer].Publish(std::move(made.raster));
    }
    // The west coast lies at column 128 of 256, which is 0.5. So offCoast at 0.497 falls into
    // column 127, still water, and beach at 0.504 into column 129, already land.
    const GlobePoint sea{0.3f, 0.5f}, offCoast{0.497f, 0.5f}, beach{0.504f, 0.5f}, inland{0.7f, 0.5f},
        otherSea{0.9f, 0.5f};
    struct {
        const char* name;
        GlobePoint from, target;
        bool reverse;
        std::vector<int> tags;
        GlobePoint end;
    } cases[] = {
        {"whole way", sea, inland, false, {0, 1, 2}, inland},
        {"already at the shore", offCoast, inland, false, {1, 2}, inland},
        {"to the beach alone", sea, beach, false, {0, 1}, beach},
        {"the unit comes to the ship", sea, inland, true, {0, 1, 2}, beach},
        {"target in the water beyond", sea, otherSea, false, {}, sea},
        {"start on land", inland, inland, false, {}, inland},
    };
    for (auto& [name, from, target, reverse, tags, end] : cases) {
        SCOPED_TRACE(name);
        Route route;
        auto* build = reverse ? BuildReverseLandingRoute : BuildLandingRouteWithPoints;
        // An empty tag list stands for a refusal: the builder returns false, and the route has no
        // steps, a total of 0 and both ends at from.
        EXPECT_EQ(build(route, map, from, offCoast, beach, target), !tags.empty());
        std::vector<int> found;
        float total = 0;
        for (const RouteStep& step : route.steps) {
            found.push_back(step.tag);
            total += step.arc.angle;
        }
        EXPECT_EQ(found, tags);
        EXPECT_NEAR(route.total, total, 1e-6f);
        EXPECT_EQ(route.start.vector, from.vector);
        EXPECT_EQ(route.end.vector, end.vector);
    }
}
