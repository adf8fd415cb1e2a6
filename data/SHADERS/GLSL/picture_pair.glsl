#version 120
// A picture over another one from the same texture. Their rims keep the thickness that the vertices give them.
uniform sampler2D al_tex;
uniform mat4 al_tex_matrix;
uniform vec4 lower_picture;  // left, top, width, height in pixels
uniform vec4 upper_picture;
uniform vec2 picture_rim;  // as a part of the pictures
uniform float lower_size;  // beside the upper one's
varying vec4 at;           // 0 to 1, and the thickness of the rim
varying vec4 below;
varying vec4 above;

vec4 Look(vec4 picture, vec2 place) {
    return texture2D(al_tex, (al_tex_matrix * vec4(picture.xy + place * picture.zw, 0.0, 1.0)).xy);
}

void main() {
    vec2 rim = at.zw, toRim = picture_rim / max(rim, vec2(1e-6));
    vec2 middle = picture_rim + (at.xy - rim) * (1.0 - 2.0 * picture_rim) / (1.0 - 2.0 * rim);
    vec2 place = mix(at.xy * toRim, middle, step(rim, at.xy));
    place = mix(place, 1.0 - (1.0 - at.xy) * toRim, step(1.0 - rim, at.xy) * step(1e-6, rim));
    vec2 aside = (place - 0.5) / lower_size;
    vec4 under = Look(lower_picture, aside + 0.5) * below * step(max(abs(aside.x), abs(aside.y)), 0.5);
    vec4 over = Look(upper_picture, place) * above;
    gl_FragColor = over + under * (1.0 - over.a);
}
