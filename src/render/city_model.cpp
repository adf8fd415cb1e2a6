/*
 * Draws the 3D models of cities and their shadows, and describes a shadow for the key of a kept
 * layer. A city gets its CityModel at the first draw; Load then reads the meshes or moves the
 * model to the front of a list shared by all cities. Placement needs the scales that Load reads,
 * so loading comes first. Whether a city is drawn at all hangs on the state that its unit's
 * DrawState got earlier in the frame.
 */
#include "render/city_model.h"

#include <algorithm>
#include <list>

#include <allegro5/allegro.h>

#include "core/files/file.h"
#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/shader.h"
#include "render/kept_layer.h"
#include "render/scene.h"
#include "render/unit_view.h"
#include "rules/models/model_mesh.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/unit_queries.h"

namespace {

constexpr size_t CachedModels = 25;
std::list<CityModel*> cache;  // the one used last first

// The growing of a city that has just come into view.
float AppearScale(const Unit& unit) { return unit.DrawState.fade < 20 ? (unit.DrawState.fade + 1) / 21.0f : 1; }

// Its model is larger than its box.
bool IsNearScreen(const Unit& city) {
    // A box 40 wide counts as near from x = -120 up to 80 past the right edge. Below the screen
    // one height is allowed, since a model can reach up into view.
    const Box box = BoxOf(city);
    return box.x + 3 * box.width > 0 && box.Bottom() > 0 && float(DisplaySize.width) > box.x - 2 * box.width &&
           float(DisplaySize.height) > box.y - box.height;
}

bool CanDraw(const City& city) {
    const Unit* unit = city.CityUnit.reference;
    return city.HasModel() && unit && unit->DrawState.drawn && IsNearScreen(*unit);
}

Mat4 GetPlacement(const City& city, const MapStruct& map) {
    // With a FlatMapWidth of 131072 and a Scale of 2 the factor is 2 * 131072 / 262144 = 1. The
    // growth applies to the ground plan, while the height has its full size from the start.
    const float scale = map.FlatMapWidth * city.Model->Scale / (1 << 18),
                grown = scale * AppearScale(*city.CityUnit.reference);
    Mat4 place;
    al_scale_transform_3d(&place, grown, grown, scale * city.Model->HeightScale);
    StandInScene(
        map, PlaceInScene(map, city.Position.mapX, city.Position.mapY, GetShownAltitude(*city.CityUnit.reference, map)),
        place);
    return place;
}

// With the projection and the depth test of the pass.
void Draw(City& city, const MapStruct& map, const Color& tint, bool silhouette) {
    if (!city.Model) city.Model = std::make_shared<CityModel>(city.ModelFile);
    // Must come before GetPlacement, which multiplies by the Scale from the file; until then it is
    // 0.
    city.Model->Load();
    const Mat4 place = GetPlacement(city, map);
    al_use_transform(&place);

    if (!silhouette) {
        SetShaderUniform("TintOnly", false);
        SetShaderUniform("SinkHeight", 0.0f);
        SetShaderUniform("SinkTranspDepth", 0.0f);
    }
    SetShaderUniform("tint", tint);
    SetShaderUniform("alpha", 1.0f);
    ResetBoneUniforms();
    const CityModel& model = *city.Model;
    // The globe's mesh borrows the vertices of the flat one, so both are handed to DrawMesh.
    bool globe = map.GlobeView && model.GlobeMesh;
    if (const std::shared_ptr<ModelMesh>& mesh = globe ? model.GlobeMesh : model.Mesh)
        DrawMesh(*mesh, globe ? model.Mesh.get() : nullptr, DestructionImages[city.GetDestructionLevel()]);
}

}  // namespace

// The list holds bare pointers, so a model has to leave it before it dies.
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
    // If the file won't open, the model still enters the list without meshes. Draw then skips it,
    // and the file isn't tried again on each draw.
    FileStruct file;
    if (file.Open(FileName.c_str(), "rb")) {
        Mesh = ReadPackedMesh(file, nullptr);
        GlobeMesh = ReadPackedMesh(file, Mesh.get());
        file.Read(&Scale, sizeof Scale);
        file.Read(&HeightScale, sizeof HeightScale);
    }
    // A model used in this tick stays even when the list is full, else a view of 26 cities would
    // read files again in every frame. The list may thus grow past 25.
    if (cache.size() >= CachedModels && cache.back()->LastUsedTick != UITick) cache.back()->DropCacheEntry();
    cache.push_front(this);
}

void DrawCityModel(City& city, MapStruct& map, float brightness) {
    if (!CanDraw(city) || !city.CityUnit.reference->DrawState.modelShown) return;
    const Color tint = city.IsInUnownedRegion() ? CityColors.neutral : GetDrawColor(*city.CityUnit.reference);
    Draw(city, map, ScaledColor(tint, brightness), false);
}

void DrawCityShadow(City& city, MapStruct& map) {
    if (CanDraw(city)) Draw(city, map, ScaledColor(CityColors.silhouette, 1), true);
}

void DescribeCityShadow(LayerKey& key, const City& city, const MapStruct& map) {
    if (!CanDraw(city)) return;
    // The first draw creates the model and so changes the key; without one there is no scale to
    // place it by.
    key.Add(&city, bool(city.Model));
    if (city.Model) key.Add(GetPlacement(city, map));
}
