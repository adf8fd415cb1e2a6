#version 120
#include "border_lines"

void main() {
    vec3 distance = distancesToSides();
    vec4 inner = innerBorder(distance.y, DimmedColor);
    gl_FragColor = over(inner, over(softBand(distance, BandColor), over(coastLine(distance.x, BorderColor), landBorder(distance.z, BorderColor))));
}
