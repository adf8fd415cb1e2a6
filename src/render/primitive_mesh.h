#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "core/geometry/vector_math.h"
#include "graph/batch2d.h"

class GpuBuffer;
struct ALLEGRO_BITMAP;

// A small mesh of coloured vertices for overlays: caps around a place on the globe, its grid, the sky, sectors.
struct PrimitiveMesh {
    std::vector<BatchVertex> vertices;
    std::vector<int32_t> indices;
    bool lines = false;    // pairs of indices, else triangles
    bool changes = false;  // is refilled often
    Vec3 scale{1, 1, 1};   // to which the vertices were brought last
    // Of a cap.
    int rings = 0, segments = 0;

    int64_t lastUsed = 0;  // a UI tick
    // On the card, made when first drawn.
    std::shared_ptr<GpuBuffer> vertexBuffer, indexBuffer;
};

// Takes the card's copy along. Both may be called at any time after the mesh was changed.
void UpdatePrimitiveMesh(PrimitiveMesh& mesh);
// With the current shader, transforms and blending.
void DrawPrimitiveMesh(PrimitiveMesh& mesh, ALLEGRO_BITMAP* texture = nullptr);

// Brings the positions to a scale: from the source's, or from those it has.
void ScalePrimitiveMesh(PrimitiveMesh& mesh, const PrimitiveMesh* source, const Vec3& scale);

// A cap of this angular radius around the z axis of the unit sphere; fills the given mesh anew.
void BuildSphereCapMesh(PrimitiveMesh& mesh, float angle, int rings, int segments, const Color& color);
std::shared_ptr<PrimitiveMesh> BuildSphereCapMesh(float angle, int rings, int segments, const Color& color);
// A fan of a sprite's lower right corner.
std::shared_ptr<PrimitiveMesh> BuildSpriteSectorMesh(const AtlasSprite& sprite, float startAngle, float sweep);
// A unit sphere of so many bands to look at from inside; the texture goes around once. Null for counts other than 2 to
// 100, as below.
std::shared_ptr<PrimitiveMesh> BuildSkySphereMesh(int count, float textureWidth, float textureHeight,
                                                  const Color& color);
// Meridians and parallels of the unit sphere, brightest where they meet.
std::shared_ptr<PrimitiveMesh> BuildGlobeGridMesh(int count);

// The light of the air around a globe at the origin, brighter on one side. Over the globe it ends at that part of its
// radius.
void DrawGlobeHalo(float radius, float outerRadius, float innerPart, const Color& color, float brightness,
                   float contrast, float angleOffset);
