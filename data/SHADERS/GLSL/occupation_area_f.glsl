#version 120
// Fronts have their own opacity; areas, which have one below 0, are striped.
uniform sampler2D al_tex;
varying vec4 color;
varying vec2 on_map;

void main() {
    float stripe = texture2D(al_tex, on_map / 32.0).a;
    gl_FragColor = color.a < 0.0 ? vec4(color.rgb, 1.0) * (0.3 + 0.4 * stripe) : color;
}
