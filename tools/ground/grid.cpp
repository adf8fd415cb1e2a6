/*
 * Reads smooth values between the cells of a grid and blurs whole grids. A blur runs along the
 * rows first and then down the columns, which gives the same as a round Gaussian at far less work.
 * Columns wrap around in it, while rows stop at the top and bottom edge.
 */
#include "grid.h"

#include <algorithm>
#include <numbers>

// The Catmull-Rom spline, which passes through the cells.
static void CubicWeights(float t, float* weights) {
    // The weights add up to 1. At t = 0 only the second counts; at 0.5 they are -0.0625, 0.5625,
    // 0.5625 and -0.0625, so results can overshoot the cells.
    float t2 = t * t, t3 = t2 * t;
    weights[0] = -0.5f * t3 + t2 - 0.5f * t;
    weights[1] = 1.5f * t3 - 2.5f * t2 + 1;
    weights[2] = -1.5f * t3 + 2 * t2 + 0.5f * t;
    weights[3] = 0.5f * t3 - 0.5f * t2;
}

float Grid::Cubic(double u, double v) const {
    // Cells have their values at their middles, hence the half. With a width of 8, u = 0.5 gives
    // 3.5, and columns 2 to 5 are read.
    double px = u * width - 0.5, py = v * height - 0.5;
    // Rounds down below 0 too: at u = 0 the position is -0.5, which must give column -1 and t =
    // 0.5.
    int x = int(std::floor(px)), y = int(std::floor(py));
    float wx[4], wy[4];
    CubicWeights(float(px - x), wx);
    CubicWeights(float(py - y), wy);
    float sum = 0;
    for (int j = 0; j < 4; j++) {
        float row = 0;
        for (int i = 0; i < 4; i++) row += wx[i] * Wrapped(x + i - 1, y + j - 1);
        sum += wy[j] * row;
    }
    return sum;
}

static std::vector<float> GaussWeights(double radius) {
    // The radius is the standard deviation and must be above 0. Beyond three of them the weights
    // are negligible.
    int reach = std::max(1, int(std::ceil(radius * 3)));
    std::vector<float> weights(size_t(reach) + 1);
    double sum = 0;
    for (int i = 0; i <= reach; i++) {
        weights[size_t(i)] = float(std::exp(-0.5 * i * i / (radius * radius)));
        // Only half of the curve is stored, so all but the middle count twice. With a radius of 1
        // the sum is 2.506 and the middle weight becomes 0.399. Weights that add up to 1 leave a
        // flat grid unchanged.
        sum += weights[size_t(i)] * (i ? 2 : 1);
    }
    for (float& weight : weights) weight = float(weight / sum);
    return weights;
}

// One row blurred along itself; `line` has room for the row and both its overhangs.
static void BlurRow(const float* from, float* to, int width, const std::vector<float>& weights,
                    std::vector<float>& line) {
    int reach = int(weights.size()) - 1;
    line.resize(size_t(width + 2 * reach));
    // In C++ the remainder of a negative number isn't positive, so the width is added: -3 in a row
    // of 8 gives 5. This holds even when the overhang is longer than the row.
    for (int x = -reach; x < width + reach; x++) line[size_t(x + reach)] = from[(x % width + width) % width];
    for (int x = 0; x < width; x++) {
        const float* centre = &line[size_t(x + reach)];
        float sum = weights[0] * centre[0];
        for (int i = 1; i <= reach; i++) sum += weights[size_t(i)] * (centre[-i] + centre[i]);
        to[x] = sum;
    }
}

// The two grids must be different ones of the same size, since rows of the source are still needed
// after their counterparts are written.
static void BlurColumns(const Grid& from, Grid& to, double radius) {
    std::vector<float> weights = GaussWeights(radius);
    int reach = int(weights.size()) - 1;
    ParallelFor(0, size_t(from.height), 16, [&](size_t first, size_t end) {
        for (int y = int(first); y < int(end); y++) {
            float* row = &to.At(0, y);
            std::fill(row, row + to.width, 0.f);
            // Adds up whole rows, weighted, instead of walking down single columns, so memory is
            // read in order.
            for (int i = -reach; i <= reach; i++) {
                const float* other = from.cells.data() + size_t(std::clamp(y + i, 0, from.height - 1)) * from.width;
                float weight = weights[size_t(std::abs(i))];
                for (int x = 0; x < from.width; x++) row[x] += weight * other[x];
            }
        }
    });
}

Grid Blurred(const Grid& grid, double radiusX, double radiusY) {
    Grid across(grid.width, grid.height), result(grid.width, grid.height);
    std::vector<float> weights = GaussWeights(radiusX);
    ParallelFor(0, size_t(grid.height), 16, [&](size_t first, size_t end) {
        std::vector<float> line;
        for (int y = int(first); y < int(end); y++)
            BlurRow(grid.cells.data() + size_t(y) * grid.width, &across.At(0, y), grid.width, weights, line);
    });
    BlurColumns(across, result, radiusY);
    return result;
}

Grid Blurred(const Grid& grid, double radius) { return Blurred(grid, radius, radius); }

// Blurs by the same distance on the ground at any latitude, up to a limit near the poles. This
// takes a grid twice as wide as high, whose rows and columns span equal degrees.
Grid BlurredByArc(const Grid& grid, double degrees) {
    double radius = degrees * grid.height / 180;
    Grid across(grid.width, grid.height), result(grid.width, grid.height);
    ParallelFor(0, size_t(grid.height), 16, [&](size_t first, size_t end) {
        std::vector<float> line;
        for (int y = int(first); y < int(end); y++) {
            double latitude = (0.5 - (y + 0.5) / grid.height) * std::numbers::pi;
            // With 180 rows and 2 degrees the radius is 2 rows, and 4 columns at 60 degrees. The
            // limit, 45 of 360 columns, takes over beyond about 87 degrees. Rows are taken at
            // their middles, so the cosine doesn't reach 0.
            double wide = std::min(radius / std::cos(latitude), grid.width / 8.0);
            BlurRow(grid.cells.data() + size_t(y) * grid.width, &across.At(0, y), grid.width, GaussWeights(wide), line);
        }
    });
    BlurColumns(across, result, radius);
    return result;
}
