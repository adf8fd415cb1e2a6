/*
 * Describes the vertices of effects to the graphics library and hands the view of the map to their
 * shader. The uniforms go to the current shader, so it must be chosen first.
 */
#include "effects/view/effect_vertex.h"

#include "graph/display.h"
#include "graph/shader.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

const VertexLayout& EffectVertex::Layout() {
    // Two attributes span several fields: the texture coordinate also carries centreX, and the
    // corner also centreY and centreHeight. These fields must stay adjacent and in this order.
    static const VertexLayout layout{sizeof(EffectVertex),
                                     {{"al_pos", 3, offsetof(EffectVertex, position)},
                                      {"al_texcoord", 3, offsetof(EffectVertex, u)},
                                      {"al_color", 4, offsetof(EffectVertex, color)},
                                      {"al_user_attr_0", 4, offsetof(EffectVertex, corner)}}};
    return layout;
}

void SetEffectViewUniforms(const MapStruct& map) {
    const float globe[] = {GetUnitZoomFactor(map), -Pi / 2, 2 * Pi, Pi};
    const float flat[] = {map.MapShiftX, map.MapShiftY + map.FlatMapOffsetY, map.FlatMapWidth, map.FlatMapHeight};
    const float screen[] = {float(DisplaySize.width), float(DisplaySize.height)};
    // A negative radius stands for the flat map.
    SetShaderUniform("SphereRadius", map.GlobeView ? map.GlobeRadius : -1.0f);
    SetShaderUniform("vertex_shift", map.GlobeView ? globe : flat, 4);
    SetShaderUniform("ScreenSize", screen, 2);
}
