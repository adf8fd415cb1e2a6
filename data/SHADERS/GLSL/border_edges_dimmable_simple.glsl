#version 120
// Nothing but the soft band along the inside of a territory.
#include "border_lines"

void main() {
    gl_FragColor = softBand(distancesToSides(), BorderColor);
}
