#pragma once

#include <memory>
#include <string>

struct GlobePoint;
struct ModelSet;
struct Unit;
struct UnitModel;

// The models of a unit or missile type: one for each faction that has its own, and one for everybody else. The file is
// a model, or with isVariantFile a description that names them.
std::shared_ptr<ModelSet> LoadModelSet(const std::string& name, bool isVariantFile);
// Such as a turret: the unit needn't turn to aim.
bool HasTurningPart(const UnitModel& model);
float GetModelTallness(const UnitModel& model);  // its height in lengths
// Where the launcher's model has its launch points; false when there is no such point.
bool FindModelLaunchPoint(const Unit& launcher, int index, const GlobePoint& target, GlobePoint& point);
UnitModel* GetForPlayer(const ModelSet& models, int player);  // null without one
int GetLaunchPointCount(const UnitModel& model);              // of the missiles that it shows
