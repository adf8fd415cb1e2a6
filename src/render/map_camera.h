#pragma once

#include "graph/display.h"
#include "state/map/map_struct.h"

// How the map is looked at: its camera, and the way from map points to the screen and back.

// ---- View ----
void UpdateView(MapStruct& map);  // after every change of shift, scale, mode or screen size
void NormaliseView(MapStruct& map);
void ClampViewToRestrictions(MapStruct& map);
void Pan(MapStruct& map, float dx, float dy);
void ZoomAt(MapStruct& map, float factor, float screenX, float screenY);
void ToggleGlobeView(MapStruct& map);
void AimGlobeAt(MapStruct& map, float x, float y, float screenX, float screenY);
void ShiftForMapPoint(const MapStruct& map, float x, float y, float& shiftX, float& shiftY);
void CentreOnUnit(MapStruct& map, const Unit& unit);
float GetMaxUsefulScale(const MapStruct& map);
float GetZoomBlendFactor(const MapStruct& map);
float GetUnitZoomFactor(const MapStruct& map);
float GetDiscolorFactor(const MapStruct& map);
float LengthToScreenPixels(const MapStruct& map, float angle, bool takeRoot);
void BuildFlatCamera(const MapStruct& map, Mat4& camera, Mat4& projection);
inline float CameraHeightFactor() { return ScreenHeight() * 1.1f / 1080; }  // of its distance, for the screen's height

// ---- From the map to the screen. Altitudes are km; a smaller depth is nearer ----
int GetWrapShift(const MapStruct& map, float x);
void ProjectPoint(const MapStruct& map, int wrap, float x, float y, float altitude, float& sx, float& sy, float& depth);
void WorldToScreen(const MapStruct& map, float x, float y, float altitude, float& sx, float& sy, float& depth);
inline void SurfaceToScreen(const MapStruct& map, float x, float y, float& sx, float& sy, float& depth) {
    WorldToScreen(map, x, y, 0, sx, sy, depth);
}
// At altitude 0, moved by the map's width when that brings it onto the screen.
void ProjectRecordToScreen(const MapStruct& map, float x, float y, float& sx, float& sy, float& depth);
void ProjectSegment(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, Vec3& start, Vec3& end);
void ProjectSegmentContinuous(const MapStruct& map, const GlobePoint& from, const GlobePoint& to, Vec3& start,
                              Vec3& end);
void ProjectPointFlat(const MapStruct& map, int wrap, float x, float y, float altitude, float& sx, float& sy,
                      float& depth);
Vec3 ProjectToScreen(const MapStruct& map, const Vec3& scenePoint);
void ProjectPointToScreen(const MapStruct& map, float x, float y, float z, float& sx, float& sy);

// ---- From the screen to the map; false off the map ----
bool ScreenToMap(const MapStruct& map, float sx, float sy, bool terrainAware, float& x, float& y);
inline bool ScreenToMapInView(const MapStruct& map, float sx, float sy, float& x, float& y) {
    return ScreenToMap(map, sx, sy, true, x, y);
}
bool ScreenToGlobeVector(const MapStruct& map, float sx, float sy, Vec3& yUpVector);
bool ScreenToGlobeMapCoords(const MapStruct& map, float sx, float sy, float& x, float& y);
Vec2 ScreenToTerrainPlane(const MapStruct& map, float sx, float sy);
bool PickTerrainGlobe(const MapStruct& map, float sx, float sy, Vec3& yUpVector);
void RotateTransformTowardScreenPoint(const MapStruct& map, float sx, float sy, Mat4& transform);
