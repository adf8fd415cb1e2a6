#version 120
uniform sampler2D al_tex;
varying vec4 color;
varying vec2 place;

void main() {
    gl_FragColor = texture2D(al_tex, place) * color;
}
