// From afar the ground is pale, so that the nations' colours stand out.
uniform float MapDiscolorBlend;
uniform vec4 tint;  // of the moonlight

// The sea is bluer than anything on land.
float how_much_sea(vec3 color) {
    return clamp((color.b - color.r) / max(color.b, 0.01) * 5.0 - 1.2, 0.0, 1.0);
}

vec3 paled(vec3 color, float sea) {
    float grey = dot(color, vec3(0.3, 0.59, 0.11));
    vec3 pale = mix(vec3(0.35, 0.47, 0.56) * (grey * 0.7 + 0.05), vec3(0.039, 0.071, 0.094) + grey * 0.2, sea);
    return mix(color, pale, MapDiscolorBlend * 0.3);
}

// The moon stands over the upper left of the screen.
vec3 moonlight(vec2 screen, float sea) {
    vec2 away = screen - vec2(-0.35, 0.45);
    float near = max(0.0, 1.0 - dot(away, away) * 0.45);
    return tint.rgb * near * near * (0.03 + 0.09 * sea);
}
