#version 120
// The ground: its colours, paler from afar, with waves on the sea and the light of explosions.
#include "ground"

void main() {
    vec4 color = ground_color();
    gl_FragColor = vec4(color.rgb + explosion_light(vec3(0.0, 0.0, 1.0)) * color.rgb, color.a);
}
