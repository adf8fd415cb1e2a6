#include "render/model_drawing.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "core/settings.h"
#include "effects/effect_view.h"
#include "effects/exhaust.h"
#include "graph/batch2d.h"
#include "graph/shader.h"
#include "render/map_frame.h"
#include "render/model_instance.h"
#include "render/pulse.h"
#include "render/unit_sprites.h"
#include "rules/launch_animation.h"
#include "rules/missile_launch.h"
#include "rules/missile_values.h"
#include "rules/unit_pictures.h"
#include "session/world_state.h"

namespace {

constexpr float DepthRange = 4096;  // pixels before and behind the ground
constexpr float Lean = 0.6f;        // radians: the map is seen from above, but a model is known by its side
constexpr float ShadowDepth = -3000, FlightDepth = 1000;
constexpr Color ShadowColor{0, 0, 0, 0.4f};

// A model as it stands in this frame.
struct ShownModel {
    const ModelInstance* instance;
    ModelPose pose;
    Vec2 centre;
    float scale;
    Color tint;
    float alpha = 1;
    bool tintOnly = false;
    float sinkHeight = 0, sinkDepth = 0;                  // below the height it fades over the depth
    float altitude = 0;                                   // km
    Vec3 shift = {};                                      // of a missile on its way out
    std::vector<std::pair<PartEnds, float>> flames = {};  // with their half widths in their lengths
};

Mat4 GetPlacement(const ShownModel& shown, const MapStruct& map, bool shadow) {
    Mat4 place;
    al_translate_transform_3d(&place, shown.shift.x, shown.shift.y, shown.shift.z);
    // What flies high throws a smaller shadow, farther away.
    const float height = std::clamp(shown.altitude / 75, 0.0f, 1.0f),
                size = shown.scale * (shadow ? 1 - height / 2 : 1);
    al_scale_transform_3d(&place, -size, size, size);
    if (shadow) {
        const float lift = std::sqrt(height) * shown.scale * shown.instance->model->Length();
        Mat4 light;
        light.m[2][0] = 0.6f;
        light.m[2][1] = 0.35f;
        light.m[2][2] = 0;
        al_translate_transform_3d(&place, 0, 0, lift);
        al_compose_transform(&place, &light);
    }
    al_rotate_transform_3d(&place, 1, 0, 0, Lean);
    map.RotateTransformTowardScreenPoint(shown.centre.x, shown.centre.y, place);
    if (shadow) al_scale_transform_3d(&place, 1, 1, 0);
    al_translate_transform_3d(&place, shown.centre.x, shown.centre.y,
                              shadow               ? ShadowDepth
                              : shown.altitude > 0 ? FlightDepth
                                                   : 0);
    return place;
}

void SetModelUniforms(const Color& tint, bool tintOnly, float alpha, float sinkHeight = 0, float sinkDepth = 0) {
    SetShaderUniform("TintOnly", tintOnly);
    SetShaderUniform("tint", tint);
    SetShaderUniform("alpha", alpha);
    SetShaderUniform("SinkHeight", sinkHeight);
    SetShaderUniform("SinkTranspDepth", sinkDepth);
}

void Draw(const ShownModel& shown, const MapStruct& map, bool shadow) {
    const Mat4 place = GetPlacement(shown, map, shadow);
    al_use_transform(&place);
    if (shadow)
        SetModelUniforms(ShadowColor, true, shown.alpha);
    else
        SetModelUniforms(shown.tint, shown.tintOnly, shown.alpha, shown.sinkHeight, shown.sinkDepth);
    DrawModelInstance(*shown.instance, shown.pose);
}

// A colour that is not opaque tints less.
Color GetModelTint(const Unit& unit) {
    const Color color = GetDrawColor(unit);
    return LerpColor(PaletteWhite, {color.r, color.g, color.b, 1}, color.a);
}

void ShowUnitModel(Unit& unit, std::vector<ShownModel>& shown) {
    const UnitDrawState& draw = unit.DrawState;
    if (!draw.fading || !unit.ModelInstance || unit.MissileAnimationData || !IsOnScreen(unit)) return;
    const UnitModel& model = *unit.ModelInstance->model;
    const int unitClass = unit.Type->UnitClass;
    ShownModel& added = shown.emplace_back(ShownModel{
        unit.ModelInstance.get(),
        model.Pose({GetModelOrientation(draw.screenHeading, draw.tilt), draw.HeadTurnAngle, draw.TurrelTurnAngle,
                    GetAnimationFraction(unit), GetAltitudeFraction(unit), CurrentWorldTick(), FrameTickFraction}),
        BoxOf(unit).Centre(), draw.width * GetModelFill(unitClass) / model.Length() * GetModelShare(unit),
        GetModelTint(unit)});
    added.altitude = draw.place.height;
    if (unitClass == GroundClass || unitClass == NavalClass) added.sinkDepth = -model.minY * 0.75f;
    if (unitClass == SubwaterClass) {
        added.sinkHeight = (model.size.y + model.minY) * 1.1f;
        added.sinkDepth = model.size.y;
    }
    if (!IsAlive(unit)) {
        added.alpha = draw.deathFade;
    } else if (!IsDetected(unit)) {
        added.tintOnly = true;
        added.alpha = GetGhostPulse();
    } else {
        for (const ModelPart& exhaust : model.definition.exhausts)
            added.flames.emplace_back(ComputePartEnds(model, exhaust, added.pose), exhaust.value);
    }
}

// The part of the launcher's model slides out, and fades while the missile's own picture comes.
void ShowLaunch(const Unit& missile, const MapStruct& map, std::vector<ShownModel>& shown) {
    const MissileAnimationData* launch = missile.MissileAnimationData.get();
    const Unit* launcher = missile.Host;
    if (!launch || !launch->instance || !launcher || !launcher->DrawState.fading || !IsDetected(missile)) return;
    const UnitModel& model = *launch->instance->model;
    const float progress = GetLaunchFraction(missile), width = launcher->DrawState.width;
    PoseParameters parameters = launch->GetPoseParameters();
    if (map.GlobeView) {
        const float turned = ScreenAngleOfDirection(launch->Position, launch->HeadingNormal) - launch->IdxAngle;
        parameters.orientation = MultiplyQuaternions(MakeTurn(2, turned), parameters.orientation);
    }
    VisitPlacesOnScreen(
        map, launch->Position.mapX, launch->Position.mapY, launcher->Position.height, 2 * width, [&](Vec2 centre) {
            ShownModel& added = shown.emplace_back(ShownModel{&*launch->instance, model.Pose(parameters), centre,
                                                              width * launch->GetFill() / model.Length(),
                                                              GetModelTint(missile), std::sqrt(1 - progress)});
            const auto [tail, nose] = ComputePartEnds(model, launch->GetPart(), added.pose);
            added.shift = (nose - tail) * (progress * launch->GetPart().value);
            added.flames.emplace_back(PartEnds{tail - (nose - tail) * 0.75f, tail}, 1.0f / 7);
        });
}

// A flame begins at the forward end of its part.
void DrawFlames(const std::vector<ShownModel>& models, const MapStruct& map) {
    if (!DrawExhaust || std::ranges::all_of(models, [](const ShownModel& shown) { return shown.flames.empty(); }))
        return;
    RenderExhaustFlicker();
    int index = 0;
    for (const ShownModel& shown : models) {
        const Mat4 place = GetPlacement(shown, map, false);
        auto onScreen = [&](Vec3 point) {
            al_transform_coordinates_3d(&place, &point.x, &point.y, &point.z);
            return Vec2{point.x, point.y};
        };
        for (const auto& [ends, halfWidth] : shown.flames)
            BatchExhaustFlame(index++, onScreen(ends.end), onScreen(ends.start), halfWidth);
    }
}

}  // namespace

ModelDrawing::ModelDrawing() {
    UseShader(GetModelShader());
    Mat4 projection;
    al_orthographic_transform(&projection, 0, 0, DepthRange, float(DisplaySize.width), float(DisplaySize.height),
                              -DepthRange);
    al_use_projection_transform(&projection);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH);
    al_clear_depth_buffer(1);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_LESS);
    al_set_render_state(ALLEGRO_DEPTH_TEST, true);
}

ModelDrawing::~ModelDrawing() {
    UseShader(nullptr);
    al_set_render_state(ALLEGRO_DEPTH_TEST, false);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA);
    RestoreScreenProjection();
}

void DrawUnitModels(const WorldState& world, MapStruct& map) {
    std::vector<ShownModel> models;
    for (const UnitNode& node : world.units) ShowUnitModel(*node.unit, models);
    for (const FadingUnit& dying : world.fadingUnits) ShowUnitModel(*dying.unit, models);
    for (const UnitNode& node : world.missiles) {
        ShowUnitModel(*node.unit, models);
        ShowLaunch(*node.unit, map, models);
    }
    if (models.empty()) return;
    {
        ModelDrawing drawing;
        for (const ShownModel& shown : models)
            if (DrawShadows && !shown.tintOnly && shown.sinkHeight <= 0) Draw(shown, map, true);
        for (const ShownModel& shown : models) Draw(shown, map, false);
    }
    map.ResetDepthState();
    DrawFlames(models, map);
}

void DrawModelPreview(float x, float y, float width, float height, UnitModel* model, float alpha) {
    constexpr int TicksOfATurn = 900;
    if (!model) return;
    ModelDrawing drawing;
    const float scale = width / std::max(model->Length(), 2 * model->size.y);
    Mat4 place;
    al_scale_transform_3d(&place, -scale, scale, scale);
    al_rotate_transform_3d(&place, 1, 0, 0, Pi / 3);
    al_translate_transform_3d(&place, x + width / 2, y + height / 2 + model->size.y * scale * 0.25f, 0);
    al_use_transform(&place);
    SetModelUniforms(PaletteWhite, false, alpha);
    DrawModelStatic(*model, GetModelOrientation(Phase(TicksOfATurn) * 2 * Pi, 0));
}

ModelInstance* GetModelInstance(Unit& unit) {
    const UnitModel* model =
        unit.MissileType ? GetModelForUnit(*unit.MissileType, unit) : GetModelForUnit(*unit.Type, unit);
    if (!model)
        unit.ModelInstance.reset();
    else if (!unit.ModelInstance || unit.ModelInstance->model.get() != model)
        unit.ModelInstance = MakeDeep<ModelInstance>(model->shared_from_this());
    return unit.ModelInstance.get();
}

void MarkLoadedLauncherSlots(Unit& unit) {
    constexpr float ShownAgainWithin = 0.075f;  // game time before it is reloaded
    ModelInstance* instance = unit.ModelInstance.get();
    if (!instance || unit.MissileType || instance->model->definition.missiles.empty()) return;
    const std::vector<ModelPart>& slots = instance->model->definition.missiles;
    auto show = [&](size_t slot, bool loaded) {
        instance->meshVisible[size_t(slots[slot % slots.size()].index)] = loaded;
    };
    for (size_t slot = 0; slot < slots.size(); slot++) show(slot, true);
    for (const WeaponDelay& delay : unit.Delays)
        if (delay.O >= 0 && delay.time > ShownAgainWithin) show(size_t(delay.O), false);
    size_t first = 0;
    for (const MissileLoadEntry& weapon : unit.Missiles) {
        const auto count = size_t(std::max(0, GetLaunchCount(weapon, &unit, nullptr)));
        for (size_t i = 0; weapon.Count <= 0 && i < std::min(count, slots.size()); i++) show(first + i, false);
        first += count;
    }
}
