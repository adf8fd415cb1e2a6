// Red grows where the ground falls to the east, green where it falls to the south, blue is up.
uniform sampler2D normal_tex;
uniform bool use_specular;
uniform vec4 tint;

void main() {
    vec4 color = ground_color();
    vec3 normal = texture2D(normal_tex, place).rgb * 2.0 - 1.0;
    vec3 light = explosion_light(normal) * color.rgb;
    // The moon stands over the upper left of the screen.
    vec2 away = screen - vec2(-0.35, 0.45);
    float near = max(0.0, 1.0 - dot(away, away) * 0.45);
    float slope = normal.z - 0.6 * (normal.x + normal.y);
    if (use_specular) light += tint.rgb * near * near * (0.03 + 0.09 * sea) * slope;
    gl_FragColor = vec4(color.rgb + light, color.a);
}
