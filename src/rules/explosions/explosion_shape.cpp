/*
 * Reads the description of an explosion that is drawn from parts and loads the movies of those
 * parts. The parser walks the file once from top to bottom, so sections and keys are found only in
 * the order in which the code asks for them. A section switches its part on, a missing one
 * switches it off, and a Draw key inside has the last word; the light alone has a default of its
 * own. Movies come last, because the draw flags and file names have to be final by then.
 */
#include "rules/explosions/explosion_shape.h"

#include "core/text/parser.h"
#include "graph/movie.h"

namespace {

// The keys of a section stand in a fixed order, each may be absent.
struct Keys {
    Parser& reader;

    // Returns itself so that calls can be chained in file order. A missing key leaves the value
    // alone, which is how defaults survive.
    Keys& operator()(const char* key, float& value) {
        if (reader.MatchKeyword(key)) value = reader.ReadFloat();
        return *this;
    }
    Keys& operator()(const char* key, int32_t& value) {
        if (reader.MatchKeyword(key)) value = static_cast<int32_t>(reader.ReadInt());
        return *this;
    }
    Keys& operator()(const char* key, bool& value) {
        if (reader.MatchKeyword(key)) value = reader.ReadBoolValue();
        return *this;
    }
    Keys& operator()(const char* key, ShapeMovie& value) {
        // Takes only the file name; LoadShapeMovies fetches the movie once it is known whether the
        // part is drawn.
        if (reader.MatchKeyword(key)) value.file = reader.ReadString();
        return *this;
    }
    Keys& operator()(const char* key, Color& value) {
        if (reader.MatchKeyword(key)) reader.ReadColor(value);
        return *this;
    }
};

}  // namespace

void LoadShapeMovies(ExplosionShape& shape) {
    auto load = [](bool drawn, ShapeMovie& movie) {
        if (drawn) movie.movie = GetMovie(movie.file);
    };
    for (ShapeMovie* movie : {&shape.base.ImageMov, &shape.base.WhiteMov}) load(shape.drawBase, *movie);
    for (ShapeMovie* movie : {&shape.waterRing.ImageMov, &shape.waterRing.WhiteMov}) load(shape.drawWaterRing, *movie);
    for (ShapeMovie* movie : {&shape.hat.ImageMov, &shape.hat.WhiteMov}) load(shape.drawHat, *movie);
    for (ShapeRing& ring : shape.rings) load(ring.draw, ring.WhiteMov);
}

ExplosionShape::ExplosionShape() {
    // What the rings hold if no file is read; a file keeps these numbers for the keys it doesn't
    // give. The last ring starts switched off.
    rings[0].size = 1.7578125f;
    rings[1].size = 1.25f;
    rings[1].shiftY = 1.5625f;
    rings[2].shiftY = 2.34375f;
    rings[1].FadeInFrame = 0.45f;
    rings[1].StartDecolorFrame = 0.55f;
    rings[1].SpeedMult = 0.7f;
    rings[1].ElementMult = 0.65f;
    rings[2].FadeInFrame = 0.6f;
    rings[2].SpeedMult = 0;
    rings[2].ElementMult = 0.65f;
    rings[2].Intensity = 0.35f;
    rings[2].draw = false;
}

void ReadExplosionShape(ExplosionShape& shape, Parser& reader) {
    Keys read{reader};
    float ignored;
    // Read only to get the parser past them; the values are dropped.
    read("Size", ignored)("Angle", ignored);

    shape.drawBase = reader.MatchKeyword("[BASE]");
    if (shape.drawBase) {
        ShapeBase& base = shape.base;
        read("Draw", shape.drawBase)("Size", shape.baseSize)("ImageMov", base.ImageMov)("WhiteMov", base.WhiteMov);
        read("LOD", base.LOD)("MaxHeightMult", base.MaxHeightMult)("RotationSpeed", base.RotationSpeed);
        read("GrowthSpeed", base.GrowthSpeed)("StemWidthMult", base.StemWidthMult);
    }
    shape.drawWaterRing = reader.MatchKeyword("[WATER_RING]");
    if (shape.drawWaterRing) {
        ShapeWaterRing& ring = shape.waterRing;
        read("Draw", shape.drawWaterRing)("ImageMov", ring.ImageMov)("WhiteMov", ring.WhiteMov)("LOD", ring.LOD);
        read("FrameWidth", ring.FrameWidth)("ElementSizeMult", ring.ElementSizeMult);
        read("CrownHeight", ring.CrownHeight)("CrownSize", ring.CrownSize);
    }
    shape.drawHat = reader.MatchKeyword("[HAT]");
    if (shape.drawHat) {
        ShapeHat& hat = shape.hat;
        read("Draw", shape.drawHat)("ImageMov", hat.ImageMov)("WhiteMov", hat.WhiteMov)("LOD", hat.LOD);
        read("ScalingFrame", hat.ScalingFrame)("XYRatio", hat.XYRatio)("GoUpSpeed", hat.GoUpSpeed);
        read("FalloutScale", hat.FalloutScale)("FalloutZSpeed", hat.FalloutZSpeed);
        read("FalloutLengthSpeed", hat.FalloutLengthSpeed)("YellowTint", hat.YellowTint)("FireRing", hat.FireRing);
    }
    // Sections fill the rings in turn: with a single [RING] only the first ring can be drawn, and
    // a second one without a Size keeps 1.25.
    for (ShapeRing& ring : shape.rings) {
        ring.draw = reader.MatchKeyword("[RING]");
        if (!ring.draw) continue;
        read("Draw", ring.draw)("Size", ring.size)("ShiftY", ring.shiftY)("WhiteMov", ring.WhiteMov)("LOD", ring.LOD);
        read("FirstAppearFrame", ring.FirstAppearFrame)("FadeInFrame", ring.FadeInFrame);
        read("StartDecolorFrame", ring.StartDecolorFrame)("SpeedMult", ring.SpeedMult);
        read("ElementMult", ring.ElementMult)("Intensity", ring.Intensity)("ShrinkSpeed", ring.ShrinkSpeed);
        read("BothPositive", ring.BothPositive);
    }
    ShapeLight& light = shape.light;
    // Without a [LIGHT] section the light is drawn just when the water ring isn't, so this has to
    // come after that ring's Draw key is read.
    light.draw = !shape.drawWaterRing;
    if (reader.MatchKeyword("[LIGHT]")) {
        read("Draw", light.draw)("Scale", light.Scale)("ProgressSpeedMultiplier", light.ProgressSpeedMultiplier);
        read("ColorProgressSpeedMultiplier", light.ColorProgressSpeedMultiplier)("MinHeight", light.MinHeight);
        read("MaxHeight", light.MaxHeight)("StartCol", light.StartCol)("EndCol", light.EndCol);
    }
    LoadShapeMovies(shape);
}
