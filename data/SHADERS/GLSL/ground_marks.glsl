#version 120
// Lays the mask of marks on the ground: its opacity is scorched ground, its colours are pollution.
uniform sampler2D al_tex;
uniform float MaxPollutionAlpha;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 mask = texture2D(al_tex, place);
    float strength = max(max(mask.r, mask.g), max(mask.b, 0.0001));
    float pollution = min(strength * 2.5, MaxPollutionAlpha + 0.1);
    float scorch = mask.a * 0.85;
    vec3 sickly = mix(mask.rgb / strength, vec3(0.8, 0.8, 0.3), 0.55) * 0.75;
    gl_FragColor = vec4(sickly * pollution + vec3(0.03, 0.02, 0.015) * scorch, scorch + pollution * (1.0 - scorch));
}
