#pragma once

#include "core/geometry/globe.h"
#include "core/geometry/transform.h"
#include "core/memory/deep_ptr.h"

class BitExchange;
class TextExchange;
struct ModelInstance;
struct ModelPart;
struct PoseParameters;
struct Unit;

// A missile on its way out of a launcher whose model shows it. The way counts for the game, so nothing of it depends on
// the screen or the view.
struct MissileAnimationData {
    int32_t MissileNum = -1;          // among the missiles of the model
    DeepPtr<ModelInstance> instance;  // the launcher's model, of which only that one shows
    float CurrentTime = 0, LaunchTime = 0;

    // The launcher, as it fired.
    GlobePoint Position;
    Vec3 HeadingNormal;
    float IdxAngle = 0;  // its heading on the flat map
    Quaternion ModelRotation;
    float TargetElevation = 0, HeadTurnAngle = 0, TurrelTurnAngle = 0;
    float AnimationTime = 0, WingPosition = 0;
    float ModelSizeX = 0, ModelSizeY = 1;
    bool IsNavalType = false;

    // False when the launcher's model has no such missile.
    bool InitFromUnit(const Unit& launcher, int missileNumber, const GlobePoint& target);
    // One step. True when the missile is off; `dt` is the rest of the step then.
    bool Advance(float& dt, GlobePoint& position);

    const ModelPart& GetPart() const;
    PoseParameters GetPoseParameters() const;
    float GetFill() const;
    GlobePoint GetMapPositionAt(float progress) const;
};

float GetModelFill(int unitClass);  // how much of its size a model takes
// Where the launcher's model has its launch points; false when there is no such point.
bool FindModelLaunchPoint(const Unit& launcher, int index, const GlobePoint& target, GlobePoint& point);
void ExchangeLaunchAnimation(TextExchange& form, Unit& missile);
void ExchangeLaunchAnimations(BitExchange& form);  // of all of the world
