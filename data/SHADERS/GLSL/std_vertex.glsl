#version 120
// Places what the interface draws; the pixel shader gets its colour and its place in the texture.
attribute vec4 al_pos;
attribute vec4 al_color;
attribute vec2 al_texcoord;
uniform mat4 al_projview_matrix;
uniform mat4 al_tex_matrix;
uniform bool al_use_tex_matrix;
varying vec4 color;
varying vec2 place;

void main() {
    color = al_color;
    place = al_use_tex_matrix ? (al_tex_matrix * vec4(al_texcoord, 0.0, 1.0)).xy : al_texcoord;
    gl_Position = al_projview_matrix * al_pos;
}
