#include "render/map_render.h"

#include "world/map_struct.h"

MapRenderState& GetRenderState(MapStruct& map) {
    if (!map.Render) map.Render = std::make_shared<MapRenderState>();
    return *map.Render;
}
