/*
 * Reads outlines from SVG files, either as closed border lines for the editor or as arcs for
 * making movement layers. Both ways share the parsing and the walk over the curves, and both use
 * the sign of the enclosed area to give the outlines a uniform direction. The editor's state keeps
 * up to two border sets with their save names.
 */
#include "world/outlines.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/text/parser.h"
#include "graph/svg.h"
#include "nav/border_set.h"
#include "state/map/terrain_type_map.h"
#include "world/outline_editor.h"

OutlineEditor MapOutlineEditor;

static SvgImage ParseOutlines(const char* name, float& mapWidth) {
    std::optional<SvgImage> image = ParseSvgFile(name);
    if (!image) FatalError("File not found: %s\n", name);
    constexpr size_t MostPaths = 50'000;  // each is compared with all others
    size_t paths = 0;
    for (const SvgShape& shape : image->shapes) paths += shape.paths.size();
    if (paths > MostPaths) FatalError("%s has more than %d outlines\n", name, int(MostPaths));
    // A width of zero or less is filled in for the caller as twice the picture's height; a
    // positive one is kept.
    if (mapWidth <= 0) mapWidth = image->height * 2;
    return std::move(*image);
}

// Calls visit(start, end) for each curve that leads somewhere.
template <class Visit>
static void VisitCurves(const SvgPath& path, float scaleX, float scaleY, Visit&& visit) {
    // Neighbouring curves share an end point, so seven points make two curves, starting at 0 and
    // 3. The two control points between the ends are passed over.
    for (size_t i = 0; i + 3 < path.points.size(); i += 3) {
        Vec2 start{path.points[i].x * scaleX, path.points[i].y * scaleY};
        Vec2 end{path.points[i + 3].x * scaleX, path.points[i + 3].y * scaleY};
        // Skipping curves without length also protects LoadSvgArcPolygons, which divides by the
        // distance between the ends.
        if (std::fabs(start.x - end.x) > 1e-5f || std::fabs(start.y - end.y) > 1e-5f) visit(start, end);
    }
}

bool IsSvgPathPositive(const SvgPath& path) {
    float sum = 0;
    for (size_t i = 0; i + 3 < path.points.size(); i += 3) {
        const SvgPoint &start = path.points[i], &end = path.points[i + 3];
        // Adds up twice the signed area under the edges. The square (0,0), (0,1), (1,1), (1,0) and
        // back gives 0 + 2 + 0 + 0, which is positive; walked the other way it gives -2.
        sum += (start.y + end.y) * (end.x - start.x);
    }
    return sum > 0;
}

std::shared_ptr<BorderSet> LoadSvgBorderSet(const char* name, bool normalise, float& width, float& mapWidth,
                                            float& mapHeight) {
    SvgImage image = ParseOutlines(name, mapWidth);
    width = image.width;
    mapHeight = image.height;
    auto borders = std::make_shared<BorderSet>();
    for (const SvgShape& shape : image.shapes)
        for (const SvgPath& path : shape.paths) {
            BorderLine line;
            line.Closed = true;
            line.Number = 0;
            VisitCurves(path, normalise ? 1 / mapWidth : 1, normalise ? 1 / mapHeight : 1, [&](Vec2 start, Vec2) {
                // The start is enough, because the line is closed and each end is the next curve's
                // start.
                line.Points.push_back({start, {}, {}});
            });
            if (line.Points.empty()) continue;
            if (!IsSvgPathPositive(path)) std::ranges::reverse(line.Points);
            borders->Lines.push_back(std::move(line));
        }
    return borders;
}

std::vector<ArcOutline> LoadSvgArcPolygons(const char* name, bool normalise, float& mapWidth) {
    SvgImage image = ParseOutlines(name, mapWidth);
    std::vector<ArcOutline> outlines;
    for (const SvgShape& shape : image.shapes)
        for (const SvgPath& path : shape.paths) {
            // Counts the paths of the same shape whose bounding box encloses this one. An odd
            // count makes a hole: a lake in a continent has 1, an island in that lake 2. Holes run
            // opposite to the outlines around them.
            auto around = std::ranges::count_if(shape.paths, [&](const SvgPath& other) {
                return &other != &path && other.minX <= path.minX && other.minY <= path.minY &&
                       other.maxX >= path.maxX && other.maxY >= path.maxY;
            });
            bool hole = around % 2 == 1, forward = IsSvgPathPositive(path) != hole;
            ArcOutline outline;
            VisitCurves(path, normalise ? 1 / mapWidth : 1, normalise ? 1 / image.height : 1,
                        [&](Vec2 start, Vec2 end) {
                            // A unit vector at right angles to the chord, used at both ends: from
                            // (0,0) to (3,4) it is (-0.8, 0.6). Walking backwards swaps the ends,
                            // so it must be negated as well.
                            Vec2 heading{start.y - end.y, end.x - start.x};
                            heading = heading * (1 / std::hypot(heading.x, heading.y));
                            if (!forward) {
                                std::swap(start, end);
                                heading = heading * -1;
                            }
                            ExtendedArc& arc = outline.emplace_back();
                            arc.SetStartWithHeading(start.x, start.y, heading.x, heading.y);
                            arc.SetEndWithHeading(end.x, end.y, heading.x, heading.y);
                        });
            // The arcs were turned one by one but still stand in the old order; reversing them
            // lets each end meet the next start again.
            if (!forward) std::ranges::reverse(outline);
            outlines.push_back(std::move(outline));
        }
    std::ranges::reverse(outlines);
    return outlines;
}

void OutlineEditor::Open(const char* svg, int size, const char* saveName) {
    MapWidth = static_cast<float>(size);
    // MapWidth must be set first, since loading scales by it and replaces it if it isn't positive.
    First = LoadSvgBorderSet(svg, true, Width, MapWidth, MapHeight);
    FirstSaveName = saveName;
    Second = nullptr;
    MaskLayer = 3;
}

void OutlineEditor::OpenSecond(const char* svg, const char* saveName) {
    // Loads into local copies, so the measures taken from the first picture stay as they are.
    float width, mapWidth = MapWidth, mapHeight;
    Second = LoadSvgBorderSet(svg, true, width, mapWidth, mapHeight);
    SecondSaveName = saveName;
}

void OutlineEditor::ReadMaskLayer(Parser& parser) {
    // An unknown word is skipped and leaves the mask layer unchanged.
    if (parser.MatchEitherKeyword("WaterMap", "Water"))
        MaskLayer = 0;
    else if (parser.MatchEitherKeyword("WaterMapLand", "WaterLand"))
        MaskLayer = 1;
    else if (parser.MatchEitherKeyword("WaterMapNoIce", "WaterNoIce"))
        MaskLayer = 2;
    else
        parser.SkipWord();
}
