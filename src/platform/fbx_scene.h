#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// What an FBX file says about meshes, their bones and their animation. Nodes are named by their place in the scene's
// list.

using FbxVector = std::array<double, 3>;
using FbxMatrix = std::array<double, 16>;  // for row vectors: the move stands in 12 to 14

constexpr double FbxTicksPerSecond = 46186158000.0;

struct FbxNode {
    std::string name;
    int parent = -1;                                        // only the root, node 0, has none
    FbxVector translation{}, rotation{}, scaling{1, 1, 1};  // rotations are Euler angles in degrees
    FbxVector rotationOffset{}, rotationPivot{}, preRotation{}, postRotation{}, scalingOffset{}, scalingPivot{};
    int rotationOrder = 0;

    FbxMatrix EvaluateLocal(const FbxVector& moved, const FbxVector& turned, const FbxVector& scaled) const;
};

struct FbxCluster {
    int link = -1;  // the bone
    FbxMatrix linkTransform;
    std::vector<std::pair<int, double>> weights;  // by corner
};

// Triangles: three corners in a row each, which share nothing.
struct FbxMesh {
    int node = 0;
    FbxMatrix geometricTransform;
    std::vector<FbxVector> positions;
    std::vector<FbxVector> normals;  // as many, or none
    std::vector<FbxVector> uvs;      // likewise
    std::vector<FbxCluster> skin;
    std::string textureFile;  // of the first material's colour
};

struct FbxCurve {
    std::vector<double> seconds, values;
    bool cubic = false;
};

struct FbxAnimation {
    struct NodeCurves {
        int node;
        std::array<FbxCurve, 6> channels;  // translation x, y, z and rotation x, y, z; may be without keys
    };
    std::optional<double> seconds;  // of its take, or else of the scene
    std::vector<NodeCurves> nodes;  // of its first layer
};

struct FbxScene {
    int upAxis = 1;
    double unitScale = 1, frameRate = 30;
    std::vector<FbxNode> nodes;
    std::vector<FbxMesh> meshes;
    std::vector<FbxAnimation> animations;

    FbxMatrix GetGlobalTransform(int node) const;
};

// False, with the reason, when the file is damaged.
bool ReadFbxScene(std::span<const uint8_t> bytes, FbxScene& scene, std::string& error);
