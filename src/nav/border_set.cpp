/*
 * Reads, writes and queries borders, whose lines hold either points or ready triangles.
 * BorderReader takes version 1 of the file, with points, and versions 2 and 3, with triangles, and
 * checks counts and indices before they are used; Write puts out version 3. Hit tests run on the
 * triangles, so a point list needs BuildVertexArray first, and they rely on extents that have to
 * be computed again after a change. MatchInternalBorderEdges works across regions and marks the
 * edges that two of the same owner share.
 */
#include "nav/border_set.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/files/file.h"
#include "graph/geometry2d.h"
#include "state/map/region.h"

namespace {

// Reads numbers of a border file; whatever can't be right ends the load.
class BorderReader {
  public:
    explicit BorderReader(FileStruct& file) : file(file) {}

    // In version 1 the first number is the count of lines; a -1 in its place announces a version
    // byte and then the count.
    void ReadSet(BorderSet& set) {
        int32_t lines = Value<int32_t>();
        uint8_t version = 1;
        if (lines == -1) {
            version = Value<uint8_t>();
            lines = Value<int32_t>();
        }
        if (version < 1 || version > 3) Fail();
        set.Kind = version;
        ReadLines(set.Lines, lines, version, 0);
    }

  private:
    [[noreturn]] void Fail() { FatalError("Damaged border file %s\n", file.Name().c_str()); }

    template <class T>
    T Value() {
        T value;
        file.Read(&value, sizeof value);
        return value;
    }

    // Refuses more items than the rest of the file can hold.
    size_t Check(int32_t count, size_t itemSize) {
        if (count < 0 || static_cast<int64_t>(count * itemSize) > file.Size() - file.Tell()) Fail();
        return count;
    }

    // Items are read as they lie in memory, so the layout of T is part of the format.
    template <class T>
    void ReadArray(std::vector<T>& items, int32_t count) {
        items.resize(Check(count, sizeof(T)));
        file.Read(items.data(), items.size() * sizeof(T));
    }

    void ReadLines(std::vector<BorderLine>& lines, int32_t count, uint8_t version, int depth) {
        // A line of version 2 or 3 takes at least 9 bytes, two counts and a flag, so 1000 lines
        // need 9000 bytes left. The depth limit keeps a damaged file from nesting lines without
        // end.
        constexpr int deepest = 4, smallestLine = 9;
        if (depth > deepest) Fail();
        lines.resize(Check(count, smallestLine));
        for (BorderLine& line : lines) {
            if (version == 1)
                ReadPointLine(line);
            else
                ReadTriangles(line, version, depth);
            line.ComputeExtents();
        }
    }

    void ReadPointLine(BorderLine& line) {
        int32_t points = Value<int32_t>(), extraPoints = Value<int32_t>(), indices = Value<int32_t>();
        line.Closed = Value<uint8_t>();
        // A point takes 17 bytes, two Vec2 of 8 and the coast byte; support is not stored.
        line.Points.resize(Check(points, 17));
        for (BorderPoint& point : line.Points) {
            point.point = Value<Vec2>();
            point.inner = Value<Vec2>();
            point.support = LerpVec2(point.point, point.inner, 0.2f);
            point.coast = Value<uint8_t>();
        }
        ReadArray(line.ExtraPoints, extraPoints);
        ReadArray(line.Indices, indices);
        // Indices count through the points first and then the extra points, the order in which
        // BuildVertexArray lays them out.
        CheckIndices(line, line.Points.size() + line.ExtraPoints.size());
    }

    void ReadTriangles(BorderLine& line, uint8_t version, int depth) {
        int32_t indices = Value<int32_t>(), vertices = Value<int32_t>();
        bool hasEdges = Value<uint8_t>();
        ReadArray(line.Indices, indices);
        if (hasEdges)
            ReadArray(line.Edges, vertices);
        else
            ReadArray(line.Vertices, vertices);
        CheckIndices(line, vertices);
        if (hasEdges) {
            // A mark holds the vertex in its low 21 bits and the support pair in the next 3:
            // 0x400003 is vertex 3, pair 2. A record has six support points, so pairs end at 5.
            ReadArray(line.Marks, Value<int32_t>());
            for (uint32_t mark : line.Marks)
                if ((mark & 0x1FFFFF) >= line.Edges.size() || (mark >> 21 & 7) > 5) Fail();
        }
        // A line draws two lists of edges; further ones are read over.
        int32_t lists = version == 3 ? Value<int32_t>() : 1;
        Check(lists, 4);
        for (int32_t i = 0; i < lists; i++) {
            std::vector<BorderLine> dropped;
            ReadLines(i < 2 ? line.EdgeLines[i] : dropped, Value<int32_t>(), version, depth + 1);
        }
    }

    void CheckIndices(const BorderLine& line, size_t vertices) {
        for (int32_t index : line.Indices)
            if (index < 0 || static_cast<size_t>(index) >= vertices) Fail();
    }

    FileStruct& file;
};

template <class T>
void WriteValue(FileStruct& file, T value) {
    file.Write(&value, sizeof value);
}

template <class T>
void WriteArray(FileStruct& file, const std::vector<T>& items) {
    file.Write(items.data(), items.size() * sizeof(T));
}

// Has to match ReadTriangles field for field, as it does for version 3.
void WriteLines(FileStruct& file, const std::vector<BorderLine>& lines) {
    WriteValue(file, static_cast<int32_t>(lines.size()));
    for (const BorderLine& line : lines) {
        bool hasEdges = !line.Edges.empty();
        WriteValue(file, static_cast<int32_t>(line.Indices.size()));
        WriteValue(file, static_cast<int32_t>(hasEdges ? line.Edges.size() : line.Vertices.size()));
        WriteValue(file, static_cast<uint8_t>(hasEdges));
        WriteArray(file, line.Indices);
        if (hasEdges) {
            WriteArray(file, line.Edges);
            WriteValue(file, static_cast<int32_t>(line.Marks.size()));
            WriteArray(file, line.Marks);
        } else {
            WriteArray(file, line.Vertices);
        }
        WriteValue<int32_t>(file, 2);
        for (const std::vector<BorderLine>& edges : line.EdgeLines) WriteLines(file, edges);
    }
}

}  // namespace

void BorderLine::BuildVertexArray() {
    if (!IsPointList()) return;
    Vertices.clear();
    for (const BorderPoint& point : Points) Vertices.push_back(point.support);
    Vertices.insert(Vertices.end(), ExtraPoints.begin(), ExtraPoints.end());
    ComputeExtents();
}

// The first point stays, and so does the last of an open line. The limit is on the cross product,
// so very short steps count as straight even if they bend: (0.001, 0) and (0.002, 0.0005) give
// 5e-7. Indices are not renumbered, so use it before triangles are made.
void BorderLine::RemoveCollinearPoints() {
    constexpr float Straight = 1e-6f;
    std::vector<BorderPoint> kept;
    for (size_t i = 0; i < Points.size(); i++) {
        bool last = i + 1 == Points.size();
        if (!kept.empty() && (!last || Closed)) {
            Vec2 before = kept.back().point, here = Points[i].point, next = Points[last ? 0 : i + 1].point;
            Vec2 a = here - before, b = next - before;
            if (std::fabs(a.x * b.y - b.x * a.y) <= Straight) continue;
        }
        kept.push_back(Points[i]);
    }
    Points = std::move(kept);
}

void BorderLine::ComputeExtents() {
    bool first = true;
    auto widen = [&](Vec2 point) {
        MinX = first ? point.x : std::min(MinX, point.x);
        MaxX = first ? point.x : std::max(MaxX, point.x);
        MinY = first ? point.y : std::min(MinY, point.y);
        MaxY = first ? point.y : std::max(MaxY, point.y);
        first = false;
    };
    for (const BorderPoint& point : Points) widen(point.point);
    // Points alone decide if there are any, otherwise the triangles do. An empty line keeps its
    // old extents.
    if (!first) return;
    for (const EdgeRecord& edge : Edges) widen(edge.own);
    for (const Vec2& vertex : Vertices) widen(vertex);
}

// MaxX matters even without useExtents: with MaxX at 1.1, an x of 0.05 is tried as 1.05 first.
bool BorderLine::ContainsPoint(float x, float y, bool useExtents) const {
    // A territory across the date line goes on beyond x 1.
    if (x < MaxX - 1 && ContainsPoint(x + 1, y, useExtents)) return true;
    if (useExtents && (x < MinX || x > MaxX || y < MinY || y > MaxY)) return false;
    auto contains = [&](Vec2 a, Vec2 b, Vec2 c) { return PointInTriangle(a.x, a.y, b.x, b.y, c.x, c.y, x, y); };
    // Edges hold three records per triangle, without indices, and are passed in backward order,
    // unlike Vertices.
    for (size_t i = 0; i + 2 < Edges.size(); i += 3)
        if (contains(Edges[i + 2].own, Edges[i + 1].own, Edges[i].own)) return true;
    if (!Edges.empty() || Vertices.empty()) return false;
    for (size_t i = 0; i + 2 < Indices.size(); i += 3)
        if (contains(Vertices[Indices[i]], Vertices[Indices[i + 1]], Vertices[Indices[i + 2]])) return true;
    return false;
}

void BorderSet::Read(FileStruct& file) {
    *this = BorderSet();
    BorderReader(file).ReadSet(*this);
    for (const BorderLine& line : Lines) {
        MinX = std::min(MinX, line.MinX);
        MaxX = std::max(MaxX, line.MaxX);
    }
}

// Points are not written, so a point list must have been through BuildVertexArray; otherwise its
// indices would be refused when read back.
void BorderSet::Write(FileStruct& file) const {
    WriteValue<int32_t>(file, -1);
    WriteValue<uint8_t>(file, 3);
    WriteLines(file, Lines);
}

uint8_t BorderSet::GetKind() {
    // 0 stands for not known yet. The first line speaks for the whole set, an empty set counts as
    // 1, and the answer is kept.
    if (Kind == 0) Kind = Lines.empty() || Lines.front().IsPointList() ? 1 : 2;
    return Kind;
}

void BorderSet::ReleaseBuffers() {
    VertexBuffers = {};
    IndexBuffers = {};
    EdgeRanges = {};
    Marked = false;
}

void BorderSet::ResetLabels() {
    LabelDirty = true;
    LabelPaths.clear();
    LabelLayouts.clear();
}

bool BorderSet::ContainsPoint(float x, float y, bool useExtents) const {
    return std::ranges::any_of(Lines, [&](const BorderLine& line) { return line.ContainsPoint(x, y, useExtents); });
}

// Sorted by the x of their middles, edges that coincide lie close together, so each is compared
// only with those shortly after it. Direction doesn't matter, as two regions may walk a shared
// edge opposite ways. An edge is paired once at most.
void MatchInternalBorderEdges(const std::vector<std::unique_ptr<Region>>& regions) {
    struct Edge {
        int owner;
        BorderPoint* start;
        Vec2 from, to;
        float MiddleX() const { return (from.x + to.x) / 2; }
    };
    std::vector<Edge> edges;
    for (const auto& region : regions) {
        if (!region->Borders) continue;
        region->Borders->ReleaseBuffers();
        for (BorderLine& line : region->Borders->Lines)
            for (size_t i = 0; i < line.Points.size(); i++) {
                BorderPoint& point = line.Points[i];
                point.internal = false;
                // The pointers into Points stay valid because no list changes its size here.
                // Regions without an owner only have their marks cleared.
                if (region->IsOwned())
                    edges.push_back(
                        {region->Owner, &point, point.point, line.Points[(i + 1) % line.Points.size()].point});
            }
    }
    constexpr float Tolerance = 1e-5f;
    auto equal = [](Vec2 a, Vec2 b) { return std::fabs(a.x - b.x) < Tolerance && std::fabs(a.y - b.y) < Tolerance; };
    std::ranges::sort(edges, {}, &Edge::MiddleX);
    for (size_t i = 0; i < edges.size(); i++)
        for (size_t j = i + 1; j < edges.size() && !edges[i].start->internal; j++) {
            const Edge &a = edges[i], &b = edges[j];
            // If both ends differ by less than the tolerance, so do the middles, and no match can
            // lie beyond this point.
            if (b.MiddleX() - a.MiddleX() > Tolerance) break;
            if (a.owner != b.owner || b.start->internal) continue;
            if ((equal(a.from, b.from) && equal(a.to, b.to)) || (equal(a.from, b.to) && equal(a.to, b.from)))
                a.start->internal = b.start->internal = true;
        }
}
