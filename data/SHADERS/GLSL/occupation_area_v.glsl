#version 120
// Ground that units hold.
attribute vec4 al_pos;  // a point of the unit sphere, and the map x of its area's source
attribute vec2 al_texcoord;  // that x again, and the number of the territory's player
attribute vec4 al_color;
varying vec4 color;
varying vec2 on_map;  // pixels
varying float territory;
#include "map_place"

void main() {
    vec2 point = vec2(atan(al_pos.y, al_pos.x) / 6.2831853, atan(al_pos.z, length(al_pos.xy)) / 3.1415927) + 0.5;
    point.x -= floor(point.x - al_pos.w + 0.5);  // in one piece across the date line
    color = al_color;
    on_map = point * DrawSize;
    territory = al_texcoord.y;
    gl_Position = placeOnMap(point);
}
