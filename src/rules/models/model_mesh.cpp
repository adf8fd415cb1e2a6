/*
 * Reads meshes from a packed stream of bits, works out their normals and draws them one at a time.
 * A mesh with a base holds its own vertices but no indices, so the base is read first and is
 * passed again for drawing. Buffers are made at the first draw and stay with the mesh, which means
 * that later changes to its vertices do not reach the card.
 */
#include "rules/models/model_mesh.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "graph/gpu_buffer.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "rules/models/skeleton.h"

namespace {

class PackedMeshReader {
  public:
    explicit PackedMeshReader(FileStruct& file)
        : file(file), block(ReadBlock(file)), stream(block.data(), block.size()) {}

    void ReadFirst(ModelMesh& mesh) {
        // The shortest vertex: 1 + 12 bits for x, 12 for y, 1 + 11 for z, and 9 for each texture
        // coordinate.
        constexpr size_t LeastVertexBits = 55;
        // An index takes as many bits as the number of vertices itself: 7 for 100 vertices, 3 for
        // 4.
        const size_t vertices = Value(32), indices = Value(32), indexBits = size_t(std::bit_width(vertices));
        // Checked before the resizing, so that a damaged count fails here and not in a huge
        // allocation. Without vertices an index would take 0 bits and any count would fit, hence
        // the first condition.
        Require((vertices > 0 || indices == 0) &&
                indices * indexBits + vertices * LeastVertexBits <= stream.BitsLeft());
        mesh.indices.resize(indices);
        // ReadPackedMesh looks up vertices by these numbers without another check.
        for (uint32_t& index : mesh.indices) Require((index = Value(indexBits)) < vertices);
        mesh.vertices.resize(vertices);
        for (MeshVertex& vertex : mesh.vertices) {
            // The bit in front chooses the wide or the short form. Twelve bits reach from -0.5 to
            // just below 1.5, with 1024 for 0.
            vertex.position.x = Coordinate(Value(1) ? 32 : 12);
            vertex.position.y = Coordinate(12);
            // Eleven bits reach from 0 to just below 4; z has no offset.
            vertex.position.z = float(Value(Value(1) ? 32 : 11)) / 512;
            vertex.texCoord.x = float(Value(9));
            vertex.texCoord.y = float(Value(9));
        }
    }

    // The block holds no counts, as the base sets the number of vertices. Depth, texture
    // coordinates and bones stay those of the base, and there is no bit for a wide x.
    void ReadSecond(ModelMesh& mesh, const ModelMesh& base) {
        mesh.vertices = base.vertices;
        for (MeshVertex& vertex : mesh.vertices) {
            vertex.position.x = Coordinate(12);
            vertex.position.y = Coordinate(12);
        }
    }

  private:
    static std::vector<uint8_t> ReadBlock(FileStruct& file) {
        uint32_t length = 0;
        file.Read(&length, sizeof length);
        if (length > file.Size() - file.Tell()) FailFileOperation(file, "read");
        std::vector<uint8_t> bytes(length);
        file.Read(bytes.data(), bytes.size());
        return bytes;
    }
    void Require(bool sound) const {
        if (!sound) FailFileOperation(file, "read");
    }
    uint32_t Value(size_t bits) {
        uint32_t value = 0;
        Require(bits == 32 ? stream.ReadUInt32(value) : stream.ReadBits(&value, bits));
        return value;
    }
    float Coordinate(size_t bits) { return float(Value(bits)) / 2048 - 0.5f; }

    FileStruct& file;
    // Must stay declared before the stream: members are made in this order, and the stream is
    // built from the block's data.
    const std::vector<uint8_t> block;
    BitStream stream;
};

void CreateMeshBuffers(const ModelMesh& mesh) {
    if (!mesh.vertexBuffer && !mesh.vertices.empty()) {
        mesh.vertexBuffer = GpuBuffer::OfVertices(GetMeshDeclaration(), sizeof(MeshVertex), int(mesh.vertices.size()));
        CopyToCard(*mesh.vertexBuffer, mesh.vertices);
    }
    if (!mesh.indexBuffer && !mesh.indices.empty()) {
        mesh.indexBuffer = GpuBuffer::OfIndices(sizeof(uint32_t), int(mesh.indices.size()));
        CopyToCard(*mesh.indexBuffer, mesh.indices);
    }
}

}  // namespace

std::shared_ptr<ModelMesh> ReadPackedMesh(FileStruct& file, const ModelMesh* base) {
    auto mesh = std::make_shared<ModelMesh>();
    PackedMeshReader reader(file);
    if (base)
        reader.ReadSecond(*mesh, *base);
    else
        reader.ReadFirst(*mesh);
    const std::vector<uint32_t>& indices = base ? base->indices : mesh->indices;
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        auto corner = [&](size_t k) -> MeshVertex& { return mesh->vertices[indices[i + k]]; };
        const Vec3 middle = corner(1).position;
        const Vec3 across = NormalizeVec3(CrossVec3(middle - corner(0).position, middle - corner(2).position));
        // A corner that several triangles share keeps the normal of the last one. The absolute
        // value keeps z from pointing down, whichever way the corners run: (0,0,0), (1,0,0),
        // (1,1,0) gives -1 across and 1 here.
        for (size_t k = 0; k < 3; k++) corner(k).normal = {across.x, -across.y, std::fabs(across.z)};
    }
    return mesh;
}

ALLEGRO_VERTEX_DECL* GetMeshDeclaration() {
    // The offsets follow MeshVertex, and the user attributes are numbered in the order that the
    // shader must expect; the row of zeros ends the list.
    static const ALLEGRO_VERTEX_ELEMENT elements[] = {
        {ALLEGRO_PRIM_POSITION, ALLEGRO_PRIM_FLOAT_3, offsetof(MeshVertex, position)},
        {ALLEGRO_PRIM_TEX_COORD_PIXEL, ALLEGRO_PRIM_FLOAT_2, offsetof(MeshVertex, texCoord)},
        {ALLEGRO_PRIM_USER_ATTR, ALLEGRO_PRIM_FLOAT_3, offsetof(MeshVertex, normal)},
        {ALLEGRO_PRIM_USER_ATTR + 1, ALLEGRO_PRIM_FLOAT_4, offsetof(MeshVertex, boneIndex)},
        {ALLEGRO_PRIM_USER_ATTR + 2, ALLEGRO_PRIM_FLOAT_4, offsetof(MeshVertex, boneWeight)},
        {0, 0, 0}};
    static ALLEGRO_VERTEX_DECL* const declaration = al_create_vertex_decl(elements, sizeof(MeshVertex));
    return declaration;
}

Shader* GetModelShader(bool skinned) {
    return skinned ? CreateShader("fbx_f", "fbx_v") : CreateShader("fbx_f", "fbx_v+RIGID");
}

void DrawMesh(const ModelMesh& mesh, const ModelMesh* base, LazyImage* image) {
    // Base indices pick from this mesh's vertices, so both must have them in the same order.
    const ModelMesh& indexed = base ? *base : mesh;
    CreateMeshBuffers(mesh);
    CreateMeshBuffers(indexed);
    if (!image) image = mesh.texture;
    if (mesh.vertexBuffer && indexed.indexBuffer)
        DrawGpuTriangles(*mesh.vertexBuffer, *indexed.indexBuffer, image ? GetLazyImageBitmap(image) : nullptr);
}

// One bone is enough, because packed meshes keep the default of bone 0 with a weight of 1.
void ResetBoneUniforms() { SetBoneUniforms(ModelPose(1)); }
