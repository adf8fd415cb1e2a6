// Where a vertex of a tile of the ground, 512 x 256 units, lies on the flat map or on the globe.
attribute vec4 al_pos;
uniform vec4 vertex_shift;   // flat: left, top, width, height in pixels; globe: the same in radians
uniform float SphereRadius;  // below 0: flat

vec2 tile_spot() {
    return vertex_shift.xy + al_pos.xy / vec2(512.0, 256.0) * vertex_shift.zw;
}

// In pixels above the sea.
float tile_height() {
    return al_pos.z * vertex_shift.z / 512.0 * (SphereRadius >= 0.0 ? SphereRadius : 1.0);
}

vec4 tile_position() {
    vec2 spot = tile_spot();
    if (SphereRadius < 0.0) return vec4(spot, tile_height(), 1.0);
    float level = cos(spot.y);
    return vec4(vec3(sin(spot.x) * level, sin(spot.y), cos(spot.x) * level) * (SphereRadius + tile_height()), 1.0);
}
