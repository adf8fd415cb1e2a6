#version 120
// Places a tile of the ground on the flat map or on the globe.
#include "shadow_picture"
#include "tile_place"
uniform mat4 al_projview_matrix;
uniform vec4 texture_shift;  // left and top in the texture, scale, the texture's width
uniform vec4 map_vector;     // the whole flat map, as vertex_shift
uniform float RowOverlap;    // the mesh is drawn so much higher than the tile, but its picture stays in place
uniform mat4 g_mWorldView, g_mWorldViewMark_0;
// Few and full: each one costs time in every triangle.
varying vec4 places;        // in the texture, and in the whole map
varying vec4 seen_places;   // on the screen from -1 to 1, and in both masks
varying vec3 shadow_place;  // in the picture of shadows, and the height as that has it

vec2 in_picture(vec4 seen) { return seen.xy / seen.w * 0.5 + 0.5; }

void main() {
    vec2 spot = tile_spot();
    places.zw = SphereRadius < 0.0 ? (spot - map_vector.xy) / map_vector.zw
                                   : vec2(spot.x / 6.2831853, spot.y / 3.1415927 + 0.5);
    vec2 pixel = texture_shift.xy + al_pos.xy * vec2(1.0, 1.0 + RowOverlap) * texture_shift.z;
    places.xy = vec2(pixel.x, texture_shift.w * 0.5 - pixel.y) / vec2(texture_shift.w, texture_shift.w * 0.5);

    vec4 position = tile_position();
    if (RowOverlap > 0.0 && al_pos.y > 255.5) position.xyz *= 0.9998;  // under the next row
    shadow_place = vec3(in_picture(g_mWorldView * position), tile_height() / HighestRelief);
    seen_places.zw = in_picture(g_mWorldViewMark_0 * position);
    gl_Position = al_projview_matrix * position;
    seen_places.xy = gl_Position.xy / gl_Position.w;
}
