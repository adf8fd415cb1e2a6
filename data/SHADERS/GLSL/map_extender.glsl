#version 120
// The bands above and below the flat map, as pale as the map.
uniform sampler2D al_tex;
uniform float MapDiscolorBlend;
varying vec4 color;
varying vec2 place;

void main() {
    vec4 ground = texture2D(al_tex, place);
    float grey = dot(ground.rgb, vec3(0.3, 0.59, 0.11));
    ground.rgb = mix(ground.rgb, vec3(0.039, 0.071, 0.094) + grey * 0.2, MapDiscolorBlend * 0.7);
    gl_FragColor = ground * color;
}
