#version 120
// Pictures and plain shapes in one go. Plain ones lie far to the left of every texture.
uniform sampler2D al_tex;
uniform bool al_use_tex;
varying vec4 color;
varying vec2 place;

void main() {
    gl_FragColor = al_use_tex && place.x > -2.0 ? texture2D(al_tex, place) * color : color;
}
