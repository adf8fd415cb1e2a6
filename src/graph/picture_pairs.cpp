/*
 * Gathers places where one sprite lies over another of the same image, and draws them together
 * when the object goes out of scope. Each Add appends a quad to the triangles, and the destructor
 * turns the two sprites' regions into uniforms and sends the arrays off in one call. Sprites of
 * different images can't share that call, so Add hands them to the batch at once and the
 * destructor finds no indices.
 */
#include "graph/picture_pairs.h"

#include "core/geometry/vector_math.h"
#include "graph/batch2d.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"

PicturePairs::PicturePairs(const AtlasSprite* lower, const AtlasSprite* upper, float rim, float lowerSize)
    : lower(lower ? *lower : AtlasSprite{}), upper(upper ? *upper : AtlasSprite{}), rim(rim), lowerSize(lowerSize) {}

void PicturePairs::Add(float x, float y, float z, float width, float height, const Color& lowerColor,
                       const Color& upperColor, float shownRim) {
    if (lower.image != upper.image) {
        // Centres the lower picture: with lowerSize 0.8 and width 100 it starts at x + 10 and is
        // 80 wide.
        const float left = x + width * (1 - lowerSize) / 2, top = y + height * (1 - lowerSize) / 2;
        BatchSpriteQuadTinted(&lower, left, top, z, width * lowerSize, height * lowerSize, lowerColor);
        return BatchSpriteQuadTinted(&upper, x, y, z, width, height, upperColor);
    }
    // The global alpha is taken now, not when the destructor draws. A shown rim of 5 on a width of
    // 50 gives across = 0.1.
    const float alpha = GetGlobalAlpha(), across = shownRim / width, down = shownRim / height;
    const Color below = ScaledColor(lowerColor, alpha), above = ScaledColor(upperColor, alpha);
    const int first = int(triangles.vertices.size());
    for (const Vec2 corner : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        const float cornerX = x + corner.x * width, cornerY = y + corner.y * height;
        triangles.vertices.push_back(
            {cornerX, cornerY, z + GetBallHeight(cornerX, cornerY), {corner.x, corner.y, across, down}, below, above});
    }
    // Indices count from the start of the shared array, so the second quad uses 4, 5, 6 and 4, 6,
    // 7.
    for (int corner : {0, 1, 2, 0, 2, 3}) triangles.indices.push_back(first + corner);
}

PicturePairs::~PicturePairs() {
    if (triangles.indices.empty() || !upper.image) return;
    static const VertexLayout layout{sizeof(Vertex),
                                     {{"al_pos", 3, offsetof(Vertex, x)},
                                      {"place", 4, offsetof(Vertex, place)},
                                      {"lower_color", 4, offsetof(Vertex, lower)},
                                      {"upper_color", 4, offsetof(Vertex, upper)}}};
    static Shader* const program = CreateShader("picture_pair", "picture_pair_v");
    // Must come before the uniforms, which go to whatever shader is current.
    ShaderScope shader(program);
    auto setPicture = [](const char* name, const AtlasSprite& sprite) {
        const SpriteRegion region = GetSpriteRegion(&sprite);
        SetShaderUniform(name, &region.x, 4);
    };
    setPicture("lower_picture", lower);
    setPicture("upper_picture", upper);
    const SpriteRegion region = GetSpriteRegion(&upper);
    const float share[2] = {rim / region.width, rim / region.height};
    SetShaderUniform("picture_rim", share, 2);
    SetShaderUniform("lower_size", lowerSize);
    DrawTrianglesFromMemory(layout, triangles.vertices.data(), triangles.indices, GetLazyImageBitmap(upper.image));
}
