#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "core/geometry/vector_math.h"

struct ALLEGRO_VERTEX_DECL;
class FileStruct;
class GpuBuffer;
struct LazyImage;
struct Shader;

struct MeshVertex {
    Vec3 position;
    Vec2 texCoord;  // pixels of the texture
    Vec3 normal{0, 0, 1};
    std::array<float, 4> boneIndex{0, -1, -1, -1};  // the heaviest first; -1 for none
    std::array<float, 4> boneWeight{1, 1, 1, 1};
};
static_assert(sizeof(MeshVertex) == 64);

// A piece of a model.
struct ModelMesh {
    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> indices;  // none in a mesh that has a base
    LazyImage* texture = nullptr;
    Vec3 boundsMin, boundsMax;
    Vec3 axisStart, axisEnd;  // its two ends along the axis of its part

    // Made when it is first drawn.
    mutable std::shared_ptr<GpuBuffer> vertexBuffer, indexBuffer;
};

// A mesh in packed form; one with a base differs from it in x and y alone. A damaged one is a fatal error.
std::shared_ptr<ModelMesh> ReadPackedMesh(FileStruct& file, const ModelMesh* base);

ALLEGRO_VERTEX_DECL* GetMeshDeclaration();
Shader* GetModelShader(bool skinned);
// With that shader current. Without an image it has its own texture.
void DrawMesh(const ModelMesh& mesh, const ModelMesh* base, LazyImage* image);
// The shader draws meshes in their pose of rest.
void ResetBoneUniforms();
