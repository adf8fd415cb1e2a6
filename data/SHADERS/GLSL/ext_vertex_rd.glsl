#version 120
// A cap of the unit sphere at the place of a range. On the flat map it comes turned to its latitude, and is unrolled.
attribute vec4 al_pos;
attribute vec2 al_texcoord;
uniform mat4 al_projview_matrix;
uniform mat4 rotate_scale_matrix;
uniform bool ProjectSphere;
uniform float HorizonDepth;
uniform vec4 MapShiftInfo;  // left, top, width and height of a map that has the range in its middle
varying float outwards;     // 0 at the centre, 1 at the radius

void main() {
    outwards = 2.0 * length(al_texcoord - 0.5);
    vec3 point = (rotate_scale_matrix * al_pos).xyz;
    if (ProjectSphere) {
        gl_Position = al_projview_matrix * vec4(point, 1.0);
        gl_Position.z = (point.z / rotate_scale_matrix[3].z + HorizonDepth) * gl_Position.w;  // the far side is cut off
        return;
    }
    vec2 spot = vec2(atan(point.x, point.z) / 6.2831853, atan(point.y, length(point.xz)) / 3.1415927) + 0.5;
    gl_Position = al_projview_matrix * vec4(MapShiftInfo.xy + spot * MapShiftInfo.zw, 0.0, 1.0);
    gl_Position.z = 0.0;
}
