#version 120
// Border strips from points. With an alpha above 500 a vertex lies on the way from the outline (zw) to xy.
attribute vec4 al_user_attr_0;
attribute vec4 al_color;
uniform float SupportPointMultiplier;
varying vec4 color;
#include "map_place"

void main() {
    color = al_color;
    vec2 point = al_user_attr_0.xy;
    if (color.a > 500.0) {
        color.a -= 1000.0;
        point = mix(al_user_attr_0.zw, al_user_attr_0.xy, SupportPointMultiplier);
    }
    gl_Position = placeOnMap(point);
}
