#include "rules/models/model_instance.h"

Quaternion GetModelOrientation(float heading, float tilt) {
    return MultiplyQuaternions(MakeTurn(2, heading - Pi / 2),
                               MultiplyQuaternions(MakeTurn(1, -tilt), MakeTurn(0, Pi / 2)));
}

std::vector<PartEnds> ComputePartPointPairs(const UnitModel& model, const std::vector<ModelPart>& parts,
                                            const ModelPose& pose) {
    std::vector<PartEnds> pairs;
    for (const ModelPart& part : parts) {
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

void DrawModelInstance(const ModelInstance& instance, const ModelPose& pose) {
    constexpr size_t MarkerVertices = 4;  // such meshes only mark a place
    SetBoneUniforms(pose);
    const std::vector<ModelMesh>& meshes = instance.model->meshes;
    for (size_t i = 0; i < meshes.size(); i++)
        if (instance.meshVisible[i] && meshes[i].vertices.size() > MarkerVertices)
            DrawMesh(meshes[i], nullptr, nullptr);
}

void DrawModelStatic(const UnitModel& model, const Quaternion& orientation) {
    ModelInstance instance(model.shared_from_this());
    for (const ModelPart& missile : model.definition.missiles)
        if (missile.hideInStatic) instance.meshVisible[size_t(missile.index)] = false;
    DrawModelInstance(instance, model.Pose({.orientation = orientation, .animationTime = -1}));
}
