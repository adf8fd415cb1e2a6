#version 120
// A whole picture cut to a circle with a soft edge. "border_squared" is the square of the circle's radius, 1 for one
// that touches the picture's sides.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform float border_squared = 1.0;
varying vec4 color;
varying vec2 place;

void main() {
    vec2 fromCentre = place * 2.0 - 1.0;
    float outside = dot(fromCentre, fromCentre) - border_squared;
    float softness = max(fwidth(outside), 0.0001);
    vec4 picture = al_use_tex ? texture2D(al_tex, place) : vec4(1.0);
    gl_FragColor = picture * color * clamp(0.5 - outside / softness, 0.0, 1.0);
}
