// Red grows where the ground falls to the east, green where it falls to the south, blue is up.
uniform sampler2D normal_tex;
uniform bool use_specular;

void main() {
    vec4 color = ground_color();
    vec3 normal = texture2D(normal_tex, places.xy).rgb * 2.0 - 1.0;
    vec3 light = explosion_light(normal) * color.rgb;
    if (use_specular) light += moonlight(seen_places.xy, sea) * (normal.z - 0.6 * (normal.x + normal.y));
    gl_FragColor = vec4(color.rgb + light, color.a);
}
