#version 120
varying float height;

void main() {
    gl_FragColor = vec4(height, 0.0, 1.0, 1.0);
}
