/*
 * Converts between map positions, the scene in which things stand and the screen, for the flat map
 * and the globe, tilted or not. PlaceInScene and StandInScene put things into the scene,
 * GetSceneProjection takes the scene to the screen, and ViewPoint takes single points the same
 * way. Without the tilt the batch draws straight in screen pixels. UseProjection changes state
 * that stays until the next such call, so a caller that switches has to switch back.
 */
#include "render/scene.h"

#include <algorithm>
#include <cmath>

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "render/map_camera.h"
#include "render/terrain.h"
#include "state/map/map_struct.h"

namespace {

constexpr float GlobeDepthShare = 0.32f;  // of depths on the globe without a tilt

Vec2 GetScreenCentre() { return {float(DisplaySize.width / 2), float(DisplaySize.height / 2)}; }
float GetEyeDistance() { return 1500 * CameraHeightFactor(); }
Vec3 GetGlobeCentre(const MapStruct& map) { return {GetScreenCentre().x, GetScreenCentre().y, -map.GlobeRadius}; }

// The opposite of GetSceneHeight. Altitudes below 1000 km are stretched.
float GetAltitudeOfHeight(const MapStruct& map, float pixels) {
    // Half the height of 1000 km is not 500 km but 1000 * 0.5 ^ (1 / 0.35), about 138 km; twice
    // that height is 2000 km.
    const float share = pixels / GetSceneHeight(map, 1000);
    return 1000 * (share < 1 ? std::pow(share, 1 / 0.35f) : share);
}

}  // namespace

Mat4 GetSceneProjection(const MapStruct& map) {
    if (!map.GlobeView) return map.ViewProjection;
    Mat4 projection;
    if (!map.TerrainView) {
        const float reach = 4 * map.GlobeRadius;
        al_orthographic_transform(&projection, 0, 0, reach, float(DisplaySize.width), float(DisplaySize.height),
                                  -reach);
        return projection;
    }
    // OverlayTransform takes depths in radii from the globe's centre: z = 0 becomes 1, and the
    // centre, at -GlobeRadius, becomes 0.
    al_scale_transform_3d(&projection, 1, 1, 1 / map.GlobeRadius);
    al_translate_transform_3d(&projection, 0, 0, 1);
    al_compose_transform(&projection, &map.OverlayTransform);
    return projection;
}

float GetViewTilt(const MapStruct& map) {
    if (!map.TerrainView) return 0;
    Mat4 camera, projection;
    BuildFlatCamera(map, camera, projection);
    // Rounding may push the cosine a little above 1, for which acos has no answer.
    return std::acos(std::min(1.0f, std::fabs(camera.m[2][2])));
}

// An eye one radius above the ground sees what lies beyond 0.5 radii; without the tilt it is the
// whole front half.
float GetHorizonDepth(const MapStruct& map) {
    return map.TerrainView ? map.GlobeRadius / (map.GlobeRadius + GetEyeDistance()) : 0;
}

void UseProjection(const Mat4& projection) {
    SetBatchBall({});
    Mat4 none;
    al_use_projection_transform(&projection);
    al_use_transform(&none);
}

void RestoreScreenProjection() {
    Mat4 projection;
    al_orthographic_transform(&projection, 0, 0, -1, float(DisplaySize.width), float(DisplaySize.height), 1);
    UseProjection(projection);
}

void UseViewProjection(const MapStruct& map) {
    if (!map.TerrainView) return RestoreScreenProjection();
    Mat4 projection = GetSceneProjection(map);
    if (!map.GlobeView) return UseProjection(projection);
    // The batch needs no depth: the far plane goes through the horizon, and cuts off what lies behind it.
    constexpr float DepthPerPixel = 0.1f;
    for (auto& row : projection.m) row[2] = row[3];
    projection.m[2][2] -= DepthPerPixel;
    // Depth becomes w - 0.1 * (z - (horizon - 1) * radius), so it passes w, the far plane, just
    // where z falls below the horizon. With a radius of 1000 and a horizon at 0.5 that is z =
    // -500.
    projection.m[3][2] += DepthPerPixel * (GetHorizonDepth(map) - 1) * map.GlobeRadius;
    UseProjection(projection);
    SetBatchBall({GetScreenCentre().x, GetScreenCentre().y, map.GlobeRadius});
}

float LiftOntoRelief(const MapStruct& map, float mapX, float mapY, float altitude) {
    const float pixels = map.TerrainView ? GetReliefHeight(map, mapX, mapY) : 0;
    return pixels > 0 ? std::max(altitude, GetAltitudeOfHeight(map, pixels)) : altitude;
}

float GetSceneHeight(const MapStruct& map, float altitude) {
    if (altitude <= 0) return 0;
    float x, y, depth;
    if (!map.GlobeView) {
        ProjectPointFlat(map, 0, 0, 0, altitude, x, y, depth);
        return depth;
    }
    // At the point that faces the viewer, height is depth.
    WorldToScreen(map, 0.5f - map.MapShiftX / map.FlatMapWidth, 0.5f - map.MapShiftY / map.FlatMapHeight, altitude, x,
                  y, depth);
    // A depth of 1.1 on a tilted globe of radius 500 gives 50 pixels.
    return (depth / (map.TerrainView ? 1 : GlobeDepthShare) - 1) * map.GlobeRadius;
}

Vec3 PlaceInScene(const MapStruct& map, float mapX, float mapY, float altitude) {
    const float height = GetSceneHeight(map, altitude);
    if (map.GlobeView)
        return GetGlobeCentre(map) +
               map.GlobeRotation.RotateVec3(MapCoordsToYUpVector(mapX, mapY)) * (map.GlobeRadius + height);
    return {map.MapShiftX + (mapX + float(GetWrapShift(map, mapX))) * map.FlatMapWidth,
            map.MapShiftY + map.FlatMapOffsetY + mapY * map.FlatMapHeight, height};
}

void StandInScene(const MapStruct& map, const Vec3& place, Mat4& transform) {
    RotateTransformTowardScreenPoint(map, place.x, place.y, transform);
    const Vec3 up = place - GetGlobeCentre(map);
    // The axis lies in the screen's plane at right angles to the lean. At the point that faces the
    // viewer there is no lean and no axis, hence the test.
    if (const float aside = std::hypot(up.x, up.y); map.GlobeView && map.TerrainView && aside > 0)
        al_rotate_transform_3d(&transform, -up.y / aside, up.x / aside, 0, std::atan2(aside, up.z));
    al_translate_transform_3d(&transform, place.x, place.y, place.z);
}

ViewedPoint ViewPoint(const MapStruct& map, const Vec3& point) {
    if (!map.TerrainView) return {{point.x, point.y}};
    const auto& m = (map.GlobeView ? map.OverlayTransform : map.ViewProjection).m;
    // Without the tilt the ground lies twice as far as the nearest that can be seen.
    const float distance = point.x * m[0][3] + point.y * m[1][3] + point.z * m[2][3] + m[3][3];
    // What is behind the eye, or nearer than half its distance to the ground, counts as not
    // visible.
    const float nearness = GetEyeDistance() / distance;
    if (!(nearness > 0 && nearness < 2) || (map.GlobeView && point.z < GetHorizonDepth(map)))
        return {{point.x, point.y}, 0, 0};
    const Vec3 screen = ProjectToScreen(map, point);
    float height = point.z;
    if (map.GlobeView) {
        const Vec2 aside = (Vec2{point.x, point.y} - GetScreenCentre()) * (1 / map.GlobeRadius);
        // The globe's surface under the point is subtracted: 0.6 radii aside it lies at 0.8, so a
        // point at 0.9 is 0.1 radii up.
        height = (point.z - std::sqrt(std::max(0.0f, 1 - aside.x * aside.x - aside.y * aside.y))) * map.GlobeRadius;
    }
    return {{screen.x, screen.y}, std::max(0.0f, height), nearness};
}
