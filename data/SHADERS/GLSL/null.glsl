#version 120
// A picture on the ground as it is.
uniform sampler2D al_tex;
varying vec4 places;

void main() { gl_FragColor = texture2D(al_tex, places.xy); }
