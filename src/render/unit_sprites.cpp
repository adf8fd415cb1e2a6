/*
 * Draws units and missiles as flat pictures, and missiles without a picture as symbols built from
 * triangles. DrawSprite and DrawGhostAndEmissions decide what is shown, at which size and
 * strength, and add movie frames to a SpriteLayer, which holds them until its destructor sorts and
 * batches them. Symbols, glows and wave rings go to the batch at once, ahead of the pictures in
 * the layer. Place, lift, heading and fades are read from DrawState, so units must have been
 * placed for the frame.
 */
#include "render/unit_sprites.h"

#include <algorithm>
#include <cmath>

#include "effects/view/explosion_drawing.h"
#include "graph/batch_mesh.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/shader.h"
#include "graph/sound.h"
#include "graph/turned_sprite.h"
#include "render/pulse.h"
#include "render/unit_display.h"
#include "rules/units/pictures.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/launch.h"
#include "units/movement/motion.h"
#include "units/unit_queries.h"

// The drawing happens here, so the blend mode and projection wanted for the pictures must still be
// set when the layer goes out of scope. Sorting by level keeps the stacking; within a level, equal
// images and uniforms come together to save changes of state. The stable sort keeps the order of
// Add among equals.
SpriteLayer::~SpriteLayer() {
    if (pictures.empty()) return;
    auto uniforms = [&](const Picture& picture) {
        const Color& tint = picture.tint;
        // Without a shader of its own the layer puts tint and alpha into the vertex colours, so
        // they needn't split the pictures, and the key is the same for all.
        return ownShader ? std::array{tint.r, tint.g, tint.b, tint.a, picture.alpha} : std::array<float, 5>{};
    };
    std::ranges::stable_sort(pictures, {}, [&](const Picture& picture) {
        return std::tuple(picture.level, picture.sprite->image, uniforms(picture));
    });
    ShaderScope shader(ownShader);
    const Picture* last = nullptr;
    for (const Picture& picture : pictures) {
        // Uniforms are set for the first picture and then only on a change. The vertices stay
        // white in this case, as the shader already applies the tint.
        if (ownShader && (!last || uniforms(*last) != uniforms(picture))) {
            SetShaderUniform("tint", picture.tint);
            SetShaderUniform("alpha_mult", picture.alpha);
        }
        Batch(picture, ownShader ? PaletteWhite : ScaledColor(picture.tint, picture.alpha));
        last = &picture;
    }
    // The interface shares the built-in shaders.
    SetShaderUniform("tint", PaletteWhite);
    SetShaderUniform("alpha_mult", 1.0f);
}

void SpriteLayer::Add(const AtlasSprite* sprite, const Box& box, float turn, const Color& tint, float alpha, int level,
                      float z) {
    // A missing sprite, a sprite without an image and an alpha of zero are dropped here. The layer
    // keeps the pointer to the sprite, which must therefore outlive the layer.
    if (sprite && sprite->image && alpha > 0) pictures.push_back({sprite, box, turn, tint, alpha, level, z});
}

void SpriteLayer::Batch(const Picture& picture, const Color& color) {
    const Box& box = picture.box;
    BatchTurnedSprite(picture.sprite, box.x, box.y, box.width, box.height, -picture.turn, color, picture.z);
}

namespace {

// The engines of a unit, which idle where it has nothing to do.
void UpdateAmbientSound(const Unit& unit) {
    constexpr float Idle = 0.4f;
    if (!unit.Type || unit.Type->Sound < 0) return;
    RefreshAmbientSound(unit.Position.mapX, unit.Position.mapY, unit.Type->Sound,
                        unit.Type->Volume * (unit.CurrentOrder.empty() ? Idle : 1));
}

// Offsets that are added up: surface units use 0 to 2 and flying ones 3 to 5, so even the abstract
// picture of a surface unit lies below the pictures of flying ones.
enum PictureLevel { SurfaceLevel = 0, OverlayLevel = 1, AbstractLevel = 2, FlyingLevels = 3 };

// The movie may be null: callers rely on getting a null frame back for it, and touch the movie
// only after testing the frame.
const AtlasSprite* GetFrame(const Unit& unit, const Movie* movie, float width) {
    const AtlasSprite* frame = GetMovieFrameForSize(movie, unit.DrawState.movieFrame, width);
    if (frame) MakeLazyImageMipmapped(frame->image, unit.Type->ForceMipMap || UnitMips);
    return frame;
}

float GetFrameTurn(const Unit& unit, const Movie& movie) {
    // A movie with a single picture isn't turned, whatever the heading.
    return movie.frames.size() > 1 ? unit.DrawState.frameTurn : 0;
}

// The first case that fits wins, so a satellite or submerged class doesn't pulse while it is
// disassembled. The medium is refreshed just before it is read, which is why the unit isn't const.
float GetSpriteAlpha(Unit& unit, const MapStruct& map) {
    if (unit.Type->UnitClass == SubwaterClass) {
        UpdateMedium(unit);
        return unit.Medium == UnderIce ? QuickPulse(360) * 0.75f + 0.2f : 1;
    }
    if (unit.Type->UnitClass == SatelliteClass) return map.GlobeView ? 1 : 0.5f;
    if (unit.MissileAnimationData) return GetLaunchFraction(unit, FrameTickFraction * TickTime);
    if (!unit.CurrentOrder.empty() && unit.CurrentOrder.front().kind == otDisassemble)
        return QuickPulse(120) * 0.65f + 0.35f;
    return 1;
}

// What a model leaves of the sprite.
float GetSpriteShare(const Unit& unit) { return unit.MissileAnimationData ? 1 : 1 - GetModelShare(unit); }

Box GetSpriteBox(const Unit& unit, const MapStruct& map) {
    Box box = BoxInView(unit);
    // With a model the box has the model's size, so it is brought back to the icon's and shrinks
    // as the model takes over. A box 200 wide, an icon of 40 and a share of 0.5 give a factor of
    // 0.1 and a sprite 20 wide.
    return unit.DrawState.modelShown ? box.Scaled(GetIconDrawSize(unit, map) * GetSpriteShare(unit) / box.width) : box;
}

// ---- Symbols of missiles without a picture ----

// Adds points by their place beside and ahead of the unit.
struct HeadingFrame {
    // Screen y grows downwards, hence the minus before the sine. A heading of a quarter turn gives
    // a forward of (0, -1), which is up, and a positive side then lies to the right.
    explicit HeadingFrame(const Unit& unit)
        : centre(BoxInView(unit).Centre()),
          z(unit.DrawState.lift),
          forward{std::cos(unit.DrawState.screenHeading), -std::sin(unit.DrawState.screenHeading)} {}
    Vec2 At(float side, float ahead) const { return centre + Vec2{-forward.y, forward.x} * side + forward * ahead; }
    int Add(BatchMesh& mesh, float side, float ahead, const Color& color) const {
        Vec2 point = At(side, ahead);
        return mesh.Add(point.x, point.y, z, color);
    }
    Vec2 centre;
    float z;
    Vec2 forward;
};

// A symbol shows only in the second half of the way out of its launcher.
float GetEmergence(const Unit& missile) {
    // Rises slowly at first: a launch fraction of 0.75 gives 1 - sqrt(0.25) = 0.5, the value below
    // which the arrow and the dart draw nothing.
    return missile.MissileAnimationData ? 1 - std::sqrt(1 - GetLaunchFraction(missile, FrameTickFraction * TickTime))
                                        : 1;
}

// Lets the arrow fade in over the first 40 km, by the square of the distance: after 20 km it has a
// quarter of its strength. Ballistic missiles measure the distance along their route, others by
// the range that they have used up. Without a usable route the strength is full.
float GetArrowIntensity(const Unit& missile) {
    constexpr float FadeInKm = 40;
    if (!missile.Route || missile.Route->total <= 0) return 1;
    float flown = missile.MissileType->Ballistic ? missile.Route->processed * KmPerRadian
                                                 : GetRangeForUnit(*missile.Type, missile) - missile.RangeLeft;
    float share = std::min(1.0f, flown / FadeInKm);
    return share * share;
}

void DrawMissileArrow(const Unit& missile) {
    float emergence = GetEmergence(missile);
    if (emergence < 0.5f) return;
    // Lengths are in steps, a sixteenth of the width: a width of 80 gives a step of 5 and half a
    // shoulder of 6. The nose sits on the missile's position and the rest trails behind it.
    float step = missile.DrawState.width * 1.25f * 0.05f * emergence, half = 1.2f * step;
    float intensity = GetArrowIntensity(missile) * emergence;
    Color body = ScaledColor(PaletteWhite, intensity);
    HeadingFrame frame(missile);
    // Two points on the axis and four for either flank make 10; six quads and one triangle make 39
    // indices. A change of the shape must change both numbers.
    BatchMesh mesh(10, 39);
    int nose = frame.Add(mesh, 0, 0, ScaledColor(PaletteRed, intensity));
    int aura = frame.Add(mesh, 0, 1.5f * step, PaletteClear);
    struct Flank {
        int shoulder, tail, tailAura;
    };
    // Builds one side of the arrow with its halo, whose outer points are clear so that the edge
    // fades out. The sign of side mirrors it, and the returned points join the two flanks.
    auto addFlank = [&](float side) {
        Flank flank{frame.Add(mesh, side, -3 * step, body), frame.Add(mesh, 0.75f * side, -12 * step, body),
                    frame.Add(mesh, 1.125f * side, -15 * step, PaletteClear)};
        int shoulderAura = frame.Add(mesh, 1.5f * side, -3 * step, PaletteClear);
        mesh.Quad(aura, nose, flank.shoulder, shoulderAura);
        mesh.Quad(shoulderAura, flank.shoulder, flank.tail, flank.tailAura);
        return flank;
    };
    Flank right = addFlank(half), left = addFlank(-half);
    mesh.Triangle(nose, right.shoulder, left.shoulder);
    mesh.Quad(right.shoulder, left.shoulder, left.tail, right.tail);
    mesh.Quad(right.tail, left.tail, left.tailAura, right.tailAura);
}

void DrawNuclearDart(const Unit& missile) {
    // Maps an emergence of 0.5 to 1 onto a strength of 0 to 1. It is squared for the colour, so an
    // emergence of 0.75 gives a quarter of the full red.
    float strength = (GetEmergence(missile) - 0.5f) * 2, width = missile.DrawState.width;
    if (strength <= 0) return;
    HeadingFrame frame(missile);
    BatchDart(frame.centre.x, frame.centre.y, frame.z, 0.4f * width, 0.1f * width, frame.forward.x, -frame.forward.y,
              ScaledColor(PaletteRed, strength * strength));
}

void DrawMissileSymbol(const Unit& missile) {
    switch (missile.MissileType->DrawStyle) {
        case MissileType::DrawNuke:
            return DrawNuclearDart(missile);
        case MissileType::DrawBomb:
            return DrawHeadingChevron(missile, false);
        case MissileType::DrawBombAndNuke:
            return DrawHeadingChevron(missile, true);
        default:
            return DrawMissileArrow(missile);
    }
}

void DrawNuclearGlow(const Unit& missile) {
    // For a width of 100 the step is 5, the radius 80, and the centre lies 20 behind the missile.
    float step = missile.DrawState.width * 0.05f, radius = 16 * step;
    Vec2 centre = HeadingFrame(missile).At(0, -4 * step);
    BatchSoftDisc(centre.x, centre.y, missile.DrawState.lift, radius, Rgb(200, 0, 0, 200), radius);
}

void DrawWaveRings(const Unit& unit) {
    for (const MissileLoadEntry& weapon : unit.Missiles) {
        const MissileType& type = *weapon.type;
        // Zero cycles or steps are skipped here, since both are divisors below.
        if (type.DrawStyle != MissileType::DrawPassiveWave || type.DrawCycles <= 0 || type.DrawSteps <= 0) continue;
        if (!IsLoadedMissileUsable(weapon, unit.Owner) || !IsMissileTypeAvailable(type, unit.Owner) ||
            !IsMissileTypeAllowed(type) || unit.Type->DrawSize <= 0)
            continue;
        int step = int(UITick % type.DrawCycles);
        // The ring grows during the first DrawSteps ticks of a cycle and then pauses. With 60
        // cycles and 20 steps, tick 5 shows it at 0.25, and ticks 21 to 59 show nothing.
        if (step == 0 || step > type.DrawSteps) continue;
        Vec2 centre = BoxInView(unit).Centre();
        // The ring scales with the unit as drawn: a unit 40 wide with a DrawSize of 60 and a
        // weapon of 300 gives 40 * 300 / 120 = 100.
        DrawWaveRing(centre.x, centre.y, unit.DrawState.lift,
                     unit.DrawState.width * type.DrawSize / (2 * unit.Type->DrawSize),
                     float(step) / float(type.DrawSteps), type.Color);
    }
}

}  // namespace

// A falling bomb: a round nose, a body that narrows, and fins.
void DrawHeadingChevron(const Unit& unit, bool coloured) {
    // Points beside and ahead of the centre, in steps, from nose to fins. They are mirrored for
    // the other side, so just one half is listed.
    constexpr Vec2 Outline[] = {{0, 2}, {1.5f, 1}, {2, -1.25f}, {0.85f, -5}, {2, -6.5f}, {2, -8}};
    float step = unit.DrawState.width * 1.25f * 0.05f * 0.75f;
    Color nose = coloured ? PaletteRed : PaletteWhite, tail = coloured ? PaletteDarkRed : PaletteDim;
    HeadingFrame frame(unit);
    BatchMesh mesh(2 * std::size(Outline), 6 * std::size(Outline));
    int lastLeft = -1, lastRight = -1;
    for (Vec2 point : Outline) {
        // The outline runs from 2 ahead to 8 behind, ten steps in all, so the blend goes from 0 at
        // the nose to 1 at the fins. Another outline needs another divisor.
        Color color = LerpColor(nose, tail, (2 - point.y) / 10);
        int left = frame.Add(mesh, -point.x * step, point.y * step, color);
        int right = frame.Add(mesh, point.x * step, point.y * step, color);
        if (lastLeft >= 0) mesh.Quad(lastLeft, lastRight, right, left);
        lastLeft = left;
        lastRight = right;
    }
}

// Blends the real picture into the abstract one by HelperAlpha: at 0.3 they get 0.7 and 0.3 of
// alpha. If there is just one of them it keeps the full alpha, and if both are the same movie it
// is drawn once instead of as two thin layers. False means that neither movie exists, which lets
// DrawSprite fall back to a symbol.
bool AddUnitPictures(SpriteLayer& layer, const Unit& unit, const MapStruct& map, const Box& box, float alpha, float z) {
    const Movie* real = map.HelperAlpha < 1 ? GetMovieForPlayer(*unit.Type, unit.Owner) : nullptr;
    const Movie* abstract = map.HelperAlpha > 0 ? GetMovie(unit) : nullptr;
    if (abstract == real) abstract = nullptr;
    if (!real && !abstract) return false;
    const float blend = !abstract ? 0 : real ? map.HelperAlpha : 1;
    const int level = IsFlyingClass(unit.Type->UnitClass) ? FlyingLevels : SurfaceLevel;
    const Color tint = GetDrawColor(unit);
    if (const AtlasSprite* frame = GetFrame(unit, real, box.width)) {
        layer.Add(frame, box, GetFrameTurn(unit, *real), tint, alpha * (1 - blend), level, z);
        if (real->overlay.image) {
            // At least 1, as the period is a divisor below.
            int64_t period = std::max(1, real->overlayPeriod);
            // The overlay sits lower than the frame by its anchorY: with 0.2 and a height of 50,
            // by 10.
            Box above = {box.x, box.y + box.height * frame->anchorY, box.width, box.height};
            // One whole turn for each period of world ticks: with a period of 60, tick 15 is a
            // quarter turn.
            layer.Add(&real->overlay, above, -2 * Pi * float(CurrentWorldTick() % period) / float(period), tint,
                      alpha * (1 - blend), level + OverlayLevel, z);
        }
    }
    if (const AtlasSprite* frame = GetFrame(unit, abstract, box.width))
        layer.Add(frame, box, GetFrameTurn(unit, *abstract), tint, alpha * blend, level + AbstractLevel, z);
    return true;
}

// Living units that aren't detected are left to DrawGhostAndEmissions. The sound is refreshed
// before the test for the screen, so units outside the window are heard too. Dead units make no
// sound and are weakened by deathFade.
void DrawSprite(SpriteLayer& layer, Unit& unit, const MapStruct& map) {
    const bool alive = IsAlive(unit);
    if (alive && !IsDetected(unit)) return;
    if (alive) UpdateAmbientSound(unit);
    if (!IsOnScreen(unit) || GetSpriteShare(unit) <= 0) return;
    float alpha = GetSpriteAlpha(unit, map) * GetSpriteShare(unit) * (alive ? 1 : unit.DrawState.deathFade);
    // The symbol doesn't get this alpha; its strength comes from its own emergence.
    if (!AddUnitPictures(layer, unit, map, GetSpriteBox(unit, map), alpha, unit.DrawState.lift) && unit.MissileType)
        DrawMissileSymbol(unit);
}

float GetGhostPulse() { return SlowPulse(180) * 0.75f + 0.25f; }

// The counterpart of DrawSprite: a ghost is added only for a unit that isn't detected and whose
// model leaves a share of the sprite. It doesn't blend two movies but keeps the real one until
// HelperAlpha reaches 1. The nuclear glow is drawn whether or not the missile is detected, the
// wave rings only when the unit is.
void DrawGhostAndEmissions(SpriteLayer& layer, const Unit& unit, const MapStruct& map) {
    if (!IsOnScreen(unit)) return;
    const Movie* movie = IsDetected(unit) || GetSpriteShare(unit) <= 0 ? nullptr
                         : map.HelperAlpha < 1                         ? GetMovieForPlayer(*unit.Type, unit.Owner)
                                                                       : GetMovie(unit);
    if (const AtlasSprite* frame = GetFrame(unit, movie, unit.DrawState.width))
        layer.Add(frame, GetSpriteBox(unit, map), GetFrameTurn(unit, *movie), GetDrawColor(unit), GetGhostPulse(),
                  SurfaceLevel, unit.DrawState.lift);
    const int style = unit.MissileType ? unit.MissileType->DrawStyle : MissileType::DrawPlain;
    if (style == MissileType::DrawNuke || style == MissileType::DrawBombAndNuke) DrawNuclearGlow(unit);
    if (IsDetected(unit)) DrawWaveRings(unit);
}
