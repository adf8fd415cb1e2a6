// The vertices of blasts and marks, and where their points of the map lie.
attribute vec4 al_pos;
attribute vec3 al_texcoord;     // pixels, and the x of the centre
attribute vec4 al_color;
attribute vec4 al_user_attr_0;  // the way from the middle of the sprite; the y and the height of the centre
uniform mat4 al_tex_matrix;
uniform vec4 vertex_shift;   // flat: the map's left, top, width and height in pixels
uniform float SphereRadius;  // below 0: flat
uniform vec2 ScreenSize;

// On the copy of the map that is nearest to the middle of the screen.
vec2 on_flat_map(vec2 point) {
    float copy = floor((0.5 * ScreenSize.x - vertex_shift.x) / vertex_shift.z - al_texcoord.z + 0.5);
    return vertex_shift.xy + (point + vec2(copy, 0.0)) * vertex_shift.zw;
}

vec3 on_globe(vec2 point) {
    float longitude = point.x * 6.2831853, latitude = (point.y - 0.5) * 3.1415927;
    return vec3(sin(longitude) * cos(latitude), sin(latitude), cos(longitude) * cos(latitude));
}
