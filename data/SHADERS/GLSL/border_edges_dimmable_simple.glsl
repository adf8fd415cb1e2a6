#version 120
// The glow of a territory in the far view: full at its border, fading inwards.
#include "border_lines"

void main() {
    vec3 distance = distancesToSides();
    float depth = min(distance.x, distance.z) / (FullColorDistance * DrawSize.x);
    float glow = 1.0 - min(depth, 1.0);
    gl_FragColor = BorderColor * glow * glow;
}
