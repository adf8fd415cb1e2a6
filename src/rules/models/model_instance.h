#pragma once

#include <memory>
#include <vector>

#include "rules/models/unit_model.h"

// A model as one unit or missile shows it.
struct ModelInstance {
    explicit ModelInstance(std::shared_ptr<const UnitModel> shown)
        : model(std::move(shown)), meshVisible(model->meshes.size(), true) {}

    std::shared_ptr<const UnitModel> model;
    std::vector<bool> meshVisible;  // a launcher hides the missiles that it has fired
};

// A posed model lies on the map: z points up and y to the south; x points to the west until it is drawn mirrored.
// The heading runs from the east over the north.
Quaternion GetModelOrientation(float heading, float tilt);

struct PartEnds {
    Vec3 start, end;
};
std::vector<PartEnds> ComputePartPointPairs(const UnitModel& model, const std::vector<ModelPart>& parts,
                                            const ModelPose& pose);
std::vector<PartEnds> ComputeMissilePoints(const UnitModel& model, const ModelPose& pose);
std::vector<Vec3> ComputeLaunchPointPositions(const UnitModel& model, const ModelPose& pose);

// With the model shader current and its other uniforms set. Outer faces are for opaque models, while the card leaves
// out what looks away.
void DrawModelInstance(const ModelInstance& instance, const ModelPose& pose, bool outerFaces = false);
// At rest, without the missiles that its text hides.
void DrawModelStatic(const UnitModel& model, const Quaternion& orientation);
