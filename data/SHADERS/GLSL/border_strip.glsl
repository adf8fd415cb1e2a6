// The strip along the inside of a border, for its vertex shaders. A vertex knows its whole triangle and the sides of the
// outline that leave its corners. To the pixels go, for each of the six sides, their place along it (from its middle),
// their distance from its line, half its length and its kind.
attribute vec4 al_user_attr_3; // corners 0 and 1; 10 is added to x where a corner lies on the outline
attribute vec4 al_color;       // corner 2, the vertex itself
attribute vec4 al_user_attr_0; // where the sides at corner 0 lead to
attribute vec4 al_user_attr_1;
attribute vec4 al_user_attr_2;
varying vec4 side0, side1, side2, side3, side4, side5;

vec4 measureSide(vec2 corner, vec2 end, vec2 vertex, vec2 pixels) {
    if (corner.x < 5.0) return vec4(0.0, 10000.0, 0.0, 0.0);
    corner.x -= 10.0;
    float kind = end.x > 35.0 ? 2.0 : end.x > 15.0 ? 1.0 : 0.0;  // 1 between regions of one owner, 2 to another's, 0 coast
    end.x -= 20.0 * kind;
    vec2 way = (end - corner) * pixels, from = (vertex - corner) * pixels;
    float size = length(way);
    if (size < 0.0001) return vec4(0.0, 10000.0, 0.0, 0.0);
    way /= size;
    return vec4(dot(from, way) - 0.5 * size, way.x * from.y - way.y * from.x, 0.5 * size, kind);
}

void main() {
    vec2 vertex = al_color.zw, pixels = pixelsPerMap(vertex.y);
    side0 = measureSide(al_user_attr_3.xy, al_user_attr_0.xy, vertex, pixels);
    side1 = measureSide(al_user_attr_3.xy, al_user_attr_0.zw, vertex, pixels);
    side2 = measureSide(al_user_attr_3.zw, al_user_attr_1.xy, vertex, pixels);
    side3 = measureSide(al_user_attr_3.zw, al_user_attr_1.zw, vertex, pixels);
    side4 = measureSide(al_color.xy, al_user_attr_2.xy, vertex, pixels);
    side5 = measureSide(al_color.xy, al_user_attr_2.zw, vertex, pixels);
    gl_Position = placeOnMap(vertex);
}
