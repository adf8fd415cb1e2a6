#version 120
// A sprite of a blast: at its place in the blast, which stands on the ground, and turned to the viewer.
#include "effect_place"
uniform mat4 GlobeModel;       // into the scene, whose x and y are pixels of the screen without a tilt
uniform mat4 SceneProjection;
uniform float ViewTilt;
varying vec4 color;
varying vec2 place;

// A blast is known by its side. Seen from above it leans back, until the view shows it at this angle.
const float SideView = 0.9;

void main() {
    color = al_color;
    place = (al_tex_matrix * vec4(al_texcoord.xy, 0.0, 1.0)).xy;
    vec3 centre = vec3(al_texcoord.z, al_user_attr_0.zw);
    vec2 corner = al_user_attr_0.xy;
    vec3 local = (al_pos.xyz - centre) * vec3(1.0, 0.5, 1.0) - vec3(corner, 0.0);

    float pixels = vertex_shift.z, lean = max(0.0, SideView - ViewTilt);
    vec3 foot = vec3(on_flat_map(centre.xy), centre.z * pixels);
    vec2 towards = vec2(0.0, -1.0);
    if (SphereRadius >= 0.0) {
        pixels = 6.2831853 * SphereRadius;
        vec3 up = on_globe(centre.xy);
        foot = (GlobeModel * vec4(up * (SphereRadius + centre.z * pixels), 1.0)).xyz;
        up = (GlobeModel * vec4(up, 0.0)).xyz;
        // Outwards at the rim, and up the screen in the middle and from close by.
        towards = up.xy - vec2(0.0, up.z * up.z * (0.45 + 4.0 * clamp(SphereRadius / ScreenSize.y - 0.7, 0.0, 1.0)));
        lean = max(lean * min(1.0, 8.0 * length(towards)), acos(min(up.z, 1.0)) - ViewTilt);
        towards = normalize(towards + vec2(0.0, -0.0001));
    }
    vec3 east = vec3(-towards.y, towards.x, 0.0), south = vec3(-towards * cos(lean), sin(lean));
    vec3 point = east * local.x + south * local.y + vec3(towards * sin(lean), cos(lean)) * local.z;
    point += vec3(corner.x, corner.y * cos(ViewTilt), -corner.y * sin(ViewTilt));
    gl_Position = SceneProjection * vec4(foot + point * pixels, 1.0);
    gl_Position.z = 0.0;  // however tall it grows, it is not cut off
}
