/*
 * Searches ways over the layers of the Earth and holds them against geometry that is worked out
 * here in doubles. The first test walks along each route, counts the coast segments its steps
 * cross and repeats the same searches on eight threads. The second compares the lengths from
 * WaysFrom and WaysEnd with the totals of routes found by SearchGeneral.
 */
#include "nav/path_search.h"

#include <limits>
#include <thread>

#include <gtest/gtest.h>

#include "earth_layers.h"
#include "state/units/route.h"

namespace {

struct Exact {
    double x, y, z;
    explicit Exact(const Vec3& v) : x(v.x), y(v.y), z(v.z) {}
    Exact(double x, double y, double z) : x(x), y(y), z(z) {}
    Exact Cross(const Exact& o) const { return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x}; }
    double Dot(const Exact& o) const { return x * o.x + y * o.y + z * o.z; }
};

// Whether two arcs below half a turn cross, without any help of the game.
bool Cross(const GreatCircleArc& first, const GreatCircleArc& second) {
    Exact a(first.start), b(first.end), c(second.start), d(second.end);
    Exact plane = a.Cross(b), other = c.Cross(d);
    // Each arc must have its ends on different sides of the other's plane. Two great circles meet
    // at two opposite points, so the last product checks that both arcs pass the same one: for a
    // (1, -1, 0), b (1, 1, 0), c (1, 0, -1), d (1, 0, 1) it is -2 * -2 = 4, and with x negated in
    // c and d it is -2 * 2 = -4. A product of 0 is no crossing.
    double sideC = plane.Dot(c), sideD = plane.Dot(d), sideA = other.Dot(a), sideB = other.Dot(b);
    // They cross, and not at opposite points of the globe.
    return sideC * sideD < 0 && sideA * sideB < 0 && sideC * sideB > 0;
}

// The result of SearchGeneral is not kept: a caller knows a failed search by its route having no
// steps.
std::vector<Route> Travel(int layer, const std::vector<Journey>& journeys) {
    std::vector<Route> routes(journeys.size());
    const MadeLayer& made = EarthLayer(layer);
    for (size_t i = 0; i < routes.size(); i++)
        SearchGeneral(routes[i], *made.graph, *made.raster, journeys[i].from, journeys[i].to);
    return routes;
}

int CountCrossings(const GreatCircleArc& arc, int layer) {
    return int(std::ranges::count_if(EarthLayer(layer).graph->coast.Segments(),
                                     [&](const GridSegment& segment) { return Cross(arc, segment.arc); }));
}

}  // namespace

#ifdef __SANITIZE_THREAD__
constexpr int JourneyCount = 200;  // it is slow
#else
constexpr int JourneyCount = 1000;
#endif

TEST(PathSearch, WaysOverTheEarthNeverCrossACoastAndAreTheSameOnEveryThread) {
    for (int layer = 0; layer < MovementLayerCount; layer++) {
        SCOPED_TRACE(layer);
        std::vector<Journey> journeys = RandomJourneys(layer, JourneyCount, 11 + layer);
        std::vector<Route> routes = Travel(layer, journeys);
        int lost = 0, crossings = 0;
        size_t longest = 0;
        for (size_t i = 0; i < routes.size(); i++) {
            const Route& route = routes[i];
            longest = std::max(longest, route.steps.size());
            if (route.steps.empty()) {
                lost++;
                continue;
            }
            Vec3 point = journeys[i].from.vector;
            for (const RouteStep& step : route.steps) {
                EXPECT_EQ(step.arc.start, point);
                point = step.arc.end;
                crossings += CountCrossings(step.arc, layer);
            }
            EXPECT_EQ(point, journeys[i].to.vector);
            // No way round without need.
            GreatCircleArc straight(journeys[i].from.vector, journeys[i].to.vector);
            // A route may bend only if the straight arc would cross a coast, and must bend if it
            // does.
            EXPECT_EQ(route.steps.size() > 1, CountCrossings(straight, layer) > 0);
        }
        EXPECT_EQ(crossings, 0);
        EXPECT_EQ(lost, 0);
        EXPECT_GT(longest, 10u);

        // Sized before the threads start, so that each thread writes to an element of its own that
        // does not move.
        std::vector<std::vector<Route>> found(8);
        std::vector<std::thread> threads;
        for (auto& result : found) threads.emplace_back([&] { result = Travel(layer, journeys); });
        for (std::thread& thread : threads) thread.join();
        for (const auto& result : found)
            for (size_t i = 0; i < routes.size(); i++) {
                ASSERT_EQ(result[i].total, routes[i].total);
                ASSERT_TRUE(std::ranges::equal(result[i].steps, routes[i].steps,
                                               [](auto& a, auto& b) { return a.arc.end == b.arc.end; }));
            }
    }
}

TEST(PathSearch, LengthsOfManyWaysAreThoseOfTheRoutes) {
    int lost = 0;
    for (int layer = 0; layer < MovementLayerCount; layer++) {
        SCOPED_TRACE(layer);
        const MadeLayer& made = EarthLayer(layer);
        const std::vector<Journey> journeys = RandomJourneys(layer, 30, 5 + layer);
        std::vector<WaysEnd> ends;
        // An end is prepared once and used for each start, so 30 journeys give 30 * 30 = 900 pairs
        // a layer, most of them between places of different journeys.
        for (const Journey& journey : journeys) ends.emplace_back(*made.graph, *made.raster, journey.to);
        for (const Journey& one : journeys) {
            const WaysFrom ways(*made.graph, *made.raster, one.from);
            for (const WaysEnd& end : ends) {
                Route route;
                const bool found = SearchGeneral(route, *made.graph, *made.raster, one.from, end.place);
                const float length = ways.LengthTo(end);
                lost += !found;
                if (found)
                    EXPECT_NEAR(length, route.total, 1e-5f);
                else
                    EXPECT_EQ(length, std::numeric_limits<float>::infinity());
            }
        }
    }
    // Makes sure that the branch for infinity has run at all.
    EXPECT_GT(lost, 0);  // over the sea
}
