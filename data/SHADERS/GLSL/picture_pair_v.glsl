#version 120
attribute vec4 al_pos;
attribute vec4 place;
attribute vec4 lower_color;
attribute vec4 upper_color;
uniform mat4 al_projview_matrix;
varying vec4 at;
varying vec4 below;
varying vec4 above;

void main() {
    at = place;
    below = lower_color;
    above = upper_color;
    gl_Position = al_projview_matrix * al_pos;
}
