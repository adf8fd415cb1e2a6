#version 120
// Border strips from points. With an alpha above 500 a vertex lies on the way from the outline (zw) to xy.
attribute vec4 al_pos;
attribute vec4 al_color;
attribute vec4 al_user_attr_0;
uniform float SupportPointMultiplier;
varying vec4 color;
#include "map_place"

void main() {
    float onTheWay = step(500.0, al_color.a);
    color = al_color - vec4(0.0, 0.0, 0.0, 1000.0 * onTheWay);
    vec2 point = mix(al_pos.xy, mix(al_user_attr_0.zw, al_pos.xy, SupportPointMultiplier), onTheWay);
    gl_Position = placeOnMap(point);
}
