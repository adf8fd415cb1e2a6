#include "units/movement/launch_animation.h"

#include <algorithm>
#include <cmath>

#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text_exchange.h"
#include "rules/missiles/values.h"
#include "rules/models/model_instance.h"
#include "rules/units/ground.h"
#include "rules/units/pictures.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/hosting/launch.h"
#include "units/movement/motion.h"
#include "units/unit_queries.h"

namespace {

// Draw sizes are pixels of a map that is so wide; one of them upwards is so many stretched km.
constexpr float MapPixels = 2000, KmPerPixelUp = 512000 / (2 * MapPixels + 1);

const UnitModel* FindModel(const Unit& unit) {
    return unit.MissileType ? GetModelForUnit(*unit.MissileType, unit) : GetModelForUnit(*unit.Type, unit);
}

float GetHeadingOnFlatMap(const Unit& unit) {
    if (unit.Type->FixedRotationAngle) return Pi / 2;
    const GlobePoint ahead(RotateVec3Copy(unit.Position.vector, unit.HeadingNormal, 10 * RadiansPerKm));
    return std::atan2((unit.Position.mapY - ahead.mapY) / 2, std::remainder(ahead.mapX - unit.Position.mapX, 1.0f));
}

MissileAnimationData DescribeLauncher(const Unit& launcher, const GlobePoint& target) {
    MissileAnimationData launch;
    launch.Position = launcher.Position;
    launch.Position.height += GetTerrainHeight(launcher);
    launch.HeadingNormal = launcher.HeadingNormal;
    launch.IdxAngle = GetHeadingOnFlatMap(launcher);
    launch.ModelRotation = GetModelOrientation(launch.IdxAngle, launcher.Tilt);
    launch.HeadTurnAngle = GetSignedHeadingAngleTo(launcher, target.vector);
    const float distance = DistanceKmToLocation(launcher, target);
    launch.TurrelTurnAngle = distance > 0 ? std::atan((launch.Position.height - target.height) / distance) : 0;
    const float delay = GetAttackDelayForUnit(*launcher.Type, launcher);
    launch.AnimationTime = delay > 0 ? std::clamp(launcher.AttackReadiness / delay, 0.0f, 1.0f) : 0;
    launch.WingPosition = GetAltitudeFraction(launcher);
    launch.LaunchTime = GetModelLaunchTimeForUnit(*launcher.Type, launcher);
    launch.ModelSizeX = launcher.Type->ModelDrawSize;
    launch.IsNavalType = GetModelFill(launcher.Type->UnitClass) == 1;
    return launch;
}

// Low altitudes are stretched on the map.
float Stretch(float km, float power) { return km <= 0 ? 0 : km < 1000 ? 1000 * std::pow(km / 1000, power) : km; }

GlobePoint ToMapPoint(const MissileAnimationData& launch, const UnitModel& model, const Vec3& posed) {
    const float size = (CurrentMap ? CurrentMap->UnitScaling : 0.75f) * launch.ModelSizeX * 0.25f;
    const Vec3 pixels = posed * (size * launch.GetFill() / model.Length());
    GlobePoint point(WrapMapX(launch.Position.mapX - pixels.x / MapPixels),
                     std::clamp(launch.Position.mapY + 2 * pixels.y / MapPixels, 0.0f, MaxMapY));
    point.height = Stretch(Stretch(launch.Position.height, 0.35f) + pixels.z * KmPerPixelUp, 1 / 0.35f);
    return point;
}

bool ShowMissilePart(MissileAnimationData& launch, std::shared_ptr<const UnitModel> model) {
    if (!model || launch.MissileNum < 0 || size_t(launch.MissileNum) >= model->definition.missiles.size()) return false;
    launch.instance = MakeDeep<ModelInstance>(std::move(model));
    launch.instance->meshVisible.flip();
    launch.instance->meshVisible[size_t(launch.GetPart().index)] = true;
    return true;
}

// As somebody wrote it: damaged, it could lead anywhere.
bool RestoreLaunch(MissileAnimationData& launch, int model) {
    if (!ShowMissilePart(launch, FindModelByIndex(model))) return false;
    const GlobePoint from = launch.GetMapPositionAt(0), to = launch.GetMapPositionAt(1);
    return std::isfinite(from.mapY + from.height + to.mapY + to.height);
}

float GetProgress(const MissileAnimationData& launch, float later) {
    return launch.LaunchTime > 0
               ? std::pow(std::clamp((launch.CurrentTime + later) / launch.LaunchTime, 0.0f, 1.0f), 3.0f)
               : 1;
}

}  // namespace

float GetModelFill(int unitClass) { return IsShipClass(unitClass) ? 1 : 0.75f; }
float MissileAnimationData::GetFill() const { return GetModelFill(IsNavalType ? NavalClass : GroundClass); }

bool MissileAnimationData::InitFromUnit(const Unit& launcher, int missileNumber, const GlobePoint& target) {
    const UnitModel* model = FindModel(launcher);
    if (!model) return false;
    *this = DescribeLauncher(launcher, target);
    MissileNum = missileNumber;
    TargetElevation = GetElevationAhead(launcher, 2 * Pi / 4096);
    ModelSizeY = model->size.z / std::max(model->size.x, 1e-6f);
    return ShowMissilePart(*this, model->shared_from_this());
}

bool MissileAnimationData::Advance(float& dt, GlobePoint& position) {
    const float left = LaunchTime - CurrentTime;
    const bool off = dt >= left;
    CurrentTime = off ? LaunchTime : CurrentTime + dt;
    dt = off ? dt - left : 0;
    position = GetMapPositionAt(GetProgress(*this, 0));
    return off;
}

const ModelPart& MissileAnimationData::GetPart() const {
    return instance->model->definition.missiles[size_t(MissileNum)];
}

PoseParameters MissileAnimationData::GetPoseParameters() const {
    return {ModelRotation, HeadTurnAngle, TurrelTurnAngle, AnimationTime, WingPosition};
}

GlobePoint MissileAnimationData::GetMapPositionAt(float progress) const {
    const UnitModel& model = *instance->model;
    const auto [tail, nose] = ComputeMissilePoints(model, model.Pose(GetPoseParameters()))[size_t(MissileNum)];
    return ToMapPoint(*this, model, LerpVec3(tail, nose, 0.5f + progress * GetPart().value));
}

bool FindModelLaunchPoint(const Unit& launcher, int index, const GlobePoint& target, GlobePoint& point) {
    const UnitModel* model = FindModel(launcher);
    if (!model || index < 0 || index >= GetLaunchPointCount(*model)) return false;
    const MissileAnimationData launch = DescribeLauncher(launcher, target);
    point = ToMapPoint(launch, *model,
                       ComputeLaunchPointPositions(*model, model->Pose(launch.GetPoseParameters()))[size_t(index)]);
    return true;
}

float GetTimeOnLauncher(const Unit& launcher, int variant) {
    const UnitModel* model = FindModel(launcher);
    const bool shown = model && size_t(std::max(0, variant)) < model->definition.missiles.size();
    return shown ? GetModelLaunchTimeForUnit(*launcher.Type, launcher) : 0;
}

void BuildLaunchTrajectory(Unit& missile, int variant) {
    Unit* launcher = missile.Host;
    if (!launcher || !launcher->Type || missile.CurrentOrder.empty()) return;
    MissileAnimationData launch;
    if (!launch.InitFromUnit(*launcher, std::max(0, variant), missile.CurrentOrder.front().point)) return;
    // A launcher that aims as a whole stays up until the missile has left it.
    const float delay = GetAttackDelayForUnit(*launcher->Type, *launcher);
    if (delay > 0 && !HasModelForUnit(*launcher->Type, *launcher))
        launcher->AttackReadiness = delay + launch.LaunchTime;
    missile.MissileAnimationData = MakeDeep<MissileAnimationData>(std::move(launch));
}

void ExchangeLaunchAnimation(TextExchange& form, Unit& missile) {
    MissileAnimationData launch = missile.MissileAnimationData ? *missile.MissileAnimationData : MissileAnimationData();
    if (!form.Optional(bool(missile.MissileAnimationData), "MissileAnimationData  MissileNum %", launch.MissileNum))
        return;
    if (launch.MissileNum < 0) return;
    int model = launch.instance ? launch.instance->model->listIndex : -1;
    GlobePoint& place = launch.Position;
    Quaternion& rotation = launch.ModelRotation;
    form.Line("  Model %  CurrentTime %  IdxAngle %  HeadingNormal %  TargetElevation %  HeadTurnAngle %", model,
              launch.CurrentTime, launch.IdxAngle, launch.HeadingNormal, launch.TargetElevation, launch.HeadTurnAngle);
    if (!form.Optional(false, "  BarrelTurnAngle %", launch.TurrelTurnAngle))
        form.Line("  TurrelTurnAngle %", launch.TurrelTurnAngle);
    form.Line("  Position % % %  AnimationTime %", place.mapX, place.mapY, place.height, launch.AnimationTime);
    form.Optional(true, " WingPosition %", launch.WingPosition);
    form.Line("  LaunchTime %  ModelSizeX %  ModelSizeY %  IsNavalType ", launch.LaunchTime, launch.ModelSizeX,
              launch.ModelSizeY);
    if (form.Writing())
        form.Line(launch.IsNavalType ? "true" : "false");
    else
        launch.IsNavalType = form.Reader().ReadBoolValue();
    form.Line("  ModelRotation % % % %\n", rotation.x, rotation.y, rotation.z, rotation.w);
    if (form.Writing()) return;
    place.SetFromMapCoords(place.mapX, place.mapY);
    if (RestoreLaunch(launch, model)) missile.MissileAnimationData = MakeDeep<MissileAnimationData>(std::move(launch));
}

void ExchangeLaunchAnimations(BitExchange& form) {
    struct Launch {
        uint32_t missile = 0;
        int32_t model = -1;
        MissileAnimationData data{};
    };
    std::vector<Launch> launches;
    if (form.Writing())
        for (const UnitNode& node : GetCurrentWorld()->missiles)
            if (const auto& launch = node.unit->MissileAnimationData)
                launches.push_back({node.unit->UID, launch->instance->model->listIndex, *launch});
    constexpr size_t Bits = 737;
    form.List(
        launches,
        [](BitExchange& form, Launch& launch) {
            MissileAnimationData& data = launch.data;
            GlobePoint& place = data.Position;
            Quaternion& rotation = data.ModelRotation;
            form(launch.missile);
            form(launch.model);
            form(data.MissileNum);
            form(data.HeadingNormal);
            for (float* value :
                 {&data.CurrentTime, &data.LaunchTime, &place.mapX, &place.mapY, &place.height, &data.IdxAngle,
                  &rotation.x, &rotation.y, &rotation.z, &rotation.w, &data.TargetElevation, &data.HeadTurnAngle,
                  &data.TurrelTurnAngle, &data.AnimationTime, &data.WingPosition, &data.ModelSizeX, &data.ModelSizeY})
                form(*value);
            form.Bit(data.IsNavalType);
            place.SetFromMapCoords(place.mapX, place.mapY);
        },
        Bits);
    if (form.Writing()) return;
    for (Launch& launch : launches)
        if (Unit* missile = FindUnitByUID(launch.missile);
            missile && missile->MissileType && RestoreLaunch(launch.data, launch.model))
            missile->MissileAnimationData = MakeDeep<MissileAnimationData>(std::move(launch.data));
}

float GetLaunchFraction(const Unit& missile, float later) {
    return missile.MissileAnimationData ? GetProgress(*missile.MissileAnimationData, later) : 1;
}
