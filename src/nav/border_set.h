#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/geometry/vector_math.h"

class FileStruct;
class GpuBuffer;
struct MapStruct;
struct Region;

// A vertex of a triangulated border; three in a row are a triangle, and each of them knows all of it. Files hold them
// and the graphics card draws them as they are.
struct EdgeRecord {
    Vec2 support[6];  // 2c and 2c + 1: where the two outline edges at corner c lead to
    Vec2 corners[3];  // with 10 added to x when the corner is marked
    Vec2 own;         // the corner that this vertex is
};
static_assert(sizeof(EdgeRecord) == 80);

struct BorderPoint {
    Vec2 point;
    Vec2 inner;    // inside the territory
    Vec2 support;  // between the two
    bool coast = false;
    bool internal = false;  // the edge to the next point lies between two regions of one owner
};

// One outline of a territory: points in drawing order, or triangles.
struct BorderLine {
    std::vector<BorderPoint> Points;
    std::vector<Vec2> ExtraPoints;         // inside, for filling
    std::vector<BorderLine> EdgeLines[2];  // edges to be drawn, of triangulated lines
    bool Closed = false;
    float MinX = 0, MaxX = 0, MinY = 0, MaxY = 0;
    std::vector<int32_t> Indices;  // triangles of the vertices or the edge records
    std::vector<Vec2> Vertices;
    std::vector<EdgeRecord> Edges;  // in place of vertices
    // Edges shared with another line of the file: record (21 bits), its support pair (3 bits), line number (8 bits).
    std::vector<uint32_t> Marks;
    int32_t Number = -1;  // in the file that it came from

    bool IsPointList() const { return !Points.empty(); }
    // A point list's vertices: the support points, then the extra points.
    void BuildVertexArray();
    // Of a point list that was traced along cells.
    void RemoveCollinearPoints();
    void ComputeExtents();
    bool ContainsPoint(float x, float y, bool useExtents) const;
};

// A way for a name along the inside of a territory.
struct LabelPathPoint {
    float x, y, width;
};
struct LabelGlyph {
    int32_t codepoint;
    float x, y, angle;
};
struct LabelLayout {
    float glyphHeight;
    std::vector<LabelGlyph> glyphs;
};

// Triangles that lie together, in a buffer of a set.
struct EdgeRange {
    int first, count;
    float minX, maxX, minY, maxY;
};

// The outline of a region, of a player's territory or of a kind of terrain, in map coordinates. What crosses the date
// line stays in one piece, with x beyond 1.
struct BorderSet {
    uint8_t Kind = 0;  // 1 point lists, 2 and more triangles; 0 not known yet
    std::vector<BorderLine> Lines;
    float MinX = 2147483648.0f, MaxX = -2147483648.0f;

    // Made when the set is first drawn, dropped when its lines change.
    std::array<std::shared_ptr<GpuBuffer>, 3> VertexBuffers;
    std::array<std::shared_ptr<GpuBuffer>, 3> IndexBuffers;
    std::array<std::vector<EdgeRange>, 3> EdgeRanges;
    bool Marked = false;
    bool LabelDirty = true;
    std::vector<std::vector<LabelPathPoint>> LabelPaths;
    std::vector<LabelLayout> LabelLayouts;

    // Damaged files are fatal errors.
    void Read(FileStruct& file);
    void Write(FileStruct& file) const;
    uint8_t GetKind();
    void ReleaseBuffers();
    void ResetLabels();
    bool ContainsPoint(float x, float y, bool useExtents) const;
};

// Marks the edges that two regions of one owner share.
void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>& regions);
