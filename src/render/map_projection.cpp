/*
 * Converts between map coordinates, where x and y run from 0 to 1, and pixels on the screen, for
 * the globe and the flat map, each with or without terrain. ProjectPoint does most of the way out:
 * it stretches the altitude, then turns the globe or shifts the flat map, and also yields a depth.
 * ScreenToMap leads the way back and hands over to a ray or a disc calculation where the view
 * needs it. The functions read the view from the map and the display size and keep nothing between
 * calls, so results hold only until the view changes.
 */
#include <algorithm>
#include <cmath>

#include "graph/display.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

// Between map points and screen points. These run for everything that is drawn: no memory, no locks.

namespace {

constexpr float EarthRadiusKm = 6370;
// Rows just inside the map. The last one is 1 - 1/4096, as a row of 1 already counts as outside.
constexpr float FirstMapRow = 1.0f / 2048, LastMapRow = 0.99975586f;

// At least 1, so that divisions by the size hold even for a display without one.
float Width() { return static_cast<float>(std::max(1, DisplaySize.width)); }
float Height() { return static_cast<float>(std::max(1, DisplaySize.height)); }
// Halves as whole numbers: a width of 1001 gives 500, where Width() / 2 gives 500.5.
float HalfWidth() { return static_cast<float>(std::max(1, DisplaySize.width) / 2); }  // whole pixels
float HalfHeight() { return static_cast<float>(std::max(1, DisplaySize.height) / 2); }

// Low altitudes are stretched, so that one sees them.
float StretchAltitude(float km) { return 1000 * std::pow(km / 1000, 0.35f); }

// With perspective division; a result that isn't finite keeps what went in.
Vec3 TransformFinite(const Mat4& transform, const Vec3& point) {
    // Each coordinate is checked on its own, so one may fall back while the others are
    // transformed.
    Vec3 out = point;
    al_transform_coordinates_3d_projective(&transform, &out.x, &out.y, &out.z);
    if (!std::isfinite(out.x)) out.x = point.x;
    if (!std::isfinite(out.y)) out.y = point.y;
    if (!std::isfinite(out.z)) out.z = point.z;
    return out;
}

// Draws a segment across the map's seam as one short piece.
void JoinAcrossSeam(const Vec3& start, Vec3& end, float mapWidth) {
    // On a map 1000 pixels wide, a segment from 950 to 30 would run back across the screen; its
    // end moves to 1030 instead. The end may then lie outside the map's own width.
    if (end.x - start.x < -mapWidth / 2)
        end.x += mapWidth;
    else if (end.x - start.x > mapWidth / 2)
        end.x -= mapWidth;
}

// Clamps a row to the map; false when it lay outside.
bool ClampRow(float& y) {
    if (y >= 0 && y < 1) return true;
    y = y >= 1 ? LastMapRow : FirstMapRow;
    return false;
}

}  // namespace

// Tells which copy of a point lies nearest to the middle of the screen. With the middle at 0.9, a
// point at 0.1 is 0.8 away but its right-hand copy only 0.2, so the answer is 1. On a tie the
// point stays where it is.
int GetWrapShift(const MapStruct& map, float x) {
    float centre = (Width() / 2 - map.MapShiftX) / map.FlatMapWidth;
    if (x > centre) return x - centre > centre + 1 - x ? -1 : 0;
    return centre - x > x + 1 - centre ? 1 : 0;
}

void ProjectPoint(const MapStruct& map, int wrap, float x, float y, float altitude, float& sx, float& sy,
                  float& depth) {
    if (altitude > 0) {
        // The stretch ends at 1000 km, where it yields 1000 again, so there is no jump; 10 km
        // becomes about 200.
        if (altitude < 1000) {
            // On the plain globe the stretch comes in with the zoom: none at factor 1, all of it
            // at factor 10. At 5.5, an altitude of 10 km becomes about 105.
            float stretched = map.GlobeView && !map.TerrainView ? (GetUnitZoomFactor(map) - 1) / 9 : 1;
            altitude = stretched * StretchAltitude(altitude) + (1 - stretched) * altitude;
        }
        if (map.TerrainView) altitude *= map.GlobeView ? 0.1f * 1.27f : 0.1f;
    }
    if (map.GlobeView) {
        // From kilometres to pixels: 637 km above a globe with a radius of 100 pixels is 10
        // pixels.
        float raised = altitude * map.GlobeRadius / EarthRadiusKm;
        Vec3 point = map.GlobeRotation.RotateVec3(MapCoordsToYUpVector(x, y) * (map.GlobeRadius + raised));
        // Positive on the side facing the viewer and negative behind, so callers can hide points
        // by their depth.
        depth = point.z / map.GlobeRadius;
        if (!map.TerrainView) depth *= 0.32f;
        // A raised point outside the disc is seen past the globe's edge even when it lies behind,
        // so it gets the depth of a visible one.
        if (raised > 0 && point.x * point.x + point.y * point.y > map.GlobeRadius * map.GlobeRadius) depth = 1;
        sx = point.x + HalfWidth();
        sy = point.y + HalfHeight();
        return;
    }
    sy = map.FlatMapOffsetY + map.MapShiftY + y * map.FlatMapHeight;
    // Points on the ground ignore wrap and skip the projection: the flat map's own pixels are
    // already right for them.
    if (altitude <= 0) {
        sx = x * map.FlatMapWidth + map.MapShiftX;
        depth = 0.1f;
        return;
    }
    sx = (x + wrap) * map.FlatMapWidth + map.MapShiftX;
    depth = static_cast<float>(altitude * 0.01 * std::trunc(2 * map.FlatMapWidth + 1) / 512 + 0.1);
    // With terrain the result stays in the plane of the map, not yet brought to the screen.
    if (map.TerrainView) return;
    depth = (depth - 0.1f) * 0.1f + 0.1f;
    al_transform_coordinates_3d_projective(&map.ViewProjection, &sx, &sy, &depth);
    // The transform leaves -1 to 1 with y pointing up, while pixels count downwards.
    sx = Width() / 2 * sx + Width() / 2;
    sy = -Height() / 2 * sy + Height() / 2;
}

void WorldToScreen(const MapStruct& map, float x, float y, float altitude, float& sx, float& sy, float& depth) {
    // Only raised points on the flat map ask for the nearest copy.
    ProjectPoint(map, map.GlobeView || altitude <= 0 ? 0 : GetWrapShift(map, x), x, y, altitude, sx, sy, depth);
}

void ProjectRecordToScreen(const MapStruct& map, float x, float y, float& sx, float& sy, float& depth) {
    SurfaceToScreen(map, x, y, sx, sy, depth);
    // Moves a point that is off the screen by one map width, but only if that brings it onto the
    // screen: on a map of 800 pixels and a screen of 1000, -50 becomes 750.
    if (sx < 0 && sx + map.FlatMapWidth < Width())
        sx += map.FlatMapWidth;
    else if (sx >= Width() && sx - map.FlatMapWidth >= 0)
        sx -= map.FlatMapWidth;
}

// Takes the flat map for granted and doesn't apply ViewProjection, so the results are still points
// of the plane. Low altitudes get the full stretch.
void ProjectPointFlat(const MapStruct& map, int wrap, float x, float y, float altitude, float& sx, float& sy,
                      float& depth) {
    sy = map.FlatMapOffsetY + map.MapShiftY + y * map.FlatMapHeight;
    if (altitude <= 0) {
        sx = x * map.FlatMapWidth + map.MapShiftX;
        depth = 0.1f;
        return;
    }
    if (altitude < 1000) altitude = StretchAltitude(altitude);
    if (map.TerrainView) altitude *= 0.1f;
    sx = (x + wrap) * map.FlatMapWidth + map.MapShiftX;
    depth = altitude * 0.01f * std::trunc(2 * map.FlatMapWidth + 1) / 512 + 0.1f;
    if (!map.TerrainView) depth = (depth - 0.1f) * 0.1f + 0.1f;
}

void ProjectSegment(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, Vec3& start, Vec3& end) {
    // Both ends take the copy chosen for the first, or a raised segment could be torn apart with
    // its ends on different copies.
    int wrap = !map.GlobeView && (from.height > 0 || to.height > 0) ? GetWrapShift(map, from.mapX) : 0;
    ProjectPoint(map, wrap, from.mapX, from.mapY, from.height, start.x, start.y, start.z);
    ProjectPoint(map, wrap, to.mapX, to.mapY, to.height, end.x, end.y, end.z);
}

void ProjectSegmentContinuous(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, Vec3& start,
                              Vec3& end) {
    if (!map.GlobeView && (from.height > 0 || to.height > 0)) {
        ProjectSegment(map, from, to, start, end);
        // Even on the same copy, a route from 0.98 to 0.02 would cross the whole map without this.
        JoinAcrossSeam(start, end, map.FlatMapWidth);
    } else {
        WorldToScreen(map, from.mapX, from.mapY, std::max(0.0f, from.height), start.x, start.y, start.z);
        WorldToScreen(map, to.mapX, to.mapY, std::max(0.0f, to.height), end.x, end.y, end.z);
    }
}

Vec3 ProjectToScreen(const MapStruct& map, const Vec3& scenePoint) {
    if (map.GlobeView) {
        Vec3 point = TransformFinite(map.OverlayTransform, scenePoint);
        return {Width() / 2 * point.x + HalfWidth(), -Height() / 2 * point.y + Height() / 2, point.z};
    }
    Vec3 point = scenePoint;
    al_transform_coordinates_3d_projective(&map.ViewProjection, &point.x, &point.y, &point.z);
    return {(point.x + 1) * 0.5f * Width(), (0.5f - 0.5f * point.y) * Height(), point.z};
}

void ProjectPointToScreen(const MapStruct& map, float x, float y, float z, float& sx, float& sy) {
    const Mat4& transform = map.GlobeView ? map.OverlayTransform : map.ViewProjection;
    // Here 0 lands in the middle of the screen, and a y of 1 at its top.
    Vec3 point = TransformFinite(transform, {x, y, z});
    sx = Width() / 2 * (1 + point.x);
    sy = Height() / 2 * (1 - point.y);
}

// Fills x and y even when it returns false: beside the globe with a nearby point, above or below
// the flat map with its first or last row. Callers that need a true hit must look at the result.
bool ScreenToMap(const MapStruct& map, float sx, float sy, bool terrainAware, float& x, float& y) {
    if (map.GlobeView && !(terrainAware && map.TerrainView)) return ScreenToGlobeMapCoords(map, sx, sy, x, y);
    if (map.GlobeView) {
        Vec3 vector;
        bool hit = PickTerrainGlobe(map, sx, sy, vector);
        Vec2 point = YUpVectorToMapCoords(vector);
        x = point.x;
        y = point.y;
        return hit;
    }
    if (terrainAware && map.TerrainView) {
        // Undoes the perspective first; from there on the tilted map counts like the plain one.
        Vec2 plane = ScreenToTerrainPlane(map, sx, sy);
        sx = plane.x;
        sy = plane.y;
    }
    // Columns go round the world, rows don't. With MapShiftX 100 and a width of 1000, pixel 350
    // gives 0.25.
    x = WrapMapX((sx - map.MapShiftX) / map.FlatMapWidth);
    y = (sy - map.FlatMapOffsetY - map.MapShiftY) / map.FlatMapHeight;
    return ClampRow(y);
}

bool ScreenToGlobeVector(const MapStruct& map, float sx, float sy, Vec3& yUpVector) {
    float x = sx - HalfWidth(), y = sy - HalfHeight(), distance = std::sqrt(x * x + y * y);
    bool hit = distance <= map.GlobeRadius;
    if (!hit) {
        // A place beside the globe is pulled in to 99.5% of the radius, just inside the rim: with
        // radius 200, 400 pixels to the right becomes 199. This keeps the root below above zero.
        x *= 0.995f * map.GlobeRadius / distance;
        y *= 0.995f * map.GlobeRadius / distance;
        distance = 0.995f * map.GlobeRadius;
    }
    float z = std::sqrt(std::max(0.0f, map.GlobeRadius * map.GlobeRadius - distance * distance));
    // Divides by the radius for a unit vector, then undoes the turn that ProjectPoint applies.
    yUpVector = map.GlobeInverseRotation.RotateVec3(Vec3{x, y, z} * (1 / map.GlobeRadius));
    return hit;
}

bool ScreenToGlobeMapCoords(const MapStruct& map, float sx, float sy, float& x, float& y) {
    Vec3 vector;
    bool hit = ScreenToGlobeVector(map, sx, sy, vector);
    Vec2 point = YUpVectorToMapCoords(vector);
    x = point.x;
    y = point.y;
    return hit;
}

Vec2 ScreenToTerrainPlane(const MapStruct& map, float sx, float sy) {
    if (map.GlobeView) {
        Vec3 vector;
        PickTerrainGlobe(map, sx, sy, vector);
        // Turned back into the view, the picked point gives its place on the plain globe's disc. A
        // miss is used too, as PickTerrainGlobe fills the vector either way.
        vector = map.GlobeRotation.RotateVec3(vector);
        return {map.GlobeRadius * vector.x + HalfWidth(), map.GlobeRadius * vector.y + HalfHeight()};
    }
    // Solves for the point of the plane at depth 0 that map.ViewProjection brings to this place on the screen.
    float nx = (sx - Width() / 2) / (Width() / 2), ny = (sy - Height() / 2) / (-Height() / 2);
    const float(&m)[4][4] = map.ViewProjection.m;
    // Multiplying out the perspective division leaves two linear equations, l * x + t * y = h and
    // r * x + b * y = k, solved by elimination. Both l and the determinant are divided by, hence
    // the check.
    float l = nx * m[0][3] - m[0][0], r = ny * m[0][3] - m[0][1];
    float t = nx * m[1][3] - m[1][0], b = ny * m[1][3] - m[1][1];
    float h = m[3][0] - m[3][3] * nx, k = m[3][1] - m[3][3] * ny;
    float determinant = b * l - r * t;
    if (l == 0 || determinant == 0) return {nx, ny};
    float y = (k * l - r * h) / determinant;
    return {(h - y * t) / l, y};
}

bool PickTerrainGlobe(const MapStruct& map, float sx, float sy, Vec3& yUpVector) {
    float tx = 1 - 2 * sx / Width(), ty = 1 - 2 * sy / Height();
    const float(&p)[4][4] = map.Projection.m;
    const float(&v)[4][4] = map.InverseModelView.m;
    auto row = [&](int i) { return Vec3{v[i][0], v[i][1], v[i][2]}; };
    // A ray from the camera, whose position is the last row of the inverse matrix, through this
    // place on the screen. It isn't of unit length, so a below must stay in the formula.
    Vec3 direction = row(0) * (tx / p[0][0]) - row(1) * (ty / p[1][1]) + row(2), origin = row(3);
    float a = DotVec3(direction, direction), b = 2 * DotVec3(origin, direction);
    float c = DotVec3(origin, origin) - map.GlobeRadius * map.GlobeRadius, discriminant = b * b - 4 * a * c;
    // A ray beside the globe meets it, so to speak, where it comes nearest.
    bool hit = discriminant >= 0;
    // For a miss the root counts as 0, which leaves t = -b / (2a), the point of the ray nearest to
    // the globe's centre.
    float root = std::sqrt(std::max(0.0f, discriminant));
    float t1 = (-b + root) / (2 * a), t2 = (-b - root) / (2 * a);
    // The crossing nearer to the camera is the side one sees; the other lies behind the globe.
    float t = std::fabs(t1) < std::fabs(t2) ? t1 : t2;
    Vec3 model = origin + direction * t;
    // The nearest point of a miss isn't on the globe, so the length is set to 1. The signs turn
    // the model's axes into those of the result.
    yUpVector = NormalizeVec3({-model.x, model.y, -model.z});
    return hit;
}

void RotateTransformTowardScreenPoint(const MapStruct& map, float sx, float sy, Mat4& transform) {
    if (!map.GlobeView || map.TerrainView) return;
    float a = std::clamp((sx - Width() / 2) / map.GlobeRadius, -1.0f, 1.0f);
    float b = std::clamp((sy - Height() / 2) / map.GlobeRadius, -1.0f, 1.0f);
    Vec3 viewer{0, 0, 1}, point{a, b, 1 - std::sqrt(a * a + b * b)};
    Vec3 axis = CrossVec3(viewer, point);
    float length = LengthVec3(axis);
    // In the middle of the screen there is no axis to turn about, and the division below would
    // fail.
    if (length == 0) return;
    axis = axis * (1 / length);
    // Turns by half the angle between the viewer and the point: at the right-hand edge of the
    // globe that angle is 90 degrees, so the turn is 45.
    al_rotate_transform_3d(&transform, axis.x, axis.y, axis.z, std::atan2(length, DotVec3(viewer, point)) / 2);
}
