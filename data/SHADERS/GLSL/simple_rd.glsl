#version 120
uniform vec4 RangeColor;
uniform vec4 FadingInfo;  // opacity; the cosine of the radius; above 0: it fades outwards; above 0: its edge is soft
varying float outwards;

void main() {
    float left = max(0.0, 1.0 - outwards);
    gl_FragColor = RangeColor * FadingInfo.x * (FadingInfo.z > 0.0 ? left : 1.0) * (FadingInfo.w > 0.0 ? min(1.0, 10.0 * left) : 1.0);
}
