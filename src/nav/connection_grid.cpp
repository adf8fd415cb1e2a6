#include "nav/connection_grid.h"

#include <algorithm>
#include <bit>

ConnectionGrid::ConnectionGrid(int columns)
    : columns(columns), rows(columns / 2), wordsPerColumn((rows + 63) / 64), words(size_t(columns) * wordsPerColumn) {}

void ConnectionGrid::Clean() {
    FillCorners(true);
    FillCorners(false);
}

// A change counts for the cells that are looked at after it, column by column from the first row on.
void ConnectionGrid::FillCorners(bool water) {
    auto is = [&](int column, int row) { return IsWater((column + columns) % columns, (row + rows) % rows) == water; };
    auto touchesOverCorner = [&](int c, int r) {
        if (!is(c, r)) return false;
        bool west = is(c - 1, r), north = is(c, r - 1), east = is(c + 1, r), south = is(c, r + 1);
        return (!west && !north && is(c - 1, r - 1)) || (!north && !east && is(c + 1, r - 1)) ||
               (!east && !south && is(c + 1, r + 1)) || (!south && !west && is(c - 1, r + 1));
    };
    // Only cells that differ from one below or above, in a column that differs from a neighbour, can touch so.
    std::vector<uint64_t> candidates(wordsPerColumn);
    for (int column = 0; column < columns; column++) {
        const uint64_t* own = Column(column);
        const uint64_t* west = Column((column + columns - 1) % columns);
        const uint64_t* east = Column((column + 1) % columns);
        bool any = false;
        for (int i = 0; i < wordsPerColumn; i++) {
            uint64_t sameKind = water ? own[i] : ~own[i];
            candidates[i] = sameKind & ((own[i] ^ west[i]) | (own[i] ^ east[i]));
            if (rows < 64) candidates[i] &= (uint64_t(1) << rows) - 1;
            any |= candidates[i] != 0;
        }
        if (!any) continue;
        for (int i = 0; i < wordsPerColumn; i++)
            while (candidates[i]) {
                int row = i * 64 + std::countr_zero(candidates[i]);
                candidates[i] &= candidates[i] - 1;
                if (touchesOverCorner(column, row)) SetWater(column, row, !water);
            }
    }
}
