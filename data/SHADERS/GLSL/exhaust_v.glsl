#version 120
// Places one flame's cell of the picture of flames.
attribute vec4 al_pos;
uniform mat4 al_projview_matrix;
uniform vec4 DestinationShift;  // the cell: left, top, width, height
varying vec2 place;             // across from -1 to 1, along from 0 to 1

void main() {
    place = (al_pos.xy - DestinationShift.xy) / DestinationShift.zw * vec2(2.0, 1.0) - vec2(1.0, 0.0);
    gl_Position = al_projview_matrix * al_pos;
}
