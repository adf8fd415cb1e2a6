#version 120
// Letters far smaller than in their texture: each pixel takes the mean of what it covers, and the outline of what lies
// a little around it.
uniform sampler2D al_tex;
uniform mat4 al_tex_matrix;
uniform vec4 OutlineColor;
uniform vec4 TextColor;
uniform float OutlineShift;  // in heights of the font
uniform float FontHeight;
varying vec2 place;

void main() {
    vec2 right = dFdx(place) / 3.0, down = dFdy(place) / 3.0;
    vec2 around = OutlineShift * FontHeight * abs(vec2(al_tex_matrix[0][0], al_tex_matrix[1][1]));
    float letter = 0.0, outline = 0.0;
    for (int row = -1; row <= 1; row++)
        for (int column = -1; column <= 1; column++) {
            vec2 step = vec2(column, row);
            letter += texture2D(al_tex, place + step.x * right + step.y * down).a;
            outline = max(outline, texture2D(al_tex, place + step * around).a);
        }
    letter /= 9.0;
    gl_FragColor = TextColor * letter + OutlineColor * (outline * (1.0 - letter));
}
