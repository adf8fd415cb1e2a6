#include <cmath>
#include <memory>

#include <gtest/gtest.h>

#include "core/files/settings.h"
#include "render/primitive_mesh.h"
#include "render/water.h"

TEST(PrimitiveMesh, ShapesLieOnTheUnitSphere) {
    auto cap = BuildSphereCapMesh(0.5f, 4, 32, PaletteWhite);
    EXPECT_EQ(cap->vertices.size(), 1u + 4 * 32);
    EXPECT_EQ(cap->indices.size(), 3u * (32 + 3 * 64));
    EXPECT_NEAR(cap->vertices.back().z, std::cos(0.5f), 1e-5f);
    for (int count : {1, 101}) EXPECT_FALSE(BuildSkySphereMesh(count, 1, 1, PaletteWhite) || BuildGlobeGridMesh(count));

    for (const auto& mesh : {cap, BuildSkySphereMesh(8, 64, 32, PaletteWhite), BuildGlobeGridMesh(72)}) {
        for (const BatchVertex& v : mesh->vertices) ASSERT_NEAR(v.x * v.x + v.y * v.y + v.z * v.z, 1, 1e-4f);
        for (int32_t index : mesh->indices) ASSERT_LT(size_t(index), mesh->vertices.size());
    }

    PrimitiveMesh scaled = *cap;
    ScalePrimitiveMesh(scaled, nullptr, {-2, 2, 3});
    EXPECT_FLOAT_EQ(scaled.vertices[0].z, 3);
    ScalePrimitiveMesh(scaled, cap.get(), {1, 1, 1});
    EXPECT_FLOAT_EQ(scaled.vertices[9].x, cap->vertices[9].x);
}

// A bump leaves its row and column, also over the field's edges, and the waves stay bounded for hours.
TEST(Water, WavesTravelAndStayBounded) {
    auto waves = std::make_unique<WaveField>();
    waves->cells[0].u = 0.2f;
    waves->Step(0.035f);
    EXPECT_NE(waves->cells[255].v, 0);
    EXPECT_NE(waves->cells[255 * 256].u, 0);
    for (int i = 0; i < 2000; i++) waves->Step(0.035f);
    for (const WaveField::Cell& cell : waves->cells) ASSERT_LT(std::fabs(cell.u) + std::fabs(cell.v), 0.5f);
}
