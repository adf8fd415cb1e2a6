// Where on the screen units stand in this frame, how large they are and which way they point.
#include <algorithm>
#include <cmath>

#include "core/ui_clock.h"
#include "effects/view/beam_drawing.h"
#include "graph/movie.h"
#include "hud/unit_filter.h"
#include "render/elbow_room.h"
#include "render/map_camera.h"
#include "render/map_frame.h"
#include "render/map_line.h"
#include "render/map_render.h"
#include "render/scene.h"
#include "render/unit_display.h"
#include "render/unit_passes.h"
#include "render/unit_view.h"
#include "rules/explosions/explosion_type.h"
#include "rules/units/ground.h"
#include "rules/units/pictures.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/movement/launch_animation.h"
#include "units/movement/motion.h"
#include "units/unit_queries.h"

namespace {

// FadeModel continues a fade across a gap of up to this many frames; after a longer one it jumps
// to the end state.
constexpr int PlacementFramesUntilStale = 5;
constexpr float LowestOrbitKm = 2000;

// Time since the last tick of the simulation, by which positions and headings are predicted. Zero
// means that the values of the tick hold as they are.
float GetFrameTime() { return FrameTickFraction * TickTime; }

bool IsHidden(const Unit& unit, const MapStruct& map) {
    // Dying units are exempt from the filter and from knowledge, so that their fade can play out.
    if (!IsAlive(unit)) return false;
    return (map.HelperAlpha >= 1 && unit.Type->HideAbstract) || !unit.DrawState.visible || !IsKnown(unit);
}

// Nuclear missiles are followed by everybody who has once seen them.
bool IsShownWhereLastSeen(const Unit& unit) {
    bool followed = unit.MissileType && unit.MissileType->DrawStyle == MissileType::DrawNuke;
    // Dead units give false, so they fade where they really stood.
    return IsAlive(unit) && !IsDetected(unit) && !followed;
}

// Moves the fade by one step for each UI tick, towards 0 when the unit is too small and towards
// FullModelFade otherwise. While it counts down the model stays shown until the fade is 0. A unit
// that was never placed, or not lately, takes the end state at once, so scrolling to it doesn't
// start a fade. It has to run before PlaceOnScreen renews placedFrame, or each unit would look
// recent.
void FadeModel(Unit& unit, const MapStruct& map) {
    UnitDrawState& draw = unit.DrawState;
    bool recent = draw.placedFrame >= 0 && FrameCounter - draw.placedFrame <= PlacementFramesUntilStale;
    if (IsTooSmallToDraw(unit, map)) {
        if (!recent) draw.fade = 0;
        draw.modelShown = draw.fade > 0 && GetModelInstance(unit);
        if (UITickAdvanced && draw.fade > 0) draw.fade--;
    } else {
        draw.modelShown = GetModelInstance(unit);
        if (!recent) draw.fade = FullModelFade;
        if (UITickAdvanced && draw.fade < FullModelFade) draw.fade++;
    }
}

// A model grows with the ground.
float GetShownSize(const Unit& unit, const MapStruct& map) {
    // A missile in its launch animation keeps the icon size even if it has a model; GetSpriteShare
    // likewise leaves it its whole sprite.
    bool model = unit.DrawState.modelShown && !unit.MissileAnimationData;
    return model ? GetModelScreenSize(*unit.Type) * map.MapScale : GetIconDrawSize(unit, map);
}

// The flat map repeats: of its copies, the one that brings something of this width onto the screen.
float MoveOntoScreen(const MapStruct& map, float x, float width) {
    if (map.GlobeView) return x;
    float screen = float(DisplaySize.width);
    // Picks the copy nearest to the middle of the screen. With a screen of 1000, a map of 4000 and
    // x = 3700, the remainder of 3200 is -800 and the result -300.
    if (map.TerrainView) return screen / 2 + std::remainder(x - screen / 2, map.FlatMapWidth);
    // A copy is taken only if its box reaches the screen: on a map 4000 wide and a screen of 1280,
    // x = -3000 with a width of 50 moves to 1000, as its left edge at 975 is inside. Otherwise x
    // stays as it is.
    if (x < 0 && x + map.FlatMapWidth - width / 2 < screen) return x + map.FlatMapWidth;
    if (x >= screen && x - map.FlatMapWidth + width / 2 >= 0) return x - map.FlatMapWidth;
    return x;
}

// Works out the heading on the screen and the model frame from draw.place, which must be set
// already. A unit shown where it was last seen takes the heading stored for the local player, so
// that its present course isn't given away; others are predicted to the time of the frame. Dead
// units keep their last heading.
void TurnToHeading(Unit& unit) {
    if (!IsAlive(unit)) return;
    UnitDrawState& draw = unit.DrawState;
    Vec3 heading = unit.HeadingNormal;
    draw.tilt = unit.Tilt;
    if (IsShownWhereLastSeen(unit))
        heading = unit.Visibility[size_t(LocalPlayer)].head;
    else if (GetFrameTime() > 0)
        PredictHeading(unit, GetFrameTime(), heading, draw.tilt);
    draw.screenHeading = GetScreenHeading(unit, draw.place, heading);
    UpdateModelFrame(unit, draw.screenHeading);
}

// Sizes in pixels follow the window.
void FollowDisplayWidth(MapStruct& map) {
    int& width = GetRenderState(map).displayWidth;
    // Only a new width triggers the rescaling; a change of height alone does nothing.
    if (width == DisplaySize.width) return;
    width = DisplaySize.width;
    RescaleMissileDrawSizes();
    RecomputeUnitTypePixelSizes();
    RescaleExplosionDrawSizes();
    RescaleBeamWidths();
}

}  // namespace

GlobePoint GetPositionInFrame(const Unit& unit) {
    GlobePoint place = unit.Position;
    // Dead units, and missiles still in their launch animation, aren't predicted and stay at the
    // position of the last tick.
    if (GetFrameTime() <= 0 || !IsAlive(unit) || unit.MissileAnimationData) return place;
    Vec3 vector;
    PredictPosition(unit, GetFrameTime(), vector, place.height);
    if (vector != place.vector) place.SetFromVector(vector);
    return place;
}

// Turns a width into the height that keeps the proportions of the current frame: 60 with a picture
// of 128 by 64 gives 30. Without a frame or a width the value comes back unchanged, which makes
// the box square.
float ScaleByMovieFrame(const Unit& unit, float value) {
    const AtlasSprite* frame = GetMovieFrameForSize(GetMovie(unit), unit.DrawState.movieFrame, value);
    float width = frame ? GetSpriteNaturalWidth(frame) : 0;
    return width > 0 ? value * GetSpriteNaturalHeight(frame) / width : value;
}

// The height raster is coarser than the relief that is drawn, which nothing may sink into.
float GetShownAltitude(const Unit& unit, const MapStruct& map) {
    const GlobePoint& place = unit.DrawState.place;
    if (!map.TerrainView) return place.height;
    // Seen from so near, what hangs that high would stand beside the place that it watches.
    float altitude = !map.GlobeView && IsGeostationaryHeight(place) ? 0 : place.height;
    if (unit.Type && unit.Type->UnitClass == GroundClass) {
        // A negative cell means that it hasn't been looked up yet. Only ground units add the
        // elevation below them to their own height.
        if (unit.Place.heightCell.x < 0) UpdateCachedHeightCell(unit);
        altitude += TerrainElevationFromCell(unit.Place.heightCell.shown);
    }
    return LiftOntoRelief(map, place.mapX, place.mapY, altitude);
}

Box BodyOf(const Unit& unit) {
    const Box box = BoxOf(unit);
    // The body follows the heading. For a length of 100, a unit pointing sideways gets 100 by 35,
    // and one pointing straight up or down 40 by 70.
    const float length = box.width * GetModelFill(unit.Type->UnitClass), heading = unit.DrawState.screenHeading;
    Box body = box.Resized(length * LerpFloat(0.4f, 1, std::fabs(std::cos(heading))),
                           length * LerpFloat(0.35f, 0.7f, std::fabs(std::sin(heading))));
    body.y -= 0.1f * length;  // it stands on its place
    return body;
}

// Fills two boxes from one centre: the flat one, and the projected one, which shrinks with
// nearness. At a width of 40, a nearness of 0.5 and a viewed x of 300, projectedX is 290. Width
// and height must be set before. False means that the point has no positive nearness and can't be
// shown.
bool PlaceBoxes(UnitDrawState& draw, const MapStruct& map, Vec3 centre) {
    centre.x = MoveOntoScreen(map, centre.x, draw.width);
    const ViewedPoint viewed = ViewPoint(map, centre);
    draw.x = centre.x - draw.width / 2;
    draw.y = centre.y - draw.height / 2;
    draw.depth = centre.z;
    draw.lift = viewed.height;
    draw.nearness = viewed.nearness;
    draw.projectedX = viewed.screen.x - draw.width * viewed.nearness / 2;
    draw.projectedY = viewed.screen.y - draw.height * viewed.nearness / 2;
    return viewed.nearness > 0;
}

// Resets drawn and width first, so that each early return leaves the unit undrawn. The order below
// counts: the altitude reads draw.place, the size reads the modelShown that FadeModel sets, and
// the boxes need the size.
void PlaceOnScreen(Unit& unit, const MapStruct& map) {
    UnitDrawState& draw = unit.DrawState;
    draw.visible = !map.UnitFilter || PassesRangeDisplayFilter(unit);
    draw.drawn = false;
    draw.width = 0;
    draw.place =
        GetShownPlace(unit, IsShownWhereLastSeen(unit) ? GetSeenPosition(unit, LocalPlayer) : GetPositionInFrame(unit));
    if (IsHidden(unit, map)) return;

    Vec3 centre;
    WorldToScreen(map, draw.place.mapX, draw.place.mapY, GetShownAltitude(unit, map), centre.x, centre.y, centre.z);
    // On the plain flat map a high satellite is raised to the least visible depth, so the next
    // test doesn't drop it.
    if (unit.Type->UnitClass == SatelliteClass && draw.place.height > LowestOrbitKm && !map.GlobeView &&
        !map.TerrainView)
        centre.z = std::max(centre.z, LeastVisibleDepth);
    if (centre.z < LeastVisibleDepth) return;

    FadeModel(unit, map);
    draw.width = GetShownSize(unit, map);
    draw.height = ScaleByMovieFrame(unit, draw.width);
    if (!PlaceBoxes(draw, map, centre)) return;

    draw.placedFrame = FrameCounter;
    draw.drawn = true;
    // Off the screen a unit still counts as drawn, but its heading, model frame and launcher slots
    // aren't brought up to date.
    if (!BoxOf(unit).OverlapsScreen()) return;
    TurnToHeading(unit);
    if (draw.modelShown) MarkLoadedLauncherSlots(unit);
}

void PlaceUnits(WorldFrame& frame) {
    // Sizes must fit the window before the units are measured with them.
    FollowDisplayWidth(frame.map);
    for (const UnitNode& node : frame.world->units) {
        if (frame.ticks > 0) StepAimAngles(*node.unit, float(frame.ticks) * TickTime);
        PlaceOnScreen(*node.unit, frame.map);
        // Comes after placement, which may have looked up the cell for the first time.
        StepElevationSample(node.unit->Place.heightCell, frame.ticks);
    }
    for (const UnitNode& node : frame.world->missiles) PlaceOnScreen(*node.unit, frame.map);
    for (const FadingUnit& dying : frame.world->fadingUnits) {
        const float left =
            std::clamp(1 - float(UITick - dying.timeOfDeath) / float(FadingUnit::FadingTime), 0.0f, 1.0f);
        // The fade starts at 0.5 and drops quickly: halfway through FadingTime it is 0.5 * 0.5 / 2
        // = 0.125.
        dying.unit->DrawState.deathFade = left * left / 2;
        PlaceOnScreen(*dying.unit, frame.map);
    }
    // Runs last, when units, missiles and dying units have their boxes.
    MakeElbowRoom(*frame.world, frame.map);
}

bool HitTestModel(const Unit& unit, float x, float y) {
    return unit.DrawState.modelShown && HitTestLabel(unit, x, y) && BodyOf(unit).Contains(x, y);
}

bool HitTestLabel(const Unit& unit, float x, float y) {
    if (!CurrentMap || !unit.DrawState.drawn) return false;
    const MapStruct& map = *CurrentMap;
    constexpr float NearTheRim = 0.75f;
    if (map.GlobeView && map.TerrainView && unit.DrawState.depth < NearTheRim) return false;
    Box box = BoxOf(unit);
    if (unit.City) {
        // Cities are hit within a circle. A box 70 wide gives a radius of about 27 with terrain
        // and 13 without, but at least 10 scaled pixels.
        float radius = std::max(10 * UIScale.x, box.width / 1.75f / (map.TerrainView ? 1.5f : 3));
        return std::hypot(x - box.Centre().x, y - box.Centre().y) <= radius;
    }
    // The tilted view flattens what lies far away.
    float nearness = std::clamp(box.Centre().y / float(DisplaySize.height), 0.0f, 1.0f), tilt = GetZoomBlendFactor(map);
    // Half of the cut comes off the top and half off the bottom. At full tilt and half the
    // screen's height, a box 40 high loses 0.6 * 0.5 * 40 = 12, so 6 on either side; at the lower
    // edge of the screen it loses nothing.
    float cut = 0.6f * (1 - nearness) * box.height * tilt * tilt;
    return Box{box.x, box.y + cut / 2, box.width, box.height - cut}.Contains(x, y);
}
