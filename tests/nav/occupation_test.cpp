/*
 * Builds occupation areas from sources set along the equator and probes the resulting triangles at
 * chosen places. The enemies and allies of a source are indices into the same list, and each pair
 * names the other. Fill is the ground a group holds, band the strip along a front with an enemy.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "core/geometry/globe.h"
#include "render/occupation_shapes.h"

namespace {

// So many range units east and south of a place on the equator.
Vec3 At(float east, float south = 0) { return MapCoordsToVector(0.5f + east / 40960, 0.5f + south / 20480); }

OccupationSource Source(float east, float radius, bool defender, std::vector<int> enemies,
                        std::vector<int> allies = {}) {
    return {0.5f, At(east), defender ? 0 : 1, 0, defender, radius, std::move(enemies), std::move(allies)};
}

// A place is inside a triangle when it lies on the same side of the three edges. Only equality of
// the signs counts, so the winding of the triangles does not matter.
bool Covers(const OccupationMesh& mesh, const Vec3& place) {
    auto side = [&](size_t from, size_t to) {
        Vec3 a = mesh.vertices[mesh.indices[from]].position - place,
             b = mesh.vertices[mesh.indices[to]].position - place;
        return DotVec3(CrossVec3(a, b), place) > 0;
    };
    for (size_t i = 0; i < mesh.indices.size(); i += 3)
        if (side(i, i + 1) == side(i + 1, i + 2) && side(i, i + 1) == side(i + 2, i)) return true;
    return false;
}

}  // namespace

TEST(OccupationAreas, EnemiesShareTheGroundByTheirRadii) {
    const struct {
        const char* name;
        float radius, enemyRadius, distance;
    } contests[] = {{"equal", 100, 100, 120},
                    {"stronger", 150, 75, 180},
                    {"weaker", 75, 150, 180},
                    {"within the enemy's disc", 100, 200, 150},
                    {"the enemy within", 200, 100, 150}};
    for (auto [name, radius, enemyRadius, distance] : contests) {
        SCOPED_TRACE(name);
        const auto groups =
            BuildOccupationAreas({Source(0, radius, false, {1}), Source(distance, enemyRadius, true, {0})});
        ASSERT_EQ(groups.size(), 2u);
        // The front divides the distance in the ratio of the radii: 150 against 75 at 180 units
        // apart gives 180 * 150 / 225 = 120 from the first source.
        const float front = distance * radius / (radius + enemyRadius);
        EXPECT_TRUE(Covers(groups[0].fill, At(front - 3, 1)));
        EXPECT_FALSE(Covers(groups[0].fill, At(front + 3, 1)));
        EXPECT_TRUE(Covers(groups[0].fill, At(-radius + 5, 1)));
        EXPECT_TRUE(Covers(groups[0].band, At(front - 3, 1)));
        EXPECT_FALSE(Covers(groups[0].band, At(-radius + 3, 1)));  // no front at its back
        EXPECT_TRUE(Covers(groups[1].band, At(front + 3, 1)));
        EXPECT_TRUE(groups[1].fill.indices.empty());  // a defender's ground is its own anyway
    }
}

TEST(OccupationAreas, AlliesMakeOneArea) {
    const auto groups = BuildOccupationAreas({Source(0, 100, false, {}, {1, 2}), Source(150, 100, false, {}, {0}),
                                              Source(-150, 100, true, {}, {0}), Source(900, 100, false, {4}),
                                              Source(900, 100, true, {3})});
    // The three allies make one group and the two enemies one each. The ally at -150 defends, so
    // its ground is not filled and -200 stays bare, although its disc reaches to -250.
    ASSERT_EQ(groups.size(), 3u);
    EXPECT_TRUE(Covers(groups[0].fill, At(-90, 1)) && Covers(groups[0].fill, At(240, 1)));
    EXPECT_FALSE(Covers(groups[0].fill, At(-200, 1)));
    EXPECT_TRUE(groups[0].band.indices.empty());
    EXPECT_TRUE(Covers(groups[1].fill, At(950, 1)));  // enemies at one place cut nothing
}
