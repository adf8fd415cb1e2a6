#pragma once

#include <span>

#include "graph/color.h"
#include "graph/sprite.h"

struct ALLEGRO_BITMAP;
struct LazyImage;

// Triangles gather here and are drawn with few calls: when a texture changes, when there is no more room, or when
// somebody flushes. What is drawn at once (DrawSprite and its kin) lies below what still waits. Plain shapes and the
// sprites of one texture go into one call.

// Texture coordinates are pixels of the texture.
struct BatchVertex {
    float x, y, z;
    float u, v;
    Color color;
};
static_assert(sizeof(BatchVertex) == 36);

constexpr int MaxBatchVertices = 1 << 20;
constexpr int MaxBatchIndices = 3 << 20;

// Draws what waits.
void FlushSpriteBatch();
// Draws what waits if the texture changes, and goes on with this one; null for plain colours.
void FlushBatchAndSetTexture(ALLEGRO_BITMAP* texture);

// Before a bitmap is destroyed: nothing that waits may need it. DestroyVideoBitmap does it.
void ForgetBatchTexture(ALLEGRO_BITMAP* bitmap);

// While it has a radius, z counts from the near side of this ball, whose nearest point lies at z = 0.
struct BatchBall {
    float x = 0, y = 0, radius = 0;
};
void SetBatchBall(const BatchBall& ball);
float GetBallHeight(float x, float y);  // what it adds to z there

// Room for a mesh of one's own, with the texture set before: write all of it before anything else is queued. Indices
// count from `base`. No more than the batch holds.
struct BatchRoom {
    BatchVertex* vertices;
    int* indices;
    int base;
};
BatchRoom ExtendBatch(int vertexCount, int indexCount);
// The same from one's own memory, of any size; indices count from 0.
void AppendToBatch(std::span<const BatchVertex> vertices, std::span<const int> indices);

int CountBatchDraws();  // since the start

// Sprites. Sizes in pixels; a negative one mirrors. "Scaled" ones take factors of the scaled natural size.
void BatchSpriteQuad(const AtlasSprite* sprite, float x, float y, float z, float width, float height);
void BatchSpriteQuadTinted(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                           const Color& tint);
void BatchSpriteSized(const AtlasSprite* sprite, float x, float y, float width, float height);
void BatchSpriteSizedTinted(const AtlasSprite* sprite, float x, float y, float width, float height, const Color& tint);
void BatchAtlasSpriteTinted(const AtlasSprite* sprite, const Color& tint, float x, float y, float z, float width,
                            float height);
void BatchBitmapQuadTinted(ALLEGRO_BITMAP* bitmap, const Color& tint, float x, float y, float z, float width,
                           float height);

// Rectangles by two corners.
void BatchFilledRect(float x0, float y0, float x1, float y1, const Color& color, float z = 0);
void BatchRectOutline(float x0, float y0, float x1, float y1, const Color& color, float thickness, float z = 0);
void BatchShadedRect(float x0, float y0, float x1, float y1, const Color& top, const Color& bottom);
void BatchGradientRectHorizontal(float x0, float y0, float x1, float y1, const Color& left, const Color& right,
                                 float z = 0);
void BatchGradientRectVertical(float x0, float y0, float x1, float y1, const Color& top, const Color& bottom,
                               float z = 0);
void BatchRoundedRect(float x0, float y0, float x1, float y1, float radius, const Color& color);
void BatchRoundedRect(float x0, float y0, float x1, float y1, float radiusX, float radiusY, const Color& color,
                      float z = 0);
// A rounded panel of the centre's colour that turns into the edge's over the corners' width. The texture lies over the
// whole of it.
void BatchGradientPanel(float x0, float y0, float x1, float y1, float cornerX, float cornerY, const Color& centre,
                        const Color& edge, ALLEGRO_BITMAP* texture = nullptr);
// Light around the rectangle that fades outwards over the width; the outer one has round corners.
void BatchGlowFrame(float x0, float y0, float x1, float y1, float width, const Color& color, float z = 0);
// A soft spot that fades to nothing at the half sizes.
void BatchGlow(float x, float y, float halfWidth, float halfHeight, const Color& color, float z = 0);

// Triangles, lines, arrows.
void BatchTriangle(float x0, float y0, float x1, float y1, float x2, float y2, const Color& color, float z = 0);
// The colour at the first corner fades to nothing at the others.
void BatchFadingTriangle(float x0, float y0, float x1, float y1, float x2, float y2, float z, const Color& color);
void BatchThickLine(float x0, float y0, float x1, float y1, const Color& color, float width, float z = 0);
void BatchThickLineGradient(float x0, float y0, float x1, float y1, const Color& start, const Color& end, float width,
                            float z = 0);
// The tip lies on x, y and points along the direction. The edge fades from the second colour to nothing.
void BatchArrowHead(float x, float y, float directionX, float directionY, float length, float width, float edgeWidth,
                    const Color& color, const Color& edgeColor);
// A speech pointer from a box to its subject, which lies pullBack before the tip.
void BatchPointerArrow(float tipX, float tipY, float directionX, float directionY, float length, float width,
                       float pullBack, const Color& color = GetDrawColor());
// A dart that flies along the heading: L long, half as wide as D says, with soft ends.
void BatchDart(float x, float y, float z, float length, float halfWidth, float sine, float cosine, const Color& color);
void BatchSoftDiamond(float x, float y, float halfSize, float z, const Color& color);

// Round things. Angles in radians, 0 to the right, growing downwards.
void BatchSoftDisc(float x, float y, float z, float radius, const Color& color, float edgeWidth);
void BatchSoftRing(float x, float y, float z, float radius, const Color& color, float halfWidth);
void BatchSoftEllipseRing(float x, float y, float z, float radiusX, float radiusY, const Color& color, float width);
void BatchEllipseRing(float x, float y, float z, float radiusX, float radiusY, const Color& color, float width);
void BatchEllipseSector(float x, float y, float z, float radiusX, float radiusY, float startAngle, float sweep,
                        const Color& color, float innerSoftness = 0, float outerSoftness = 0);
// A band of a ring with soft edges, filled or not.
void BatchArcBand(float x, float y, float innerRadius, float outerRadius, float startAngle, float sweep,
                  const Color& fill, const Color& edge, float edgeWidth, bool filled);

// From the edge of a map to the top or bottom of the screen: the image's first or last rows, fading out.
void BatchExtenderBandUp(LazyImage* image, const Color& color, float x, float edgeY, float width);
void BatchExtenderBandDown(LazyImage* image, const Color& color, float x, float edgeY, float width);

// Lines of one pixel have a batch of their own.
void BatchLine(float x0, float y0, float x1, float y1, const Color& start, const Color& end);
void FlushLineBatch();

// Turns the points about the origin, then moves them.
void RotateAndTranslatePoints(float* x, float* y, int count, float angle, float offsetX, float offsetY);
