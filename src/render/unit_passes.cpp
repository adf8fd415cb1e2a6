/*
 * Runs the passes of units, missiles and effects, one function each, over the world and map of a
 * WorldFrame. Most hand the work to a drawing module; the rest choose the units, the blend mode
 * and the order of layers. They read what PlaceUnits leaves in the DrawState of a unit, such as
 * visible, drawn and modelShown, so placement has to come first in the frame. Sprites go through a
 * SpriteLayer, which draws when it is destroyed, so the scope of a layer settles when its pictures
 * appear.
 */
#include "render/unit_passes.h"

#include <algorithm>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "effects/view/beam_drawing.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/explosion_drawing.h"
#include "effects/view/trail_drawing.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/picture_pairs.h"
#include "graph/shader.h"
#include "hud/hud.h"
#include "hud/units/selection.h"
#include "render/highlights.h"
#include "render/map_frame.h"
#include "render/map_render.h"
#include "render/marker_groups.h"
#include "render/model_drawing.h"
#include "render/nameplates.h"
#include "render/order_drawing.h"
#include "render/range_collection.h"
#include "render/range_display.h"
#include "render/scene.h"
#include "render/unit_display.h"
#include "render/unit_marks.h"
#include "render/unit_sprites.h"
#include "rules/units/unit_type.h"
#include "session/view/placement_cursor.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"

Setting<bool> HighlightAlliedUnits{"HighlightAlliedUnits", false};
Setting<bool> HighlightEnemyUnits{"HighlightEnemyUnits", false};

namespace {

// Calls visit(unit) for those whose orders the player may see.
template <class Visit>
void VisitCommandedUnits(const WorldState& world, Visit&& visit) {
    // A negative LocalPlayer passes the owner test for every unit. The visible flag holds the
    // result of the unit filter, not whether the unit is on the screen, so orders that start
    // outside the window are visited too.
    for (const UnitNode& node : world.units)
        if (node.unit->DrawState.visible && (LocalPlayer < 0 || node.unit->Owner == LocalPlayer)) visit(*node.unit);
}

void HighlightOthers(const WorldState& world) {
    if (LocalPlayer < 0 || (!HighlightAlliedUnits && !HighlightEnemyUnits)) return;
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        if (unit.Owner == LocalPlayer || !IsDetected(unit)) continue;
        // Whoever isn't allied with the local player counts as an enemy here.
        if (!IsAlliedWith(LocalPlayer, unit.Owner)) {
            if (HighlightEnemyUnits) DrawTargetRing(unit);
        } else if (HighlightAlliedUnits) {
            DrawSelectionRing(unit);
        }
    }
}

}  // namespace

// With grouping off the groups are cleared, so that the later group passes don't find those of an
// earlier frame. IsSidePanelOpen is asked only once a HUD is known to exist.
void LayOutUnitMarkers(WorldFrame& frame) {
    if (AutoGroupUnitsOnZoom)
        BuildMarkerGroups(*frame.world, frame.map);
    else
        ClearMarkerGroups();
    FindHoveredMarker(!HudExists() || !IsSidePanelOpen() || GetPlacementUnit());
    if (DrawNameplates) LayoutNameplates(*frame.world, frame.map);
}

void CollectLights(WorldFrame& frame) {
    // The world may be null here; empty lights then replace those left in the render state from an
    // earlier frame.
    GetRenderState(frame.map).lights = frame.world ? CollectExplosionLights(*frame.world, frame.map) : MapLights();
}

void PoseModels(WorldFrame& frame) { PoseUnitModels(frame.world, frame.map); }

void RequestEffects(WorldFrame& frame) {
    // The exchange sets the flag and returns its old value, so the images are prepared once for a
    // render state, before its first blasts are requested.
    if (!std::exchange(GetRenderState(frame.map).blastsPrepared, true)) PrepareBlastImages();
    RequestBlasts(*frame.world, frame.map);
    RequestTrails(*frame.world, frame.map);
}

void DrawPlacementAreas(WorldFrame&) {
    CollectMapRangeRings();
    UpdatePlacementGhost();
}

// Calls the overload that takes a map and rings, not itself.
void DrawRangeDisplays(WorldFrame& frame) { DrawRangeDisplays(frame.map, TakeCollectedRings()); }

void DrawSilhouettes(WorldFrame& frame) {
    SetBlendMode(BlendMode::Additive);
    {
        // The inner braces matter: the layer batches its ghosts in its destructor, which has to
        // run while blending is still additive and before the model ghosts.
        SpriteLayer ghosts(frame.map.SilhouetteShader ? frame.map.SilhouetteShader : ShaderSet.silhouette);
        for (const UnitList* list : {&frame.world->units, &frame.world->missiles})
            for (const UnitNode& node : *list) DrawGhostAndEmissions(ghosts, *node.unit, frame.map);
    }
    DrawModelGhosts(frame.map);
    UseViewProjection(frame.map);
    DrawHighlights(frame.map);
    SetBlendMode(BlendMode::Normal);
}

void DrawUnitGroupFrames(WorldFrame& frame) { DrawMarkerGroupFrames(frame.map); }

void DrawZoomHelperMarks(WorldFrame& frame) {
    const MapStruct& map = frame.map;
    float strength = std::max(map.MinHelperTransparency, map.HelperAlpha);
    if (strength <= 0 || !map.DrawZoomHelper) return;
    PicturePairs discs(Skin(White_Circle), Skin(White_EmptyCircle), 0, 0.97f);
    for (const UnitNode& node : frame.world->units) {
        const Unit& unit = *node.unit;
        // Below the minimum strength the disc gives way to the model: with a minimum of 0.3, a
        // HelperAlpha of 0.1 and a model share of 0.75, it gets 0.3 * 0.25 = 0.075. From the
        // minimum upwards the model no longer weakens it.
        float left = map.HelperAlpha < map.MinHelperTransparency ? 1 - GetModelShare(unit) : 1;
        if (IsDetected(unit) && left > 0) AddMarkerDisc(discs, unit, strength * left, map.HelperColor);
    }
}

void DrawUnitHighlights(WorldFrame& frame) {
    VisitCommandedUnits(*frame.world, [&](Unit& unit) {
        DrawFormationLeaderRing(unit, frame.map);
        DrawWarPlanTargetLines(unit, frame.map);
    });
    {
        // One EndMarks serves the orders of all visited units, and its scope ends before the rings
        // of other players' units are drawn.
        EndMarks marks;
        VisitCommandedUnits(*frame.world, [&](Unit& unit) { DrawOrders(unit, frame.map, marks); });
    }
    HighlightOthers(*frame.world);
}

void DrawUnitSprites(WorldFrame& frame) {
    SpriteLayer layer(frame.map.UnitShader);
    // The layer sorts by level, image and tint, so adding the dying units first only decides
    // between pictures whose sort keys are equal.
    for (const FadingUnit& dying : frame.world->fadingUnits) DrawSprite(layer, *dying.unit, frame.map);
    for (const UnitNode& node : frame.world->units) DrawSprite(layer, *node.unit, frame.map);
}

void DrawUnitGroups(WorldFrame& frame) { DrawMarkerGroups(frame.map); }

void DrawModelsAndMissiles(WorldFrame& frame) {
    DrawUnitModels(frame.map);
    // Set again after the models, so that trails and missile sprites don't depend on the transform
    // that model drawing leaves behind.
    UseViewProjection(frame.map);
    DrawTrails(frame.map);
    SpriteLayer layer(frame.map.UnitShader);
    for (const UnitNode& node : frame.world->missiles) DrawSprite(layer, *node.unit, frame.map);
}

// A model is lower than the picture for which the box has room.
static Box BoxForMarks(const Unit& unit) {
    const Box box = BoxOf(unit);
    // A box of 100 by 80 becomes 100 by 55, while one of 100 by 40 keeps its height.
    return unit.DrawState.modelShown ? box.Resized(box.width, std::min(box.height, 0.55f * box.width)) : box;
}

void DrawUnitIcons(WorldFrame& frame) {
    // One plan is looked up for the whole pass and shared with the group labels. Flying classes
    // get null and so no plan marks.
    ShownPlan plan;
    for (const UnitNode& node : frame.world->units) {
        const Unit& unit = *node.unit;
        if (unit.DrawState.drawn)
            DrawLabelMarks(unit, BoxForMarks(unit), IsFlyingClass(unit.Type->UnitClass) ? nullptr : &plan);
    }
    DrawMarkerGroupLabels(plan);
}

void DrawTargetIcons(WorldFrame& frame) {
    VisitCommandedUnits(*frame.world, [&](Unit& unit) {
        DrawOrderTargetIcons(unit, frame.map);
        DrawWarPlanTargetIcons(unit, frame.map);
    });
}

void DrawEffects(WorldFrame& frame) {
    DrawLaunchSmokes(*frame.world, frame.map);
    DrawExplosionPass(*frame.world, frame.map);
    DrawBeams(*frame.world, frame.map);
}

void PrepareFlames(WorldFrame& frame) { PrepareModelFlames(frame.map); }
void DrawExhaustPass(WorldFrame&) { DrawModelFlames(); }

void DrawTimedMarks(WorldFrame& frame) { DrawHighlights(frame.map); }

void DrawSelectionMarks(WorldFrame& frame) {
    const Unit* shown = GetSelectedUnit();
    if (shown && LocalPlayer >= 0)
        VisitCommandedUnits(*frame.world, [&](const Unit& unit) {
            // With a local player the visit is limited to that player's units, so a selected
            // foreign unit gets no brackets. Comparing addresses singles out the unit in the
            // panel.
            if (unit.Selected && IsOnScreen(unit)) DrawSelectionBrackets(BoxOf(unit), &unit != shown);
        });
}

void DrawPlacedOrbit(WorldFrame& frame) {
    if (const Unit* placed = GetPlacementUnit(); placed && placed->Type->UnitClass == SatelliteClass)
        DrawOrbit(*placed, placed->Position, frame.map);
}

void DrawNameplatesOfUnits(WorldFrame& frame) { DrawNameplatePass(frame.map, false); }
void DrawChosenNameplate(WorldFrame& frame) { DrawNameplatePass(frame.map, true); }
