#version 120
// A model in its nation's colour. What lies below the water fades.
uniform sampler2D al_tex;
uniform bool al_use_tex;
uniform bool TintOnly;
uniform vec4 tint;
uniform float alpha;
uniform float SinkHeight;
uniform float SinkTranspDepth;
varying vec2 place;
varying float light;
varying float height;

void main() {
    vec4 paint = al_use_tex ? texture2D(al_tex, place) : vec4(1.0);
    float sunk = SinkTranspDepth > 0.0 ? clamp((SinkHeight - height) / SinkTranspDepth, 0.0, 1.0) : 0.0;
    // In one colour, light and dark parts still tell what it is.
    vec4 color = TintOnly ? tint * paint.a * (0.1 + 1.2 * light * dot(paint.rgb, vec3(0.3, 0.6, 0.1)))
                          : vec4(paint.rgb * mix(tint.rgb, vec3(1.0), 0.2) * light, paint.a * tint.a);
    gl_FragColor = color * alpha * (1.0 - sunk * sunk);
    if (gl_FragColor.a <= 0.0) discard;
}
