#include "nav/triangulation.h"

#include <cmath>
#include <random>

#include <gtest/gtest.h>

namespace {

double SignedArea(const PlaneRing& ring) {
    double area = 0;
    for (size_t i = 0, last = ring.size() - 1; i < ring.size(); last = i++)
        area += double(ring[last].x) * ring[i].y - double(ring[i].x) * ring[last].y;
    return area / 2;
}

double AreaOf(const TriangleMesh& mesh) {
    double area = 0;
    for (const auto& triangle : mesh.triangles) {
        double part = SignedArea({mesh.points[triangle[0]], mesh.points[triangle[1]], mesh.points[triangle[2]]});
        EXPECT_GT(part, 0);
        area += part;
    }
    return area;
}

PlaneRing Square(int32_t x, int32_t y, int32_t size) {
    return {{x, y}, {x + size, y}, {x + size, y + size}, {x, y + size}};
}

}  // namespace

TEST(Triangulation, FillsWhatOutlinesEnclose) {
    struct {
        const char* what;
        PlaneArea area;
        double size;
    } cases[] = {
        {"square", {Square(0, 0, 100)}, 10000},
        {"island in a lake", {Square(0, 0, 100), Square(20, 20, 60), Square(40, 40, 20)}, 10000 - 3600 + 400},
        {"squares that touch at a corner", {Square(0, 0, 10), Square(10, 10, 10)}, 200},
        {"squares that share a side", {Square(0, 0, 10), Square(10, 0, 10)}, 200},
        {"a corner on another's side", {{{0, 0}, {10, 0}, {10, 10}, {5, 0}, {0, 10}}}, 50},
        {"nothing", {}, 0},
        {"a line", {{{0, 0}, {10, 10}}}, 0},
    };
    for (const auto& [what, area, size] : cases) {
        auto mesh = TriangulateArea(area, {{15, 15}, {50, 50}});
        ASSERT_TRUE(mesh) << what;
        EXPECT_EQ(AreaOf(*mesh), size) << what;
    }
    EXPECT_FALSE(TriangulateArea({{{0, 0}, {10, 10}, {10, 0}, {0, 10}}}));
}

TEST(Triangulation, TakesWhateverRepairLeaves) {
    std::mt19937 random(7);
    for (int run = 0; run < 60; run++) {
        // Small coordinates make points meet and sides run through corners.
        int32_t span = run % 2 ? 60 : 1 << 22;
        PlaneArea tangle(3);
        for (PlaneRing& ring : tangle)
            for (int i = 0; i < 30; i++) ring.push_back({int32_t(random() % span), int32_t(random() % span)});
        PlaneArea area = RepairArea(tangle);
        double size = 0;
        for (const PlaneRing& ring : area) size += SignedArea(ring);
        auto mesh = TriangulateArea(area);
        ASSERT_TRUE(mesh) << run;
        EXPECT_NEAR(AreaOf(*mesh), std::fabs(size), 1e-9 * span * span) << run;
    }
}

TEST(Polygons, OffsetsAndPointTests) {
    PlaneArea ring{Square(0, 0, 1000), {{400, 400}, {400, 600}, {600, 600}, {600, 400}}};
    double inner = 0;
    for (const PlaneRing& part : OffsetArea(ring, -100)) inner += SignedArea(part);
    EXPECT_EQ(inner, 800 * 800 - 400 * 400);
    EXPECT_TRUE(OffsetArea({Square(0, 0, 100)}, -60).empty());

    PlaneRing arrow{{0, 0}, {10, 5}, {0, 10}, {5, 5}};
    EXPECT_EQ(LocateInRing({7, 5}, arrow), RingSide::Inside);
    EXPECT_EQ(LocateInRing({2, 5}, arrow), RingSide::Outside);
    EXPECT_EQ(LocateInRing({5, 5}, arrow), RingSide::OnEdge);
    EXPECT_EQ(LocateInRing({-1, 5}, arrow), RingSide::Outside);
    EXPECT_EQ(SimplifyRing({{0, 0}, {50, 1}, {100, 0}, {100, 50}, {50, 100}}, 5).size(), 4u);
}
