#version 120
// The relief, seen from the light.
#include "tile_place"
#include "shadow_picture"
uniform mat4 g_mWorldView;
varying float height;

void main() {
    height = tile_height() / HighestRelief;
    gl_Position = seen_from_light(g_mWorldView * tile_position());
}
