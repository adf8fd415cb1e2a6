/*
 * Turns a skeleton and its parameters into a pose, and applies that pose to points or hands it to
 * the shader. ComposePose places the bones from the root outwards, by track or at rest, adds the
 * turns of heads, barrels, elements and wings, and finally joins in the inverse binds. A finished
 * pose therefore moves points of the resting mesh and no longer tells where the bones are.
 */
#include "rules/models/skeleton.h"

#include <algorithm>
#include <cmath>

#include "graph/shader.h"
#include "rules/models/unit_model.h"

namespace {

BonePlace InterpolateKeys(const BonePlace& from, const BonePlace& to, float share) {
    const Quaternion &a = from.rotation, &b = to.rotation;
    // A quaternion and its negative are the same rotation; flipping the sign when the product is
    // negative takes the shorter way round.
    const float own = 1 - share, other = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w < 0 ? -share : share;
    const Quaternion sum{a.x * own + b.x * other, a.y * own + b.y * other, a.z * own + b.z * other,
                         a.w * own + b.w * other};
    // The mix is shorter than 1 between two keys: halfway through a turn of 90 degrees it is about
    // 0.92. It must be 1 again to be a pure rotation.
    const float length = std::sqrt(sum.x * sum.x + sum.y * sum.y + sum.z * sum.z + sum.w * sum.w);
    return {LerpVec3(from.position, to.position, share),
            {sum.x / length, sum.y / length, sum.z / length, sum.w / length}};
}

float GetSpinAngle(float degreesPerTick, const PoseParameters& parameters) {
    // Ticks in a full turn. The remainder keeps the angle small enough for a float: at 10 degrees
    // the period is 36, and tick 40 counts as 4.
    const float period = std::round(360 / std::fabs(degreesPerTick));
    // A speed of 0 gives an infinite period, and one above 720 degrees rounds to 0, by which the
    // remainder could not be taken.
    if (!(period > 0 && period < 1e9f)) return 0;
    return (parameters.tickFraction + float(parameters.tick % int64_t(period))) * degreesPerTick * Pi / 180;
}

void TurnByParts(Quaternion& rotation, int bone, const ModelDefinition& definition, const PoseParameters& parameters) {
    auto turn = [&](const ModelPart& part, float angle) {
        if (part.index == bone) rotation = MultiplyQuaternions(rotation, MakeTurn(part.axis, angle));
    };
    turn(definition.head, parameters.headAngle);
    turn(definition.barrel, parameters.barrelAngle);
    for (const ModelPart& element : definition.elements) turn(element, GetSpinAngle(element.value, parameters));
    for (const ModelPart& wing : definition.wings) turn(wing, wing.value * parameters.wingPosition);
}

}  // namespace

BonePlace BonePlace::Inverse() const {
    // Negating w instead of x, y and z gives the same inverse, for a rotation of length 1.
    const Quaternion back{rotation.x, rotation.y, rotation.z, -rotation.w};
    return {back.RotateVec3(-position), back};
}

Quaternion MakeTurn(int axis, float angle) {
    if (axis < 0 || axis > 2) return {};
    const float sine = std::sin(angle / 2);
    return {axis == 0 ? sine : 0, axis == 1 ? sine : 0, axis == 2 ? sine : 0, std::cos(angle / 2)};
}

// The track must have keys, sorted by time. Times outside it take the first or last place.
BonePlace SampleBoneTrack(const AnimationTrack& track, float time) {
    auto next = std::ranges::lower_bound(track, time, {}, &AnimationKey::time);
    if (next == track.begin()) return next->place;
    if (next == track.end()) return track.back().place;
    // The key before is strictly earlier than the time, so the divisor is above 0. With keys at
    // 0.5 and 1, time 0.6 gives a share of 0.2.
    return InterpolateKeys(next[-1].place, next->place, (time - next[-1].time) / (next->time - next[-1].time));
}

ModelPose ComposePose(const ModelSkeleton& skeleton, const ModelDefinition& definition,
                      const PoseParameters& parameters) {
    // At least one, so that a model without bones still has a place for its orientation.
    ModelPose pose(std::clamp<size_t>(skeleton.size(), 1, MostPosedBones));
    pose[0].rotation = parameters.orientation;
    for (size_t i = 1; i < pose.size(); i++) {
        const ModelBone& bone = skeleton[i];
        const bool moves = parameters.animationTime >= 0 && !bone.tracks.empty() && !bone.tracks[0].empty();
        // Parents must stand before their children in the skeleton, as their places are read here.
        pose[i] = pose[size_t(bone.parent)].Carry(moves ? SampleBoneTrack(bone.tracks[0], parameters.animationTime)
                                                        : bone.rest);
        // Done before the children are reached, so that they follow the turn.
        TurnByParts(pose[i].rotation, int(i), definition, parameters);
    }
    // Needs its own loop: the children above need their parent's place without the inverse bind.
    for (size_t i = 1; i < pose.size(); i++) pose[i] = pose[i].Carry(skeleton[i].inverseBind);
    return pose;
}

// Moves the point as if it were bound like the given vertex. The weights are not normalised here,
// so they must add up to 1.
Vec3 TransformByMeshBones(const ModelMesh& mesh, const ModelPose& pose, const Vec3& point, size_t vertex) {
    if (vertex >= mesh.vertices.size()) return point;
    const MeshVertex& bound = mesh.vertices[vertex];
    Vec3 sum;
    for (size_t slot = 0; slot < bound.boneIndex.size() && bound.boneIndex[slot] >= 0; slot++)
        sum = sum + pose[size_t(bound.boneIndex[slot])].Apply(point) * bound.boneWeight[slot];
    return sum;
}

void SetBoneUniforms(const ModelPose& pose) {
    // The arrays have a fixed size, so a pose must not exceed MostPosedBones; ComposePose keeps to
    // that.
    Vec3 positions[MostPosedBones];
    Quaternion rotations[MostPosedBones];
    std::ranges::transform(pose, positions, &BonePlace::position);
    std::ranges::transform(pose, rotations, &BonePlace::rotation);
    SetShaderUniform("finalBonesPos", &positions[0].x, 3, int(pose.size()));
    SetShaderUniform("finalBonesQuats", &rotations[0].x, 4, int(pose.size()));
}
