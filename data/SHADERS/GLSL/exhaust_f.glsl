#version 120
// A flame: blue and white at the nozzle, red at its tip, with swellings that come and go.
uniform vec4 sin_mod;
uniform float thrust_mod;
uniform vec4 StartCol;
uniform vec4 EndCol;
uniform vec4 XAmplifier[8];  // place, width, strength, how far it has come
varying vec2 place;

void main() {
    float along = place.y / (thrust_mod * (0.75 + 0.12 * sin_mod.x + 0.08 * sin_mod.y));
    float width = 0.75 * sqrt(max(0.0, 1.0 - along)) * (0.9 + 0.1 * sin_mod.z);
    for (int i = 0; i < 8; i++) {
        float near = max(0.0, 1.0 - abs(along - XAmplifier[i].x) / (2.0 * XAmplifier[i].y));
        width *= 1.0 + 0.5 * near * XAmplifier[i].z * XAmplifier[i].w;
    }
    float core = max(0.0, 1.0 - abs(place.x) / max(width, 0.001));
    vec4 color = mix(StartCol, EndCol, smoothstep(0.0, 0.35 + 0.1 * sin_mod.w, along));
    gl_FragColor = color * sqrt(core) * 1.3 + vec4(1.0, 0.9, 0.6, 0.0) * core * core * max(0.0, 1.0 - along);
}
