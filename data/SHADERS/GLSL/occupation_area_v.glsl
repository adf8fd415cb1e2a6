#version 120
// Ground that units hold, in map coordinates.
attribute vec4 al_pos;
attribute vec4 al_color;
varying vec4 color;
varying vec2 on_map;  // pixels
#include "map_place"

void main() {
    color = al_color;
    on_map = al_pos.xy * DrawSize;
    gl_Position = placeOnMap(al_pos.xy);
    if (FakeZ > 0.5) gl_Position.z -= 0.1 * gl_Position.w;  // before the territory that masks it
}
