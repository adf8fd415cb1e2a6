#version 120
#include "bones"
varying vec2 place;
varying float light;
varying float height;

void main() {
    vec3 position, normal;
    pose(position, normal);
    // From the upper left, as on the ground.
    light = 0.5 + 0.75 * max(0.0, dot(normalize(normal), vec3(0.55, -0.2, 0.81)));
    height = position.z;
    place = al_use_tex_matrix ? (al_tex_matrix * vec4(al_texcoord, 0.0, 1.0)).xy : al_texcoord;
    gl_Position = al_projview_matrix * vec4(position, 1.0);
}
