/*
 * Turns the world's blasts into triangles on a worker thread and draws the latest finished set.
 * Once a frame the blasts are gathered into a queue of plain values, which goes to the thread if
 * it differs from the one sent before. Drawing takes over new geometry when there is some and
 * otherwise repeats the old, so a slow build delays the blasts but not the frame. The thread
 * answers through the effect object it shares with each explosion: whether it was merged or
 * culled, and which lights it gained.
 */
#include "effects/view/blast_drawing.h"

#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/stop_hooks.h"
#include "core/threads/latest_job_thread.h"
#include "effects/view/effect_queue.h"
#include "effects/view/effect_view.h"
#include "graph/lazy_image.h"
#include "graph/movie.h"
#include "graph/shader.h"
#include "state/world_state.h"

namespace {

// Made with new and not deleted, so no destructor runs for it at exit; the stop hook ends the
// thread.
auto& ExplosionEffectThread = *new LatestJobThread<EffectQueue, EffectGeometry>("effects", BuildAllEffectGeometry);
// What was last submitted, kept for comparison with the next queue.
EffectQueue Requested;
CardMesh<EffectVertex> Mesh;
std::vector<EffectBatch> Batches;

// The batches are index ranges into the mesh, so the two must be replaced together.
void Show(EffectGeometry geometry) {
    Mesh.Fill(std::move(geometry.triangles));
    Batches = std::move(geometry.batches);
}

float GetBlastPhase(const Explosion& explosion) {
    const float life = explosion.type->TimeTotal - Explosion::FirstProgress;
    // Half of the life gives phase 1, the end gives 2. A type without any life counts as over,
    // which also avoids dividing by zero.
    return life > 0 ? std::clamp(2 * (GetAgeInFrame(explosion) - Explosion::FirstProgress) / life, 0.0f, 2.0f) : 2;
}

// What the thread has decided since the last frame.
void FollowEffect(Explosion& explosion) {
    // Shared ownership lets a queue keep the effect after its explosion is gone.
    if (!explosion.effect) explosion.effect = std::make_shared<ExplosionEffect>();
    ExplosionEffect& effect = *explosion.effect;
    explosion.doNotDraw = effect.merged;
    // The exchange takes the gained lights and zeroes them in one step, so none counts twice. The
    // sum is limited as an int before it is narrowed to 8 bits.
    explosion.lightCount =
        uint8_t(std::min<int>(Explosion::MostLights, explosion.lightCount + effect.gainedLights.exchange(0)));
}

// With room for the view to move before the triangles are ready.
bool IsInView(const Explosion& explosion, float pixels, const MapStruct& map, const Mat4& projection) {
    constexpr float Extent = 6;  // how many of its sizes a blast may reach from its foot
    Vec3 foot = PlaceInScene(map, explosion.x, explosion.y, 0);
    // Must come before the projection, which overwrites the foot's depth.
    if (map.GlobeView && foot.z < (GetHorizonDepth(map) - 1) * map.GlobeRadius) return false;
    al_transform_coordinates_3d_projective(&projection, &foot.x, &foot.y, &foot.z);
    // From -1 to 1 into pixels, with y turned round: an x of 0 lands in the middle of the display.
    const Vec2 screen{(1 + foot.x) / 2 * float(DisplaySize.width), (1 - foot.y) / 2 * float(DisplaySize.height)};
    return IsNearScreen(screen, Extent * pixels + 0.05f * float(DisplaySize.width));
}

EffectQueue CollectBlasts(WorldState& world, const MapStruct& map) {
    EffectQueue queue;
    const float pixelsPerMap = GetPixelsPerKm(map) * MapWidthKm;
    const Mat4 projection = GetSceneProjection(map);
    for (Explosion& explosion : world.blasts) {
        const ExplosionType& type = *explosion.type;
        if (!IsBlast(type) || !IsShown(explosion)) continue;
        // Comes before the next test, since it creates the effect and sets doNotDraw.
        FollowEffect(explosion);
        if (explosion.doNotDraw || explosion.effect->culled) continue;
        const float scale = type.drawSize * 2 / MapWidthKm * map.ExplosionScaling, phase = GetBlastPhase(explosion);
        // Divided by the pixels per map width, the height is in the same unit as the scale.
        const float height = GetSceneHeight(map, LiftOntoRelief(map, explosion.x, explosion.y, explosion.height));
        // The shape goes along as a bare pointer, so it must live until the thread has let go of
        // the queue.
        queue.push_back({explosion.effect, type.shape.get(), explosion.x, explosion.y, height / pixelsPerMap, scale,
                         phase, phase * type.TimeTotal, explosion.lightCount,
                         IsInView(explosion, scale * pixelsPerMap, map, projection)});
    }
    return queue;
}

}  // namespace

void StartExplosionEffectThread() {
    ExplosionEffectThread.Start();
    AddStopHook(StopOrder::Effects, "effects", StopExplosionEffectThread);
}

void StopExplosionEffectThread() { ExplosionEffectThread.Stop(); }

void RequestBlasts(WorldState& world, const MapStruct& map) {
    // With explosions switched off an empty queue still goes out, which clears those on the
    // screen.
    EffectQueue queue = DrawExplosions ? CollectBlasts(world, map) : EffectQueue();
    // While nothing changes, as in a paused game, the thread gets no work.
    if (queue == Requested) return;
    Requested = queue;
    ExplosionEffectThread.Submit(std::move(queue));
}

void DrawEffectBatches(const MapStruct& map) {
    if (std::optional<EffectGeometry> published = ExplosionEffectThread.Take()) Show(std::move(*published));
    if (Batches.empty()) return;
    ShaderScope shader(CreateShader("simple_default", "ext_vertex_ee"));
    UseProjection(map.ViewProjection);
    SetEffectViewUniforms(map);
    SetShaderUniform("GlobeModel", map.GlobeModel);
    SetShaderUniform("SceneProjection", GetSceneProjection(map));
    SetShaderUniform("ViewTilt", GetViewTilt(map));
    for (const EffectBatch& batch : Batches) {
        SetBlendMode(batch.additive ? BlendMode::Additive : BlendMode::Normal);
        // A picture that has no bitmap yet leaves out its batch for this frame.
        if (ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(batch.image)) Mesh.Draw(bitmap, batch.firstIndex, batch.count);
    }
    SetBlendMode(BlendMode::Normal);
    // Puts back the projection that was replaced above for the shader.
    UseViewProjection(map);
}

bool AreBlastsOnTheirWay() { return ExplosionEffectThread.IsBusy(); }

void ForgetBlasts() {
    ExplosionEffectThread.Forget();
    // Without this, the same blasts requested again would count as unchanged and not be built.
    Requested = {};
    Show({});
}

static void PrepareImages(const ExplosionType& type) {
    std::vector<const Movie*> films{type.movie};
    if (const ExplosionShape* shape = type.shape.get())
        films.insert(films.end(), {shape->base.ImageMov.movie, shape->base.WhiteMov.movie, shape->hat.ImageMov.movie,
                                   shape->waterRing.ImageMov.movie});
    // Types may lack some of these films, so null and empty ones are passed over.
    for (const Movie* film : films)
        if (film && !film->frames.empty()) PrepareLazyImages(&film->frames.front().image->name, 1);
}

void PrepareBlastImages() {
    for (const std::unique_ptr<ExplosionType>& type : ExplosionTypes()) {
        PrepareImages(*type);
        for (const std::unique_ptr<ExplosionType>& variant : type->variants)
            if (variant) PrepareImages(*variant);
    }
}
