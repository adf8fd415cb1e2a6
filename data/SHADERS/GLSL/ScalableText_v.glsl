#version 120
// Letters that lie on the ground. They come in pixels of their font, from the corner of the map.
attribute vec4 al_pos;
attribute vec2 al_texcoord;
uniform mat4 al_tex_matrix;
uniform float Scale;
uniform float _Map_DrawSizeX;
varying vec2 place;
#include "map_place"

void main() {
    place = (al_tex_matrix * vec4(al_texcoord, 0.0, 1.0)).xy;
    gl_Position = placeOnMap(al_pos.xy * Scale / _Map_DrawSizeX * vec2(1.0, 2.0));  // the map is half as high as wide
}
