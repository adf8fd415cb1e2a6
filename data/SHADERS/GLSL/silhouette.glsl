#version 120
// The shape of a picture in one colour.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform vec4 tint = vec4(1.0);
uniform float alpha_mult = 1.0;
varying vec4 color;
varying vec2 place;

void main() {
    float shape = al_use_tex && place.x > -2.0 ? texture2D(al_tex, place).a : 1.0;
    gl_FragColor = tint * (shape * color.a * alpha_mult);
}
