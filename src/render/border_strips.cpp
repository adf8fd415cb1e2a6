/*
 * Turns sets of point lists into coloured triangles for the 2D batch, and draws debug lines
 * straight from the sets. AppendFill and AppendEdgeStrips gather a StripMesh in map coordinates;
 * AppendToBatch then settles the moving points, projects them and hands them on.
 * SupportPointMultiplier and BatchShiftX are read only from that step on, so both must be set
 * before a Batch call. Sets without point lists go to DrawFill and DrawEdges instead.
 */
#include "render/border_strips.h"

#include "graph/batch2d.h"
#include "graph/display.h"
#include "nav/border_set.h"
#include "render/border_drawing.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

namespace {

// Marks a moving vertex within its alpha, so a fixed one must keep its alpha below 1000. A clear
// moving vertex has exactly 1000, still passes the >= test and comes out with alpha 0.
constexpr float OnTheWay = 1000;

StripVertex Fixed(Vec2 place, const Color& color) { return {place.x, place.y, 0, 0, color}; }
StripVertex Moving(Vec2 place, Vec2 from, Color color) {
    color.a += OnTheWay;
    return {place.x, place.y, from.x, from.y, color};
}

void AppendToBatch(const StripMesh& mesh, const MapStruct& map) {
    if (mesh.indices.empty()) return;
    FlushBatchAndSetTexture(nullptr);
    std::vector<BatchVertex> vertices;
    vertices.reserve(mesh.vertices.size());
    for (const StripVertex& vertex : mesh.vertices) {
        Vec2 place{vertex.x, vertex.y};
        Color color = vertex.color;
        if (color.a >= OnTheWay) {
            color.a -= OnTheWay;
            // Multiplier 0 leaves the point on the outline, 1 puts it at its own place. This
            // happens on the map, before projection.
            place = LerpVec2({vertex.fromX, vertex.fromY}, place, SupportPointMultiplier);
        }
        BatchVertex& out = vertices.emplace_back();
        SurfaceToScreen(map, place.x, place.y, out.x, out.y, out.z);
        out.x += BatchShiftX;
        out.u = out.v = 0;
        out.color = color;
    }
    AppendToBatch(vertices, mesh.indices);
}

// The first line speaks for the whole set; an empty set counts as having no point lists.
bool HasPointLists(const BorderSet& set) { return !set.Lines.empty() && set.Lines.front().IsPointList(); }

}  // namespace

void AppendFill(StripMesh& mesh, const BorderSet& set, const Color& color) {
    for (const BorderLine& line : set.Lines) {
        if (!line.IsPointList()) continue;
        // A line's Indices count its Points first and then its ExtraPoints, so the next loops must
        // keep that order. `first` skips what the mesh already holds.
        int32_t first = int32_t(mesh.vertices.size());
        for (const BorderPoint& point : line.Points) mesh.vertices.push_back(Moving(point.support, point.point, color));
        for (Vec2 point : line.ExtraPoints) mesh.vertices.push_back(Fixed(point, color));
        for (int32_t index : line.Indices) mesh.indices.push_back(first + index);
    }
}

void AppendEdgeStrips(StripMesh& mesh, const BorderSet& set, float internalMode, const Color& main, const Color& second,
                      const Color& third) {
    constexpr Color Clear{0, 0, 0, 0};
    Color halfMain{main.r / 2, main.g / 2, main.b / 2, main.a / 2};
    for (const BorderLine& line : set.Lines)
        for (size_t i = 0; i < line.Points.size(); i++) {
            // An open line of n points has n - 1 segments; a closed one has n, the last leading
            // back to point 0.
            if (i + 1 == line.Points.size() && !line.Closed) break;
            const BorderPoint &from = line.Points[i], &to = line.Points[(i + 1) % line.Points.size()];
            // The first point alone makes a segment internal, while the coast colour needs both
            // ends. Internal wins over coast.
            bool plainBand = from.internal && internalMode < 1.5f;
            Color edge = Clear, support = from.coast && to.coast ? second : main;
            if (plainBand) {
                edge = internalMode < 0.5f ? third : second;
                support = third;
            } else if (from.internal) {
                support = halfMain;
            }
            // Segments share no vertices, since one point may need different colours in the
            // segments before and after it.
            int32_t first = int32_t(mesh.vertices.size());
            for (const BorderPoint* point : {&from, &to}) {
                mesh.vertices.push_back(Fixed(point->point, edge));
                mesh.vertices.push_back(Moving(point->inner, point->point, Clear));
                mesh.vertices.push_back(Moving(point->support, point->point, support));
            }
            // Each point has its outline, inner and support vertex; the bands reach from the outline to the support
            // line and from there inwards.
            constexpr int32_t Bands[] = {2, 0, 3, 2, 3, 5, 2, 1, 4, 2, 4, 5};
            for (int32_t index : std::span(Bands, plainBand ? 6 : 12)) mesh.indices.push_back(first + index);
        }
}

void BatchFillVertices(BorderSet& set, const MapStruct& map, const Color& color) {
    if (!HasPointLists(set)) {
        // DrawFill makes the copies itself, so a call for a shifted copy must add nothing.
        if (BatchShiftX == 0) DrawFill(set, map, color, true, false);  // with its copies
        return;
    }
    StripMesh mesh;
    AppendFill(mesh, set, color);
    AppendToBatch(mesh, map);
}

void BatchEdges(BorderSet& set, const MapStruct& map, const Color& main, const Color& second, const Color& third,
                int slot) {
    // `slot` matters only on this path, `third` only for point lists.
    if (!HasPointLists(set)) {
        if (BatchShiftX == 0) DrawEdges(set, map, ScaledColor(main, 0.5f), second, true, slot);
        return;
    }
    StripMesh mesh;
    AppendEdgeStrips(mesh, set, map.DrawInternalBorders, main, second, third);
    AppendToBatch(mesh, map);
}

// ---- For map makers ----

void DrawMapLine(const MapStruct& map, float x0, float y0, float x1, float y1, const Color& color) {
    float fromX, fromY, toX, toY, depth;
    SurfaceToScreen(map, x0, y0, fromX, fromY, depth);
    SurfaceToScreen(map, x1, y1, toX, toY, depth);
    auto draw = [&](float shift) { BatchLine(fromX + shift, fromY, toX + shift, toY, color, color); };
    draw(0);
    // With a map 1000 wide and a shift of 200, the left copy spans -800 to 200, and the right one
    // needs a display wider than 1200.
    if (map.MapShiftX > 0) draw(-map.FlatMapWidth);
    if (float(DisplaySize.width) > map.FlatMapWidth + map.MapShiftX) draw(map.FlatMapWidth);
}

void DrawDebugLines(const BorderSet& set, const MapStruct& map) {
    constexpr Color Green = Rgb(0, 255, 0), Red = Rgb(255, 0, 0), Yellow = Rgb(255, 255, 0);
    auto draw = [&](Vec2 a, Vec2 b, const Color& color) { DrawMapLine(map, a.x, a.y, b.x, b.y, color); };
    for (const BorderLine& line : set.Lines)
        for (size_t i = 0; i < line.Points.size(); i++) {
            const BorderPoint &point = line.Points[i], &next = line.Points[(i + 1) % line.Points.size()];
            draw(point.point, point.inner, Red);
            // The last point of an open line has no successor, so it gets only its red line.
            if (i + 1 == line.Points.size() && !line.Closed) continue;
            draw(point.point, next.point, Green);
            draw(point.inner, next.inner, Yellow);
        }
}

void DrawDebugTriangles(const BorderSet& set, const MapStruct& map) {
    constexpr Color Grey{0.75f, 0.75f, 0.75f, 1};
    auto draw = [&](Vec2 a, Vec2 b, Vec2 c) {
        for (auto [from, to] : {std::pair(a, b), {b, c}, {c, a}}) DrawMapLine(map, from.x, from.y, to.x, to.y, Grey);
    };
    for (const BorderLine& line : set.Lines) {
        for (size_t i = 0; i + 2 < line.Edges.size(); i += 3)
            draw(line.Edges[i].own, line.Edges[i + 1].own, line.Edges[i + 2].own);
        if (line.Edges.empty() && !line.Vertices.empty())
            for (size_t i = 0; i + 2 < line.Indices.size(); i += 3)
                draw(line.Vertices[line.Indices[i]], line.Vertices[line.Indices[i + 1]],
                     line.Vertices[line.Indices[i + 2]]);
    }
}
