/*
 * Gathers textured and plain triangles in two fixed arrays and hands them to Allegro in as few
 * calls as it can. Sprites pass through SetSpriteTexture and AddQuad, other meshes through
 * ExtendBatch or a BatchMesh, and all of these get their room from Reserve, which flushes when the
 * arrays are full. One texture holds for everything that waits, so it must be set before vertices
 * are added. FlushSpriteBatch lays the vertices on the ball, draws them and empties the arrays but
 * keeps the texture. Lines wait in a separate list with its own flush.
 */
#include "graph/batch2d.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "graph/batch_mesh.h"
#include "graph/card_mesh.h"
#include "graph/display.h"
#include "graph/drawing_events.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"

DrawingEvents Drawn;

namespace {
// The vertices go to al_draw_indexed_prim without a declaration, so Allegro reads them as its own
// type.
static_assert(sizeof(ALLEGRO_VERTEX) == sizeof(BatchVertex));

// Untouched pages of these cost nothing.
alignas(16) unsigned char vertexStorage[size_t(MaxBatchVertices) * sizeof(BatchVertex)];
alignas(16) int indexStorage[MaxBatchIndices];
BatchVertex* const vertices = reinterpret_cast<BatchVertex*>(vertexStorage);

int vertexCount = 0;
int indexCount = 0;
// Of all that waits; null while there are only plain shapes.
ALLEGRO_BITMAP* texture = nullptr;
// Plain vertices that wait bear the mark that lets them share a call with a texture; some do.
bool allMarked = true;
bool someMarked = false;
int draws = 0;
BatchBall ball;

// Works on vertices at the moment of a flush, not when they are queued. Hence SetBatchBall flushes
// first: what already waits belongs to the old ball.
void LayOnBall(std::span<BatchVertex> laid) {
    if (ball.radius <= 0) return;
    for (BatchVertex& vertex : laid) vertex.z += GetBallHeight(vertex.x, vertex.y);
}

// Whether the shader knows the mark of plain vertices.
bool KnowsMark(const Shader* shader) {
    if (GetBlendMode() == BlendMode::Maximum) return false;
    return !shader || shader == ShaderSet.multiplier || shader == ShaderSet.grayscale || shader == ShaderSet.silhouette;
}

void Draw(const BatchVertex* from, const int* indices, int count) {
    if (GetBlendMode() == BlendMode::Maximum) {
        static const VertexLayout layout{sizeof(BatchVertex),
                                         {{"al_pos", 3, offsetof(BatchVertex, x)},
                                          {"al_texcoord", 2, offsetof(BatchVertex, u)},
                                          {"al_color", 4, offsetof(BatchVertex, color)}}};
        DrawTrianglesFromMemory(layout, from, {indices, size_t(count)}, texture);
        draws++;
        return;
    }
    // Without a shader of the caller's, textured and marked plain vertices in one call need the
    // mixed shader, which is put in just for this draw.
    bool mixed = texture && someMarked && !GetCurrentShader();
    if (mixed) al_use_shader(ShaderSet.mixed->program);
    al_draw_indexed_prim(from, nullptr, texture, indices, count, ALLEGRO_PRIM_TRIANGLE_LIST);
    if (mixed) al_use_shader(nullptr);
    draws++;
}

// Only finds room; the caller advances the counts. The base is read after a possible flush: with
// 1048574 vertices waiting, 4 more don't fit, so the batch is drawn and the base is 0.
BatchRoom Reserve(int moreVertices, int moreIndices) {
    if (vertexCount + moreVertices > MaxBatchVertices || indexCount + moreIndices > MaxBatchIndices) FlushSpriteBatch();
    return {vertices + vertexCount, indexStorage + indexCount, vertexCount};
}

// Plain shapes that wait may join the first texture.
void SetSpriteTexture(ALLEGRO_BITMAP* bitmap) {
    if (texture == bitmap) return;
    // Plain marked shapes followed by a sprite share one call, as the texture is merely filled in.
    // A second texture flushes, and so do plain vertices without the mark, or a shader that
    // doesn't know it.
    if (texture || !allMarked || !KnowsMark(GetCurrentShader())) FlushSpriteBatch();
    texture = bitmap;
}

void AddQuad(float x, float y, float z, float width, float height, const SpriteRegion& region, const Color& tint) {
    BatchRoom room = Reserve(4, 6);
    // Taken when the quad is queued, so a later change of the global alpha doesn't touch what
    // waits.
    float alpha = GetGlobalAlpha();
    Color color = alpha == 1 ? tint : ScaledColor(tint, alpha);
    // A negative size mirrors: the corners stay in place, the texture turns round.
    float left = std::min(x, x + width), right = std::max(x, x + width);
    float top = std::min(y, y + height), bottom = std::max(y, y + height);
    float u0 = region.x, u1 = region.x + region.width, v0 = region.y, v1 = region.y + region.height;
    // With x 100 and width -20 the quad spans 80 to 100, and its left edge gets the region's right
    // end.
    if (width < 0) std::swap(u0, u1);
    if (height < 0) std::swap(v0, v1);
    room.vertices[0] = {left, top, z, u0, v0, color};
    room.vertices[1] = {right, top, z, u1, v0, color};
    room.vertices[2] = {right, bottom, z, u1, v1, color};
    room.vertices[3] = {left, bottom, z, u0, v1, color};
    const int order[6] = {0, 1, 2, 0, 2, 3};
    for (int i = 0; i < 6; i++) room.indices[i] = room.base + order[i];
    vertexCount += 4;
    indexCount += 6;
}
}  // namespace

void SetBatchBall(const BatchBall& next) {
    FlushSpriteBatch();
    ball = next;
}

float GetBallHeight(float x, float y) {
    if (ball.radius <= 0) return 0;
    x -= ball.x;
    y -= ball.y;
    // With radius 100 it is 0 at the centre, 80 - 100 = -20 at a distance of 60, and -100 from the
    // rim outwards, where the clamp keeps the root from a negative number.
    return std::sqrt(std::max(0.0f, ball.radius * ball.radius - x * x - y * y)) - ball.radius;
}

void FlushSpriteBatch() {
    LayOnBall({vertices, size_t(vertexCount)});
    // Without a target bitmap the waiting triangles are dropped, since the counts are reset either
    // way.
    if (indexCount > 0 && al_get_target_bitmap()) Draw(vertices, indexStorage, indexCount);
    vertexCount = indexCount = 0;
    allMarked = true;
    someMarked = false;
}

// Unlike SetSpriteTexture it flushes at any change, even from plain to textured, so it doesn't
// rely on marks.
void FlushBatchAndSetTexture(ALLEGRO_BITMAP* bitmap) {
    if (texture == bitmap) return;
    FlushSpriteBatch();
    texture = bitmap;
}

void ForgetBatchTexture(ALLEGRO_BITMAP* bitmap) {
    // Letting go of the pointer matters as well: a later bitmap at the same address would
    // otherwise pass for the texture already set.
    if (texture == bitmap) FlushBatchAndSetTexture(nullptr);
}

// The counts move before the caller has written anything, so a flush in between would draw
// whatever the arrays held there.
BatchRoom ExtendBatch(int moreVertices, int moreIndices) {
    BatchRoom room = Reserve(moreVertices, moreIndices);
    vertexCount += moreVertices;
    indexCount += moreIndices;
    // Nothing tells whether the caller's vertices bear the mark, so plain ones are taken not to.
    if (!texture) allMarked = false;
    return room;
}

void AppendToBatch(std::span<const BatchVertex> mesh, std::span<const int> indices) {
    if (mesh.size() > MaxBatchVertices || indices.size() > MaxBatchIndices) {
        // A mesh too big for the arrays is drawn straight from the caller's memory; what waits
        // goes first to keep the order.
        FlushSpriteBatch();
        Draw(mesh.data(), indices.data(), int(indices.size()));
        return;
    }
    BatchRoom room = ExtendBatch(int(mesh.size()), int(indices.size()));
    std::copy(mesh.begin(), mesh.end(), room.vertices);
    // The mesh counts from 0, the batch from its first vertex: with base 40, index 2 becomes 42.
    for (size_t i = 0; i < indices.size(); i++) room.indices[i] = room.base + indices[i];
}

int CountBatchDraws() { return draws; }

BatchMesh::BatchMesh(int maxVertices, int maxIndices, ALLEGRO_BITMAP* bitmap)
    : plain(!bitmap), alpha(GetGlobalAlpha()) {
    if (bitmap)
        SetSpriteTexture(bitmap);
    else if (texture && !KnowsMark(GetCurrentShader()))
        FlushBatchAndSetTexture(nullptr);
    // Reserves for the largest case, while the counts move only in the destructor. Anything queued
    // during the object's life would get the same room and be overwritten or overwrite it.
    room = Reserve(maxVertices, maxIndices);
}

BatchMesh::~BatchMesh() {
    // These are the mesh's own members, which hide the arrays of the same name: only what was
    // really used is added.
    vertexCount += vertices;
    indexCount += indices;
    if (plain) someMarked = true;
}

void BatchSpriteQuadTinted(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                           const Color& tint) {
    if (!sprite) return;
    ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(sprite->image);
    if (!bitmap) return;
    Drawn.picture(*sprite, x, y, width, height, tint);
    SetSpriteTexture(bitmap);
    AddQuad(x, y, z, width, height, GetSpriteRegion(sprite), tint);
}

void BatchSpriteQuad(const AtlasSprite* sprite, float x, float y, float z, float width, float height) {
    BatchSpriteQuadTinted(sprite, x, y, z, width, height, PaletteWhite);
}

void BatchSpriteSized(const AtlasSprite* sprite, float x, float y, float width, float height) {
    BatchSpriteQuadTinted(sprite, x, y, 0, width, height, PaletteWhite);
}

void BatchSpriteSizedTinted(const AtlasSprite* sprite, float x, float y, float width, float height, const Color& tint) {
    BatchSpriteQuadTinted(sprite, x, y, 0, width, height, tint);
}

void BatchAtlasSpriteTinted(const AtlasSprite* sprite, const Color& tint, float x, float y, float z, float width,
                            float height) {
    BatchSpriteQuadTinted(sprite, x, y, z, width, height, tint);
}

void BatchBitmapQuadTinted(ALLEGRO_BITMAP* bitmap, const Color& tint, float x, float y, float z, float width,
                           float height) {
    if (!bitmap) return;
    SetSpriteTexture(bitmap);
    AddQuad(x, y, z, width, height, {0, 0, float(al_get_bitmap_width(bitmap)), float(al_get_bitmap_height(bitmap))},
            tint);
}

void BatchExtenderBandUp(LazyImage* image, const Color& color, float x, float edgeY, float width) {
    LoadedImage* loaded = AcquireLazyImage(image);
    if (!loaded || edgeY <= 0) return;
    SetSpriteTexture(loaded->bitmap);
    // A region without height stretches a single row of the image, at v = 1, over the whole band.
    AddQuad(x, 0, 0, width, edgeY, {0, 1, float(loaded->width), 0}, color);
    // AddQuad writes the top corners first, so the last four vertices begin with them; clearing
    // them fades the band out upwards.
    vertices[vertexCount - 4].color = vertices[vertexCount - 3].color = PaletteClear;
}

void BatchExtenderBandDown(LazyImage* image, const Color& color, float x, float edgeY, float width) {
    LoadedImage* loaded = AcquireLazyImage(image);
    float height = float(DisplaySize.height) - edgeY;
    if (!loaded || height <= 0) return;
    SetSpriteTexture(loaded->bitmap);
    AddQuad(x, edgeY, 0, width, height, {0, float(loaded->height) - 1, float(loaded->width), 0}, color);
    // The last two vertices are the bottom corners, so this band fades downwards.
    vertices[vertexCount - 2].color = vertices[vertexCount - 1].color = PaletteClear;
}

namespace {
std::vector<BatchVertex> lines;
}

void BatchLine(float x0, float y0, float x1, float y1, const Color& start, const Color& end) {
    // Each line is two vertices in a row, as the line list pairs them up.
    lines.push_back({x0, y0, 0, 0, 0, ScaledColor(start, GetGlobalAlpha())});
    lines.push_back({x1, y1, 0, 0, 0, ScaledColor(end, GetGlobalAlpha())});
}

void FlushLineBatch() {
    // Uses the ball that is set now, which need not be the one from when the lines were queued.
    LayOnBall(lines);
    if (!lines.empty()) al_draw_prim(lines.data(), nullptr, nullptr, 0, int(lines.size()), ALLEGRO_PRIM_LINE_LIST);
    lines.clear();
}
