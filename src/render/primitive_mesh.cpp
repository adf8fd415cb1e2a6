/*
 * Builds small meshes on the unit sphere or from a sprite's corner and draws them from buffers on
 * the card. The builders fill only the vertices and indices in memory; UpdatePrimitiveMesh copies
 * them over, and DrawPrimitiveMesh calls it by itself only while there is no vertex buffer. A mesh
 * rescaled or refilled after that needs a call of UpdatePrimitiveMesh, or the card goes on with
 * the old vertices. The halo keeps no mesh and is worked out in each call.
 */
#include "render/primitive_mesh.h"

#include <algorithm>
#include <array>
#include <cmath>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "graph/gpu_buffer.h"
#include "graph/sprite.h"

namespace {

constexpr bool IsGoodCount(int count) { return count >= 2 && count <= 100; }

}  // namespace

void UpdatePrimitiveMesh(PrimitiveMesh& mesh) {
    int vertices = int(mesh.vertices.size()), indices = int(mesh.indices.size());
    if (vertices == 0 || indices == 0) return;
    // A buffer is replaced only when too small: one made for 100 vertices is kept for 60, and the
    // new indices do not reach beyond those 60.
    if (!mesh.vertexBuffer || mesh.vertexBuffer->Count() < vertices)
        mesh.vertexBuffer = GpuBuffer::OfVertices(nullptr, sizeof(BatchVertex), vertices, mesh.changes);
    if (!mesh.indexBuffer || mesh.indexBuffer->Count() < indices)
        mesh.indexBuffer = GpuBuffer::OfIndices(4, indices, mesh.changes);
    CopyToCard(*mesh.vertexBuffer, mesh.vertices);
    CopyToCard(*mesh.indexBuffer, mesh.indices);
}

void DrawPrimitiveMesh(PrimitiveMesh& mesh, ALLEGRO_BITMAP* texture) {
    if (!mesh.vertexBuffer) UpdatePrimitiveMesh(mesh);
    if (!mesh.vertexBuffer) return;
    // Sprites still waiting in the batch must come out first, or they would land on top of the
    // mesh.
    FlushSpriteBatch();
    ALLEGRO_VERTEX_BUFFER* vertices = mesh.vertexBuffer->Vertices();
    ALLEGRO_INDEX_BUFFER* indices = mesh.indexBuffer->Indices();
    if (vertices && indices)
        al_draw_indexed_buffer(vertices, texture, indices, 0, int(mesh.indices.size()),
                               mesh.lines ? ALLEGRO_PRIM_LINE_LIST : ALLEGRO_PRIM_TRIANGLE_LIST);
}

// With a source, the scale is applied to its vertices, which must be at scale 1. Without one, the
// mesh's own positions are multiplied by new over old, 1.5 when going from 2 to 3, so no part of
// the old scale may be zero.
void ScalePrimitiveMesh(PrimitiveMesh& mesh, const PrimitiveMesh* source, const Vec3& scale) {
    if (scale.x == mesh.scale.x && scale.y == mesh.scale.y && scale.z == mesh.scale.z) return;
    Vec3 factor = source ? scale : Vec3{scale.x / mesh.scale.x, scale.y / mesh.scale.y, scale.z / mesh.scale.z};
    const std::vector<BatchVertex>& from = source ? source->vertices : mesh.vertices;
    for (size_t i = 0; i < std::min(from.size(), mesh.vertices.size()); i++) {
        mesh.vertices[i].x = from[i].x * factor.x;
        mesh.vertices[i].y = from[i].y * factor.y;
        mesh.vertices[i].z = from[i].z * factor.z;
    }
    mesh.scale = scale;
}

// Vertex 0 is the pole, then come the rings from the inside out: 3 rings of 8 segments give 25
// vertices and 120 indices. The angle must not be zero, as the texture is divided by the rim's
// distance.
void BuildSphereCapMesh(PrimitiveMesh& mesh, float angle, int rings, int segments, const Color& color) {
    mesh.vertices.clear();
    mesh.indices.clear();
    mesh.scale = {1, 1, 1};
    mesh.rings = rings;
    mesh.segments = segments;
    mesh.vertices.push_back({0, 0, 1, 0.5f, 0.5f, color});
    // The straight distance from the pole to the rim. The texture follows it instead of the angle,
    // so that equal areas of the cap take equal areas of the picture: in a cap of 90 degrees, the
    // ring at 45 lies 0.765 / 1.414 = 0.54 of the way out.
    float rim = std::sqrt(2 - 2 * std::cos(angle));
    for (int ring = 1; ring <= rings; ring++) {
        float away = float(ring) * angle / float(rings), part = std::sqrt(2 - 2 * std::cos(away)) / rim;
        for (int segment = 1; segment <= segments; segment++) {
            float turn = Pi / 10 + float(segment) * 2 * Pi / float(segments), c = std::cos(turn), s = std::sin(turn);
            mesh.vertices.push_back({std::sin(away) * c, std::sin(away) * s, std::cos(away), 0.5f + 0.5f * c * part,
                                     0.5f - 0.5f * s * part, color});
        }
    }
    for (int ring = 0; ring < rings; ring++)
        for (int segment = 0; segment < segments; segment++) {
            // The 1 skips the pole, and the remainder closes the ring: with 8 segments, the last
            // one of ring 1 has here = 16 and next = 9.
            int first = 1 + ring * segments, here = first + segment, next = first + (segment + 1) % segments;
            if (ring == 0) {
                mesh.indices.insert(mesh.indices.end(), {next, here, 0});
                continue;
            }
            mesh.indices.insert(mesh.indices.end(),
                                {next, here, here - segments, next, here - segments, next - segments});
        }
}

std::shared_ptr<PrimitiveMesh> BuildSphereCapMesh(float angle, int rings, int segments, const Color& color) {
    auto mesh = std::make_shared<PrimitiveMesh>();
    BuildSphereCapMesh(*mesh, angle, rings, segments, color);
    return mesh;
}

// Position and texture swing together around the sprite's lower right corner. Only angles from Pi
// to 1.5 Pi, where neither cosine nor sine is positive, stay within its region of the atlas.
std::shared_ptr<PrimitiveMesh> BuildSpriteSectorMesh(const AtlasSprite& sprite, float startAngle, float sweep) {
    constexpr int Pieces = 16;
    auto mesh = std::make_shared<PrimitiveMesh>();
    float width = float(GetSpriteWidth(&sprite)), height = float(GetSpriteHeight(&sprite));
    SpriteRegion region = GetSpriteRegion(&sprite);
    float right = region.x + region.width, bottom = region.y + region.height;
    mesh->vertices.push_back({0, 0, 1, right, bottom, PaletteWhite});
    for (int i = 0; i <= Pieces; i++) {
        float angle = startAngle + float(i) * sweep / Pieces, c = std::cos(angle), s = std::sin(angle);
        mesh->vertices.push_back(
            {width * c, height * s, 1, right + region.width * c, bottom + region.height * s, PaletteWhite});
        if (i > 0) mesh->indices.insert(mesh->indices.end(), {0, i, i + 1});
    }
    return mesh;
}

std::shared_ptr<PrimitiveMesh> BuildSkySphereMesh(int count, float textureWidth, float textureHeight,
                                                  const Color& color) {
    if (!IsGoodCount(count)) return nullptr;
    auto mesh = std::make_shared<PrimitiveMesh>();
    int around = 2 * count;
    // A row has one vertex more than steps, because its first and last share a place but need
    // opposite edges of the texture. A count of 4 gives 5 rows of 9.
    for (int band = 0; band <= count; band++)
        for (int edge = 0; edge <= around; edge++) {
            float away = float(band) * Pi / float(count), turn = Pi / 2 + float(edge) * Pi / float(count);
            // A pole belongs to each of its triangles in the middle of the picture's piece.
            float middle = band == 0 || band == count ? 0.5f : 0;
            mesh->vertices.push_back({-std::cos(turn) * std::sin(away), std::cos(away),
                                      -std::sin(turn) * std::sin(away),
                                      textureWidth * (1 - (float(edge) + middle) / float(around)),
                                      textureHeight * float(band) / float(count), color});
        }
    for (int band = 0; band < count; band++)
        for (int edge = 0; edge < around; edge++) {
            int corner = band * (around + 1) + edge, below = corner + around + 1;
            // At a pole, one triangle of each pair would have no area: the first band leaves out
            // the one with two upper corners, the last band the one with two lower ones.
            if (band > 0)
                mesh->indices.insert(mesh->indices.end(), {corner, corner + 1, band < count - 1 ? below + 1 : below});
            if (band < count - 1) mesh->indices.insert(mesh->indices.end(), {corner, below + 1, below});
        }
    return mesh;
}

std::shared_ptr<PrimitiveMesh> BuildGlobeGridMesh(int count) {
    if (!IsGoodCount(count)) return nullptr;
    constexpr Color Bright = Rgb(9, 37, 18, 38), Normal = Rgb(3, 11, 5, 12), Faint = Rgb(1, 4, 2, 5);
    constexpr int Spacing = 8;  // steps between two lines
    auto mesh = std::make_shared<PrimitiveMesh>();
    mesh->lines = true;
    float step = Pi / float(count);
    // Each end gets a vertex of its own, as neighbouring pieces of a line may differ in colour.
    auto add = [&](float colatitude, float longitude, const Color& color) {
        mesh->indices.push_back(int32_t(mesh->vertices.size()));
        mesh->vertices.push_back({-std::cos(longitude) * std::sin(colatitude), std::cos(colatitude),
                                  std::sin(longitude) * std::sin(colatitude), 0, 0, color});
    };
    for (int meridian = 1; meridian <= 2 * count; meridian++) {
        float longitude = Pi / 2 + float(meridian - 1) * step;
        int across = meridian % Spacing;
        // The ring loop stops one step short of each pole, so the meridian's outermost pieces are
        // added here.
        if (across == 0) {
            add(0, longitude + step, Normal);
            add(step, longitude + step, Normal);
            add(Pi - step, longitude + step, Normal);
            add(Pi, longitude + step, Normal);
        }
        for (int ring = 1; ring <= count - 2; ring++) {
            int down = ring % Spacing;
            bool isMeridian = across == 0, isParallel = down == Spacing / 2;
            if (!isMeridian && !isParallel) continue;
            // Pieces that touch a crossing are bright, those halfway between two are faint. A
            // parallel lies at down = 4, where pieces 3 and 4 of the meridian meet; a meridian
            // lies at the far end of its step, so across = 0 and 1 are its two sides.
            const Color& color = (isMeridian && (down == 3 || down == 4)) || across == 1 ? Bright
                                 : down == 0 || down == 7 || across == 4 || across == 5  ? Faint
                                                                                         : Normal;
            float colatitude = float(ring) * step;
            if (isParallel) {
                add(colatitude, longitude, color);
                add(colatitude, longitude + step, color);
            }
            if (isMeridian) {
                add(colatitude, longitude + step, color);
                add(colatitude + step, longitude + step, color);
            }
        }
    }
    return mesh;
}

void DrawGlobeHalo(float radius, float outerRadius, float innerPart, const Color& color, float brightness,
                   float contrast, float angleOffset) {
    constexpr int Pieces = 64;
    FlushSpriteBatch();
    auto drawStrip = [&](float otherRadius, float strength) {
        std::array<ALLEGRO_VERTEX, 2 * (Pieces + 1)> strip{};
        for (int i = 0; i <= Pieces; i++) {
            float angle = float(i) * 2 * Pi / Pieces, k = std::cos(angle);
            // A negative number to a broken power is NaN, so the sign is put back afterwards. With
            // contrast 1, brightness 0 and full strength, the light is 1 at angle 0, 0.31 at a
            // quarter turn and 0 on the opposite side.
            float side = std::copysign(std::pow(std::fabs(k), 0.75f), k);
            float light = std::min(1.0f, (side * contrast * 0.7f + 0.3f) * 1.1f * (brightness + 0.95f)) * strength;
            light = std::max(0.0f, light);
            float c = std::cos(angle + angleOffset), s = std::sin(angle + angleOffset);
            strip[size_t(i) * 2] = {
                radius * c, radius * s, 0, 0, 0, al_map_rgba_f(light * color.r, light * color.g, light * color.b, 1)};
            strip[size_t(i) * 2 + 1] = {otherRadius * c, otherRadius * s, 0, 0, 0, al_map_rgba_f(0, 0, 0, 0)};
        }
        al_draw_prim(strip.data(), nullptr, nullptr, 0, int(strip.size()), ALLEGRO_PRIM_TRIANGLE_STRIP);
    };
    drawStrip(outerRadius, 1);
    for (int i = 0; i < 2; i++) drawStrip(innerPart * radius, 0.25f);
}
