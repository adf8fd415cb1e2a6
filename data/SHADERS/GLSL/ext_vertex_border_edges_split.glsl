#version 120
// Plain areas: a place on the map a vertex.
attribute vec4 al_pos;
#include "map_place"

void main() {
    gl_Position = placeOnMap(al_pos.xy);
}
