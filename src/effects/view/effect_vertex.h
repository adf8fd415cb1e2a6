#pragma once

#include "core/geometry/vector_math.h"
#include "graph/card_mesh.h"
#include "graph/color.h"

struct MapStruct;

// Of blasts and of marks on the ground.
struct EffectVertex {
    Vec3 position;  // map x and y, and the height in widths of the map
    float u, v;     // pixels of the texture
    float centreX;  // of the blast or mark, on the map
    Color color;
    Vec2 corner;  // from the middle of its sprite, in widths of the map, so that the shader can turn it to the viewer
    float centreY, centreHeight;

    static const VertexLayout& Layout();
};

// "SphereRadius" and "vertex_shift" of the current shader.
void SetEffectViewUniforms(const MapStruct& map);
