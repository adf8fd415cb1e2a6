#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/geometry/transform.h"

struct ModelDefinition;
struct ModelMesh;

// The bones of a model and their poses. Posing changes nothing of the model, so any thread may do it.

constexpr size_t MostPosedBones = 100;  // the shader has room for so many
constexpr size_t MostAnimations = 8;

// A turn, then a move.
struct BonePlace {
    Vec3 position;
    Quaternion rotation;

    Vec3 Apply(const Vec3& point) const { return position + rotation.RotateVec3(point); }
    BonePlace Carry(const BonePlace& child) const {
        return {Apply(child.position), MultiplyQuaternions(rotation, child.rotation)};
    }
    BonePlace Inverse() const;
};

struct AnimationKey {
    BonePlace place;
    float time;  // 0 to 1
};
using AnimationTrack = std::vector<AnimationKey>;

struct ModelBone {
    std::string name;
    int parent = -1;                     // comes before it
    BonePlace rest;                      // on its parent
    BonePlace inverseBind;               // from the model at rest to the bone
    std::vector<AnimationTrack> tracks;  // by animation
};
using ModelSkeleton = std::vector<ModelBone>;

// Angles are radians.
struct PoseParameters {
    Quaternion orientation = {};
    float headAngle = 0, barrelAngle = 0;
    float animationTime = 0;  // 0 to 1 in the first animation; below 0 the model rests
    float wingPosition = 0;   // 0 to 1
    int64_t tick = 0;         // of the world, for parts that spin
    float tickFraction = 0;
};

// By bone: where it brings the points of the model at rest.
using ModelPose = std::vector<BonePlace>;

BonePlace SampleBoneTrack(const AnimationTrack& track, float time);
ModelPose ComposePose(const ModelSkeleton& skeleton, const ModelDefinition& definition,
                      const PoseParameters& parameters);
// The point as the bones of one of the mesh's vertices move it.
Vec3 TransformByMeshBones(const ModelMesh& mesh, const ModelPose& pose, const Vec3& point, size_t vertex = 0);
void SetBoneUniforms(const ModelPose& pose);
Quaternion MakeTurn(int axis, float angle);  // about x, y or z; any other axis turns nothing
