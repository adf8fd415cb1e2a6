/*
 * Draws sprites and images as textured quads. The public functions work out position, size, pivot
 * and angle as a PlacedQuad; DrawSpriteNow reports it to Drawn and fetches bitmap and region, and
 * DrawNow has PlaceCorners turn it before submitting the vertices. MakeSpriteQuad uses the same
 * corners but hands the vertices to its caller, and IsSpriteOpaqueAt maps a point back to a pixel
 * of the image.
 */
#include "graph/sprite.h"

#include <cmath>
#include <numbers>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "graph/color.h"
#include "graph/display.h"
#include "graph/drawing_events.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/pixels.h"

namespace {
// A rectangle turned by the angle about its pivot, drawn at once.
struct PlacedQuad {
    // The upper left before turning, not the place of the pivot.
    float x, y, z, width, height;
    float pivotX = 0, pivotY = 0;  // in pixels from the upper left
    // In radians; positive turns clockwise, as y runs downwards.
    float angle = 0;
};

// Corners: upper left, upper right, lower left, lower right.
void PlaceCorners(const PlacedQuad& quad, float x[4], float y[4]) {
    float sine = std::sin(quad.angle), cosine = std::cos(quad.angle);
    for (int i = 0; i < 4; i++) {
        // Bit 0 of the index means right, bit 1 means lower. Corners are measured from the pivot,
        // so that turning leaves the pivot in place.
        float dx = (i & 1 ? quad.width : 0) - quad.pivotX, dy = (i & 2 ? quad.height : 0) - quad.pivotY;
        // A 10 by 4 quad at 0, 0 with its pivot at 5, 2 and a quarter turn: the upper left has dx
        // -5 and dy -2 and goes to 7, -3.
        x[i] = quad.x + quad.pivotX + dx * cosine - dy * sine;
        y[i] = quad.y + quad.pivotY + dx * sine + dy * cosine;
    }
}

void DrawNow(ALLEGRO_BITMAP* bitmap, const SpriteRegion& region, const PlacedQuad& quad, const Color& tint) {
    if (!bitmap) return;
    float x[4], y[4];
    PlaceCorners(quad, x, y);
    Color color = ScaledColor(tint, GetGlobalAlpha());
    ALLEGRO_VERTEX vertices[4];
    // Texture coordinates follow the same bits as the corners and are in pixels of the bitmap. The
    // order of the corners is the one a triangle strip needs to cover the quad with two triangles.
    for (int i = 0; i < 4; i++)
        vertices[i] = {x[i],
                       y[i],
                       quad.z,
                       region.x + (i & 1 ? region.width : 0),
                       region.y + (i & 2 ? region.height : 0),
                       {color.r, color.g, color.b, color.a}};
    al_draw_prim(vertices, nullptr, bitmap, 0, 4, ALLEGRO_PRIM_TRIANGLE_STRIP);
}

void DrawSpriteNow(const AtlasSprite* sprite, const PlacedQuad& quad, const Color& tint) {
    if (!sprite) return;
    // Reported before the bitmap is fetched, so also when there is none to draw, and as the
    // rectangle before turning.
    Drawn.picture(*sprite, quad.x, quad.y, quad.width, quad.height, tint);
    DrawNow(GetLazyImageBitmap(sprite->image), GetSpriteRegion(sprite), quad, tint);
}

int RoundAwayFromZero(float value) { return int(std::lround(value)); }
}  // namespace

// The sprite must not be null; it is read without a test.
SpriteRegion GetSpriteRegion(const AtlasSprite* sprite) {
    if (sprite->sourceWidth >= 0) return {sprite->sourceX, sprite->sourceY, sprite->sourceWidth, sprite->sourceHeight};
    int width, height;
    GetLazyImageSize(sprite->image, width, height);
    return {0, 0, float(width), float(height)};
}

float GetSpriteNaturalWidth(const AtlasSprite* sprite) {
    if (!sprite) return 0;
    // A size set in the sprite goes before that of its region.
    return sprite->width > 0 ? float(sprite->width) : GetSpriteRegion(sprite).width;
}

float GetSpriteNaturalHeight(const AtlasSprite* sprite) {
    if (!sprite) return 0;
    return sprite->height > 0 ? float(sprite->height) : GetSpriteRegion(sprite).height;
}

int GetSpriteWidth(const AtlasSprite* sprite) { return RoundAwayFromZero(GetSpriteNaturalWidth(sprite) * UIScale.x); }
int GetSpriteHeight(const AtlasSprite* sprite) { return RoundAwayFromZero(GetSpriteNaturalHeight(sprite) * UIScale.y); }

void DrawSprite(const AtlasSprite* sprite, float x, float y) {
    DrawSpriteQuad(sprite, x, y, 0, float(GetSpriteWidth(sprite)), float(GetSpriteHeight(sprite)));
}

void DrawSpriteQuad(const AtlasSprite* sprite, float x, float y, float z, float width, float height) {
    DrawSpriteQuadTinted(sprite, x, y, z, width, height, PaletteWhite);
}

void DrawSpriteQuadTinted(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                          const Color& tint) {
    // The position goes to whole pixels, so 10.4 becomes 10; the size stays as given.
    // DrawSpriteStretched and DrawSpriteSized don't round.
    DrawSpriteNow(sprite, {std::round(x), std::round(y), z, width, height}, tint);
}

void DrawSpriteStretched(const AtlasSprite* sprite, float x, float y, float width, float height) {
    // Tested here because the anchor is read before DrawSpriteNow can test. An anchor of 0.25 at
    // height 40 moves the sprite down by 10.
    if (sprite) DrawSpriteNow(sprite, {x, y + height * sprite->anchorY, 0, width, height}, PaletteWhite);
}

void DrawSpriteSized(const AtlasSprite* sprite, float x, float y, float width, float height) {
    // With x 100 and width -20 the left side of the image lies at 100 and its right side at 80,
    // which mirrors it.
    DrawSpriteNow(sprite, {x, y, 0, width, height}, PaletteWhite);
}

void DrawSpriteSizedRotated(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                            float angle) {
    DrawSpriteNow(sprite, {x, y, z, width, height, width / 2, height / 2, -angle}, PaletteWhite);
}

void DrawSpriteRotated(const AtlasSprite* sprite, float x, float y, float pivotX, float pivotY, float scaleX,
                       float scaleY, float angle, const Color& tint) {
    if (!sprite) return;
    float width = GetSpriteNaturalWidth(sprite) * scaleX, height = GetSpriteNaturalHeight(sprite) * scaleY;
    // The pivot is scaled like the size, then taken off the position. With pivotX 16 and scaleX
    // 0.5 the left edge lies at x - 8, and PlaceCorners adds the 8 again, so the turn is about x
    // itself.
    pivotX *= scaleX;
    pivotY *= scaleY;
    DrawSpriteNow(sprite, {x - pivotX, y - pivotY, 0, width, height, pivotX, pivotY, angle}, tint);
}

void DrawSpriteRotated(const AtlasSprite* sprite, float x, float y, float scale, float angle, const Color& tint) {
    // Half the natural size, unscaled, since the other overload scales the pivot.
    DrawSpriteRotated(sprite, x, y, GetSpriteNaturalWidth(sprite) / 2, GetSpriteNaturalHeight(sprite) / 2, scale, scale,
                      angle, tint);
}

void DrawRotatingSprite(const Movie* movie, float x, float y, float z, float width, float height, int tick) {
    if (!movie || !movie->overlay.image) return;
    int period = movie->overlayPeriod;
    // Tick 130 with period 120 gives 10 / 120, a turn of 30 degrees. The remainder is taken in
    // whole numbers, so large ticks lose no precision. Without a period it stands still.
    float turn = period > 0 ? float(tick % period) / float(period) : 0;
    DrawSpriteNow(&movie->overlay,
                  {x, y, z, width, height, width / 2, height / 2, turn * 2 * std::numbers::pi_v<float>}, PaletteWhite);
}

bool IsSpriteOpaqueAt(const AtlasSprite* sprite, float x, float y, float width, float height, float pointX,
                      float pointY) {
    // Zero would be divided by below. A negative size is fine: x 100, width -20 and point 95 give
    // 0.25, which matches the mirrored drawing.
    if (!sprite || width == 0 || height == 0) return false;
    float across = (pointX - x) / width, down = (pointY - y) / height;
    // The far edges don't belong to the rectangle, so of two that touch only one is hit.
    if (across < 0 || across >= 1 || down < 0 || down >= 1) return false;
    SpriteRegion region = GetSpriteRegion(sprite);
    ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(sprite->image);
    int pixelX = int(region.x + across * region.width), pixelY = int(region.y + down * region.height);
    // A region may reach beyond its image, so the pixel is checked against the bitmap itself.
    if (!bitmap || pixelX < 0 || pixelY < 0 || pixelX >= al_get_bitmap_width(bitmap) ||
        pixelY >= al_get_bitmap_height(bitmap))
        return false;
    return al_get_pixel(bitmap, pixelX, pixelY).a > 0.5f;
}

void MakeSpriteQuad(const AtlasSprite* frame, float x, float y, float depth, float width, float height, float rotation,
                    const Color& color, SpriteQuadVertex out[4]) {
    SpriteRegion region = GetSpriteRegion(frame);
    float cornerX[4], cornerY[4];
    // The anchor moves the quad before it is turned, so the centre it turns about moves along.
    PlaceCorners({x, y + height * frame->anchorY, depth, width, height, width / 2, height / 2, rotation}, cornerX,
                 cornerY);
    // The colour goes in as given, without the global alpha that DrawNow applies.
    for (int i = 0; i < 4; i++)
        out[i] = {cornerX[i],
                  cornerY[i],
                  depth,
                  region.x + (i & 1 ? region.width : 0),
                  region.y + (i & 2 ? region.height : 0),
                  0,
                  color};
}

void DrawLazyImageQuad(LazyImage* image, float x, float y, float z, float width, float height) {
    DrawLazyImageStretched(image, x, y, z, width, height, PaletteWhite);
}

void DrawLazyImageStretched(LazyImage* image, float x, float y, float z, float width, float height, const Color& tint) {
    // The default source width of -1 selects the whole image.
    AtlasSprite whole{image};
    DrawSpriteNow(&whole, {x, y, z, width, height}, tint);
}

void DrawLazyImageRegion(LazyImage* image, float sourceX, float sourceY, float sourceWidth, float sourceHeight, float x,
                         float y, float z, float width, float height, const Color& tint) {
    // A source width below 0 would select the whole image instead.
    AtlasSprite region{image, sourceX, sourceY, sourceWidth, sourceHeight};
    DrawSpriteNow(&region, {x, y, z, width, height}, tint);
}
