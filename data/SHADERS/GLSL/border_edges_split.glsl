#version 120
uniform vec4 SplitColor;

void main() {
    gl_FragColor = SplitColor;
}
