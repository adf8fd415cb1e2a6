#version 120
#include "border_lines"

void main() {
    vec3 distance = distancesToSides();
    gl_FragColor = over(coastLine(distance.x, BorderColor), landBorder(distance.z, BorderColor));
}
