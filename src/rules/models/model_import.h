#pragma once

#include <array>
#include <vector>

#include "platform/fbx_scene.h"
#include "rules/models/skeleton.h"

struct UnitModel;

// Fills a model that has its definition: meshes, bones, sizes, and where its parts are.
void ImportFbxScene(const FbxScene& scene, UnitModel& model);

// The keys of a node in the scene's own axes, with times in shares of the length.
AnimationTrack SampleBoneCurves(const FbxNode& node, const std::array<FbxCurve, 6>& channels, double length);
Mat4 ToMat4(const FbxMatrix& matrix);
BonePlace ToBonePlace(const FbxMatrix& matrix);  // without its scale
