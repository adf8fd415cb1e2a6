#version 120
// Letters far smaller than in their texture: each pixel takes the mean of what it covers.
uniform sampler2D al_tex;
uniform vec4 TextColor;
uniform vec4 OutlineColor;
varying vec2 place;

void main() {
    vec2 right = dFdx(place) / 3.0, down = dFdy(place) / 3.0;
    float letter = 0.0;
    for (int row = -1; row <= 1; row++)
        for (int column = -1; column <= 1; column++)
            letter += texture2D(al_tex, place + float(column) * right + float(row) * down).a;
    gl_FragColor = TextColor * (letter / 9.0);
}
