#version 120
// A picture without its colours, for what can't be used now.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform vec4 tint = vec4(1.0);
uniform float alpha_mult = 1.0;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 picture = (al_use_tex && place.x > -2.0 ? texture2D(al_tex, place) : vec4(1.0)) * color;
    float light = dot(picture.rgb, vec3(0.299, 0.587, 0.114));
    gl_FragColor = vec4(vec3(light), picture.a) * tint * alpha_mult;
}
