#pragma once

#include <memory>
#include <string>
#include <vector>

#include "graph/variants.h"
#include "rules/models/model_mesh.h"
#include "rules/models/skeleton.h"

// A bone or a mesh of a model that has a job.
struct ModelPart {
    std::string name;
    int axis = 1;
    int index = -1;  // of the bone or mesh; -1 when the model has none of that name
    // An element's degrees in a tick, a wing's angle, a missile's way out in its own lengths, an exhaust's half width
    // in its lengths.
    float value = 1;
    bool hideInStatic = false;
};

// What a MODEL text says.
struct ModelDefinition {
    std::string meshFileName;
    ModelPart head{"head", 1}, barrel{"turrel", 0};
    std::vector<ModelPart> elements, wings;                   // bones
    std::vector<ModelPart> missiles, exhausts, launchPoints;  // meshes
    float animateMin = 0, animateMax = 1;
};

struct ModelFaces {
    std::shared_ptr<GpuBuffer> indexBuffer;
    std::vector<int> ends;  // of each mesh there
};

// Its y axis points up and its z axis ahead. It never changes once it is loaded.
struct UnitModel : std::enable_shared_from_this<UnitModel> {
    ModelDefinition definition;
    std::vector<ModelMesh> meshes;
    ModelSkeleton skeleton;
    Vec3 size;
    float minY = 0;
    bool skinned = false;  // some vertices follow several bones
    int listIndex = -1;    // saves name it by this

    // Of all meshes, one after the other; made when the model is first drawn.
    mutable std::shared_ptr<GpuBuffer> vertexBuffer;
    mutable ModelFaces allFaces, outerFaces;

    float Length() const { return std::max({size.x, size.z, 1e-6f}); }
    ModelPose Pose(const PoseParameters& parameters) const { return ComposePose(skeleton, definition, parameters); }
};

// The models of a unit or missile type: one for each faction that has its own, and one for everybody else.
struct ModelSet : FactionVariants<std::shared_ptr<UnitModel>> {};

// Of a MODEL text or a mesh file. Names that lead to the same files share it. A missing mesh file is fatal.
std::shared_ptr<UnitModel> GetModel(const std::string& name);
// The file is a model, or with isVariantFile a description that names them.
std::shared_ptr<ModelSet> LoadModelSet(const std::string& name, bool isVariantFile);
UnitModel* GetForPlayer(const ModelSet& models, int player);  // null without one

// The models in the order in which the rules asked for them.
void ClearModelList();
std::shared_ptr<UnitModel> FindModelByIndex(int index);

// Such as a turret: the unit needn't turn to aim.
inline bool HasTurningPart(const UnitModel& model) { return model.definition.head.index >= 0; }
inline int GetLaunchPointCount(const UnitModel& model) { return int(model.definition.launchPoints.size()); }
