/*
 * Orients models, finds points on their parts in a given pose, and draws their visible meshes. The
 * pose must come from the same model, since its bones move both the points and the meshes.
 */
#include "render/model_instance.h"

// Read from right to left: a quarter turn sets the model upright, then it tilts, then it takes its
// heading. A heading of Pi / 2 adds no turn.
Quaternion GetModelOrientation(float heading, float tilt) {
    return MultiplyQuaternions(MakeTurn(2, heading - Pi / 2),
                               MultiplyQuaternions(MakeTurn(1, -tilt), MakeTurn(0, Pi / 2)));
}

PartEnds ComputePartEnds(const UnitModel& model, const ModelPart& part, const ModelPose& pose) {
    const ModelMesh& mesh = model.meshes[size_t(part.index)];
    return {TransformByMeshBones(mesh, pose, mesh.axisStart), TransformByMeshBones(mesh, pose, mesh.axisEnd)};
}

Vec3 ComputeLaunchPoint(const UnitModel& model, const ModelPart& part, const ModelPose& pose) {
    const ModelMesh& mesh = model.meshes[size_t(part.index)];
    return TransformByMeshBones(mesh, pose, LerpVec3(mesh.boundsMin, mesh.boundsMax, 0.5f));
}

void DrawModelInstance(const ModelInstance& instance, const ModelPose& pose) {
    constexpr size_t MarkerVertices = 4;  // such meshes only mark a place
    SetBoneUniforms(pose);
    const std::vector<ModelMesh>& meshes = instance.model->meshes;
    for (size_t i = 0; i < meshes.size(); i++)
        if (instance.meshVisible[i] && meshes[i].vertices.size() > MarkerVertices)
            DrawMesh(meshes[i], nullptr, nullptr);
}

void DrawModelStatic(const UnitModel& model, const Quaternion& orientation) {
    // A temporary instance, so hiding missiles here leaves units of this model as they are. The
    // model must be held by a shared pointer.
    ModelInstance instance(model.shared_from_this());
    for (const ModelPart& missile : model.definition.missiles)
        if (missile.hideInStatic) instance.meshVisible[size_t(missile.index)] = false;
    DrawModelInstance(instance, model.Pose({.orientation = orientation, .animationTime = -1}));
}
