#version 120
// Marks in the masks. The first has scorched ground in red and light in green; the second has the colours of pollution.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform bool fake_light;
uniform vec4 tint;
uniform float alpha_mult;
varying vec4 color;
varying vec2 place;
varying vec2 from_middle;

void main() {
    float near = max(0.0, 1.0 - dot(from_middle, from_middle));
    vec4 mark = color * near * near;
    if (al_use_tex) mark = fake_light ? vec4(0.0, near * near / (1.0 + 30.0 * (1.0 - near)), 0.0, 0.0) : vec4(texture2D(al_tex, place).a, 0.0, 0.0, 0.0);
    gl_FragColor = mark * tint * alpha_mult;
}
