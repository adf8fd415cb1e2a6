/*
 * Turns path graphs and border data into binary files and back. Writing puts the whole file
 * together in memory and saves it in one go; reading loads the whole file, then checks counts,
 * indexes and unit vectors as they are taken. The conditional file changes the land graph that the
 * vector map gave, so the vector map has to be read first. Fields carry no names or tags, so a
 * write function and its read function must keep to the same fields, order and sizes.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/parallel.h"
#include "nav/layer_graph.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"

namespace {

constexpr int ChartingRoutesText = 2348;

// The files name the segments near each cell of a coarse grid. The game has a finer index of its own; the lists are
// made for others that read the files.
constexpr int CellSize = 50;  // raster cells

// Both divisions round down: a raster 5000 wide gives 100 columns and 50 rows, one 2048 wide gives
// 40 and 20. ReadVectorMap repeats this arithmetic to know how many lists to skip, so the two have
// to change together.
struct SegmentCells {
    int columns, rows;
    std::vector<std::vector<int32_t>> segments;  // by column, then row

    SegmentCells(const std::vector<GridSegment>& list, int rasterWidth)
        : columns(rasterWidth / CellSize), rows(rasterWidth / 2 / CellSize), segments(size_t(columns) * rows) {
        // One and a half cell widths at the equator, as an angle: with 100 columns it is 1.5 * 2 *
        // Pi / 100, about 0.094 radians. A segment can thus stand in the lists of several cells.
        float reach = 1.5f * 2 * Pi * CellSize / rasterWidth;
        // A task writes to the lists of its own cells and nothing else, so no lock is needed.
        ParallelFor(0, segments.size(), 64, [&](size_t first, size_t end) {
            for (size_t cell = first; cell < end; cell++) {
                Vec3 centre = MapCoordsToVector(float(cell / rows) / columns, float(cell % rows) / rows);
                for (size_t i = 0; i < list.size(); i++)
                    if (list[i].arc.DistanceToPoint(centre) <= reach) segments[cell].push_back(int32_t(i));
            }
        });
    }
};

class Writer {
  public:
    // The type decides how many bytes go out, which is why callers cast sizes to int32_t: a bare
    // size_t would take 8 bytes on a 64-bit build and shift what follows.
    template <class T>
    void Put(const T& value) {
        Put(&value, 1);
    }
    // Copies the values as they lie in memory, so T has to be trivially copyable. A count of 0
    // adds nothing.
    template <class T>
    void Put(const T* values, size_t count) {
        const auto* first = reinterpret_cast<const uint8_t*>(values);
        bytes.insert(bytes.end(), first, first + count * sizeof(T));
    }
    void Save(const char* name) const {
        FileStruct file;
        CheckNameFromMap(name);
        file.Open(name, "wb", true);
        file.Write(bytes.data(), bytes.size());
        file.Close();
    }

  private:
    std::vector<uint8_t> bytes;
};

// Nothing of the file is taken for granted: whatever doesn't fit ends the load.
class Reader {
  public:
    // Keeps the pointer for the message in Fail, not a copy of the text, so the name has to
    // outlive the reader.
    explicit Reader(const char* fileName) : name(fileName) {
        FileStruct file;
        file.Open(name, "rb", true);
        bytes.resize(size_t(file.Size()));
        file.Read(bytes.data(), bytes.size());
    }
    template <class T>
    T Get() {
        T value;
        if (Left() < sizeof(T)) Fail();
        // Copied rather than cast, as the position may not be aligned for T.
        std::memcpy(&value, &bytes[position], sizeof(T));
        position += sizeof(T);
        return value;
    }
    // A number of things that take at least so many bytes each.
    size_t GetCount(size_t bytesEach) {
        int32_t count = Get<int32_t>();
        // Dividing what is left avoids an overflow in count * bytesEach: with 100 bytes left and 8
        // for each thing, 12 pass and 13 fail. Callers may thus size a vector by the result before
        // they read its contents.
        if (count < 0 || size_t(count) > Left() / bytesEach) Fail();
        return size_t(count);
    }
    int32_t GetIndex(size_t limit) {
        int32_t index = Get<int32_t>();
        if (index < 0 || size_t(index) >= limit) Fail();
        return index;
    }
    Vec3 GetUnitVector() {
        Vec3 vector = Get<Vec3>();
        // Put as a negation so that NaN, for which the comparison is false, fails too.
        if (!(std::fabs(LengthVec3(vector) - 1) < 0.01f)) Fail();
        return vector;
    }
    void Skip(size_t count) {
        if (Left() < count) Fail();
        position += count;
    }
    [[noreturn]] void Fail() const { FatalError("Damaged path graph in %s\n", name); }

  private:
    // Can't wrap below zero, since Get and Skip compare with it before they move the position.
    size_t Left() const { return bytes.size() - position; }
    const char* name;
    std::vector<uint8_t> bytes;
    size_t position = 0;
};

// Blocks of edges, each with the number of its node, in any order.
template <class ReadEdge>
void ReadEdges(Reader& reader, size_t nodeCount, std::vector<int>& firstEdge, std::vector<CPEdge>& edges,
               ReadEdge&& readRest) {
    // Grouped by node before they are joined, since a node's edges have to lie side by side. A
    // second block for the same node adds to its list.
    std::vector<std::vector<CPEdge>> byNode(nodeCount);
    for (size_t i = 0; i < nodeCount; i++) {
        std::vector<CPEdge>& list = byNode[reader.GetIndex(nodeCount)];
        for (size_t left = reader.GetCount(8); left > 0; left--) {
            CPEdge edge{reader.GetIndex(nodeCount), reader.Get<float>()};
            if (!(edge.cost >= 0)) reader.Fail();
            // Takes what this kind of file stores after the cost. It has to consume exactly that,
            // or the next edge is read from the wrong place.
            readRest(edge);
            list.push_back(edge);
        }
    }
    firstEdge.clear();
    edges.clear();
    for (const std::vector<CPEdge>& list : byNode) {
        // Where the node's edges begin: lists of 2, 0 and 3 edges give 0, 2, 2 and, with the total
        // at the end, 5.
        firstEdge.push_back(int(edges.size()));
        edges.insert(edges.end(), list.begin(), list.end());
    }
    firstEdge.push_back(int(edges.size()));
}

}  // namespace

// ---- The vector map ----

void WriteVectorMap(const CPGraph& graph, const char* name) {
    Writer out;
    out.Put<int32_t>(0);  // version
    out.Put<int32_t>(graph.rasterWidth);
    out.Put<int32_t>(graph.rasterWidth / 2);
    const std::vector<GridSegment>& segments = graph.coast.Segments();
    out.Put(int32_t(segments.size()));
    for (const GridSegment& segment : segments) {
        out.Put(segment.arc.start);
        out.Put(segment.arc.end);
    }
    // The loop binds a member of the temporary, which keeps the whole SegmentCells alive until the
    // loop ends.
    for (const auto& cell : SegmentCells(segments, graph.rasterWidth).segments) {
        out.Put(int32_t(cell.size()));
        out.Put(cell.data(), cell.size());
    }
    out.Put(int32_t(graph.nodes.size()));
    out.Put(graph.nodes.data(), graph.nodes.size());
    for (size_t node = 0; node < graph.nodes.size(); node++) {
        int first = graph.firstEdge[node], end = graph.firstEdge[node + 1];
        out.Put(int32_t(node));
        out.Put(int32_t(end - first));
        for (int i = first; i < end; i++) {
            out.Put(graph.edges[i].target);
            out.Put(graph.edges[i].cost);
        }
    }
    out.Save(name);
}

std::shared_ptr<CPGraph> ReadVectorMap(const char* name, int layer) {
    Reader in(name);
    if (in.Get<int32_t>() != 0) FatalError("V0 ownership and water maps are not supported anymore! Re-generate them.");
    auto graph = std::make_shared<CPGraph>();
    graph->layer = layer;
    graph->rasterWidth = in.Get<int32_t>();
    int32_t height = in.Get<int32_t>();
    if (graph->rasterWidth < 2 || graph->rasterWidth > FixedMapSize || height != graph->rasterWidth / 2) in.Fail();

    std::vector<GridSegment> segments(in.GetCount(sizeof(Vec3) * 2));
    for (GridSegment& segment : segments) {
        // Read in a statement of its own, because the order in which function arguments are
        // evaluated is not fixed.
        Vec3 start = in.GetUnitVector();
        segment.arc.Set(start, in.GetUnitVector());
    }
    for (int cell = graph->rasterWidth / CellSize * (height / CellSize); cell > 0; cell--) in.Skip(in.GetCount(4) * 4);
    graph->coast = SegmentGrid(std::move(segments));

    graph->nodes.resize(in.GetCount(sizeof(Vec3)));
    for (Vec3& node : graph->nodes) node = in.GetUnitVector();
    graph->commonNodes = graph->nodes.size();
    ReadEdges(in, graph->nodes.size(), graph->firstEdge, graph->edges, [](CPEdge&) {});
    return graph;
}

void LoadLayerVectorMap(MapStruct& map, int layer, const char* name) {
    ShowLoadingProgress(FormatText(GetUIString(ChartingRoutesText), 0).c_str());
    map.CPGraphSlots[layer] = ReadVectorMap(name, layer);
}

// ---- The conditional water map ----

void WriteConditionalFile(const ConditionalGraph& graph, int rasterWidth, const char* name) {
    Writer out;
    out.Put<int32_t>(0);
    out.Put(int32_t(graph.borders.size()));
    std::vector<GridSegment> segments(graph.borders.size());
    for (size_t i = 0; i < segments.size(); i++) segments[i].arc.Set(graph.borders[i].start, graph.borders[i].end);
    SegmentCells cells(segments, rasterWidth);
    // Turns the lists around, from the segments of a cell to the cells of a segment. With 50 rows,
    // cell 153 becomes column 3, row 3.
    std::vector<std::vector<std::array<int16_t, 2>>> cellsOf(segments.size());
    for (size_t cell = 0; cell < cells.segments.size(); cell++)
        for (int32_t segment : cells.segments[cell])
            cellsOf[segment].push_back({int16_t(cell / cells.rows), int16_t(cell % cells.rows)});
    for (size_t i = 0; i < segments.size(); i++) {
        out.Put(graph.borders[i]);
        out.Put(int32_t(cellsOf[i].size()));
        out.Put(cellsOf[i].data(), cellsOf[i].size());
    }
    out.Put(graph.commonNodes);
    // The total counts the common nodes too, though just the conditional ones follow.
    out.Put(int32_t(graph.commonNodes + graph.nodes.size()));
    for (size_t i = 0; i < graph.nodes.size(); i++) {
        out.Put(graph.nodes[i]);
        out.Put(graph.ownerRecords[i]);
    }
    // Compared as node + 1 so that an empty firstEdge gives no blocks; size() - 1 would wrap
    // around.
    for (size_t node = 0; node + 1 < graph.firstEdge.size(); node++) {
        out.Put(int32_t(node));
        out.Put(int32_t(graph.firstEdge[node + 1] - graph.firstEdge[node]));
        for (int i = graph.firstEdge[node]; i < graph.firstEdge[node + 1]; i++) {
            const CPEdge& edge = graph.edges[i];
            out.Put(edge.target);
            out.Put(edge.cost);
            out.Put(edge.regionCount);
            out.Put(graph.edgeRegions.data() + edge.firstRegion, edge.regionCount);
        }
    }
    for (const auto& row : graph.adjacency) out.Put(row);
    out.Save(name);
}

// Changes the map's land graph in place and takes no lock, so nothing may search it meanwhile.
// Without a land graph a temporary one takes the data and is dropped at the end; what stays is the
// adjacency.
void ReadConditionalFile(MapStruct& map, const char* name) {
    std::shared_ptr<CPGraph> graph = map.CPGraphSlots[LandLayer];
    Reader in(name);
    // A map may have no ways over land; who touches whom still counts.
    if (!graph) graph = std::make_shared<CPGraph>();
    in.Get<int32_t>();
    std::vector<GridSegment> segments(in.GetCount(sizeof(ConditionalGraph::Border) + 4));
    graph->borders.resize(segments.size());
    for (size_t i = 0; i < segments.size(); i++) {
        Vec3 start = in.GetUnitVector();
        segments[i].arc.Set(start, in.GetUnitVector());
        graph->borders[i] = in.Get<RegionBorder>();
        in.Skip(in.GetCount(4) * 4);
    }
    graph->borderSegments = SegmentGrid(std::move(segments));

    // With 500 nodes loaded, 480 common and 520 in total, the last 20 nodes go and 40 conditional
    // ones get the numbers 480 to 519.
    int32_t common = in.Get<int32_t>();
    if (common < 1) common = 0;
    if (size_t(common) > graph->nodes.size()) in.Fail();
    graph->nodes.resize(common);
    graph->commonNodes = common;
    int32_t total = in.Get<int32_t>();
    if (total < common) in.Fail();
    graph->ownerRecords.clear();
    for (int32_t i = common; i < total; i++) {
        graph->nodes.push_back(in.GetUnitVector());
        graph->ownerRecords.push_back(in.Get<CPOwnerRecord>());
    }
    graph->edgeRegions.clear();
    ReadEdges(in, graph->nodes.size(), graph->firstEdge, graph->edges, [&](CPEdge& edge) {
        // Stays right when ReadEdges regroups the edges, because edgeRegions itself keeps the
        // order of the file.
        edge.firstRegion = int32_t(graph->edgeRegions.size());
        edge.regionCount = int32_t(in.GetCount(2));
        for (int32_t i = 0; i < edge.regionCount; i++) graph->edgeRegions.push_back(in.Get<int16_t>());
    });
    for (auto& row : map.RegionAdjacency) row = in.Get<std::array<uint8_t, MaxRegions>>();
    // RefreshGraphOwnership passes over graphs without this mark.
    graph->hasTerritory = true;
}
