#include "render/still_ground.h"

#include "graph/bitmap.h"
#include "graph/lazy_image.h"
#include "render/big_texture.h"
#include "render/border_drawing.h"
#include "render/light_damage.h"
#include "render/map_camera.h"
#include "render/map_render.h"
#include "render/shadow_passes.h"
#include "render/water.h"
#include "state/map/map_struct.h"

namespace {

// Waves do; and nobody knows what a map's own shaders show.
bool DoesGroundMove(const MapStruct& map) {
    return GetWaterBlend(map.MapScale) > 0 || (map.TerrainView ? map.TerrainShader : map.MapShader);
}

LayerKey DescribeGround(MapStruct& map) {
    LayerKey key;
    DescribeMapView(key, map);
    GetLightBitmap(*map.Texture);  // takes what has gone out since
    const GroundTiles& ground = GetRenderState(map).ground;
    const LazyImage* bands = map.AbstractTextureImage;  // beyond the poles; they are painted on the way
    key.Add(map.MapScale, map.MaxScale, GetDiscolorFactor(map), map.SpecularColor, HasGloss(map), MapContrast,
            ground.complete, ground.firstOfLevel, GetMaskAndShadowVersions(), GetRenderState(map).lights,
            map.TextureImage, map.Texture->number, map.Texture->copiedLightPixels,
            bands && bands->loaded && !bands->loaded->blank);
    for (const GroundTiles::Draw& tile : ground.draws)
        key.Add(tile.mesh, tile.place, tile.piece, tile.colour, tile.pictures, tile.lights, tile.overlap);
    return key;
}

}  // namespace

void DrawStillGround(MapStruct& map, const std::function<void()>& paint) {
    if (DoesGroundMove(map)) return paint();
    // Marks and lights change with the ticks, and a fast display has some frames between two of them.
    const int patience = AreMasksDrawn() || GetRenderState(map).lights.used > 0 ? 6 : 1;
    GetRenderState(map).stillGround.Draw(DescribeGround(map), paint, patience);
}
