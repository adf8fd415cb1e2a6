#pragma once

#include <vector>

#include "core/globe.h"

struct LazyImage;

// A place where the lights of cities stay dimmed.
struct LightDamageArea {
    GlobePoint point;
    float radius;  // radians
};

// The terrain tiles of a map.
struct BigTexture {
    struct Level {
        int width = 0;  // of the whole map, in pixels
        bool hasRelief = false;
    };
    std::vector<Level> Levels;     // the coarsest first
    bool LightBlendAlpha = false;  // damage dims the lights' opacity instead of their colour
    float LightBlendPower = 0.5f;
    std::vector<LightDamageArea> AffectedAreas;  // in the order in which they were applied
    LazyImage* Image = nullptr;                  // the whole map
};

// Replaces the tile set; null when the folder holds none.
BigTexture* OpenBigTexture(const char* folder, bool showProgress);
// The width in pixels of the first level with relief, 2^26 without one.
int GetReliefStartWidth(const BigTexture& set);
// Whether the level drawn at this width has relief.
bool LevelHasRelief(const BigTexture& set, float width);
void InvalidateBigTextureArea(BigTexture& set, const GlobePoint& point, float radius);
bool HasLightDamageArea(const BigTexture& set, const GlobePoint& point, float radius);
void DropQueuedTextureUpdates(BigTexture& set);
void ResetLightDamage(BigTexture& set);
