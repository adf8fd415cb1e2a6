#include "render/height_mesh.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/bit_stream.h"
#include "core/file.h"
#include "core/vector_math.h"
#include "graph/display.h"
#include "graph/gpu_buffer.h"
#include "graph/shader.h"

namespace {

// A whole number of so many bits, the lowest byte first.
void WholeNumber(BitExchange& form, uint32_t& value, int bits) {
    uint8_t bytes[4] = {};
    if (form.Writing()) {
        for (int i = 0; i < 4; i++) bytes[i] = uint8_t(value >> 8 * i);
        form.Stream().WriteBits(bytes, size_t(bits));
    } else {
        form.Stream().ReadBits(bytes, size_t(bits));
        value = bytes[0] | uint32_t(bytes[1]) << 8 | uint32_t(bytes[2]) << 16 | uint32_t(bytes[3]) << 24;
    }
}

void Coordinate(BitExchange& form, float& value, bool exact, int bits, float steps = 1) {
    if (exact) return form(value);
    uint32_t whole = form.Writing() ? uint32_t(std::lround(std::max(0.0f, value * steps))) : 0;
    WholeNumber(form, whole, bits);
    value = float(whole) / steps;
}

void Count(BitExchange& form, int32_t& count, int minimum, int maximum) {
    if (form.Writing())
        form.Stream().WriteRangedInt(count, minimum, maximum);
    else
        form.Stream().ReadRangedInt(count, minimum, maximum);
}

ALLEGRO_VERTEX_DECL* positions = nullptr;
void MakeDeclaration() {
    const ALLEGRO_VERTEX_ELEMENT elements[] = {{ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_3, 0}, {0, 0, 0}};
    if (!positions) positions = al_create_vertex_decl(elements, sizeof(HeightMesh::Vertex));
}

}  // namespace

ALLEGRO_VERTEX_DECL* GetPositionDeclaration() {
    MakeDeclaration();
    return positions;
}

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
    HeightMeshCounts counts = packing.counts;
    if (!counts.vertices) {
        counts = {int32_t(mesh.vertices.size()), int32_t(mesh.indices.size())};
        Count(form, counts.vertices, 4, HeightMesh::MaxVertices);
        Count(form, counts.indices, 6, HeightMesh::MaxIndices);
    }
    if (!form.Writing()) {
        // More than the file can hold is damage, and no reason to ask for the memory.
        size_t least = size_t(std::max(0, counts.vertices)) * 33 + size_t(std::max(0, counts.indices)) * 3;
        if (counts.vertices < 3 || counts.vertices > HeightMesh::MaxVertices || counts.indices < 3 ||
            counts.indices > HeightMesh::MaxIndices || least > form.Stream().BitsLeft())
            return;
        mesh.vertices.resize(size_t(counts.vertices));
        mesh.indices.resize(size_t(counts.indices));
    }
    for (HeightMesh::Vertex& vertex : mesh.vertices) {
        Coordinate(form, vertex.x, packing.exactX, 10);
        Coordinate(form, vertex.y, packing.exactYZ, 9);
        Coordinate(form, vertex.z, packing.exactYZ, 14, 81);
    }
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
    auto bad = [&](uint32_t index) { return index >= mesh->vertices.size(); };
    if (stream.Exhausted() || mesh->indices.empty() || std::ranges::any_of(mesh->indices, bad))
        FailFileOperation(file.c_str(), "read");
    return mesh;
}

void DrawHeightMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture) {
    if (!mesh.vertexBuffer) {
        mesh.vertexBuffer =
            GpuBuffer::OfVertices(GetPositionDeclaration(), sizeof(HeightMesh::Vertex), int(mesh.vertices.size()));
        mesh.indexBuffer = GpuBuffer::OfIndices(4, int(mesh.indices.size()));
        std::ranges::copy(mesh.vertices,
                          static_cast<HeightMesh::Vertex*>(mesh.vertexBuffer->Lock(0, int(mesh.vertices.size()))));
        std::ranges::copy(mesh.indices, static_cast<uint32_t*>(mesh.indexBuffer->Lock(0, int(mesh.indices.size()))));
        mesh.vertexBuffer->Unlock();
        mesh.indexBuffer->Unlock();
    }
    DrawGpuTriangles(*mesh.vertexBuffer, *mesh.indexBuffer, texture);
}

void DrawWholeGlobeMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture) {
    const float place[4] = {0, -Pi / 2, 2 * Pi, Pi}, picture[4] = {0, 0, 1, 512};
    SetShaderUniform("vertex_shift", place, 4);
    SetShaderUniform("texture_shift", picture, 4);
    DrawHeightMesh(mesh, texture);
}
