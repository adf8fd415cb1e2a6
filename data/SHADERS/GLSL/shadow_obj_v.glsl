#version 120
// A model or a city, seen from the light.
#include "bones"
#include "shadow_picture"
varying float height;

void main() {
    vec3 position, normal;
    pose(position, normal);
    height = position.z;
    gl_Position = seen_from_light(al_projview_matrix * vec4(position, 1.0));
}
