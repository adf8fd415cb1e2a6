#version 120
// Places a tile of the ground, 512 x 256 units, on the flat map or on the globe.
attribute vec4 al_pos;
uniform mat4 al_projview_matrix;
uniform vec4 vertex_shift;   // flat: left, top, width, height in pixels; globe: the same in radians
uniform vec4 texture_shift;  // left and top in the texture, scale, the texture's width
uniform vec4 map_vector;     // the whole flat map, as vertex_shift
uniform float SphereRadius;  // below 0: flat
varying vec2 place;          // in the texture
varying vec2 map_place;      // in the whole map
varying vec2 screen;         // -1 to 1

void main() {
    vec2 spot = vertex_shift.xy + al_pos.xy / vec2(512.0, 256.0) * vertex_shift.zw;
    float height = al_pos.z * vertex_shift.z / 512.0;
    vec3 position = vec3(spot, height);
    map_place = (spot - map_vector.xy) / map_vector.zw;
    if (SphereRadius >= 0.0) {
        float level = cos(spot.y);
        position = vec3(sin(spot.x) * level, sin(spot.y), cos(spot.x) * level) * (SphereRadius * (1.0 + height));
        map_place = vec2(spot.x / 6.2831853, spot.y / 3.1415927 + 0.5);
    }
    vec2 pixel = texture_shift.xy + al_pos.xy * texture_shift.z;
    place = vec2(pixel.x, texture_shift.w * 0.5 - pixel.y) / vec2(texture_shift.w, texture_shift.w * 0.5);
    gl_Position = al_projview_matrix * vec4(position, 1.0);
    screen = gl_Position.xy / gl_Position.w;
}
