#version 120
// The soft band along the inside of a territory in the far view: the ground stays visible under it.
#include "border_lines"

void main() {
    vec3 distance = distancesToSides();
    float reach = min(FullColorDistance * DrawSize.x, 24.0 * unit());
    float rest = 1.0 - min(min(distance.x, distance.z) / reach, 1.0);
    gl_FragColor = BorderColor * (0.55 * rest * rest);
}
