#version 120
// A segment of a trail: two vertices on its line, with the colour, and four clear ones beside it.
attribute vec4 al_pos;    // in radii of the globe
attribute vec4 al_color;  // the packed colour and the way along; or the point before, and the width plus 2000 to 5000
uniform vec2 ScreenSize, MapShift, DrawSize;
uniform float DrawShiftY, GlobeRadius, HorizonDepth, Blend, mid_screen_x, ExtentMult;
uniform bool InGlobeView, InTerrainView;
uniform mat4 ScreenToTerrainTransform;  // on the globe its turn, else from the screen's plane to the view
uniform mat4 GlobeViewTransform;        // from the screen's plane to the view, on the globe
varying vec3 color;
varying vec3 sight;  // below 0 behind the globe; how far from the middle of the flat map, with and without its sign

vec4 project(vec3 point, out vec3 seen) {
    float km = max(0.0, length(point) - 1.0) * 6370.0;
    if (km < 1000.0) km = mix(km, 1000.0 * pow(max(km, 0.000001) / 1000.0, 0.35), Blend);  // low ones are stretched
    if (InGlobeView) {
        vec3 v = (ScreenToTerrainTransform * vec4(normalize(point).yzx, 0.0)).xyz * (1.0 + km * (InTerrainView ? 0.127 : 1.0) / 6370.0);
        seen = vec3(max(v.z - HorizonDepth, length(v.xy) - 1.0), 0.0, 0.0);
        return GlobeViewTransform * vec4(v.xy * GlobeRadius + floor(ScreenSize * 0.5), InTerrainView ? v.z : 0.0, 1.0);
    }
    vec2 spot = vec2(atan(point.y, point.x) / 6.2831853, atan(point.z, length(point.xy)) / 3.1415927) + 0.5;
    spot.x -= floor(spot.x - mid_screen_x + 0.5);
    seen = vec3(1.0, spot.x - mid_screen_x, abs(spot.x - mid_screen_x));
    return ScreenToTerrainTransform * vec4(spot * DrawSize + MapShift + vec2(0.0, DrawShiftY), km * DrawSize.x / 256000.0, 1.0);
}

void main() {
    gl_Position = project(al_pos.xyz, sight);
    if (al_color.w < 1000.0) {
        vec3 start = mod(al_color.rgb, 256.0) / 245.0, end = mod(floor(al_color.rgb / 256.0), 256.0) / 245.0;
        vec3 power = floor(al_color.rgb / 65536.0) / 100.0;
        color = mix(end * al_color.w, start, pow(vec3(max(al_color.w, 0.0001)), power));
        return;
    }
    color = vec3(0.0);
    float corner = floor(al_color.w / 1000.0);
    vec3 sightBefore;
    vec4 before = project(al_color.xyz, sightBefore);
    vec2 way = (gl_Position.xy / gl_Position.w - before.xy / before.w) * ScreenSize;
    if (mod(corner, 2.0) > 0.5) {
        gl_Position = before;
        sight = sightBefore;
    }
    float pixels = max(1.2, 3.0 * (al_color.w - 1000.0 * corner) * ExtentMult) * (corner < 3.5 ? 1.0 : -1.0);
    gl_Position.xy += vec2(-way.y, way.x) / max(length(way), 0.0001) * 2.0 * pixels / ScreenSize * gl_Position.w;
}
