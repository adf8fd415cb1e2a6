/*
 * Finds points on a posed model and draws it from one vertex buffer that its drawn meshes share.
 * MakeBuffers runs at the first draw and keeps its result in the UnitModel, so the instances of a
 * model share it and add only which meshes are visible. DrawModelInstance sends the pose to the
 * shader, then joins neighbouring meshes into runs of indices.
 */
#include "rules/models/model_instance.h"

#include "graph/gpu_buffer.h"
#include "graph/lazy_image.h"
#include "rules/models/outer_faces.h"

namespace {

// Meshes with fewer only mark a place.
bool IsDrawn(const ModelMesh& mesh) { return mesh.vertices.size() > 4; }

// A mesh that is not drawn still adds its ends, so that ends[i] belongs to meshes[i]. Meshes with
// 6, 0 and 12 indices give the ends 6, 6 and 18.
void MakeBuffers(const UnitModel& model) {
    std::vector<MeshVertex> vertices;
    std::vector<uint32_t> indices, outerIndices;
    for (const ModelMesh& mesh : model.meshes) {
        if (IsDrawn(mesh)) {
            // Taken before the mesh adds its own vertices: behind 100 others, its index 3 becomes
            // 103.
            const auto base = uint32_t(vertices.size());
            for (uint32_t index : mesh.indices) indices.push_back(base + index);
            for (uint32_t index : MakeOuterFaces(mesh)) outerIndices.push_back(base + index);
            vertices.insert(vertices.end(), mesh.vertices.begin(), mesh.vertices.end());
        }
        model.allFaces.ends.push_back(int(indices.size()));
        model.outerFaces.ends.push_back(int(outerIndices.size()));
    }
    // The ends are filled by now, so a model of mere markers is not gathered again at each draw;
    // its missing vertex buffer ends the draw instead.
    if (vertices.empty()) return;
    model.vertexBuffer = GpuBuffer::OfVertices(GetMeshDeclaration(), sizeof(MeshVertex), int(vertices.size()));
    CopyToCard(*model.vertexBuffer, vertices);
    for (auto [faces, contents] : {std::pair{&model.allFaces, &indices}, {&model.outerFaces, &outerIndices}}) {
        faces->indexBuffer = GpuBuffer::OfIndices(sizeof(uint32_t), int(contents->size()));
        CopyToCard(*faces->indexBuffer, *contents);
    }
}

}  // namespace

Quaternion GetModelOrientation(float heading, float tilt) {
    // North, a heading of Pi / 2, needs no turn about z; east, a heading of 0, needs one of -Pi /
    // 2.
    return MultiplyQuaternions(MakeTurn(2, heading - Pi / 2),
                               MultiplyQuaternions(MakeTurn(1, -tilt), MakeTurn(0, Pi / 2)));
}

std::vector<PartEnds> ComputePartPointPairs(const UnitModel& model, const std::vector<ModelPart>& parts,
                                            const ModelPose& pose) {
    std::vector<PartEnds> pairs;
    for (const ModelPart& part : parts) {
        // The index counts meshes here and must be within them, while TurnByParts compares it with
        // a bone's number.
        const ModelMesh& mesh = model.meshes[size_t(part.index)];
        pairs.push_back(
            {TransformByMeshBones(mesh, pose, mesh.axisStart), TransformByMeshBones(mesh, pose, mesh.axisEnd)});
    }
    return pairs;
}

std::vector<PartEnds> ComputeMissilePoints(const UnitModel& model, const ModelPose& pose) {
    return ComputePartPointPairs(model, model.definition.missiles, pose);
}

std::vector<Vec3> ComputeLaunchPointPositions(const UnitModel& model, const ModelPose& pose) {
    std::vector<Vec3> positions;
    for (const ModelPart& part : model.definition.launchPoints) {
        const ModelMesh& mesh = model.meshes[size_t(part.index)];
        positions.push_back(TransformByMeshBones(mesh, pose, LerpVec3(mesh.boundsMin, mesh.boundsMax, 0.5f)));
    }
    return positions;
}

// Neighbours with the same texture need one call.
void DrawModelInstance(const ModelInstance& instance, const ModelPose& pose, bool outerFaces) {
    const UnitModel& model = *instance.model;
    if (model.allFaces.ends.empty()) MakeBuffers(model);
    if (!model.vertexBuffer) return;
    const ModelFaces& faces = outerFaces ? model.outerFaces : model.allFaces;
    SetBoneUniforms(pose);
    int first = 0, end = 0;
    LazyImage* texture = nullptr;
    // Draws the run that has gathered from first up to end, if there is one, and starts the next
    // behind it.
    auto draw = [&] {
        if (first < end)
            DrawGpuTriangles(*model.vertexBuffer, *faces.indexBuffer, texture ? GetLazyImageBitmap(texture) : nullptr,
                             first, end - first);
        first = end;
    };
    for (size_t i = 0; i < model.meshes.size(); i++) {
        const ModelMesh& mesh = model.meshes[i];
        if (!IsDrawn(mesh)) continue;
        // Must come before texture and end change, as the lambda reads both for the run before
        // this mesh. With the ends 6, 18, 30 and the textures A, A, B, the third mesh draws 0 to
        // 18 with A, and the last call 18 to 30 with B.
        if (!instance.meshVisible[i] || mesh.texture != texture) draw();
        texture = mesh.texture;
        end = faces.ends[i];
        // Moves the start past the hidden mesh, so that no later run takes it in.
        if (!instance.meshVisible[i]) first = end;
    }
    draw();
}

void DrawModelStatic(const UnitModel& model, const Quaternion& orientation) {
    // The model must already belong to a shared_ptr, or shared_from_this throws.
    ModelInstance instance(model.shared_from_this());
    for (const ModelPart& missile : model.definition.missiles)
        if (missile.hideInStatic) instance.meshVisible[size_t(missile.index)] = false;
    DrawModelInstance(instance, model.Pose({.orientation = orientation, .animationTime = -1}));
}
