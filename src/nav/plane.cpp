/*
 * Spreads points on a square grid through the inside of an area. It first marks the grid places
 * nearer than one step to a corner, then goes along each row, sorts the places where the outline
 * crosses it and fills between the first and second crossing, the third and fourth and so on,
 * leaving out the marked places.
 */
#include "nav/plane.h"

#include <algorithm>
#include <set>

PlaneRing MakeFillPoints(const PlaneArea& area) {
    constexpr int32_t Step = PlaneWidth / 128;
    int32_t minX = INT32_MAX;
    for (const PlaneRing& ring : area)
        for (PlanePoint point : ring) minX = std::min(minX, point.x);
    if (minX == INT32_MAX) return {};  // an area without corners
    int32_t firstX = minX + Step / 2;

    // Places of the grid that lie too near to a corner of the outline.
    std::set<std::pair<int32_t, int32_t>> taken;
    for (const PlaneRing& ring : area)
        for (PlanePoint point : ring) {
            int32_t column = int32_t(std::floor(double(point.x - firstX) / Step)), row = point.y / Step;
            for (int32_t x = column; x <= column + 1; x++)
                for (int32_t y = row; y <= row + 1; y++)
                    if (std::hypot(double(firstX + x * Step - point.x), double(y * Step - point.y)) < Step)
                        taken.insert({x, y});
        }

    PlaneRing points;
    // A step is 65536 units, so rows 1 to 63 lie strictly between 0 and half of PlaneWidth.
    for (int32_t row = 1; row < 64; row++) {
        std::vector<double> crossings;
        int32_t y = row * Step;
        for (const PlaneRing& ring : area)
            for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++) {
                PlanePoint a = ring[last], b = ring[i];
                // An end at exactly y counts as not above it, so a corner where the outline passes
                // through the row counts once, and level edges drop out before the division.
                if ((a.y > y) != (b.y > y)) crossings.push_back(a.x + (double(b.x) - a.x) * (y - a.y) / (b.y - a.y));
            }
        std::ranges::sort(crossings);
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            for (int32_t column = int32_t(std::ceil((crossings[i] - firstX) / Step));
                 firstX + column * Step < crossings[i + 1]; column++)
                if (!taken.contains({column, row})) points.push_back({firstX + column * Step, y});
    }
    return points;
}
