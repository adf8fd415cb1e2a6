#version 120
// Fronts have their own opacity; areas, which have one below 0, are striped. They end where their territory does.
uniform sampler2D al_tex;
uniform sampler2D territories;  // red: the number of its player
uniform vec2 ScreenSize;
varying vec4 color;
varying vec2 on_map;
varying float territory;

void main() {
    float stripe = texture2D(al_tex, on_map / 32.0).a;
    float here = texture2D(territories, gl_FragCoord.xy / ScreenSize).r * 255.0;
    if (abs(here - territory) > 0.5) discard;
    gl_FragColor = color.a < 0.0 ? vec4(color.rgb, 1.0) * (0.3 + 0.4 * stripe) : color;
}
