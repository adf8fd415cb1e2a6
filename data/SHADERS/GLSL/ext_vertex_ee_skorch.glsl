#version 120
// A mark on the ground, seen from above. It is round on the globe, and so stretched on the flat map.
#include "effect_place"
uniform mat4 g_mWorldView;
varying vec4 color;
varying vec2 place;
varying vec2 from_middle;  // 1 at its rim

void main() {
    color = al_color;
    place = (al_tex_matrix * vec4(al_texcoord.xy, 0.0, 1.0)).xy;
    from_middle = al_texcoord.xy / 128.0 - 1.0;
    vec2 centre = vec2(al_texcoord.z, al_user_attr_0.z), way = al_user_attr_0.xy;
    if (SphereRadius < 0.0) {
        way *= vec2(1.0 / max(0.125, sin(centre.y * 3.1415927)), 2.0);
        gl_Position = g_mWorldView * vec4(on_flat_map(centre + way), 0.0, 1.0);
        return;
    }
    vec3 up = on_globe(centre), east = on_globe(vec2(centre.x + 0.25, 0.5));
    vec3 point = normalize(up + 6.2831853 * (east * way.x + cross(up, east) * way.y));
    gl_Position = g_mWorldView * vec4(point * SphereRadius, 1.0);
    // The far side is cut off: it lies farther from the viewer than the globe's centre.
    gl_Position.z = (gl_Position.w - g_mWorldView[3][3]) / SphereRadius * 0.5 * gl_Position.w + gl_Position.w;
}
