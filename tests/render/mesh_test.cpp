/*
 * Checks geometry and waves by their numbers, without a screen: shapes on the unit sphere, the
 * faces made for models, and the field of water waves. The three tests share nothing.
 */
#include <cmath>
#include <memory>

#include <gtest/gtest.h>

#include "core/files/settings.h"
#include "render/primitive_mesh.h"
#include "render/water.h"
#include "rules/models/model_mesh.h"
#include "rules/models/outer_faces.h"

TEST(PrimitiveMesh, ShapesLieOnTheUnitSphere) {
    auto cap = std::make_shared<PrimitiveMesh>();
    BuildSphereCapMesh(*cap, 0.5f, 4, 32, PaletteWhite);
    // One vertex in the middle and 4 rings of 32, which is 129. The innermost ring takes 32
    // triangles and each of the 3 gaps between rings 64, so there are 3 * 224 = 672 indices.
    EXPECT_EQ(cap->vertices.size(), 1u + 4 * 32);
    EXPECT_EQ(cap->indices.size(), 3u * (32 + 3 * 64));
    // The last vertex is on the outer ring, so 0.5 is the angle from the z axis in radians.
    EXPECT_NEAR(cap->vertices.back().z, std::cos(0.5f), 1e-5f);
    // These counts are refused with a null mesh.
    for (int count : {1, 101}) EXPECT_FALSE(BuildSkySphereMesh(count, 1, 1, PaletteWhite) || BuildGlobeGridMesh(count));

    for (const auto& mesh : {cap, BuildSkySphereMesh(8, 64, 32, PaletteWhite), BuildGlobeGridMesh(72)}) {
        for (const BatchVertex& v : mesh->vertices) ASSERT_NEAR(v.x * v.x + v.y * v.y + v.z * v.z, 1, 1e-4f);
        for (int32_t index : mesh->indices) ASSERT_LT(size_t(index), mesh->vertices.size());
    }

    PrimitiveMesh scaled = *cap;
    ScalePrimitiveMesh(scaled, nullptr, {-2, 2, 3});
    EXPECT_FLOAT_EQ(scaled.vertices[0].z, 3);
    // With a source the result is computed from that, not from the mesh already scaled. Without
    // one, as above, the mesh is scaled in place.
    ScalePrimitiveMesh(scaled, cap.get(), {1, 1, 1});
    EXPECT_FLOAT_EQ(scaled.vertices[9].x, cap->vertices[9].x);
}

// A box whose faces are wound at random, and beside it a sheet that is seen from both sides.
TEST(ModelFaces, OfClosedPartsLookOutwards) {
    ModelMesh mesh;
    auto addSquare = [&](Vec3 corner, Vec3 right, Vec3 down, bool turned) {
        const auto first = uint32_t(mesh.vertices.size());
        for (const Vec3& place : {corner, corner + right, corner + right + down, corner + down})
            mesh.vertices.push_back({.position = place, .texCoord = {}});
        // In both orders the two triangles of a square are wound against each other, so not even
        // neighbours agree.
        for (uint32_t i : turned ? std::array{0u, 1u, 2u, 0u, 3u, 2u} : std::array{2u, 1u, 0u, 0u, 2u, 3u})
            mesh.indices.push_back(first + i);
    };
    const Vec3 x{2, 0, 0}, y{0, 2, 0}, z{0, 0, 2}, low{-1, -1, -1};
    addSquare(low, x, y, true);
    addSquare(low + z, x, y, false);
    addSquare(low, y, z, false);
    addSquare(low + x, y, z, false);
    addSquare(low, x, z, true);
    addSquare(low + y, x, z, true);
    addSquare({5, 0, 0}, y, z, false);

    const std::vector<uint32_t> faces = MakeOuterFaces(mesh);
    // The box keeps its 12 triangles, while the 2 of the sheet are doubled so that each side has
    // its own.
    ASSERT_EQ(faces.size(), size_t(3 * (12 + 4)));
    int east = 0, west = 0;
    for (size_t i = 0; i < faces.size(); i += 3) {
        auto corner = [&](size_t k) { return mesh.vertices[faces[i + k]].position; };
        // The box is centred on the origin, so a face looks outwards if its normal points the same
        // way as its corners.
        const Vec3 front = CrossVec3(corner(1) - corner(0), corner(2) - corner(0));
        if (corner(0).x < 5)
            EXPECT_GT(DotVec3(front, corner(0)), 0) << i;
        else
            (front.x > 0 ? east : west)++;
    }
    EXPECT_EQ(east, 2);
    EXPECT_EQ(west, 2);
}

// A bump leaves its row and column, also over the field's edges, and the waves stay bounded for hours.
TEST(Water, WavesTravelAndStayBounded) {
    auto waves = std::make_unique<WaveField>();
    waves->cells[0].u = 0.2f;
    waves->Step(0.035f);
    // Cell 255 ends the first row and 255 * 256 starts the last. Both touch cell 0 only across an
    // edge.
    EXPECT_NE(waves->cells[255].v, 0);
    EXPECT_NE(waves->cells[255 * 256].u, 0);
    for (int i = 0; i < 2000; i++) waves->Step(0.035f);
    // The first bump was 0.2, and the waves mustn't build up from it.
    for (const WaveField::Cell& cell : waves->cells) ASSERT_LT(std::fabs(cell.u) + std::fabs(cell.v), 0.5f);
}
