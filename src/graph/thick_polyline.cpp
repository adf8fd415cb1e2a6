/*
 * Builds the triangles of a thick line from its points. BatchThickPolyline cleans the points,
 * LayOut turns them into nodes with a vector across the line, and these become either copies of a
 * pattern or a plain strip with wedges and round ends. A sharp turn is stored as two nodes at the
 * same distance, and the later steps look for such pairs to leave out the strip and fill the gap.
 * Edges are softened by an outer row of transparent vertices.
 */
#include "graph/thick_polyline.h"

#include <algorithm>
#include <cmath>

#include "graph/batch_mesh.h"
#include "graph/display.h"
#include "graph/lazy_image.h"

namespace {
// A point of the line with the direction across it, as long as half the line's width there.
struct Node {
    Vec2 at;
    Vec2 across;
    float distance;  // from the start along the line
};

float Length(Vec2 v) { return std::hypot(v.x, v.y); }

// Keeps only finite points more than a quarter of a pixel from the last one kept. LayOut divides
// by the length of each step, so no two neighbours may coincide; for closed lines that includes
// the last and the first.
std::vector<Vec2> WithoutDoubles(const std::vector<Vec2>& points, bool closed) {
    constexpr float Closest = 0.25f;
    std::vector<Vec2> result;
    for (Vec2 point : points)
        if (std::isfinite(point.x) && std::isfinite(point.y) &&
            (result.empty() || Length(point - result.back()) > Closest))
            result.push_back(point);
    if (closed && result.size() > 2 && Length(result.front() - result.back()) <= Closest) result.pop_back();
    return result;
}

std::vector<Node> LayOut(const std::vector<Vec2>& points, float half, bool closed) {
    size_t count = points.size();
    std::vector<Node> nodes;
    auto normal = [&](size_t from) {
        Vec2 step = points[(from + 1) % count] - points[from % count];
        float length = Length(step);
        // The step turned by a right angle: a line going right, (1, 0), has (0, 1) across it,
        // which is down on the screen.
        return Vec2{-step.y / length, step.x / length};
    };
    float distance = 0;
    // A closed line visits its first point again at the end, this time with the full length as its
    // distance, so that the closing piece is laid out like the others.
    for (size_t i = 0; i < count + (closed ? 1 : 0); i++) {
        bool hasBefore = closed || i > 0, hasAfter = closed || i + 1 < count;
        // An open end has one neighbour only and uses its direction twice, which makes the cosine
        // 1 and across exactly half long.
        Vec2 before = hasBefore ? normal(i + count - 1) : normal(i), after = hasAfter ? normal(i) : before;
        Vec2 at = points[i % count];
        if (!nodes.empty()) distance += Length(at - nodes.back().at);
        // Gentle turns meet on the bisector. At sharp ones a piece ends and the next begins, with a wedge between them.
        float cosine = before.x * after.x + before.y * after.y;
        if (cosine > 0.7f) {
            // Lengthened to half / cos(turn / 2), so that the pieces on both sides keep their
            // width. At a cosine of 0.8 and a half of 10 that is about 10.5; the limit of 0.7
            // keeps the excess below a tenth.
            nodes.push_back({at, (before + after) * (half / (1 + cosine)), distance});
        } else {
            nodes.push_back({at, before * half, distance});
            nodes.push_back({at, after * half, distance});
        }
    }
    return nodes;
}

// Comparing floats exactly works here because LayOut stores the very same value in both nodes of a
// turn.
bool IsSharpTurn(const Node& a, const Node& b) { return a.distance == b.distance; }

// The side of the turn on which there is a gap: 1 where `across` points, else -1.
float OuterSide(const Node& a, const Node& b) {
    // Going right and then down, across changes from (0, 1) to (-1, 0); the product is 1, so the
    // gap is on the -1 side, which is up.
    return a.across.x * b.across.y - a.across.y * b.across.x > 0 ? -1.f : 1.f;
}

void AddPlainWedge(const Node& a, const Node& b, float half, const Color& color) {
    float side = OuterSide(a, b), start = std::atan2(a.across.y * side, a.across.x * side);
    // The remainder picks the short way round: from 170 to -170 degrees is a turn of 20, not of
    // -340.
    float turn = std::remainder(std::atan2(b.across.y * side, b.across.x * side) - start, 2 * Pi);
    int steps = CountArcSegments(half, turn);
    // A centre and two vertices per ray; each step takes a triangle and a quad, 3 + 6 indices.
    BatchMesh mesh(1 + 2 * (steps + 1), steps * 9);
    int centre = mesh.Add(a.at.x, a.at.y, 0, color);
    for (int i = 0; i <= steps; i++) {
        float angle = start + turn * float(i) / float(steps), x = std::cos(angle), y = std::sin(angle);
        float inner = std::max(half - EdgeSoftness, 0.f), outer = half + EdgeSoftness;
        int rim = mesh.Add(a.at.x + x * inner, a.at.y + y * inner, 0, color);
        mesh.Add(a.at.x + x * outer, a.at.y + y * outer, 0, PaletteClear);
        // The first ray has none before it to join to.
        if (i == 0) continue;
        mesh.Triangle(centre, rim - 2, rim);
        // Each ray adds its solid vertex and then its soft one, so rim - 2 and rim - 1 are the
        // previous ray.
        mesh.Quad(rim - 2, rim - 1, rim + 1, rim);
    }
}

// Rows of vertices across the line, in halves of its width: soft, full, full, soft.
struct Rows {
    float offsets[4];

    explicit Rows(float half) {
        // Relative to half because they are multiplied by across, which is longer at gentle turns;
        // the soft edge stretches along with it. Very thin lines have no solid core, hence the
        // lower bound of 0.
        float full = std::max(half - EdgeSoftness, 0.f) / half, soft = (half + EdgeSoftness) / half;
        offsets[0] = -soft, offsets[1] = -full, offsets[2] = full, offsets[3] = soft;
    }
};

void AddPlainLine(const std::vector<Node>& nodes, float half, const Color& color) {
    int count = int(nodes.size());
    BatchMesh mesh(count * 4, (count - 1) * 18);
    const Rows rows(half);
    int first = 0;
    for (int i = 0; i < count; i++) {
        for (int j = 0; j < 4; j++) {
            Vec2 p = nodes[size_t(i)].at + nodes[size_t(i)].across * rows.offsets[j];
            int index = mesh.Add(p.x, p.y, 0, j == 1 || j == 2 ? color : PaletteClear);
            // The mesh need not start at index 0, so the other indices are counted from this one.
            if (i == 0 && j == 0) first = index;
        }
    }
    for (int i = 0; i + 1 < count; i++) {
        // Both nodes are at the same point; AddPlainWedge fills the gap there.
        if (IsSharpTurn(nodes[size_t(i)], nodes[size_t(i) + 1])) continue;
        for (int j = 0; j < 3; j++) {
            int a = first + i * 4 + j;
            mesh.Quad(a, a + 1, a + 5, a + 4);
        }
    }
}

// Each copy of the pattern is cut out by itself, so that it may lie anywhere in an atlas.
void AddPatternedLine(const std::vector<Node>& nodes, float half, const Color& color, const AtlasSprite& pattern,
                      ALLEGRO_BITMAP* bitmap, float patternLength, float offset) {
    SpriteRegion region = GetSpriteRegion(&pattern);
    // Half a texel inside, so that neighbours in the atlas don't shine through.
    float left = region.x + 0.5f, right = region.x + region.width - 0.5f;
    float top = region.y + 0.5f, bottom = region.y + region.height - 0.5f;
    const Rows rows(half);
    for (size_t i = 0; i + 1 < nodes.size(); i++) {
        const Node &a = nodes[i], &b = nodes[i + 1];
        if (IsSharpTurn(a, b)) {
            // Negative offsets carry the top of the pattern and positive ones the bottom, as in
            // the rows below. The wedge takes its colour from the middle of the pattern's length.
            float side = OuterSide(a, b), u = left + (right - left) * 0.5f, v = side < 0 ? top : bottom;
            Vec2 p = a.at + a.across * side, q = b.at + b.across * side;
            BatchMesh wedge(3, 3, bitmap);
            int centre = wedge.Add(a.at.x, a.at.y, 0, color, u, (top + bottom) / 2);
            wedge.Triangle(centre, wedge.Add(p.x, p.y, 0, color, u, v), wedge.Add(q.x, q.y, 0, color, u, v));
            continue;
        }
        float length = b.distance - a.distance;
        // Measured in patterns, so that seams fall on whole numbers. From distance 50 to 130 with
        // a length of 40 and no offset, this runs from 1.25 to 3.25 and needs 3 copies: to 2, to 3
        // and to 3.25.
        float start = a.distance / patternLength - offset, end = b.distance / patternLength - offset;
        int copies = int(std::floor(end)) - int(std::floor(start)) + 1;
        constexpr int MostCopies = 4096;
        // Bounds the size of the mesh. The line stops here, and pieces added earlier stay.
        if (copies > MostCopies) return;
        BatchMesh mesh(copies * 8, copies * 18, bitmap);
        for (float from = start; from < end;) {
            // The small addition lets a value that rounding left just below a whole number count
            // as the next copy instead of yielding a sliver.
            float whole = std::floor(from + 1e-4f), to = std::min(whole + 1, end);
            int first = 0;
            for (float along : {from, to}) {
                // Back from patterns to a share of this piece: in the example above the seam at 2
                // is 0.75 * 40 / 80 = 0.375 of the way.
                float t = std::clamp((along - start) * patternLength / length, 0.f, 1.f);
                Vec2 at = a.at * (1 - t) + b.at * t, across = a.across * (1 - t) + b.across * t;
                // Copies can't share vertices at a seam, where u is the right edge of one and the
                // left edge of the next.
                float u = left + (right - left) * std::clamp(along - whole, 0.f, 1.f);
                for (int row = 0; row < 4; row++) {
                    Vec2 p = at + across * rows.offsets[row];
                    int index =
                        mesh.Add(p.x, p.y, 0, row == 1 || row == 2 ? color : PaletteClear, u, row < 2 ? top : bottom);
                    if (along == from && row == 0) first = index;
                }
            }
            for (int row = 0; row < 3; row++) mesh.Quad(first + row, first + row + 1, first + row + 5, first + row + 4);
            // Ends the loop should rounding keep it from advancing.
            if (to <= from) break;
            from = to;
        }
    }
}

void MakePatternSmooth(const AtlasSprite& pattern) {
    int width, height;
    GetLazyImageSize(pattern.image, width, height);
    SpriteRegion region = GetSpriteRegion(&pattern);
    // Only if the pattern fills its whole image. In an atlas the smaller mipmap levels would blend
    // in the neighbours.
    if (region.width == float(width) && region.height == float(height)) MakeLazyImageMipmapped(pattern.image, true);
}

void AddRoundEnd(Vec2 at, Vec2 across, float half, const Color& color) {
    // Half a disc on the side to which `across`, turned left, points.
    float start = std::atan2(across.y, across.x);
    BatchEllipseSector(at.x, at.y, 0, half, half, start, Pi, color);
}

bool IsOffScreen(const std::vector<Vec2>& points, float half) {
    float minX = INFINITY, minY = INFINITY, maxX = -INFINITY, maxY = -INFINITY;
    for (Vec2 point : points) {
        minX = std::min(minX, point.x);
        minY = std::min(minY, point.y);
        maxX = std::max(maxX, point.x);
        maxY = std::max(maxY, point.y);
    }
    // Judged by the box around all points, so a line that merely passes around the screen is still
    // drawn.
    return maxX + half < 0 || maxY + half < 0 || minX - half > float(DisplaySize.width) ||
           minY - half > float(DisplaySize.height);
}
}  // namespace

void BatchThickPolyline(const std::vector<Vec2>& points, const Color& color, float width, float patternOffset,
                        float patternScale, const AtlasSprite* pattern, bool closed) {
    // Lines thinner than a pixel are drawn one pixel wide, while zero and negative widths draw
    // nothing.
    float half = std::max(width, 1.f) / 2;
    std::vector<Vec2> clean = WithoutDoubles(points, closed);
    if (clean.size() < 2 || width <= 0 || IsOffScreen(clean, half)) return;
    // With two points left, the way back would lie on the way there, so the line is treated as
    // open.
    closed = closed && clean.size() > 2;
    std::vector<Node> nodes = LayOut(clean, half, closed);
    // Patterns with a file of their own are drawn much smaller than they are.
    if (pattern && pattern->sourceX == 0 && pattern->sourceY == 0) MakePatternSmooth(*pattern);
    // If there is no bitmap, the line falls through to the plain one.
    if (ALLEGRO_BITMAP* bitmap = pattern ? GetLazyImageBitmap(pattern->image) : nullptr) {
        SpriteRegion region = GetSpriteRegion(pattern);
        float length = std::max(width, 1.f) * region.width / std::max(region.height, 1.f) * patternScale;
        if (length > 0) AddPatternedLine(nodes, half, color, *pattern, bitmap, length, patternOffset);
        return;
    }
    AddPlainLine(nodes, half, color);
    for (size_t i = 0; i + 1 < nodes.size(); i++)
        if (IsSharpTurn(nodes[i], nodes[i + 1])) AddPlainWedge(nodes[i], nodes[i + 1], half, color);
    if (closed || half < 1.5f) return;
    AddRoundEnd(nodes.front().at, nodes.front().across, half, color);
    // Turned round so that this half disc faces forwards: for a line going right the first end
    // sweeps from 90 degrees over the left side, this one from -90 over the right.
    AddRoundEnd(nodes.back().at, nodes.back().across * -1, half, color);
}
