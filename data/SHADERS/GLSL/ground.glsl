// What the shaders of the ground share. WATER adds waves, EXPLOSIONS their light.
uniform sampler2D al_tex;
varying vec2 place;
varying vec2 map_place;
varying vec2 screen;

#include "pale"

uniform float water_coeff_blend;
uniform sampler2D env_tex;
uniform sampler2D g_NoiseTexture;
uniform float g_waveScale;
uniform vec3 NoiseShift;

const int MaxLights = 16;
uniform int light_count;
uniform vec3 LightPosition[MaxLights];  // on the screen, and the height
uniform vec3 LightColor[MaxLights];
uniform vec2 LightSizeSq[MaxLights];

float sea;  // 0 to 1

vec4 ground_color() {
    vec4 color = texture2D(al_tex, place);
    sea = how_much_sea(color.rgb);
#ifdef WATER
    vec2 spot = map_place * vec2(512.0, 256.0);
    vec2 wave = texture2D(g_NoiseTexture, spot * 0.25 + vec2(NoiseShift.x * 8.0, 0.0)).bg * 2.0 - 1.0;
    float ripple = texture2D(env_tex, spot + wave * g_waveScale * 0.02).g - 0.5;
    color.rgb += color.rgb * (ripple * 0.9 * water_coeff_blend * sea);
#endif
    return vec4(paled(color.rgb, sea), color.a);
}

#ifdef EXPLOSIONS
vec3 explosion_light(vec3 normal) {
    vec3 light = vec3(0.0);
    for (int i = 0; i < light_count; i++) {
        vec2 away = screen - LightPosition[i].xy;
        float distance = dot(away * away, 1.0 / max(LightSizeSq[i], vec2(0.000001)));
        float facing = max(0.0, normal.z - 2.0 * dot(normal.xy, vec2(away.x, -away.y)));
        // Fierce near the blast, and nothing at the rim.
        light += LightColor[i] * facing * max(0.0, 1.0 - distance) * 2.0 / (1.0 + 40.0 * distance);
    }
    return light;
}
#else
vec3 explosion_light(vec3 normal) {
    return vec3(0.0);
}
#endif
