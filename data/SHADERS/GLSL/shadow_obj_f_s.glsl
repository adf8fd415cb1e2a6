#version 120
// What lies below the water throws no shadow.
uniform float RenderShadowCaster;
uniform float SinkHeight;
uniform float SinkTranspDepth;
varying float height;

void main() {
    if (SinkTranspDepth > 0.0 && height < SinkHeight) discard;
    gl_FragColor = vec4(0.0, RenderShadowCaster, 0.0, 1.0);
}
