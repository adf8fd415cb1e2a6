#version 120
#include "border_lines"

void main() {
    vec3 distance = distancesToSides();
    gl_FragColor = over(softBand(distance, BandColor), over(coastLine(distance.x, BorderColor), landBorder(distance.z, BorderColor)));
}
