/*
 * Draws the lines that missiles leave behind, building them on a thread of its own. RequestTrails
 * copies the points of the trails to be shown into a job, and submits it only when the set of
 * trails, one of their last points or the shortest worthwhile segment has changed.
 * BuildTrailGeometry turns the job into triangles; DrawTrails takes the result once it is there,
 * and bridges the gap to where the missiles are now with joints made afresh at each call. The mesh
 * and Ends come from the same build and are replaced together.
 */
#include "effects/view/trail_drawing.h"

#include <algorithm>
#include <cmath>

#include "core/files/settings.h"
#include "core/stop_hooks.h"
#include "core/threads/latest_job_thread.h"
#include "effects/trail.h"
#include "effects/view/effect_view.h"
#include "graph/card_mesh.h"
#include "graph/shader.h"
#include "render/border_drawing.h"
#include "render/elbow_room.h"
#include "render/map_camera.h"
#include "render/unit_view.h"
#include "rules/missiles/missile_type.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/unit_life.h"

namespace {

struct TrailVertex {
    Vec3 position;  // in radii of the globe
    // On the line: the packed colour, and how far along the trail it is. Beside it: the position of the point before,
    // and the width plus 2000 to 5000 for the corner.
    Vec3 data;
    // Goes to the shader as the fourth part of al_color, straight after data, so the two must stay
    // neighbours.
    float code;

    static const VertexLayout& Layout() {
        static const VertexLayout layout{
            sizeof(TrailVertex),
            {{"al_pos", 3, offsetof(TrailVertex, position)}, {"al_color", 4, offsetof(TrailVertex, data)}}};
        return layout;
    }
};

struct TrailLook {
    Vec3 packedColor;
    float width;
};

struct TrailJob {
    struct Line {
        uint32_t missile;
        TrailLook look;
        size_t first, end;  // of the points
    };
    std::vector<Line> lines;
    std::vector<Vec3> points;
    float shortest = 0;  // segment that is worth drawing, in radii
};

// Missiles fly on while the thread builds: each frame joins them to where their trails end.
struct TrailEnd {
    uint32_t missile;
    TrailLook look;
    Vec3 position;
};

struct TrailGeometry {
    Triangles<TrailVertex> triangles;
    std::vector<TrailEnd> ends;
};

// Adds six vertices and four triangles: 0 and 1 are the ends of the line, 2 and 3 make a strip
// with them, 4 and 5 another. All four corners carry the same position, so the triangles have no
// area until the shader moves the corners apart.
void EmitSegment(Triangles<TrailVertex>& triangles, const TrailLook& look, Vec3 from, float fromShare, Vec3 to,
                 float toShare) {
    for (int corner : {0, 2, 1, 2, 1, 3, 0, 1, 4, 1, 4, 5})
        triangles.indices.push_back(int(triangles.vertices.size()) + corner);
    triangles.vertices.push_back({to, look.packedColor, toShare});
    triangles.vertices.push_back({from, look.packedColor, fromShare});
    for (float corner : {2000.0f, 3000.0f, 4000.0f, 5000.0f})
        triangles.vertices.push_back({to, from, look.width + corner});
}

TrailGeometry BuildTrailGeometry(const TrailJob& job) {
    constexpr size_t MostSegments = 8 * 16384;
    // Thins out huge jobs: 300000 points against 131072 segments give a stride of 3, so each
    // segment but a trail's last spans at least three steps.
    const size_t stride = job.points.size() / MostSegments + 1;
    TrailGeometry geometry;
    for (const TrailJob::Line& line : job.lines) {
        auto step = [&](size_t to) { return LengthVec3(job.points[to] - job.points[to - 1]); };
        float length = 0, flown = 0, drawn = 0;
        for (size_t i = line.first + 1; i < line.end; i++) length += step(i);
        // A trail whose points all coincide has no length to divide by: it gets no segments, but
        // still an end.
        for (size_t from = line.first, i = from + 1; i < line.end && length > 0; i++) {
            flown += step(i);
            // Short steps add up until they are worth a segment: with a shortest of 6 and steps of
            // 4, every second step draws one. The last point is drawn regardless, so that the
            // trail reaches the position kept in ends.
            if (i + 1 < line.end && (flown - drawn < job.shortest || i - from < stride)) continue;
            EmitSegment(geometry.triangles, line.look, job.points[from], drawn / length, job.points[i], flown / length);
            from = i;
            drawn = flown;
        }
        geometry.ends.push_back({line.missile, line.look, job.points[line.end - 1]});
    }
    return geometry;
}

auto& TrailThread = *new LatestJobThread<TrailJob, TrailGeometry>("trails", BuildTrailGeometry);
CardMesh<TrailVertex> TrailMesh;
std::vector<TrailEnd> Ends;

// Of what was last handed to the thread.
struct TrailState {
    uint32_t missile;
    Vec3 last;
    bool operator==(const TrailState&) const = default;
};
std::vector<TrailState> RequestedTrails;
float RequestedShortest = 0;

void ShowTrails(TrailGeometry geometry) {
    TrailMesh.Fill(std::move(geometry.triangles));
    Ends = std::move(geometry.ends);
}

TrailLook GetLook(const MissileType& type) {
    const TrailSettings& trail = type.Trajectory;
    // Packs two colour channels and a blend into one float: start 1, end 0 and blend 0.5 give 245
    // + 0 + 50 * 65536 = 3277045. While none of them exceeds 1 the sum stays below 2^24, up to
    // which a float holds whole numbers exactly.
    auto pack = [&](float Color::*channel, float blend) {
        return std::round(trail.StartColor.*channel * 245) + std::round(trail.EndColor.*channel * 245) * 256 +
               std::round(blend * 100) * 65536;
    };
    return {{pack(&Color::r, trail.BlendR), pack(&Color::g, trail.BlendG), pack(&Color::b, trail.BlendB)},
            std::min(0.05f * type.DrawScale * trail.WidthMult, 999.0f)};
}

Vec3 GetPosition(const GlobePoint& place, const MapStruct& map) {
    return place.vector * (1 + LiftOntoRelief(map, place.mapX, place.mapY, place.height) / Trail::GlobeRadiusKm);
}

// What falls freely is not followed once it is out of sight.
bool ShowsTrail(const Unit& missile) {
    return missile.Trajectory && missile.Trajectory->points.size() > 1 &&
           (missile.MissileType->FreeFalling ? IsDetected(missile) : IsKnown(missile));
}

// Looks each missile up by UID, as it may have gone since the job was built; then there is no
// joint. Both ends have share 1, so the joint carries on the trail's final colour.
Triangles<TrailVertex> JoinMissiles(const MapStruct& map) {
    Triangles<TrailVertex> joints;
    for (const TrailEnd& end : Ends)
        if (const Unit* missile = FindUnitByUID(end.missile); missile && IsDetected(*missile) && IsOnScreen(*missile))
            EmitSegment(joints, end.look, end.position, 1, GetPosition(missile->DrawState.place, map), 1);
    return joints;
}

}  // namespace

void StartTrailThread() {
    TrailThread.Start();
    AddStopHook(StopOrder::Effects, "trails", StopTrailThread);
}

void StopTrailThread() { TrailThread.Stop(); }

void RequestTrails(const WorldState& world, const MapStruct& map) {
    constexpr float ShortestPixels = 6;
    std::vector<const Unit*> missiles;
    std::vector<TrailState> states;
    for (const UnitNode& node : world.missiles) {
        if (!DrawTraces || !ShowsTrail(*node.unit)) continue;
        missiles.push_back(node.unit);
        states.push_back({node.unit->UID, node.unit->Trajectory->points.back().place.vector});
    }
    TrailJob job;
    // At 2 pixels per km, six pixels are 3 km, then radians, which on a globe of radius 1 are
    // lengths too. Without missiles it stays 0, so zooming alone submits no further empty jobs.
    if (!missiles.empty()) job.shortest = ShortestPixels / GetPixelsPerKm(map) * RadiansPerKm;
    // When the last trail goes or DrawTraces is switched off, the empty list differs from the one
    // before, and the empty job that follows clears the mesh.
    if (states == RequestedTrails && job.shortest == RequestedShortest) return;
    RequestedTrails = std::move(states);
    RequestedShortest = job.shortest;

    for (const Unit* missile : missiles) {
        const size_t first = job.points.size();
        // Positions are worked out here, so that the thread reads nothing but its job.
        for (const Trail::Point& point : missile->Trajectory->points)
            job.points.push_back(GetPosition(GetShownPlace(*missile, point.place), map));
        job.lines.push_back({missile->UID, GetLook(*missile->MissileType), first, job.points.size()});
    }
    TrailThread.Submit(std::move(job));
}

void DrawTrails(const MapStruct& map) {
    if (std::optional<TrailGeometry> published = TrailThread.Take()) ShowTrails(std::move(*published));
    // Each line yields an end, even one without segments, so no ends means no triangles either.
    if (Ends.empty()) return;
    SetMapProjectionUniforms(CreateShader("simple_tr", "ext_vertex_tr"), map, false);
    if (!map.GlobeView) SetShaderUniform("ScreenToTerrainTransform", map.ViewProjection);
    // On the globe without terrain, zoom factor 1 gives 0 and 10 gives 1.
    SetShaderUniform("Blend", map.GlobeView && !map.TerrainView ? (GetUnitZoomFactor(map) - 1) / 9 : 1.0f);
    SetShaderUniform("mid_screen_x", (float(DisplaySize.width) / 2 - map.MapShiftX) / map.FlatMapWidth);
    SetShaderUniform("ExtentMult", std::pow(map.MapScale, 0.3f));
    TrailMesh.Draw(nullptr);
    const Triangles<TrailVertex> joints = JoinMissiles(map);
    DrawTrianglesFromMemory(TrailVertex::Layout(), joints.vertices.data(), joints.indices, nullptr);
    UseShader(nullptr);
}

bool AreTrailsOnTheirWay() { return TrailThread.IsBusy(); }

void ForgetTrails() {
    TrailThread.Forget();
    // With the old request forgotten, trails that haven't changed are submitted again.
    RequestedTrails.clear();
    ShowTrails({});
}
