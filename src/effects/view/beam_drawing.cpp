/*
 * Draws the world's beams as flat ribbons in additive blending. For each beam the two ends are
 * lifted onto the relief and projected, beams that can't be seen are dropped, and the rest is
 * drawn once per visible copy of the map. A beam with fewer than two draw steps lights up over its
 * whole length; a longer one shows a pulse whose place follows from the beam's step. Widths are
 * stored in the beams, so they have to be recomputed when the scaling changes.
 */
#include "effects/view/beam_drawing.h"

#include <cmath>

#include "effects/effect_steps.h"
#include "graph/batch_mesh.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/scene.h"
#include "rules/missiles/missile_type.h"
#include "state/explosion.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/beams.h"

namespace {

struct RibbonEnd {
    Vec3 place;
    float intensity;
    float width;
};

// Bright along its middle, fading to the sides.
void BatchBeamRibbon(const RibbonEnd& from, const RibbonEnd& to, const Color& color) {
    const Vec3 way = to.place - from.place;
    const float length = std::hypot(way.x, way.y);
    // Both ends may fall on the same point of the screen plane; this guards the division below,
    // and the negated test catches NaN too.
    if (!(length > 0)) return;
    const Vec3 side = Vec3{-way.y, way.x, 0} * (5.659091f / length);
    // Four lines across with two ends make 8 vertices, and the three strips between them take 6
    // indices each, so 18.
    BatchMesh mesh(8, 18);
    int lastFrom = -1, lastTo = -1;
    for (float across : {-1.0f, -0.1f, 0.1f, 1.0f}) {
        auto add = [&](const RibbonEnd& end) {
            Vec3 point = end.place + side * (across * end.width);
            return mesh.Add(point.x, point.y, point.z,
                            ScaledColor(color, std::fabs(across) < 1 ? 0.6f * end.intensity : 0));
        };
        int nextFrom = add(from), nextTo = add(to);
        if (lastFrom >= 0) mesh.Quad(lastFrom, lastTo, nextTo, nextFrom);
        lastFrom = nextFrom;
        lastTo = nextTo;
    }
}

// The part of the way that is lit in this step, with a fading tail to either end.
void BatchPulse(const Beam& beam, Vec3 from, Vec3 to, float intensity, float width, const Color& color) {
    // The steps count down, so fewer steps left means further along. With 10 draw steps and 4 left
    // the share is 0.6 and the width 0.7 of the full one; at the target it is half, which matches
    // the far end of the last ribbon below.
    auto at = [&](int stepsLeft) {
        float share = 1 - float(stepsLeft) / float(beam.missileType->DrawSteps);
        return RibbonEnd{LerpVec3(from, to, share), intensity, width * (1 - share / 2)};
    };
    BatchBeamRibbon({from, 0, width}, at(beam.step), color);
    BatchBeamRibbon(at(beam.step), at(beam.step - 1), color);
    BatchBeamRibbon(at(beam.step - 1), {to, 0, width / 2}, color);
}

void DrawBeam(const Beam& beam, const MapStruct& map) {
    const Color& color = beam.missileType->Color;
    if (!beam.host || color.a <= 0) return;
    Vec3 start, end;
    // Takes the point by value, so the unit's own position isn't changed.
    auto lifted = [&](GlobePoint point) {
        point.height = LiftOntoRelief(map, point.mapX, point.mapY, point.height);
        return point;
    };
    ProjectSegment(map, lifted(beam.host->Position), lifted(beam.target ? beam.target->Position : beam.targetPoint),
                   start, end);
    if (start.z < LeastVisibleDepth && end.z < LeastVisibleDepth) return;
    // On the flat map a beam that spans half the width or more would be a streak across the whole
    // picture.
    if (!map.GlobeView && std::fabs(end.x - start.x) >= map.FlatMapWidth / 2) return;
    // Has to follow the depth test, which needs z as the projection left it.
    for (Vec3* point : {&start, &end}) point->z = ViewPoint(map, *point).height;
    // Grows in step with the map scale up to 1 and then with its root: at scale 4 the factor is 2,
    // at 0.25 it is 0.25.
    const float width = (map.MapScale > 1 ? std::sqrt(map.MapScale) : map.MapScale) * map.UnitScaling * beam.width;
    VisitMapCopies(map, std::min(start.x, end.x), std::max(start.x, end.x), [&](float shift) {
        const Vec3 from = start + Vec3{shift, 0, 0}, to = end + Vec3{shift, 0, 0};
        if (beam.missileType->DrawSteps < 2) {
            // A coloured ribbon with a narrower white one over it; as the light adds up, the
            // middle looks hottest.
            BatchBeamRibbon({from, 1, width}, {to, 1, width / 2}, color);
            BatchBeamRibbon({from, 0.75f, width / 2}, {to, 0.75f, 0}, PaletteWhite);
        } else {
            BatchPulse(beam, from, to, 0.9f, width, color);
            BatchPulse(beam, from, to, 0.75f, 0.35f * width, PaletteWhite);
        }
    });
}

}  // namespace

void DrawBeams(const WorldState& world, const MapStruct& map) {
    if (world.beams.empty()) return;
    SetBlendMode(BlendMode::Additive);
    for (const Beam& beam : world.beams) DrawBeam(beam, map);
    // Later drawing expects normal blending.
    SetBlendMode(BlendMode::Normal);
}

void RescaleBeamWidths() {
    if (WorldState* world = GetCurrentWorld())
        for (Beam& beam : world->beams) beam.width = GetBeamWidth(*beam.missileType);
}
