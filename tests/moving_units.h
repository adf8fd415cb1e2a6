/*
 * Gives unit tests a small map with one rectangular island in the middle half of its columns and
 * rows: the constructor fills the same grid for each of the three movement layers and stores their
 * graphs and rasters, after which Tick can move units along them.
 */
#pragma once

#include "nav/connection_grid.h"
#include "nav/layer_making.h"
#include "unit_world.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"

// Units that find their ways: the island and the sea around it have paths.
class MovingUnits : public UnitWorld {
  protected:
    MovingUnits() {
        constexpr int width = SmallMap::Width;
        for (int layer : {WaterLayer, LandLayer, SubmergedLayer}) {
            ConnectionGrid grid(width);
            for (int column = 0; column < width; column++)
                for (int row = 0; row < width / 2; row++)
                    grid.SetWater(
                        column, row,
                        column < width / 4 || column >= width * 3 / 4 || row < width / 8 || row >= width * 3 / 8);
            MadeLayer made = MakeLayer(grid, layer, 400, 0);
            map->CPGraphSlots[layer] = made.graph;
            map->MovementRasters[layer].Publish(std::move(made.raster));
        }
    }
    // PerformAll runs before the counter rises, so the first pass works at the tick the world
    // already had.
    void Tick(int count = 1) {
        for (int i = 0; i < count; i++) {
            PerformAll(TickTime);
            world.tick++;
        }
    }
};
