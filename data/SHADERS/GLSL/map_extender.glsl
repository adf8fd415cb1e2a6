#version 120
// The bands above and below the flat map, as pale as the map.
#include "pale"
uniform sampler2D al_tex;
uniform vec2 ScreenSize;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 ground = texture2D(al_tex, place);
    float sea = how_much_sea(ground.rgb);
    vec3 light = moonlight(gl_FragCoord.xy / ScreenSize * 2.0 - 1.0, sea);
    gl_FragColor = vec4(paled(ground.rgb, sea) + light, ground.a) * color;
}
