#version 120
// A picture multiplied by a tint and faded.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform vec4 tint = vec4(1.0);
uniform float alpha_mult = 1.0;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 picture = al_use_tex && place.x > -2.0 ? texture2D(al_tex, place) : vec4(1.0);
    gl_FragColor = picture * color * tint * alpha_mult;
}
