// The strip along the inside of a border, for its vertex shaders. A vertex knows its whole triangle and the sides of the
// outline that leave its corners. To the pixels go, for each of the six sides, their place along it (from its middle),
// their distance from its line, half its length and its kind.
attribute vec4 al_user_attr_3; // corners 0 and 1; 10 is added to x where a corner lies on the outline
attribute vec4 al_color;       // corner 2, the vertex itself
attribute vec4 al_user_attr_0; // where the sides at corner 0 lead to
attribute vec4 al_user_attr_1;
attribute vec4 al_user_attr_2;
attribute float al_user_attr_4; // a bit for each side that runs along another territory
varying vec4 side0, side1, side2, side3, side4, side5;

vec4 measureSide(vec2 corner, vec2 end, vec2 vertex, vec2 pixels, float bit) {
    if (corner.x < 5.0) return vec4(0.0, 10000.0, 0.0, 0.0);
    corner.x -= 10.0;
    float kind = end.x > 15.0 ? 1.0 : 2.0 * mod(floor(al_user_attr_4 / bit), 2.0);  // 1 between regions of one owner, 2 to another's, 0 coast
    if (end.x > 15.0) end.x -= 20.0;
    vec2 way = (end - corner) * pixels, from = (vertex - corner) * pixels;
    float size = length(way);
    if (size < 0.0001) return vec4(0.0, 10000.0, 0.0, 0.0);
    way /= size;
    return vec4(dot(from, way) - 0.5 * size, way.x * from.y - way.y * from.x, 0.5 * size, kind);
}

void main() {
    vec2 vertex = al_color.zw, pixels = pixelsPerMap(vertex.y);
    side0 = measureSide(al_user_attr_3.xy, al_user_attr_0.xy, vertex, pixels, 1.0);
    side1 = measureSide(al_user_attr_3.xy, al_user_attr_0.zw, vertex, pixels, 2.0);
    side2 = measureSide(al_user_attr_3.zw, al_user_attr_1.xy, vertex, pixels, 4.0);
    side3 = measureSide(al_user_attr_3.zw, al_user_attr_1.zw, vertex, pixels, 8.0);
    side4 = measureSide(al_color.xy, al_user_attr_2.xy, vertex, pixels, 16.0);
    side5 = measureSide(al_color.xy, al_user_attr_2.zw, vertex, pixels, 32.0);
    gl_Position = placeOnMap(vertex);
}
