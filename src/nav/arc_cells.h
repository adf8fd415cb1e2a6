/*
 * Samples an arc about twice per cell and visits the cells in order; where two samples lie further
 * apart, as can happen near a pole, it halves the stretch between them until the cells touch or
 * the depth runs out.
 */
#pragma once

#include <algorithm>
#include <cmath>

#include "core/geometry/globe.h"
#include "core/geometry/great_circle.h"
#include "state/map/raster.h"

// Calls visit(cell) for every cell on the arc's way. Those that follow one another touch.
template <class Visit>
void VisitArcCells(const GreatCircleArc& arc, int width, Visit&& visit) {
    auto cellAt = [&](float t) {
        auto [latitude, longitude] = arc.LatLonAt(t);
        Vec2 place = LatLonToMapCoords(latitude, longitude);
        return MapToCell(place.x, place.y, width);
    };
    // Columns wrap: on a width of 4096, columns 0 and 4095 are 1 apart.
    auto touch = [&](RasterCell a, RasterCell b) {
        int columns = std::abs(a.column - b.column);
        return std::min(columns, width - columns) <= 1 && std::abs(a.row - b.row) <= 1;
    };
    // Visits what lies between two samples, from start to end. The depth ends the halving where it
    // can't close a jump. A cell may be visited twice.
    auto between = [&](auto& self, float t, RasterCell from, float end, RasterCell to, int depth) -> void {
        if (touch(from, to) || depth == 0) return;
        float middle = (t + end) / 2;
        RasterCell cell = cellAt(middle);
        self(self, t, from, middle, cell, depth - 1);
        visit(cell);
        self(self, middle, cell, end, to, depth - 1);
    };
    // Half a cell a step, so that corners are not cut.
    int steps = std::max(1, int(std::ceil(arc.angle * width / Pi)));
    RasterCell last = cellAt(0);
    visit(last);
    for (int i = 1; i <= steps; i++) {
        RasterCell cell = cellAt(float(i) / steps);
        if (cell == last) continue;
        between(between, float(i - 1) / steps, last, float(i) / steps, cell, 16);
        visit(cell);
        last = cell;
    }
}
