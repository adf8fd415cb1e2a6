#pragma once

#include <memory>

class FileStruct;
struct LazyImage;
struct ModelMesh;

// A mesh in packed form; one with a base uses the base's vertices.
std::shared_ptr<ModelMesh> ReadPackedMesh(FileStruct& file, const ModelMesh* base);
void DrawMesh(const ModelMesh& mesh, const ModelMesh* base, LazyImage* image);
// The shader draws meshes in their pose of rest.
void ResetBoneUniforms();
