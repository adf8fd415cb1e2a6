/*
 * Draws coast segments as lines, with coloured squares at their corners and chain ends. One pass
 * over the list draws everything and also finds the segment nearest to the mouse, which is drawn
 * again at the end in the highlight colour, over the others.
 */
#include "render/coast_drawing.h"

#include <algorithm>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/thick_polyline.h"
#include "nav/coast_lines.h"
#include "nav/graph_nodes.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "ui/input.h"

static void DrawSegment(const MapStruct& map, const CoastSegment& segment, const Color& color) {
    VisitMapLine(map, {&segment.arc}, 1,
                 [&](const std::vector<Vec2>& points) { BatchThickPolyline(points, color, 1); });
}

static void DrawSquare(const MapStruct& map, const Vec3& place, float halfSide, const Color& color) {
    // The place is a vector on the sphere and has to become map coordinates before it can be
    // projected.
    GlobePoint point(place);
    float x, y, depth;
    SurfaceToScreen(map, point.mapX, point.mapY, x, y, depth);
    // Points beyond the globe's rim are left out.
    if (map.GlobeView && depth < LeastVisibleDepth) return;
    // A square is drawn for each copy of the map that its width touches.
    VisitMapCopies(map, x - halfSide, x + halfSide, [&](float shift) {
        BatchFilledRect(x + shift - halfSide, y - halfSide, x + shift + halfSide, y + halfSide, color);
    });
}

void DrawCoastSegments(const MapStruct& map, const CoastList& segments, bool landLayer, const Color& highlight) {
    const Color line = Rgb(230, 230, 230), node = Rgb(90, 220, 120), recomputedNode = Rgb(250, 170, 60),
                chainStart = Rgb(80, 160, 250), chainEnd = Rgb(240, 80, 80);
    float x, y;
    bool onMap = ScreenToMapInView(map, float(Input.mouse.x), float(Input.mouse.y), x, y);
    Vec3 mouse = onMap ? MapCoordsToVector(x, y) : Vec3{};
    const CoastSegment* nearest = nullptr;
    // Pi is the greatest angle between two points of a sphere. With the mouse off the map every
    // segment gets Pi, none is below it, and nothing is highlighted.
    float distance = Pi;
    for (const CoastSegment& segment : segments) {
        DrawSegment(map, segment, line);
        if (segment.convex)
            DrawSquare(map, PlaceGraphNode(segment, landLayer), 1,
                       segment.startCornerRecomputed ? recomputedNode : node);
        if (segment.chainStart) DrawSquare(map, segment.arc.start, 2, chainStart);
        if (segment.chainEnd) DrawSquare(map, segment.arc.end, 1, chainEnd);
        float toMouse = onMap ? segment.arc.DistanceToPoint(mouse) : Pi;
        if (toMouse < distance) {
            distance = toMouse;
            nearest = &segment;
        }
    }
    if (nearest) DrawSegment(map, *nearest, highlight);
}
