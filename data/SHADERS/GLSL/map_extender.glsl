#version 120
// The bands above and below the flat map, as pale as the map.
#include "pale"
uniform sampler2D al_tex;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 ground = texture2D(al_tex, place);
    gl_FragColor = vec4(paled(ground.rgb, how_much_sea(ground.rgb)), ground.a) * color;
}
