/*
 * Moves triangle meshes of the ground between memory and a stream of bits, and draws them from
 * buffers on the card. One Exchange serves both directions, so reader and writer can't drift
 * apart; ReadHeightMesh runs it on a file and checks the outcome. SurveyRelief then derives a grid
 * of heights, which HeightAt interpolates, and the list of steep triangles. Both draw calls share
 * one vertex buffer and make each buffer at first use, so the mesh has to be complete by then.
 */
#include "render/height_mesh.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/files/file.h"
#include "core/geometry/vector_math.h"
#include "core/memory/bit_stream.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/shader.h"

namespace {

// A whole number of so many bits, the lowest byte first.
void WholeNumber(BitExchange& form, uint32_t& value, int bits) {
    // Zeros matter when reading: bytes beyond the requested bits stay 0 and add nothing to the
    // value.
    uint8_t bytes[4] = {};
    if (form.Writing()) {
        for (int i = 0; i < 4; i++) bytes[i] = uint8_t(value >> 8 * i);
        form.Stream().WriteBits(bytes, size_t(bits));
    } else {
        form.Stream().ReadBits(bytes, size_t(bits));
        value = bytes[0] | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24;
    }
}

// Without exactness the value is rounded to a step, and a negative one becomes 0. Writing stores
// the rounded value back too, so the mesh in memory then equals what a reader gets: with 81 steps,
// 1.5 becomes 122 / 81, about 1.506.
void Coordinate(BitExchange& form, float& value, bool exact, int bits, float steps = 1) {
    if (exact) return form(value);
    uint32_t whole = form.Writing() ? uint32_t(std::lround(std::max(0.0f, value * steps))) : 0;
    WholeNumber(form, whole, bits);
    value = float(whole) / steps;
}

// Reader and writer must pass the same limits, as the range is not in the stream.
void Count(BitExchange& form, int32_t& count, int minimum, int maximum) {
    if (form.Writing())
        form.Stream().WriteRangedInt(count, minimum, maximum);
    else
        form.Stream().ReadRangedInt(count, minimum, maximum);
}

// 129 by 65 points: the extra one on each axis puts the last point on the tile's far edge, 512 or
// 256.
constexpr int GridStep = 4, GridColumns = 512 / GridStep + 1, GridRows = 256 / GridStep + 1;

ALLEGRO_VERTEX_DECL* positions = nullptr;
void MakeDeclaration() {
    // The empty element ends the list for Allegro.
    const ALLEGRO_VERTEX_ELEMENT elements[] = {{ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_3, 0}, {0, 0, 0}};
    if (!positions) positions = al_create_vertex_decl(elements, sizeof(HeightMesh::Vertex));
}

}  // namespace

ALLEGRO_VERTEX_DECL* GetPositionDeclaration() {
    MakeDeclaration();
    return positions;
}

// Vertices lie row by row, columns + 1 in each. A grid of one cell has the corners 0, 1 in the
// north and 2, 3 in the south, and the triangles 0 1 3 and 0 3 2, both with a normal of positive
// z. Neither count may be zero, for the places are divided by them.
HeightMesh MakeTileGrid(int columns, int rows) {
    HeightMesh grid;
    for (int row = 0; row <= rows; row++)
        for (int column = 0; column <= columns; column++)
            grid.vertices.push_back({float(column * 512) / float(columns), float(row * 256) / float(rows), 0});
    uint32_t across = uint32_t(columns) + 1;
    for (uint32_t row = 0; row < uint32_t(rows); row++)
        for (uint32_t column = 0; column < uint32_t(columns); column++) {
            uint32_t corner = row * across + column;
            for (uint32_t index :
                 {corner, corner + 1, corner + across + 1, corner, corner + across + 1, corner + across})
                grid.indices.push_back(index);
        }
    return grid;
}

void Exchange(BitExchange& form, HeightMesh& mesh, HeightMeshForm& packing) {
    form.Bit(packing.exactX);
    form.Bit(packing.exactYZ);
    // The caller's counts apply as a pair once its vertex count is set; nothing about them is then
    // read or written.
    HeightMeshCounts counts = packing.counts;
    if (!counts.vertices) {
        counts = {int32_t(mesh.vertices.size()), int32_t(mesh.indices.size())};
        Count(form, counts.vertices, 4, HeightMesh::MaxVertices);
        Count(form, counts.indices, 6, HeightMesh::MaxIndices);
    }
    if (!form.Writing()) {
        // More than the file can hold is damage, and no reason to ask for the memory.
        size_t least = size_t(std::max(0, counts.vertices)) * 33 + size_t(std::max(0, counts.indices)) * 3;
        // Returning here leaves a freshly made mesh without indices, which is how ReadHeightMesh
        // notices the refusal.
        if (counts.vertices < 3 || counts.vertices > HeightMesh::MaxVertices || counts.indices < 3 ||
            counts.indices > HeightMesh::MaxIndices || least > form.Stream().BitsLeft())
            return;
        mesh.vertices.resize(size_t(counts.vertices));
        mesh.indices.resize(size_t(counts.indices));
    }
    for (HeightMesh::Vertex& vertex : mesh.vertices) {
        // Ten bits reach 1023 and nine reach 511, enough for the tile's edges at 512 and 256.
        // Fourteen bits in steps of 1/81 end a little above a height of 202.
        Coordinate(form, vertex.x, packing.exactX, 10);
        Coordinate(form, vertex.y, packing.exactYZ, 9);
        Coordinate(form, vertex.z, packing.exactYZ, 14, 81);
    }
    // The width follows from the vertex count, so the vertices must have their final size first.
    // 1000 vertices give 10 bits, which can still spell 1023: a read index needs its own check.
    int width = std::bit_width(mesh.vertices.size());
    for (uint32_t& index : mesh.indices) WholeNumber(form, index, width);
}

std::shared_ptr<HeightMesh> ReadHeightMesh(const std::string& file, HeightMeshCounts counts) {
    std::vector<uint8_t> bytes;
    if (!ReadWholeFile(file.c_str(), bytes)) FailFileOperation(file.c_str(), "open");
    BitStream stream(bytes.data(), bytes.size());
    BitExchange form = BitExchange::Reader(stream);
    auto mesh = std::make_shared<HeightMesh>();
    HeightMeshForm packing;
    packing.counts = counts;
    Exchange(form, *mesh, packing);
    // Later code looks up vertices by these indices without checking them again.
    auto bad = [&](uint32_t index) { return index >= mesh->vertices.size(); };
    if (stream.Exhausted() || mesh->indices.empty() || std::ranges::any_of(mesh->indices, bad))
        FailFileOperation(file.c_str(), "read");
    return mesh;
}

// Run it once for a mesh and before the steep triangles are first drawn: they are appended to the
// list, and their buffer is filled a single time.
void SurveyRelief(HeightMesh& mesh, float eastFactor, float southFactor) {
    constexpr float Steep = 0.6f;  // with room for the globe's curve
    mesh.heights.assign(GridColumns * GridRows, 0);
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
        uint32_t corners[] = {mesh.indices[i], mesh.indices[i + 1], mesh.indices[i + 2]};
        const HeightMesh::Vertex &a = mesh.vertices[corners[0]], &b = mesh.vertices[corners[1]],
                                 &c = mesh.vertices[corners[2]];
        const Vec3 normal = CrossVec3({b.x - a.x, b.y - a.y, b.z - a.z}, {c.x - a.x, c.y - a.y, c.z - a.z});
        // A triangle that is upright or has no area on the map has no slope to divide out.
        if (normal.z == 0 || !std::isfinite(normal.x + normal.y + normal.z)) continue;
        // The triangle's plane as a rise per unit of x and y. A rise of 2 over 4 to the east gives
        // 0.5; an eastFactor of 1.5 makes that 0.75, which counts as steep.
        const float east = -normal.x / normal.z, south = -normal.y / normal.z;
        // Turns only the copied corners. The references a, b and c keep their order, which the
        // shares below rely on.
        if (normal.z < 0) std::swap(corners[1], corners[2]);
        if (std::hypot(east * eastFactor, south * southFactor) > Steep)
            mesh.steepIndices.insert(mesh.steepIndices.end(), corners, corners + 3);

        // Rounds down and clamps to the grid, so the box may begin a point before the triangle;
        // the test of the shares sorts that out.
        auto cell = [](float place, int cells) { return int(std::clamp(place / GridStep, 0.0f, float(cells - 1))); };
        for (int row = cell(std::min({a.y, b.y, c.y}), GridRows); row <= cell(std::max({a.y, b.y, c.y}), GridRows);
             row++)
            for (int column = cell(std::min({a.x, b.x, c.x}), GridColumns);
                 column <= cell(std::max({a.x, b.x, c.x}), GridColumns); column++) {
                const float x = float(column * GridStep) - a.x, y = float(row * GridStep) - a.y;
                // The weights of b and c at the grid point, the rest being a's. With a at (0, 0),
                // b at (8, 0) and c at (8, 8), the point (4, 0) gets 0.5 and 0. Dividing by the
                // signed normal.z makes them right for either winding.
                const float toB = (x * (c.y - a.y) - y * (c.x - a.x)) / normal.z,
                            toC = (y * (b.x - a.x) - x * (b.y - a.y)) / normal.z;
                // The small tolerance keeps points on a shared edge from being lost to rounding.
                // If several triangles claim a point the last one wins; a point that none claims
                // stays 0.
                if (std::min({toB, toC, 1 - toB - toC}) > -0.001f)
                    mesh.heights[size_t(row * GridColumns + column)] = a.z + x * east + y * south;
            }
    }
}

float HeightMesh::HeightAt(float x, float y) const {
    if (heights.empty()) return 0;
    // Stopping just short of the last point leaves a neighbour to the east and south to read. 512
    // becomes 127.999: point 127, blended almost wholly into 128.
    x = std::clamp(x / GridStep, 0.0f, GridColumns - 1.001f);
    y = std::clamp(y / GridStep, 0.0f, GridRows - 1.001f);
    const float* north = &heights[size_t(int(y) * GridColumns + int(x))];
    auto along = [&](const float* row) { return LerpFloat(row[0], row[1], x - std::floor(x)); };
    return LerpFloat(along(north), along(north + GridColumns), y - std::floor(y));
}

static void DrawIndices(HeightMesh& mesh, const std::vector<uint32_t>& indices, std::shared_ptr<GpuBuffer>& buffer,
                        ALLEGRO_BITMAP* texture) {
    // Leaves before any buffer is made, as for a tile without steep triangles.
    if (indices.empty()) return;
    if (!mesh.vertexBuffer) {
        mesh.vertexBuffer =
            GpuBuffer::OfVertices(GetPositionDeclaration(), sizeof(HeightMesh::Vertex), int(mesh.vertices.size()));
        CopyToCard(*mesh.vertexBuffer, mesh.vertices);
    }
    if (!buffer) {
        buffer = GpuBuffer::OfIndices(sizeof(uint32_t), int(indices.size()));
        CopyToCard(*buffer, indices);
    }
    DrawGpuTriangles(*mesh.vertexBuffer, *buffer, texture);
}

void DrawHeightMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture) {
    DrawIndices(mesh, mesh.indices, mesh.indexBuffer, texture);
}
void DrawSteepTriangles(HeightMesh& mesh) { DrawIndices(mesh, mesh.steepIndices, mesh.steepBuffer, nullptr); }

void DrawWholeGlobeMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture) {
    // From 0 a full turn around, and from -Pi / 2 half a turn from pole to pole. The uniforms go
    // to the current shader, so the caller chooses it first.
    const float place[4] = {0, -Pi / 2, 2 * Pi, Pi}, picture[4] = {0, 0, 1, 512};
    SetShaderUniform("vertex_shift", place, 4);
    SetShaderUniform("texture_shift", picture, 4);
    DrawHeightMesh(mesh, texture);
}
