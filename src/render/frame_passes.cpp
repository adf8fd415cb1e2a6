/*
 * Draws a frame of the map by running a fixed table of passes in order, all sharing one
 * WorldFrame. The first passes move the camera and work out tiles, city layout, ticks and unit
 * places; the later ones draw from those results, each over what came before. DrawWorld skips
 * passes that are switched off or lack a world, sets the projection for each, and flushes what it
 * has batched before the next begins.
 */
#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "core/geometry/transform.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "render/city_labels.h"
#include "render/city_model.h"
#include "render/city_placement.h"
#include "render/globe.h"
#include "render/map_camera.h"
#include "render/map_drawing.h"
#include "render/map_frame.h"
#include "render/map_overlays.h"
#include "render/map_render.h"
#include "render/model_drawing.h"
#include "render/scene.h"
#include "render/shadow_passes.h"
#include "render/terrain.h"
#include "render/unit_passes.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

namespace {

void MoveCamera(WorldFrame& frame) {
    // The flight may change the map's position, so it runs before the view is updated from it.
    frame.map.CameraFlight.Update(frame.map);
    UpdateView(frame.map);
}

void LayOutCities(WorldFrame& frame) {
    // The font size has to come first, since PlaceCities sizes markers by their badge text. Size
    // and scale stay in the frame for the passes that draw names and badges.
    frame.cityFontSize = PickCityLabelFontSize(frame.map, frame.cityTextScale);
    PlaceCities(frame.map, frame.cityFontSize);
    LayOutCityLabels(frame.map, frame.cityFontSize, frame.cityTextScale);
}

void CountTicks(WorldFrame& frame) {
    // A reference into the map's render state, so each map counts from its own last drawn tick.
    int64_t& last = GetRenderState(frame.map).drawnTick;
    // If the world's tick is lower than the last one drawn, the frame counts 0 ticks and not a
    // negative number.
    frame.ticks = std::max<int64_t>(0, frame.world->tick - last);
    last = frame.world->tick;
}

// Far out, discs behind the units make them readable; they come and go slowly.
void UpdateZoomHelper(WorldFrame& frame) {
    MapStruct& map = frame.map;
    // The discs go twice as fast as they come. With a FullHelperZoomTime of 20 they need 20 ticks
    // to appear and 10 to vanish; a count of 5 gives an alpha of 0.25.
    if (UITickAdvanced) map.HelperCounter += map.StartHelperZoom > map.MapScale ? 1 : -2;
    if (map.HelperCounter < 1) {
        map.HelperCounter = 0;
        map.HelperAlpha = 0;
    } else if (map.HelperCounter > map.FullHelperZoomTime) {
        // Without this limit the count would run on while the view stays far out, and the discs
        // would linger after zooming in.
        map.HelperCounter = map.FullHelperZoomTime;
        map.HelperAlpha = 1;
    } else {
        map.HelperAlpha = float(map.HelperCounter) / float(map.FullHelperZoomTime);
    }
}

void ChooseTiles(WorldFrame& frame) {
    if (frame.map.GlobeView)
        UpdateGlobeTerrain(frame.map);
    else
        UpdateFlatTerrain(frame.map);
}

void DrawGround(WorldFrame& frame) {
    if (frame.map.OwnershipDisplayLayer != 3) return;
    if (frame.map.GlobeView)
        DrawGlobe(frame.map);
    else
        DrawFlatGround(frame.map);
    // The passes that follow expect neither the ground's shader nor its depth settings.
    UseShader(frame.map, nullptr);
    ResetDepthState(frame.map);
}

void DrawOverlaysOfFlatMap(WorldFrame& frame) {
    // The globe needs no such pass, as DrawGlobe draws its overlays itself.
    if (frame.map.OwnershipDisplayLayer == 3 && !frame.map.GlobeView) DrawFlatOverlays(frame.map);
}

void DrawOwners(WorldFrame& frame) {
    const MapStruct& map = frame.map;
    bool shown = map.DrawOwnershipOverlay & OverlayViewBit;
    // While something is being placed on a generated globe, DrawGlobe paints the owners instead,
    // with localPlayer set.
    if (!map.Generated || !shown || map.NavalPlacement || map.OtherPlacement) return;
    if (map.GlobeView)
        DrawGlobeOwnershipOverlay(frame.map, false);
    else
        DrawOwnershipOverlay(frame.map, false);
}

void DrawOutlines(WorldFrame& frame) { DrawOutlinesForMapMakers(frame.map); }
void DrawCities(WorldFrame& frame) { DrawCityNames(frame.map, frame.cityFontSize, frame.cityTextScale); }
void DrawStrikes(WorldFrame& frame) { DrawCityBadges(frame.map, frame.cityFontSize); }

// Close to the ground cities are models.
void DrawCityModels(WorldFrame& frame) {
    // Models brighten as the names fade: a label alpha of 0.25 gives 0.75. With no city that has a
    // model, or no cities at all, the drawing of models isn't set up.
    float strength = 1 - GetCityLabelAlpha(frame.map);
    if (strength <= 0 || std::ranges::all_of(frame.map.Cities, [](const auto& city) { return !city->HasModel(); }))
        return;
    ModelDrawing drawing(GetSceneProjection(frame.map));
    for (const auto& city : frame.map.Cities) DrawCityModel(*city, frame.map, strength);
}

// Close to the ground the screen darkens towards its edges.
void DrawEdgeShade(WorldFrame& frame) {
    float strength = GetZoomBlendFactor(frame.map);
    // Far out there is nothing to shade, so the picture isn't even asked for.
    if (strength <= 0) return;
    DrawLazyImageStretched(GetLazyImage("Images/VG/sh.png"), 0, 0, 0, float(DisplaySize.width),
                           float(DisplaySize.height), ScaledColor(PaletteWhite, 0.5f * strength));
}

// Passes in this space get the screen projection instead of the view's. The table's order is both
// the order of work and of painting: the layout of cities has to precede the city models, which
// read the drawn and modelShown flags it sets, and the edge shade stands last to cover everything.
constexpr FramePass::Space Upright = FramePass::Upright;

// {name, draw, the player's switch, only while a game runs, space}
const FramePass Passes[] = {
    {"camera", MoveCamera},
    {"choice of tiles", ChooseTiles},
    {"layout of cities", LayOutCities},
    {"ticks since the last frame", CountTicks, nullptr, true},
    {"zoom helper", UpdateZoomHelper},
    {"places of units", PlaceUnits, nullptr, true},
    {"unit markers", LayOutUnitMarkers, nullptr, true},
    {"poses of models", PoseModels},
    {"work for the threads of effects", RequestEffects, nullptr, true},
    {"lights of explosions", CollectLights},
    {"flicker of flames", PrepareFlames, &DrawExhaust, true},
    {"masks and shadows", DrawMasksAndShadows},
    {"ground", DrawGround},
    {"overlays of the flat map", DrawOverlaysOfFlatMap},
    {"owners of generated maps", DrawOwners},
    {"outlines for map makers", DrawOutlines},
    {"placement areas", DrawPlacementAreas, nullptr, true},
    {"ranges", DrawRangeDisplays, nullptr, true},
    {"city models", DrawCityModels},
    {"cities", DrawCities, nullptr, false, Upright},
    {"silhouettes", DrawSilhouettes, nullptr, true},
    {"frames of unit groups", DrawUnitGroupFrames, &AutoGroupUnitsOnZoom, true, Upright},
    {"discs behind units", DrawZoomHelperMarks, nullptr, true},
    {"orders and highlights", DrawUnitHighlights, nullptr, true},
    {"sprites of units", DrawUnitSprites, nullptr, true},
    {"unit groups", DrawUnitGroups, &AutoGroupUnitsOnZoom, true, Upright},
    {"models and missiles", DrawModelsAndMissiles, nullptr, true},
    {"marks at units", DrawUnitIcons, nullptr, true, Upright},
    {"icons of targets", DrawTargetIcons, nullptr, true},
    {"effects", DrawEffects, nullptr, true},
    {"flames", DrawExhaustPass, &DrawExhaust, true, Upright},
    {"timed marks", DrawTimedMarks, nullptr, true},
    {"selection", DrawSelectionMarks, nullptr, true, Upright},
    {"orbit of the satellite in hand", DrawPlacedOrbit, nullptr, true},
    {"nameplates", DrawNameplatesOfUnits, &DrawNameplates, true, Upright},
    {"strikes on cities", DrawStrikes, nullptr, true, Upright},
    {"chosen nameplate", DrawChosenNameplate, &DrawNameplates, true, Upright},
    {"edge shade", DrawEdgeShade, nullptr, false, Upright},
};

}  // namespace

void DrawWorld(MapStruct& map, bool placing) {
    if (!map.Texture) return;
    WorldFrame frame{map};
    // May be null, as when a map is shown without a game; the passes marked as needing a world are
    // then skipped.
    frame.world = displayWorld;
    frame.placing = placing;

    GetRenderState(map).currentShader = nullptr;
    for (const FramePass& pass : Passes) {
        // Switches are held by pointer and read in each frame, so a changed setting takes effect
        // with the next one.
        if ((pass.neededSwitch && !*pass.neededSwitch) || (pass.needsWorld && !frame.world)) continue;
        if (pass.space == FramePass::InView)
            UseViewProjection(map);
        else
            RestoreScreenProjection();
        pass.draw(frame);
        // Batched sprites and text have to go out under the projection of their own pass, and
        // before the next pass paints over them. Text follows the sprites and so lies above them.
        FlushSpriteBatch();
        FlushAllTextLayers();
    }

    // The last passes may have been skipped, so the screen projection is set once more for
    // whatever is drawn after the world.
    RestoreScreenProjection();
}
