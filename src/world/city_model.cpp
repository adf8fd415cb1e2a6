/*
 * Draws the models of cities, flat or on the globe, and keeps the meshes used last in memory. Both
 * drawing methods first ask CanDraw, then Load the meshes, build a transform from the map's scale
 * and the place of the city, and leave the render state to DrawAt. Load keeps the cache ordered by
 * last use, which is what lets it judge by the last entry alone whether one can go.
 */
#include "world/city_model.h"

#include <algorithm>
#include <list>

#include <allegro5/allegro.h>

#include "core/file.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/shader.h"
#include "players/player.h"
#include "render/model_mesh.h"
#include "ui/ui_clock.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"

namespace {

// Not a hard limit: the cache grows past it while even the oldest entry was used in the current
// tick.
constexpr size_t CachedModels = 25;
// Plain pointers that own nothing; the destructor of a model takes it out, or the list would keep
// a dangling one.
std::list<CityModel*> cache;  // the one used last first

// The growing of a city that has just come into view.
float AppearScale(const Unit& unit) { return unit.DrawState.fade < 20 ? (unit.DrawState.fade + 1) / 21.0f : 1; }

// The unit has to be tested before IsOnScreen, which reads it without a test.
bool CanDraw(const City& city) {
    return city.Model && city.CityUnit[0] && city.CityUnit[0]->DrawState.drawn && city.IsOnScreen();
}

// Draws the model where the transform puts it.
void DrawAt(City& city, const MapStruct& map, const ALLEGRO_TRANSFORM& place, const Color& tint, bool silhouette) {
    // A copy, because al_use_transform below changes the current transform; it is put back at the
    // end. Composing applies the place first and the old transform after it.
    ALLEGRO_TRANSFORM before = *al_get_current_transform(), all = place;
    al_compose_transform(&all, &before);
    al_use_transform(&all);
    al_set_render_state(ALLEGRO_DEPTH_TEST, 1);
    al_set_render_state(ALLEGRO_DEPTH_FUNCTION, ALLEGRO_RENDER_LESS);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA | ALLEGRO_MASK_DEPTH);
    // Drops pixels with alpha 0, which would otherwise write depth and hide what is drawn behind
    // them later.
    al_set_render_state(ALLEGRO_ALPHA_TEST, 1);
    al_set_render_state(ALLEGRO_ALPHA_FUNCTION, ALLEGRO_RENDER_GREATER);
    al_set_render_state(ALLEGRO_ALPHA_TEST_VALUE, 0);
    // For a silhouette these three stay as the caller set them.
    if (!silhouette) {
        SetShaderUniform("TintOnly", 0);
        SetShaderUniform("SinkHeight", 0.0f);
        SetShaderUniform("SinkTranspDepth", 0.0f);
    }
    SetShaderUniform("tint", tint);
    SetShaderUniform("alpha", 1.0f);
    ResetBoneUniforms();
    const CityModel& model = *city.Model;
    bool globe = map.IsGlobeView() && model.GlobeMesh;
    // The globe mesh was unpacked with the flat one as its base, so it is drawn together with it.
    // A model without a mesh draws nothing.
    if (const std::shared_ptr<ModelMesh>& mesh = globe ? model.GlobeMesh : model.Mesh)
        DrawMesh(*mesh, globe ? model.Mesh.get() : nullptr, DestructionImages[city.GetDestructionLevel()]);
    al_set_render_state(ALLEGRO_ALPHA_TEST, 0);
    al_set_render_state(ALLEGRO_DEPTH_TEST, 0);
    al_use_transform(&before);
}

}  // namespace

CityModel::~CityModel() { DropCacheEntry(); }

void CityModel::DropCacheEntry() {
    cache.remove(this);
    Mesh = GlobeMesh = nullptr;
}

void CityModel::Load() {
    LastUsedTick = UITick;
    auto entry = std::ranges::find(cache, this);
    if (entry != cache.end()) {
        cache.splice(cache.begin(), cache, entry);
        return;
    }
    FileStruct file;
    // A file that can't be opened still gets a cache entry, so it isn't tried again at each
    // drawing while the entry lasts.
    if (file.Open(FileName.c_str(), "rb")) {
        Mesh = ReadPackedMesh(file, nullptr);
        GlobeMesh = ReadPackedMesh(file, Mesh.get());
        file.Read(&Scale, sizeof Scale);
        file.Read(&HeightScale, sizeof HeightScale);
    }
    // If the oldest was used in this tick, so were the others, and dropping one would make models
    // in view reload each other. At most one goes per load.
    if (cache.size() >= CachedModels && cache.back()->LastUsedTick != UITick) cache.back()->DropCacheEntry();
    cache.push_front(this);
}

bool City::IsOnScreen() const {
    const UnitDrawState& box = CityUnit[0]->DrawState;
    // The margins leave room for a model wider than its box: with a width of 20, x may run from
    // -60 to 40 beyond the right edge.
    return box.x + 3 * box.width > 0 && box.y + box.height > 0 && DisplaySize.width > box.x - 2 * box.width &&
           DisplaySize.height > box.y - box.height;
}

void City::DrawModel(MapStruct& map, float brightness) {
    if (!CanDraw(*this) || !CityUnit[0]->DrawState.animated) return;
    Model->Load();
    const UnitDrawState& box = CityUnit[0]->DrawState;
    float scale = map.FlatMapWidth * Model->Scale / (1 << 18), vertical = scale * Model->HeightScale;
    if (map.IsGlobeView() && map.IsTerrainView()) vertical /= map.GlobeRadius;
    // Comes after the height was derived, so just the ground plan grows: fade 0 gives 1/21 of the
    // size, 19 gives 20/21, and 20 or more all of it.
    scale *= AppearScale(*CityUnit[0]);
    Mat4 place;
    al_scale_transform_3d(&place, scale, scale, vertical);
    al_translate_transform_3d(&place, box.projectedX + box.width * 0.5f, box.projectedY + box.height * 0.5f, box.depth);
    Color tint = IsInUnownedRegion() ? CityColors.neutral : GetDrawColor(*CityUnit[0]);
    DrawAt(*this, map, place, ScaledColor(tint, brightness), false);
}

void City::DrawGlobeModel(MapStruct& map, float brightness) {
    if (!CanDraw(*this)) return;
    Model->Load();
    const UnitDrawState& box = CityUnit[0]->DrawState;
    float scale = map.FlatMapWidth * Model->Scale / (1 << 18), vertical = scale * Model->HeightScale;
    scale *= AppearScale(*CityUnit[0]);
    Mat4 place;
    al_scale_transform_3d(&place, scale, scale, vertical);
    float height = Position.height * 0.05f * 1.25f * 0.001953125f * map.FlatMapWidth;
    if (map.IsGlobeView()) {
        // The model stands on the sphere, pushed out along its own direction, and then turns with
        // the globe.
        float radius = height * (map.IsTerrainView() ? 1.01f : 1) + map.GlobeRadius;
        const Vec3& up = Position.vector;
        al_translate_transform_3d(&place, -up.y * radius, up.z * radius, -up.x * radius);
        al_compose_transform(&place, &map.GlobeModel);
    } else {
        al_translate_transform_3d(&place, box.projectedX + box.width * 0.5f, box.projectedY + box.height * 0.5f,
                                  height);
    }
    DrawAt(*this, map, place, ScaledColor(CityColors.silhouette, brightness), true);
}
