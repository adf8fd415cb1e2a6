#version 120
// A trail only adds light.
varying vec3 color;
varying vec3 sight;

void main() {
    // A segment whose ends lie at both edges of the flat map would run across all of it.
    bool torn = sight.z > 0.25 && sight.z - abs(sight.y) > 0.002;
    gl_FragColor = vec4(sight.x < 0.0 || torn ? vec3(0.0) : color, 0.0);
}
