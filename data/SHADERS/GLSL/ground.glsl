// What the shaders of the ground share. CLOSE leaves out the far view's paleness, WATER adds waves, EXPLOSIONS their
// light, SHADOWS and MASKS read those pictures.
uniform sampler2D al_tex;
varying vec4 places;
varying vec4 seen_places;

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

uniform sampler2D ShadowTexture;
uniform sampler2D ShadowMaskTexture_0, ShadowMaskTexture_1;
uniform float MaxPollutionAlpha;
varying vec3 shadow_place;

float sea;  // 0 to 1

// Its edge is soft, for the picture is read between its pixels.
float shadow() {
    vec3 ray = texture2D(ShadowTexture, shadow_place.xy).rgb;
    float below = clamp((ray.r - shadow_place.z * ray.b) * 25.0 + 0.4 * ray.b, 0.0, ray.b);
    return max(0.42 * below, 0.5 * ray.g);
}

// However many marks overlap, the ground stays readable.
vec4 marked(vec4 color) {
    vec2 mark = texture2D(ShadowMaskTexture_0, seen_places.zw).rg;
    vec3 cloud = texture2D(ShadowMaskTexture_1, seen_places.zw).rgb;
    float strength = max(max(cloud.r, cloud.g), max(cloud.b, 0.0001));
    float pollution = min(strength * 2.5, MaxPollutionAlpha + 0.1), scorch = mark.r * 0.85;
    vec3 sickly = mix(cloud / strength, vec3(0.8, 0.8, 0.3), 0.55) * 0.75;
    vec3 laid = sickly * pollution + vec3(0.03, 0.02, 0.015) * scorch + vec3(0.16, 0.12, 0.07) * mark.g;
    return vec4(color.rgb * (1.0 - scorch) * (1.0 - pollution) + laid * color.a, color.a);
}

vec4 ground_color() {
    vec4 color = texture2D(al_tex, places.xy);
    sea = how_much_sea(color.rgb);
#ifdef WATER
    vec2 spot = places.zw * vec2(512.0, 256.0);
    vec2 wave = texture2D(g_NoiseTexture, spot * 0.25 + vec2(NoiseShift.x * 8.0, 0.0)).bg * 2.0 - 1.0;
    float ripple = texture2D(env_tex, spot + wave * g_waveScale * 0.02).g - 0.5;
    color.rgb += color.rgb * (ripple * 0.9 * water_coeff_blend * sea);
#endif
#ifndef CLOSE
    color.rgb = paled(color.rgb, sea);
#endif
#ifdef SHADOWS
    color.rgb *= 1.0 - shadow() * vec3(1.0, 0.97, 0.88);
#endif
#ifdef MASKS
    color = marked(color);
#endif
    return color;
}

#ifdef EXPLOSIONS
vec3 explosion_light(vec3 normal) {
    vec3 light = vec3(0.0);
    for (int i = 0; i < light_count; i++) {
        vec2 away = seen_places.xy - LightPosition[i].xy;
        float distance = dot(away * away, 1.0 / max(LightSizeSq[i], vec2(0.000001)));
        float facing = max(0.0, normal.z - 2.0 * dot(normal.xy, vec2(away.x, -away.y)));
        // Fierce near the blast, and nothing at the rim.
        light += LightColor[i] * facing * max(0.0, 1.0 - distance) * 2.0 / (1.0 + 40.0 * distance);
    }
    return light;
}
#else
vec3 explosion_light(vec3 normal) { return vec3(0.0); }
#endif
