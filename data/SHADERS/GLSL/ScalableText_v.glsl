#version 120
// Letters that lie on the ground; their corners are places on the map.
attribute vec4 al_pos;
attribute vec4 al_color;
attribute vec2 al_texcoord;
uniform mat4 al_tex_matrix;
varying vec4 color;
varying vec2 place;
#include "map_place"

void main() {
    color = al_color;
    place = (al_tex_matrix * vec4(al_texcoord, 0.0, 1.0)).xy;
    gl_Position = placeOnMap(al_pos.xy);
}
