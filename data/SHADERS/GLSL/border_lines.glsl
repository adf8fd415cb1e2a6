// What borders look like, by the pixel's distance from them.
uniform vec4 BorderColor;
uniform vec4 DimmedColor;
uniform vec4 BandColor;  // of the soft band along the inside in the far view; nothing with an opacity of 0
uniform float FullColorDistance;  // in parts of the map's width
uniform float OuterMultCoeff;
uniform vec2 ScreenSize;
uniform vec2 DrawSize;
varying vec4 side0, side1, side2, side3, side4, side5;

vec3 nearer(vec3 nearest, vec4 side) {
    float beyond = max(abs(side.x) - side.z, 0.0);
    return min(nearest, vec3(beyond * beyond + side.y * side.y) + 1000000.0 * abs(side.w - vec3(0.0, 1.0, 2.0)));
}

// In pixels: from the coast, from an inner border, from another nation.
vec3 distancesToSides() {
    vec3 nearest = nearer(nearer(nearer(vec3(1000000.0), side0), side1), side2);
    return sqrt(nearer(nearer(nearer(nearest, side3), side4), side5));
}

// Colours are multiplied by their opacity.
vec4 over(vec4 below, vec4 above) { return above + below * (1.0 - above.a); }

// Lines grow thinner where the map is small. A pixel's share of a line that ends at this distance is its cover.
float unit() { return ScreenSize.x / 3200.0; }
float thinness() { return clamp(FullColorDistance * DrawSize.x / (5.0 * unit()), 0.45, 1.0); }
float cover(float distance, float end) { return clamp(end + 0.5 - distance, 0.0, 1.0); }
float glow(float distance) {
    float depth = distance / min(17.0 * unit(), OuterMultCoeff * FullColorDistance * DrawSize.x);
    float rest = 1.0 - min(depth, 1.0);
    return rest * rest;
}

vec4 landBorder(float distance, vec4 color) {
    float line = 5.0 * unit() * thinness(), ink = 1.6 * unit() * thinness();
    vec4 below = color * (0.62 * glow(distance));
    below = over(below, color * (0.9 * cover(distance, ink + line)));
    return over(below, vec4(0.016, 0.031, 0.043, 1.0) * (0.72 * cover(distance, ink)));
}

vec4 coastLine(float distance, vec4 color) {
    float line = 2.0 * unit() * thinness();
    return over(color * (0.16 * glow(distance)), color * (0.72 * cover(distance, line) * min(distance + 0.2, 1.0)));
}

vec4 innerBorder(float distance, vec4 color) {
    float line = 1.8 * unit() * thinness();
    vec4 ink = vec4(0.016, 0.031, 0.043, 1.0) * (0.5 * cover(distance, 2.2 * line));
    return over(ink, color * cover(distance, line));
}

// The ground stays visible under it.
vec4 softBand(vec3 distance, vec4 color) {
    float rest = 1.0 - min(min(distance.x, distance.z) / (24.0 * unit()), 1.0);
    return color * (0.55 * rest * rest);
}
