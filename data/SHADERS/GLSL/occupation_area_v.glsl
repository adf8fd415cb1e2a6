#version 120
// Ground that units hold.
attribute vec4 al_pos;  // a point of the unit sphere, and the map x of its area's source
attribute vec4 al_color;
varying vec4 color;
varying vec2 on_map;  // pixels
#include "map_place"

void main() {
    vec2 point = vec2(atan(al_pos.y, al_pos.x) / 6.2831853, atan(al_pos.z, length(al_pos.xy)) / 3.1415927) + 0.5;
    point.x -= floor(point.x - al_pos.w + 0.5);  // in one piece across the date line
    color = al_color;
    on_map = point * DrawSize;
    gl_Position = placeOnMap(point);
    if (FakeZ > 0.5) gl_Position.z -= 0.1 * gl_Position.w;  // before the territory that masks it
}
