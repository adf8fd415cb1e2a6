#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "core/color.h"

class Parser;
struct Movie;

// An explosion in three dimensions, built of sprites: fireball and stem, the cap with its fallout or a ring of water,
// up to three rings that run outwards, and a light.

struct ShapeMovie {
    std::string file;
    const Movie* movie = nullptr;  // of an element that is drawn, once the shape is read
};

struct ShapeBase {
    int32_t LOD = 16;
    float MaxHeightMult = 1;
    float RotationSpeed = 1;
    float GrowthSpeed = 1;
    float StemWidthMult = 1;
    ShapeMovie ImageMov{"Images/Explosion/Emulation_black_combined_512.midx"};
    ShapeMovie WhiteMov{"Images/Explosion/Emulation_White.midx"};
};

struct ShapeWaterRing {
    int32_t LOD = 16;
    float FrameWidth = 0.25f;
    float ElementSizeMult = 1;
    float CrownHeight = 1;
    float CrownSize = 1;
    ShapeMovie ImageMov{"Images/Explosion/Emulation_water.midx"};
    ShapeMovie WhiteMov{"Images/Explosion/Emulation_solid_white.midx"};
};

struct ShapeHat {
    int32_t LOD = 12;
    float ScalingFrame = 0.25f;
    float XYRatio = 0.4f;
    float GoUpSpeed = 0.75f;
    float FalloutScale = 0;
    float FalloutZSpeed = 0;
    float FalloutLengthSpeed = 0;
    float YellowTint = 0;
    bool FireRing = false;
    ShapeMovie ImageMov{"Images/Explosion/Emulation_combined_512.midx"};
    ShapeMovie WhiteMov{"Images/Explosion/Emulation_White.midx"};
};

struct ShapeRing {
    int32_t LOD = 48;
    float FirstAppearFrame = 0;
    float FadeInFrame = 0.4f;
    float StartDecolorFrame = 0.5f;
    float SpeedMult = 0.8f;
    float ElementMult = 0.35f;
    float Intensity = 0.65f;
    float ShrinkSpeed = 1;
    bool BothPositive = false;
    ShapeMovie WhiteMov{"Images/Explosion/Emulation_white.midx"};
    // Within the whole shape.
    bool draw = true;
    float size = 1;
    float shiftY = 1;
};

struct ShapeLight {
    bool draw = true;
    float Scale = 1;
    float ProgressSpeedMultiplier = 1.5f;
    float ColorProgressSpeedMultiplier = 1.5f;
    float MinHeight = 0;
    float MaxHeight = 0.2f;
    Color StartCol{1, 1, 1, 1};
    Color EndCol{0.5f, 0.32313725f, 0, 1};
};

struct ExplosionShape {
    ExplosionShape();

    float baseSize = 1.5f;
    bool drawBase = true;
    bool drawWaterRing = false;
    bool drawHat = true;
    ShapeBase base;
    ShapeWaterRing waterRing;
    ShapeHat hat;
    std::array<ShapeRing, 3> rings;
    ShapeLight light;
};

// Elements without a section are switched off. A missing movie is a fault of the data.
void ReadExplosionShape(ExplosionShape& shape, Parser& reader);

void LoadShapeMovies(ExplosionShape& shape);
