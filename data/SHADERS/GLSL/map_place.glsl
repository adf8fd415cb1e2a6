// Where points of the map appear. Included by the vertex shaders of everything that lies flat on the ground.
uniform vec2 ScreenSize;
uniform vec2 MapShift;
uniform vec2 DrawSize;
uniform float DrawShiftY;
uniform float MapShiftX;  // of this copy of the map, in pixels
uniform float GlobeRadius;
uniform float HorizonDepth;  // in radii
uniform bool InGlobeView;
uniform bool InTerrainView;
uniform float FakeZ;  // 1: at a depth behind everything, as a mask
uniform mat4 ScreenToTerrainTransform;  // on the globe its turn, else from the screen's plane to the view
uniform mat4 GlobeViewTransform;        // from the screen's plane to the view, on the globe

vec4 placeOnMap(vec2 point) {
    vec4 place;
    if (InGlobeView) {
        float longitude = (point.x - 0.5) * 6.2831853, latitude = (point.y - 0.5) * 3.1415927;
        float level = cos(latitude);
        vec3 v = (ScreenToTerrainTransform * vec4(sin(longitude) * level, sin(latitude), cos(longitude) * level, 0.0)).xyz;
        place = GlobeViewTransform * vec4(v.xy * GlobeRadius + floor(ScreenSize * 0.5), v.z, 1.0);
        place.z = (1.0 - v.z + HorizonDepth) * place.w;  // the far side is cut off
    } else {
        vec2 screen = point * DrawSize + MapShift + vec2(MapShiftX, DrawShiftY);
        place = ScreenToTerrainTransform * vec4(screen, 0.0, 1.0);
        if (!InTerrainView) place.z = 0.0;
    }
    if (FakeZ > 0.5 && place.z < place.w) place.z = 0.9 * place.w;
    return place;
}

// Pixels for a step of 1 along x and along y, at this row of the map.
vec2 pixelsPerMap(float row) {
    return InGlobeView ? GlobeRadius * vec2(6.2831853 * cos((row - 0.5) * 3.1415927), 3.1415927) : DrawSize;
}
