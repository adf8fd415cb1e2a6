/*
 * Draws borders, glows and filled territories through shaders that place map coordinates on the
 * flat map, the terrain or the globe. A set's geometry is turned into GPU buffers on first use and
 * kept: slot 0 for outlines, 1 for the wider glow, 2 for fills. Triangles are sorted so that
 * neighbours form ranges, and only ranges in view are drawn, once for each copy of a map that
 * wraps. In each drawing the buffer comes first, then the shader with its uniforms, then the draw
 * calls, since uniforms go to the shader in use.
 */
#include "render/border_drawing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/shader.h"
#include "nav/border_edges.h"
#include "nav/border_set.h"
#include "render/border_strips.h"
#include "render/kept_layer.h"
#include "render/map_cells.h"
#include "render/scene.h"
#include "render/visible_area.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"

float SupportPointMultiplier = 1;
float BatchShiftX = 0;

namespace {

// The glow reaches 160/8192, some 53 times as far as the line.
constexpr float LineDistance = 3.0f / 8192, GlowDistance = 5.0f / 256;

// Behind the record stands which of its pairs lead along another territory, a bit each.
struct EdgeVertex {
    // Has to stay first: the vertex declaration reads the record from byte 0 and the foreign bits
    // at byte 80, right behind it.
    EdgeRecord record;
    float foreign = 0;
};

struct BorderGraphics {
    ALLEGRO_VERTEX_DECL *strips, *plain, *edges;
    Shader *fill, *lines, *dimmable, *glow, *splitStrips, *splitFill;
};

void CreateBorderEdgeShaders(BorderGraphics& made) {
    const ALLEGRO_VERTEX_ELEMENT plain[] = {{ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_2, 0}, {0, 0, 0}};
    // Bytes 48 to 63 are read twice, as the position and in full as attribute 3, because a
    // position cannot carry four numbers. The 48 bytes ahead of them go into three attributes of
    // four floats. Any change to EdgeRecord or EdgeVertex has to be repeated in these offsets.
    const ALLEGRO_VERTEX_ELEMENT edges[] = {{ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_2, 48},
                                            {ALLEGRO_PRIM_USER_ATTR + 3, ALLEGRO_PRIM_FLOAT_4, 48},
                                            {ALLEGRO_PRIM_COLOR_ATTR, 0, 64},
                                            {ALLEGRO_PRIM_USER_ATTR, ALLEGRO_PRIM_FLOAT_4, 0},
                                            {ALLEGRO_PRIM_USER_ATTR + 1, ALLEGRO_PRIM_FLOAT_4, 16},
                                            {ALLEGRO_PRIM_USER_ATTR + 2, ALLEGRO_PRIM_FLOAT_4, 32},
                                            {ALLEGRO_PRIM_USER_ATTR + 4, ALLEGRO_PRIM_FLOAT_1, 80},
                                            {0, 0, 0}};
    made.plain = al_create_vertex_decl(plain, sizeof(Vec2));
    made.edges = al_create_vertex_decl(edges, sizeof(EdgeVertex));
    made.lines = CreateShader("border_edges", "ext_vertex_border_edges");
    made.dimmable = CreateShader("border_edges_dimmable", "ext_vertex_border_edges_dimmable");
    made.glow = CreateShader("border_edges_dimmable_simple", "ext_vertex_border_edges_dimmable");
    // The two split shaders share their first name and differ in the second, as one takes edge
    // records and the other bare positions.
    made.splitStrips = CreateShader("border_edges_split", "ext_vertex_border_edges_plain");
    made.splitFill = CreateShader("border_edges_split", "ext_vertex_border_edges_split");
}

// Made when first needed; displays come and go, these stay.
const BorderGraphics& Graphics() {
    static const BorderGraphics graphics = [] {
        BorderGraphics made;
        // A position has at most three numbers; all four go to the shader as an attribute of its own.
        const ALLEGRO_VERTEX_ELEMENT strips[] = {{ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_2, 0},
                                                 {ALLEGRO_PRIM_USER_ATTR, ALLEGRO_PRIM_FLOAT_4, 0},
                                                 {ALLEGRO_PRIM_COLOR_ATTR, 0, 16},
                                                 {0, 0, 0}};
        made.strips = al_create_vertex_decl(strips, sizeof(StripVertex));
        made.fill = CreateShader("simple_border", "ext_vertex_border");
        CreateBorderEdgeShaders(made);
        return made;
    }();
    return graphics;
}

template <class T>
std::shared_ptr<GpuBuffer> FillBuffer(std::shared_ptr<GpuBuffer> buffer, const std::vector<T>& items) {
    // When the lock fails the buffer is returned unfilled. It must have been made for at least as
    // many items as the list holds.
    if (void* memory = buffer->Lock(0, int(items.size()))) {
        memcpy(memory, items.data(), items.size() * sizeof(T));
        buffer->Unlock();
    }
    return buffer;
}

// Calls draw() for each copy of the map.
template <class Draw>
void DrawCopies(const MapStruct& map, bool wrap, Draw&& draw) {
    // The unshifted copy stands first, so that a count of 1 leaves just that one when the map does
    // not wrap.
    float shifts[] = {0, -map.FlatMapWidth, map.FlatMapWidth};
    for (float shift : std::span(shifts, wrap ? 3 : 1)) {
        SetShaderUniform("MapShiftX", shift);
        draw(shift);
    }
}

// Whether the map is so small that the plainer, wider strip of the second list does for outline and glow at once. Only
// shaders that take a "BandColor" can draw that.
bool IsFarView(const BorderSet& set, const MapStruct& map) {
    constexpr float FarMapWidth = 6500;  // pixels
    // The first line of the set speaks for all of them. DrawGlowingEdges and DrawOutline both ask
    // here, so they agree on whether one pass is enough.
    return map.FlatMapWidth < FarMapWidth && !set.Lines.empty() && !set.Lines.front().EdgeLines[1].empty() &&
           HasShaderUniform(Graphics().lines, "BandColor") && HasShaderUniform(Graphics().dimmable, "BandColor");
}

// Triangles that lie near each other get numbers near each other, small ones apart from large ones.
uint64_t GetTriangleOrder(const std::array<Vec2, 3>& corners) {
    // Given a list in braces, minmax returns values and not references, so nothing here points to
    // temporaries.
    const auto [left, right] = std::minmax({corners[0].x, corners[1].x, corners[2].x});
    const auto [top, bottom] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
    const float size = std::max(right - left, bottom - top);
    // Left plus right is twice the middle, so this is the middle times 1024: a middle of 0.5 gives
    // 512. The clamp keeps the number within the twelve bits that the loop below reads.
    const auto column = uint32_t(std::clamp((left + right) * 512, 0.0f, 4095.0f)),
               row = uint32_t(std::clamp((top + bottom) * 512, 0.0f, 4095.0f));
    // The size class ends up above the 24 bits of place and so outweighs them. A large triangle
    // among small ones would stretch the bounds of its range and have the whole range drawn far
    // more often.
    uint64_t order = size > 1.0f / 8 ? 2 : size > 1.0f / 32 ? 1 : 0;
    // Bits of row and column alternate, the row's first: column 1, row 0 gives 1, column 0, row 1
    // gives 2, and both together 3. Numbers that are close thus mostly mean places that are close.
    for (int bit = 11; bit >= 0; bit--) order = order << 2 | (row >> bit & 1) << 1 | (column >> bit & 1);
    return order;
}

// Puts items, three for each triangle, into that order, and gives the ranges in which neighbours lie together.
template <class Item, class PlaceOf>
std::vector<EdgeRange> SortTriangles(std::vector<Item>& items, PlaceOf&& placeOf) {
    constexpr size_t TrianglesOfRange = 48;
    auto cornersOf = [&](size_t triangle) {
        const Item* corners = &items[3 * triangle];
        return std::array<Vec2, 3>{placeOf(corners[0]), placeOf(corners[1]), placeOf(corners[2])};
    };
    std::vector<std::pair<uint64_t, size_t>> order;
    for (size_t i = 0; i < items.size() / 3; i++) order.emplace_back(GetTriangleOrder(cornersOf(i)), i);
    // The index is the second part of each pair, so triangles with equal numbers keep their former
    // order and the result is the same each time.
    std::ranges::sort(order);
    std::vector<EdgeRange> ranges;
    std::vector<Item> sorted;
    sorted.reserve(items.size());
    for (size_t i = 0; i < order.size(); i++) {
        // A new range starts with its bounds turned inside out, so that the first corner sets all
        // four. Counts are in items, not triangles: 100 triangles give ranges of 144, 144 and 12
        // items that start at 0, 144 and 288.
        if (i % TrianglesOfRange == 0) ranges.push_back({int(sorted.size()), 0, 1e9f, -1e9f, 1e9f, -1e9f});
        EdgeRange& range = ranges.back();
        range.count += 3;
        for (const Vec2& corner : cornersOf(order[i].second)) {
            range.minX = std::min(range.minX, corner.x);
            range.maxX = std::max(range.maxX, corner.x);
            range.minY = std::min(range.minY, corner.y);
            range.maxY = std::max(range.maxY, corner.y);
        }
        // Copied from the old list, which has to stay untouched until the loop is done, because
        // cornersOf reads it too.
        sorted.insert(sorted.end(), &items[3 * order[i].second], &items[3 * order[i].second] + 3);
    }
    items = std::move(sorted);
    return ranges;
}

// Calls draw(first, end) for the parts of a buffer that the view shows of this copy of the map.
template <class Draw>
void VisitShownRanges(const std::vector<EdgeRange>& ranges, const VisibleArea& view, float shift, const MapCells* where,
                      Draw&& draw) {
    // Counted in items like the ranges. Two hidden ranges of 144 are drawn along to save a call,
    // three are not: after an end at 144, a range that starts at 432 is joined, and one at 576
    // begins anew.
    constexpr int LeastGap = 300;  // a further call costs more than drawing a few triangles beside the screen
    int first = 0, end = 0;
    for (const EdgeRange& range : ranges) {
        if (!view.Shows(range.minX, range.maxX, range.minY, range.maxY, shift)) continue;
        // Without cells there is no restriction. With them it is a coarse one, as whole ranges are
        // taken or left and short gaps between them are still bridged.
        if (where && !where->Touch(range.minX, range.maxX, range.minY, range.maxY)) continue;
        // Equal first and end mean that nothing is pending yet, so the first range shown always
        // opens a run.
        if (range.first > end + LeastGap || first == end) {
            if (first < end) draw(first, end);
            first = range.first;
        }
        end = range.first + range.count;
    }
    // The last run has no successor to trigger its drawing.
    if (first < end) draw(first, end);
}

void DrawEdgeRanges(const BorderSet& set, const MapStruct& map, bool wrap, int slot, const MapCells* where = nullptr) {
    // BuildEdgeBuffer must have run for this slot: the path from memory below relies on the buffer
    // object even when the card holds no vertices.
    ALLEGRO_VERTEX_BUFFER* buffer = set.VertexBuffers[slot] ? set.VertexBuffers[slot]->Vertices() : nullptr;
    VisibleArea view(map);
    DrawCopies(map, wrap, [&](float shift) {
        VisitShownRanges(set.EdgeRanges[slot], view, shift, where, [&](int first, int end) {
            if (buffer) {
                al_draw_vertex_buffer(buffer, nullptr, first, end, ALLEGRO_PRIM_TRIANGLE_LIST);
                return;
            }
            // The card has no room: from memory.
            const void* records = set.VertexBuffers[slot]->Lock(0, set.VertexBuffers[slot]->Count());
            if (records) al_draw_prim(records, Graphics().edges, nullptr, first, end, ALLEGRO_PRIM_TRIANGLE_LIST);
            set.VertexBuffers[slot]->Unlock();
        });
    });
}

void SetEdgeUniforms(Shader* shader, const MapStruct& map, bool fakeZ, float distance, float outer) {
    // Has to come first, as it selects the shader that the two uniforms after it are meant for.
    SetMapProjectionUniforms(shader, map, fakeZ);
    SetShaderUniform("FullColorDistance", distance);
    SetShaderUniform("OuterMultCoeff", outer);
}

float LineDistanceFor(const MapStruct& map) {
    float half = 0.5f * map.MaxScale;
    // Below half the greatest scale the line thins out with the fourth root, so slowly that a
    // sixteenth of that half still leaves half the distance. At the half itself both branches
    // agree, so there is no jump while zooming.
    return map.MapScale < half ? LineDistance * std::pow(map.MapScale / half, 0.25f) : LineDistance;
}

bool DrawFillTriangles(BorderSet& set, const MapStruct& map, const Color& color, bool wrap, bool fakeZ,
                       const MapCells* where = nullptr) {
    // Leaves slot 2 empty when the set has no triangles, which is the case that returns false.
    BuildFillBuffer(set);
    if (!set.VertexBuffers[2]) return false;
    SetBorderSplitUniforms(map, fakeZ);
    SetShaderUniform("SplitColor", color);
    VisibleArea view(map);
    DrawCopies(map, wrap, [&](float shift) {
        VisitShownRanges(set.EdgeRanges[2], view, shift, where, [&](int first, int end) {
            // Ranges of slot 2 count indices, not vertices, since SortTriangles was given the
            // index list there.
            DrawGpuTriangles(*set.VertexBuffers[2], *set.IndexBuffers[2], nullptr, first, end - first);
        });
    });
    return true;
}

void DrawGlow(BorderSet& set, const MapStruct& map, const Color& color, const Color& dimmed, bool wrap) {
    BuildEdgeBuffer(set, 1);
    if (set.EdgeRanges[1].empty()) return;
    // Marked is set while an edge buffer is built, so the choice of shader has to wait until after
    // BuildEdgeBuffer.
    if (set.Marked)
        SetEdgeUniforms(Graphics().glow, map, false, GlowDistance, 3);
    else
        SetBorderEdgeUniforms(map, false);
    SetShaderUniform("BorderColor", color);
    SetShaderUniform("DimmedColor", dimmed);
    SetShaderUniform("BandColor", color);
    DrawEdgeRanges(set, map, wrap, 1);
}

// In the far view the strip is wide enough for the glow too.
void DrawOutline(BorderSet& set, const MapStruct& map, const Color& border, const Color& dimmed, const Color& glow,
                 bool wrap) {
    // Slot 1 in the far view holds the wider strip, and the band colour then draws the glow within
    // the same pass.
    int geometry = IsFarView(set, map) ? 1 : 0;
    BuildEdgeBuffer(set, geometry);
    if (set.EdgeRanges[geometry].empty()) return;
    if (set.Marked)
        SetBorderEdgeDimmableUniforms(map, false);
    else
        SetBorderEdgeUniforms(map, false);
    SetShaderUniform("BorderColor", border);
    SetShaderUniform("DimmedColor", dimmed);
    SetShaderUniform("BandColor", glow);
    DrawEdgeRanges(set, map, wrap, geometry);
}

}  // namespace

void SetMapProjectionUniforms(Shader* shader, const MapStruct& map, bool fakeZ) {
    // The uniforms below go to the shader in use, so it is selected before them, and stays
    // selected for the caller.
    UseShader(shader);
    // At least 1, so that the size is never zero, even while the display has none.
    float width = float(std::max(1, DisplaySize.width)), height = float(std::max(1, DisplaySize.height));
    float screenSize[] = {width, height}, mapShift[] = {map.MapShiftX, map.MapShiftY};
    float drawSize[] = {map.FlatMapWidth, map.FlatMapHeight};
    SetShaderUniform("ScreenSize", screenSize, 2);
    SetShaderUniform("MapShift", mapShift, 2);
    SetShaderUniform("DrawSize", drawSize, 2);
    SetShaderUniform("DrawShiftY", map.FlatMapOffsetY);
    SetShaderUniform("GlobeRadius", map.GlobeRadius);
    SetShaderUniform("HorizonDepth", GetHorizonDepth(map));
    SetShaderUniform("InGlobeView", map.GlobeView);
    SetShaderUniform("InTerrainView", map.TerrainView);
    SetShaderUniform("FakeZ", fakeZ ? 1.0f : 0.0f);
    // Falls from 1 to 0 over 55 ticks and climbs back over the next 55, so the pulse repeats every
    // 110 ticks without a jump.
    SetShaderUniform("ColorBlend", 1 - std::fabs(std::sin(UITick % 110 * Pi / 110)));
    // Pictures of the map borrow the view's fields but not its transforms: without relief the screen is the plane.
    Mat4 screen;
    al_orthographic_transform(&screen, 0, 0, -1, width, height, 1);
    const Mat4& flat = map.TerrainView ? map.ViewProjection : screen;
    // Despite its name this uniform carries three things: the globe's rotation in the globe view,
    // the view projection over flat terrain, and the plain pixel projection otherwise.
    SetShaderUniform("ScreenToTerrainTransform", map.GlobeView ? map.GlobeRotation : flat);
    SetShaderUniform("GlobeViewTransform", map.GlobeView && map.TerrainView ? map.OverlayTransform : screen);
}

void DescribeMapView(LayerKey& key, const MapStruct& map) {
    // These are the fields that SetMapProjectionUniforms draws on. One that is added there belongs
    // here as well, or a kept picture would stay although the view has changed.
    key.Add(DisplaySize, map.MapShiftX, map.MapShiftY, map.FlatMapWidth, map.FlatMapHeight, map.FlatMapOffsetY,
            map.GlobeRadius, map.GlobeView, map.TerrainView, map.ViewProjection, map.GlobeRotation,
            map.OverlayTransform);
    // A shader that pulses makes each tick another picture.
    const BorderGraphics& graphics = Graphics();
    for (const Shader* shader : {graphics.fill, graphics.lines, graphics.dimmable, graphics.glow, graphics.splitFill})
        if (HasShaderUniform(shader, "ColorBlend")) key.Add(UITick);
}

void SetBorderFillUniforms(const MapStruct& map, bool fakeZ) {
    SetMapProjectionUniforms(Graphics().fill, map, fakeZ);
    SetShaderUniform("SupportPointMultiplier", SupportPointMultiplier);
}
void SetBorderEdgeUniforms(const MapStruct& map, bool fakeZ) {
    SetEdgeUniforms(Graphics().lines, map, fakeZ, LineDistanceFor(map), 3);
}
void SetBorderEdgeDimmableUniforms(const MapStruct& map, bool fakeZ) {
    SetEdgeUniforms(Graphics().dimmable, map, fakeZ, LineDistanceFor(map), 3);
}
void SetBorderSplitPlainUniforms(const MapStruct& map, bool fakeZ) {
    // Takes the line distance as it is, without the thinning of LineDistanceFor, and an outer
    // factor of 1 where the border lines have 3.
    SetEdgeUniforms(Graphics().splitStrips, map, fakeZ, LineDistance, 1);
}
void SetBorderSplitUniforms(const MapStruct& map, bool fakeZ) {
    SetMapProjectionUniforms(Graphics().splitFill, map, fakeZ);
}

// ---- Sets of triangles ----

void BuildFillBuffer(BorderSet& set) {
    if (set.VertexBuffers[2]) return;
    std::vector<Vec2> vertices;
    std::vector<int32_t> indices;
    for (const BorderLine& line : set.Lines) {
        if (line.Vertices.empty() || line.Indices.empty()) continue;
        // Each line numbers its vertices from 0, so its indices are raised by the vertices already
        // gathered: after a line of 4, index 0 becomes 4. This has to come before the line's own
        // vertices are added.
        for (int32_t index : line.Indices) indices.push_back(int32_t(vertices.size()) + index);
        vertices.insert(vertices.end(), line.Vertices.begin(), line.Vertices.end());
    }
    if (indices.empty()) return;
    // Only the indices are reordered; the vertices stay put, so the indices remain valid.
    set.EdgeRanges[2] = SortTriangles(indices, [&](int32_t index) { return vertices[size_t(index)]; });
    set.VertexBuffers[2] =
        FillBuffer(GpuBuffer::OfVertices(Graphics().plain, sizeof(Vec2), int(vertices.size())), vertices);
    set.IndexBuffers[2] = FillBuffer(GpuBuffer::OfIndices(sizeof(int32_t), int(indices.size())), indices);
}

void BuildEdgeBuffer(BorderSet& set, int slot) {
    if (set.VertexBuffers[slot]) return;
    set.Marked = false;
    bool ofSet[EdgeMark::MaxLine + 1] = {};
    // Numbers outside the array are passed over, so marks that lead along such lines cannot count
    // as being within the set.
    for (const BorderLine& line : set.Lines)
        if (line.Number >= 0 && line.Number <= int(EdgeMark::MaxLine)) ofSet[line.Number] = true;

    // The shaders know a side within the set by the 20 that is added to its x.
    std::vector<EdgeVertex> records;
    for (const BorderLine& line : set.Lines)
        for (const BorderLine& edges : line.EdgeLines[slot]) {
            // Marks count vertices from the start of their own list, so that start is kept to find
            // them among all records.
            size_t first = records.size();
            for (const EdgeRecord& record : edges.Edges) records.push_back({record});
            set.Marked |= !edges.Marks.empty();
            for (uint32_t code : edges.Marks) {
                EdgeMark mark = UnpackEdgeMark(code);
                // Marks that point past the list or past the six pairs are dropped, as they would
                // write outside the record.
                if (mark.vertex >= edges.Edges.size() || mark.pair >= 6) continue;
                EdgeVertex& vertex = records[first + mark.vertex];
                // A pair along a line of this same set is marked in its x, one along any other
                // line as a bit in foreign. Pairs 0 and 2 together give 1 + 4 = 5; six bits reach
                // 63 at most, which a float holds exactly.
                if (ofSet[mark.line])
                    vertex.record.support[mark.pair].x += 20;
                else
                    vertex.foreign = float(int(vertex.foreign) | 1 << mark.pair);
            }
        }
    // Only after the marks are applied, because these refer to vertices by their place before
    // sorting.
    set.EdgeRanges[slot] = SortTriangles(records, [](const EdgeVertex& vertex) { return vertex.record.own; });
    // An empty set still gets a buffer of one blank record, so that the test at the top ends later
    // calls early. Its ranges stay empty, so that record is not drawn.
    if (records.empty()) records.emplace_back();
    set.VertexBuffers[slot] =
        FillBuffer(GpuBuffer::OfVertices(Graphics().edges, sizeof(EdgeVertex), int(records.size())), records);
}

void DrawEdges(BorderSet& set, const MapStruct& map, const Color& border, const Color& dimmed, bool wrap, int slot) {
    if (slot == 0)
        DrawOutline(set, map, border, dimmed, {0, 0, 0, 0}, wrap);
    else
        DrawGlow(set, map, border, dimmed, wrap);
    UseShader(nullptr);
}

void DrawGlowingEdges(BorderSet& set, const MapStruct& map, const Color& border, const Color& dimmed, const Color& glow,
                      bool wrap) {
    bool atOnce = IsFarView(set, map);
    // The glow goes first so that the outline lies on top of it. In the far view DrawOutline does
    // both, and a separate glow would be drawn twice.
    if (!atOnce) DrawGlow(set, map, glow, PaletteBlack, wrap);
    DrawOutline(set, map, border, dimmed, atOnce ? glow : Color{0, 0, 0, 0}, wrap);
    UseShader(nullptr);
}

void DrawFill(BorderSet& set, const MapStruct& map, const Color& color, bool wrap, bool fakeZ) {
    DrawFillTriangles(set, map, color, wrap, fakeZ);
    UseShader(nullptr);
}

void DrawSplit(BorderSet& set, const MapStruct& map, const Color& color, bool wrap, int slot, const MapCells& where) {
    // Sets the split colour on the fill shader only; the strips use another shader, which is why
    // the colour is set again below.
    DrawFillTriangles(set, map, color, wrap, true, &where);
    BuildEdgeBuffer(set, slot);
    SetBorderSplitPlainUniforms(map, true);
    SetShaderUniform("SplitColor", color);
    DrawEdgeRanges(set, map, wrap, slot, &where);
    UseShader(nullptr);
}

// ---- Sets of point lists ----

void BuildStripBuffers(BorderSet& set, const MapStruct& map, const Color& main, const Color& second, const Color& third,
                       bool fill) {
    // BuildEdgeBuffer and BuildFillBuffer use these slots too, with other vertex layouts. Whoever
    // comes first keeps the slot, so a set has to stay with one kind of drawing.
    int slot = fill ? 2 : 0;
    // Colours and the choice of internal borders are baked into the vertices, so a call with other
    // ones changes nothing while the old buffer is there.
    if (set.VertexBuffers[slot]) return;
    StripMesh mesh;
    // The fill comes first in the mesh so that the edge strips are drawn over it.
    if (fill) AppendFill(mesh, set, third);
    AppendEdgeStrips(mesh, set, map.DrawInternalBorders, main, second, third);
    if (mesh.indices.empty()) return;
    set.VertexBuffers[slot] = FillBuffer(
        GpuBuffer::OfVertices(Graphics().strips, sizeof(StripVertex), int(mesh.vertices.size())), mesh.vertices);
    set.IndexBuffers[slot] = FillBuffer(GpuBuffer::OfIndices(sizeof(int32_t), int(mesh.indices.size())), mesh.indices);
}

void DrawStripBuffer(const BorderSet& set, const MapStruct& map, bool fill, bool wrap, int slot) {
    if (fill) slot = 2;
    if (!set.VertexBuffers[slot] || !set.IndexBuffers[slot]) return;
    // Selects no shader itself: the caller must have set one up, for instance with
    // SetBorderFillUniforms, as only the shift of each copy is set here.
    DrawCopies(map, wrap, [&](float) { DrawGpuTriangles(*set.VertexBuffers[slot], *set.IndexBuffers[slot]); });
}

// ---- Terrain types ----

void DrawTerrainTypeAreas(const TerrainTypeMap& types, const MapStruct& map, bool withEdges) {
    for (size_t i = 0; i < types.Types.size(); i++) {
        const TerrainType& type = types.Types[i];
        // A type draws if it heads its group or has none (-1). With types 0 and 1 both in group 0,
        // only type 0 is drawn.
        bool leads = type.Group == int32_t(i) || type.Group == -1;
        if (!leads || !type.Area || type.Area->Lines.empty()) continue;
        DrawFill(*type.Area, map, ScaledColor(type.Color, 0.5f), !map.GlobeView, false);
        // Brighter than the fill at half strength, so the edge stands out. It serves as border and
        // dimmed colour alike, which leaves marked sides in the same colour.
        Color edge = ScaledColor(type.Color, 0.75f);
        if (withEdges) DrawEdges(*type.Area, map, edge, edge, !map.GlobeView, 0);
    }
}
