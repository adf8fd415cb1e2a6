#version 120
// The shape of a picture in one colour, the brightest along its outline: several that overlap can be counted.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform vec4 tint = vec4(1.0);
uniform float alpha_mult = 1.0;
varying vec4 color;
varying vec2 place;

float at(vec2 point) { return texture2D(al_tex, point).a; }

void main() {
    float shape = 1.0;
    if (al_use_tex && place.x > -2.0) {
        vec2 right = 1.3 * dFdx(place), up = 1.3 * dFdy(place);
        float inside = min(min(at(place + right), at(place - right)), min(at(place + up), at(place - up)));
        shape = at(place);
        shape = 0.2 * shape + 0.7 * max(shape - inside, 0.0);
    }
    gl_FragColor = tint * (shape * color.a * alpha_mult);
}
