#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/threads/parallel.h"

inline float Mix(float a, float b, float share) { return a + (b - a) * share; }

// A picture of the whole Earth in numbers: equirectangular, north up, 180 degrees west at the left edge. Columns wrap,
// rows end at the poles.
struct Grid {
    int width = 0;
    int height = 0;
    std::vector<float> cells;

    Grid() = default;
    Grid(int width, int height, float value = 0)
        : width(width), height(height), cells(size_t(width) * size_t(height), value) {}
    float& At(int x, int y) { return cells[size_t(y) * size_t(width) + size_t(x)]; }
    float At(int x, int y) const { return cells[size_t(y) * size_t(width) + size_t(x)]; }
    float Wrapped(int x, int y) const {
        if (x < 0) x += width;
        if (x >= width) x -= width;
        return At(x, std::clamp(y, 0, height - 1));
    }

    // At map coordinates: u from 0 to 1 eastwards, v from 0 to 1 southwards.
    float Linear(double u, double v) const {
        double px = u * width - 0.5, py = v * height - 0.5;
        int x = int(std::floor(px)), y = int(std::floor(py));
        float fx = float(px - x), fy = float(py - y);
        float upper = Mix(Wrapped(x, y), Wrapped(x + 1, y), fx);
        float lower = Mix(Wrapped(x, y + 1), Wrapped(x + 1, y + 1), fx);
        return Mix(upper, lower, fy);
    }
    float Cubic(double u, double v) const;
};

// A Gaussian blur of this many cells; the second radius is that along the columns.
Grid Blurred(const Grid& grid, double radius);
Grid Blurred(const Grid& grid, double radiusX, double radiusY);
// The same along a row counts in degrees of arc: wider in cells towards the poles.
Grid BlurredByArc(const Grid& grid, double degrees);

inline float Smoothstep(float value, float from, float to) {
    float t = (value - from) / (to - from);
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    return t * t * (3 - 2 * t);
}

// Every cell of a new grid by a function of its column and row.
template <class Function>
Grid MakeGrid(int width, int height, Function cell) {
    Grid grid(width, height);
    ParallelFor(0, size_t(height), 16, [&](size_t first, size_t end) {
        for (int y = int(first); y < int(end); y++)
            for (int x = 0; x < width; x++) grid.At(x, y) = float(cell(x, y));
    });
    return grid;
}
