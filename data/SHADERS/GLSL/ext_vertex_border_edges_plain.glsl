#version 120
// The strips along borders as plain areas; a vertex's own place stands in the last two numbers.
attribute vec4 al_color;
#include "map_place"

void main() {
    gl_Position = placeOnMap(al_color.zw);
}
