/*
 * Shows units and missiles as posed models, with shadows, ghosts, wrecks and engine flames.
 * PoseUnitModels fills one shared list a frame and the later passes walk it, so it has to run
 * before them. The list keeps plain pointers to model instances, which must not be replaced or
 * freed while it is still drawn. Flames go through a second list: PrepareModelFlames projects them
 * to pixels and DrawModelFlames batches them. The rest picks the instance a unit keeps, hides
 * missiles its launcher has fired and draws a turning preview.
 */
#include "render/model_drawing.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <tuple>

#include <allegro5/allegro.h>

#include "core/files/settings.h"
#include "effects/view/effect_view.h"
#include "effects/view/exhaust.h"
#include "graph/batch2d.h"
#include "graph/opengl.h"
#include "graph/shader.h"
#include "render/elbow_room.h"
#include "render/kept_layer.h"
#include "render/map_frame.h"
#include "render/pulse.h"
#include "render/scene.h"
#include "render/unit_display.h"
#include "render/unit_sprites.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/values.h"
#include "rules/models/model_instance.h"
#include "rules/units/pictures.h"
#include "state/world_state.h"
#include "units/hosting/launch.h"
#include "units/movement/launch_animation.h"
#include "units/unit_queries.h"

namespace {

// A model as it stands in this frame.
struct ShownModel {
    enum Kind { Seen, Ghost, Wreck };

    // Not owned: it belongs to the unit, or to the launch animation of a missile.
    const ModelInstance* instance;
    ModelPose pose;
    Vec3 place;  // in the scene
    float scale;
    Color tint;
    uint32_t uid;
    float alpha = 1;
    Kind kind = Seen;
    float sinkHeight = 0, sinkDepth = 0;                  // below the height it fades over the depth
    float shadowSize = 1;                                 // 0 without a shadow
    Vec3 shift = {};                                      // of a missile on its way out, in the model's lengths
    std::vector<std::pair<PartEnds, float>> flames = {};  // with their half widths in their lengths
};

std::vector<ShownModel> Models;
std::vector<ExhaustFlame> ModelFlames;  // of this frame

// The steps apply in the order written: shift in the model's own lengths, scale, then the place in
// the scene. The negative x mirrors the model, which also reverses the winding of its faces, so
// the culling in DrawAll depends on it. A size below 1 shrinks the model for its shadow.
Mat4 GetPlacement(const ShownModel& shown, const MapStruct& map, float size = 1) {
    Mat4 place;
    al_translate_transform_3d(&place, shown.shift.x, shown.shift.y, shown.shift.z);
    size *= shown.scale;
    al_scale_transform_3d(&place, -size, size, size);
    StandInScene(map, shown.place, place);
    return place;
}

// Uniforms keep their values from one model to the next, so the sink values are set even when they
// are 0; otherwise a ship's fade would carry over to a model without one.
void SetModelUniforms(const Color& tint, bool tintOnly, float alpha, float sinkHeight = 0, float sinkDepth = 0) {
    SetShaderUniform("TintOnly", tintOnly);
    SetShaderUniform("tint", tint);
    SetShaderUniform("alpha", alpha);
    SetShaderUniform("SinkHeight", sinkHeight);
    SetShaderUniform("SinkTranspDepth", sinkDepth);
}

// Models of one kind are drawn in the order of the list. The uniforms are set again only when the
// look differs from that of the model drawn before, so whatever SetModelUniforms takes from a
// model must also be part of the look.
void DrawAll(const MapStruct& map, ShownModel::Kind kind) {
    auto look = [](const ShownModel& shown) {
        return std::tuple(shown.tint, shown.alpha, shown.sinkHeight, shown.sinkDepth);
    };
    const ShownModel* last = nullptr;
    glCullFace(GL_BACK);
    for (const ShownModel& shown : Models) {
        if (shown.kind != kind) continue;
        const Mat4 place = GetPlacement(shown, map);
        al_use_transform(&place);
        if (!last || look(*last) != look(shown))
            SetModelUniforms(shown.tint, kind == ShownModel::Ghost, shown.alpha, shown.sinkHeight, shown.sinkDepth);
        last = &shown;
        // What looks away is hidden then, and need not be drawn.
        const bool opaque = kind == ShownModel::Seen && shown.alpha >= 1;
        if (opaque)
            glEnable(GL_CULL_FACE);
        else
            glDisable(GL_CULL_FACE);
        DrawModelInstance(*shown.instance, shown.pose, opaque);
    }
    glDisable(GL_CULL_FACE);
}

// A colour that is not opaque tints less.
Color GetModelTint(const Unit& unit) {
    // With an alpha of 0.25 the tint is three quarters white and one quarter the colour; with 0
    // the model keeps its own colours.
    const Color color = GetDrawColor(unit);
    return LerpColor(PaletteWhite, {color.r, color.g, color.b, 1}, color.a);
}

// Adds the unit's model to the list if it is shown and on the screen. A missile with launch
// animation data is left out here, because ShowLaunch adds it from the launcher's side.
void ShowUnitModel(Unit& unit, const MapStruct& map) {
    const UnitDrawState& draw = unit.DrawState;
    if (!draw.modelShown || !unit.ModelInstance || unit.MissileAnimationData || !IsOnScreen(unit)) return;
    const UnitModel& model = *unit.ModelInstance->model;
    const int unitClass = unit.Type->UnitClass;
    // The reference holds until the next model is added, which may move the whole list.
    ShownModel& added = Models.emplace_back(ShownModel{
        unit.ModelInstance.get(),
        model.Pose({GetModelOrientation(draw.screenHeading, draw.tilt), draw.HeadTurnAngle, draw.TurrelTurnAngle,
                    GetAnimationFraction(unit), GetAltitudeFraction(unit), CurrentWorldTick(), FrameTickFraction}),
        PlaceInScene(map, draw.place.mapX, draw.place.mapY, GetShownAltitude(unit, map)),
        draw.width * GetModelFill(unitClass) / model.Length() * GetModelShare(unit), GetModelTint(unit), unit.UID});
    // The shadow is full at height 0, three quarters at 37.5 and half from 75 upwards.
    added.shadowSize = 1 - std::clamp(draw.place.height / 75, 0.0f, 1.0f) / 2;
    // What lies below the origin fades: with a minY of -4 the fade starts at 0 and runs over a
    // depth of 3.
    if (unitClass == GroundClass || unitClass == NavalClass) added.sinkDepth = -model.minY * 0.75f;
    if (unitClass == SubwaterClass) {
        // The fade starts a little above the top, so the whole hull is inside it. With a size.y of
        // 10 and a minY of -4 the top is at 6, the fade starts at 6.6 and runs over 10.
        added.sinkHeight = (model.size.y + model.minY) * 1.1f;
        added.sinkDepth = model.size.y;
        added.shadowSize = 0;
    }
    // Death is tested before detection, so a dying unit fades as a wreck even when it is not
    // detected.
    if (!IsAlive(unit)) {
        added.kind = ShownModel::Wreck;
        added.alpha = draw.deathFade;
    } else if (!IsDetected(unit)) {
        added.kind = ShownModel::Ghost;
        // The ghost is drawn with TintOnly, so it takes the full draw colour instead of the tint
        // mixed with white.
        added.tint = GetDrawColor(unit);
        added.alpha = 0.6f * GetGhostPulse();  // the ground shines through
    } else {
        const std::vector<ModelPart>& exhausts = model.definition.exhausts;
        const std::vector<PartEnds> ends = ComputePartPointPairs(model, exhausts, added.pose);
        // The ends come in the order of the exhausts, and the value of each exhaust is the half
        // width of its flame.
        for (size_t i = 0; i < ends.size(); i++) added.flames.emplace_back(ends[i], exhausts[i].value);
    }
}

// From 0 while the nozzle is under water to 1 when the whole flame is above it.
float GetExhaustIntensity(const PartEnds& flame, float risen) {
    // The flame's end is the nozzle and its start the tip. With the nozzle at 1 and the tip at -1
    // the result is 0.5; with the tip at -9 it would be 0.1 and is raised to 0.25. The division is
    // reached only with the nozzle above 0 and the tip below, so the divisor is positive.
    const float nozzle = flame.end.z + risen, tip = flame.start.z + risen;
    if (nozzle <= 0) return 0;
    return tip >= 0 ? 1 : std::max(0.25f, nozzle / (nozzle - tip));
}

// The part of the launcher's model slides out, and shrinks and fades while the missile's own picture comes.
void ShowLaunch(const Unit& missile, const MapStruct& map) {
    const MissileAnimationData* launch = missile.MissileAnimationData.get();
    const Unit* launcher = missile.Host;
    if (!launch || !launch->instance || !launcher || !launcher->DrawState.modelShown || !IsDetected(missile)) return;
    // The box is taken four times as large, since the missile can be in sight beside a launcher
    // that is just off the screen.
    if (!launcher->DrawState.drawn || !BoxOf(*launcher).Scaled(4).OverlapsScreen()) return;
    const UnitModel& model = *launch->instance->model;
    // The size stays near full for long and drops late: 1 at the start, about 0.86 halfway, 0.15
    // at the end. The progress must not exceed 1, or the power and the square root below give no
    // number.
    const float progress = GetLaunchFraction(missile, FrameTickFraction * TickTime),
                ease = std::pow(1 - progress, 0.25f) * 0.85f + 0.15f;
    PoseParameters parameters = launch->GetPoseParameters();
    if (map.GlobeView) {
        // On the globe a heading has another angle on the screen than its own; the difference is
        // added as an outer turn about the upright axis.
        const float turned = ScreenAngleOfDirection(launch->Position, launch->HeadingNormal) - launch->IdxAngle;
        parameters.orientation = MultiplyQuaternions(MakeTurn(2, turned), parameters.orientation);
    }
    const GlobePoint place = GetShownPlace(*launcher, launch->Position);
    ShownModel& added =
        Models.emplace_back(ShownModel{&*launch->instance, model.Pose(parameters),
                                       PlaceInScene(map, place.mapX, place.mapY, GetShownAltitude(*launcher, map)),
                                       launcher->DrawState.width * launch->GetFill() / model.Length() * ease,
                                       GetModelTint(missile), missile.UID, std::sqrt(1 - progress)});

    // MissileNum is used as an index without a check, so it must name a missile of this model.
    const auto [tail, nose] = ComputeMissilePoints(model, added.pose)[size_t(launch->MissileNum)];
    // The way is measured in lengths of the missile: with a part value of 2, half the progress
    // moves it by one length.
    const Vec3 way = (nose - tail) * (progress * launch->GetPart().value), middle = LerpVec3(tail, nose, 0.5f);
    // The placement scales by the ease after the shift, so the shift is divided by it first. With
    // the middle at 4, a way of 2 and an ease of 0.5 the shift is 8, and (4 + 8) * 0.5 = 6 puts
    // the middle at 4 + 2.
    added.shift = (middle + way) * (1 / ease) - middle;  // it shrinks about its own middle
    // At the start this is the fade a ship gets in ShowUnitModel. As the missile moves out, the
    // fade begins lower on it by the way it has gone: with a way of 3 and a minY of -4, at -3 and
    // over a depth of 5.25.
    added.sinkHeight = -LengthVec3(way);
    added.sinkDepth = (LengthVec3(way) - model.minY) * 0.75f;
    PartEnds flame{tail - (nose - tail) * 0.75f, tail};
    const float intensity = launch->Position.height > 0 || !launch->IsNavalType ? 1 : GetExhaustIntensity(flame, way.z);
    // A partly risen flame is shortened towards the nozzle: at 0.25 a quarter of its length is
    // left.
    flame.start = LerpVec3(flame.end, flame.start, intensity);
    if (intensity > 0) added.flames.emplace_back(flame, 1.0f / 7);
}

bool ThrowsShadow(const ShownModel& shown) { return shown.kind == ShownModel::Seen && shown.shadowSize > 0; }

}  // namespace

ModelDrawing::ModelDrawing(const Mat4& projection, bool skinned) {
    UseShader(GetModelShader(skinned));
    UseProjection(projection);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH);
    // The write mask has to include depth before this, since clearing skips what the mask shuts
    // out. 1 is the far end, so the first face drawn at a point passes the test.
    al_clear_depth_buffer(1);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_LESS);
    al_set_render_state(ALLEGRO_DEPTH_TEST, true);
}

// The depth function stays as it was last set, which has no effect while the test is off; the
// constructor sets it anew.
ModelDrawing::~ModelDrawing() {
    UseShader(nullptr);
    al_set_render_state(ALLEGRO_DEPTH_TEST, false);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA);
    RestoreScreenProjection();
}

// The list is cleared before the world is checked, so without a world the later passes find
// nothing. Dying units come first, then units, then missiles, and DrawAll keeps that order within
// a kind.
void PoseUnitModels(const WorldState* world, const MapStruct& map) {
    Models.clear();
    if (!world) return;
    for (const FadingUnit& dying : world->fadingUnits) ShowUnitModel(*dying.unit, map);
    for (const UnitNode& node : world->units) ShowUnitModel(*node.unit, map);
    for (const UnitNode& node : world->missiles) {
        ShowUnitModel(*node.unit, map);
        ShowLaunch(*node.unit, map);
    }
}

bool HasModelShadows() { return std::ranges::any_of(Models, ThrowsShadow); }

// One skinned model is enough to choose the skinned shader for the whole pass.
bool AreModelsSkinned() {
    return std::ranges::any_of(Models, [](const ShownModel& shown) { return shown.instance->model->skinned; });
}

// Adds to the key what DrawModelShadows draws with: model, placement, fades, pose and visible
// meshes. A new input there belongs here too, or two different shadow pictures would get the same
// key.
void DescribeModelShadows(LayerKey& key, const MapStruct& map) {
    for (const ShownModel& shown : Models | std::views::filter(ThrowsShadow)) {
        key.Add(shown.instance->model.get(), GetPlacement(shown, map, shown.shadowSize), shown.alpha, shown.sinkHeight,
                shown.sinkDepth);
        for (const BonePlace& bone : shown.pose) key.Add(bone);
        for (bool visible : shown.instance->meshVisible) key.Add(visible);
    }
}

void DrawModelShadows(const MapStruct& map) {
    for (const ShownModel& shown : Models | std::views::filter(ThrowsShadow)) {
        const Mat4 place = GetPlacement(shown, map, shown.shadowSize);
        al_use_transform(&place);
        // The alpha goes in through this uniform, and the ordinary alpha below stays 1.
        SetShaderUniform("RenderShadowCaster", shown.alpha);
        SetModelUniforms(PaletteWhite, false, 1, shown.sinkHeight, shown.sinkDepth);
        DrawModelInstance(*shown.instance, shown.pose);
    }
}

void DrawModelGhosts(const MapStruct& map) {
    // Leaving here also spares the clearing of the depth buffer.
    if (!std::ranges::count(Models, ShownModel::Ghost, &ShownModel::kind)) return;
    ModelDrawing drawing(GetSceneProjection(map), AreModelsSkinned());
    // Light adds up: only the nearest face of each point may give any.
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_DEPTH);
    DrawAll(map, ShownModel::Ghost);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA);
    // The first pass left the nearest depth of each point. Now only faces at exactly that depth
    // are drawn, so both passes must use the same transforms and poses.
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_EQUAL);
    DrawAll(map, ShownModel::Ghost);
}

void DrawUnitModels(const MapStruct& map) {
    if (Models.empty()) return;
    ModelDrawing drawing(GetSceneProjection(map), AreModelsSkinned());
    // A wreck that fades hides nothing.
    al_set_render_state(ALLEGRO_DEPTH_TEST, false);
    DrawAll(map, ShownModel::Wreck);
    // With the test off no depth was written either, so the models drawn next cover the wrecks
    // wherever they overlap.
    al_set_render_state(ALLEGRO_DEPTH_TEST, true);
    DrawAll(map, ShownModel::Seen);
}

// A flame begins at the forward end of its part.
void PrepareModelFlames(const MapStruct& map) {
    // Cleared here and not in PoseUnitModels, so without this call DrawModelFlames would repeat
    // the flames of the frame before.
    ModelFlames.clear();
    const Mat4 projection = GetSceneProjection(map);
    for (const ShownModel& shown : Models) {
        if (shown.flames.empty()) continue;
        Mat4 place = GetPlacement(shown, map);
        // Placement and projection become one transform, which yields coordinates from -1 to 1
        // with y upwards. On a screen of 1000 by 800 the point (0.5, 0.5) lands on pixel (750,
        // 200).
        al_compose_transform(&place, &projection);
        auto onScreen = [&](Vec3 point) {
            al_transform_coordinates_3d_projective(&place, &point.x, &point.y, &point.z);
            return Vec2{(1 + point.x) / 2 * float(DisplaySize.width), (1 - point.y) / 2 * float(DisplaySize.height)};
        };
        // Each flame of a model gets its own number, which stays the same from frame to frame as
        // long as the order of the exhausts does.
        uint32_t flicker = shown.uid;
        for (const auto& [ends, halfWidth] : shown.flames)
            ModelFlames.push_back({flicker++, onScreen(ends.end), onScreen(ends.start), halfWidth});
    }
    if (!ModelFlames.empty()) RenderExhaustFlicker(ModelFlames);
}

void DrawModelFlames() {
    for (const ExhaustFlame& flame : ModelFlames) BatchExhaustFlame(flame);
}

void DrawModelPreview(float x, float y, float width, float height, UnitModel* model, float alpha) {
    constexpr int TicksOfATurn = 900;
    if (!model) return;
    constexpr float DepthRange = 4096;  // pixels
    Mat4 projection;
    al_orthographic_transform(&projection, 0, 0, DepthRange, float(DisplaySize.width), float(DisplaySize.height),
                              -DepthRange);
    ModelDrawing drawing(projection, model->skinned);
    // The longer of the length and twice the height fills the width: at a width of 100, length 20
    // and height 5 give 5 pixels a unit, while height 15 gives 3.3.
    const float scale = width / std::max(model->Length(), 2 * model->size.y);
    Mat4 place;
    al_scale_transform_3d(&place, -scale, scale, scale);
    // A tilt of 60 degrees shows the model aslant. It comes after the scale and before the move,
    // so it turns about the model's origin.
    al_rotate_transform_3d(&place, 1, 0, 0, Pi / 3);
    // y grows downwards here, so the origin sits a quarter of the model's height below the middle
    // of the field.
    al_translate_transform_3d(&place, x + width / 2, y + height / 2 + model->size.y * scale * 0.25f, 0);
    al_use_transform(&place);
    SetModelUniforms(PaletteWhite, false, alpha);
    DrawModelStatic(*model, GetModelOrientation(Phase(TicksOfATurn) * 2 * Pi, 0));
}

// The instance is kept while the model stays the same, and with it the visibility of its meshes. A
// change of model frees the old instance, so this must not run between PoseUnitModels and the
// drawing of its list.
ModelInstance* GetModelInstance(Unit& unit) {
    const UnitModel* model =
        unit.MissileType ? GetModelForUnit(*unit.MissileType, unit) : GetModelForUnit(*unit.Type, unit);
    if (!model)
        unit.ModelInstance.reset();
    else if (!unit.ModelInstance || unit.ModelInstance->model.get() != model)
        unit.ModelInstance = MakeDeep<ModelInstance>(model->shared_from_this());
    return unit.ModelInstance.get();
}

// Shows every slot first, then hides those that reload and those of empty weapons. A slot hidden
// for either reason stays hidden.
void MarkLoadedLauncherSlots(Unit& unit) {
    constexpr float ShownAgainWithin = 0.075f;  // game time before it is reloaded
    ModelInstance* instance = unit.ModelInstance.get();
    if (!instance || unit.MissileType || instance->model->definition.missiles.empty()) return;
    const std::vector<ModelPart>& slots = instance->model->definition.missiles;
    auto show = [&](size_t slot, bool loaded) {
        // Slot numbers beyond the model's slots wrap round: with 4 slots, number 5 is slot 1. The
        // check for an empty list above keeps the division valid.
        instance->meshVisible[size_t(slots[slot % slots.size()].index)] = loaded;
    };
    for (size_t slot = 0; slot < slots.size(); slot++) show(slot, true);
    for (const WeaponDelay& delay : unit.Delays)
        if (delay.O >= 0 && delay.time > ShownAgainWithin) show(size_t(delay.O), false);
    // The weapons take slots one after another, each as many as its launch count. With counts of 2
    // and 3 and the second weapon empty, slots 2, 3 and 4 are hidden. Weapons that still have
    // missiles advance the position too.
    size_t first = 0;
    for (const MissileLoadEntry& weapon : unit.Missiles) {
        const auto count = size_t(std::max(0, GetLaunchCount(weapon, &unit, nullptr)));
        for (size_t i = 0; weapon.Count <= 0 && i < std::min(count, slots.size()); i++) show(first + i, false);
        first += count;
    }
}
