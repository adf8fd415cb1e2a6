#pragma once

#include "core/color.h"

struct LazyImage;
struct Movie;

// A region of an image, or the whole image when the region's width is below 0.
struct AtlasSprite {
    LazyImage* image = nullptr;
    float sourceX = 0;
    float sourceY = 0;
    float sourceWidth = -1;
    float sourceHeight = -1;
    float anchorY = 0;  // drawn higher or lower by this part of the drawn height
    int width = 0;      // natural size; 0 is the region's
    int height = 0;
};

struct SpriteRegion {
    float x, y, width, height;
};
// The region in pixels of the image.
SpriteRegion GetSpriteRegion(const AtlasSprite* sprite);
// The natural size: UI units on a screen.
float GetSpriteNaturalWidth(const AtlasSprite* sprite);
float GetSpriteNaturalHeight(const AtlasSprite* sprite);
// The natural size times the UI scale, rounded half away from zero; 0 without a sprite.
int GetSpriteWidth(const AtlasSprite* sprite);
int GetSpriteHeight(const AtlasSprite* sprite);

// These draw at once, with the current shader. Without a sprite they draw nothing.
void DrawSprite(const AtlasSprite* sprite, float x, float y);
void DrawSpriteQuad(const AtlasSprite* sprite, float x, float y, float z, float width, float height);
void DrawSpriteQuadTinted(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                          const Color& tint);
// With the vertical anchor applied.
void DrawSpriteStretched(const AtlasSprite* sprite, float x, float y, float width, float height);
// A negative width or height mirrors and draws to the left or upwards.
void DrawSpriteSized(const AtlasSprite* sprite, float x, float y, float width, float height);
// Turned by minus the angle about the centre of the rectangle.
void DrawSpriteSizedRotated(const AtlasSprite* sprite, float x, float y, float z, float width, float height,
                            float angle);
// The pivot, in the sprite's own units, comes to lie on x, y; then scaled and turned about it.
void DrawSpriteRotated(const AtlasSprite* sprite, float x, float y, float pivotX, float pivotY, float scaleX,
                       float scaleY, float angle, const Color& tint);
// The same about the sprite's centre.
void DrawSpriteRotated(const AtlasSprite* sprite, float x, float y, float scale, float angle, const Color& tint);
// The overlay of a movie, turning with the tick once in its period.
void DrawRotatingSprite(const Movie* movie, float x, float y, float z, float width, float height, int tick);

// Whether the point lies on an opaque pixel of the sprite drawn into the rectangle.
bool IsSpriteOpaqueAt(const AtlasSprite* sprite, float x, float y, float width, float height, float pointX,
                      float pointY);

// A vertex of a quad made for the effects: texture coordinates in pixels.
struct SpriteQuadVertex {
    float x, y, z;
    float u, v, spare;
    Color color;
};
// Corners: upper left, upper right, lower left, lower right, with the anchor applied and turned about the centre.
void MakeSpriteQuad(const AtlasSprite* frame, float x, float y, float depth, float width, float height, float rotation,
                    const Color& color, SpriteQuadVertex out[4]);
