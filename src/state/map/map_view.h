#pragma once

#include <cstdint>

#include "core/color.h"
#include "core/geometry/globe.h"
#include "core/geometry/transform.h"

struct MapStruct;

// A flight of the camera to a point, and the pan that runs out after a drag.
struct CameraFlight {
    float FromX = 0, FromY = 0;
    float TargetScale = 1;
    float ToX = 0, ToY = 0;
    bool Active = false;
    bool Unasked = false;  // the player hasn't sent the view there
    float DriftX = 0, DriftY = 0;
    int64_t StartTick = 0, EndTick = 0;  // UI ticks

    // From the map point at the screen's centre; false when that lies off the map.
    bool Start(MapStruct& map, int64_t duration, float toX, float toY);
    void Stop() { Active = Unasked = false; }
    void Update(MapStruct& map);  // once a frame
};

// What the map's colours tell while the overlay view is on. The first three are the regions' values.
enum MapOverlay {
    ProductionOverlay,
    ScienceOverlay,
    EspionageOverlay,
    TerritoriesOverlay,
    TerrainOverlay,
    MapOverlays
};
constexpr uint32_t OverlayViewBit = 0x400;  // of DrawOwnershipOverlay

// How the world is looked at, and how it is drawn. Screen positions are pixels.
struct MapView {
    // Flat: where the map's left and upper edge lie. Globe: its turn; the map point (0.5 - MapShiftX / FlatMapWidth,
    // 0.5 - MapShiftY / FlatMapHeight) faces the viewer.
    float MapShiftX = 0, MapShiftY = 0;
    float MapScale = 1;  // 1: the whole width of the map fills the screen
    float TargetMapScale = 1;
    int32_t CameraFollowMeUnitUID = -1;

    // The part of the map that the view must not leave; only with ShiftX below 1.
    float MinScale = 0.75f, MaxScale = 10;
    float CenterX = 0.5f, CenterY = 0.5f;
    float ShiftX = 2, ShiftY = 2;

    int32_t OwnershipOverlayAlpha = 50;
    int32_t MapContrastAdjustment = 30;
    bool UnitsInPlayerColor = false;  // kept for map files; units always are
    float UnitScaling = 0.75f;
    float CityScaling = 1;
    float ExplosionScaling = 1;
    float OrdersScaling = 1;
    bool DrawZoomHelper = true;
    float StartHelperZoom = 0;
    float MinUnitZoom = 0, MaxUnitZoom = 2147483648.0f;
    float MinExplosionZoom = 0, MaxExplosionZoom = 2147483648.0f;
    float ZoomFadeLimit = 10;
    float ZoomFadePower = 0.5f;
    float ZoomFadePowerExtra = 0.75f;
    float MinHelperTransparency = 0;
    int32_t FullHelperZoomTime = 0;
    int32_t HelperCounter = 0;
    float HelperAlpha = 0;
    Color HelperColor{0.1f, 0.1f, 0.1f, 1};
    float MinDiscolorZoom = -1, MaxDiscolorZoom = 0;
    bool SpecularHighlight = true;
    Color SpecularColor{0.5f, 0.5f, 0.5f, 1};
    bool UseAtmoGlow = true;
    Color AtmoGlow = Rgb(128, 192, 255, 255);

    ::CameraFlight CameraFlight;
    bool GlobeView = false;
    bool TerrainView = false;  // close enough for relief

    // Derived by UpdateView.
    float FlatMapWidth = 1, FlatMapHeight = 1;
    float FlatMapOffsetY = 0;
    float GlobeRadius = 1;
    Vec3 ViewCentreVector, ViewRightVector, ViewUpVector;
    GlobePoint ViewCentre;
    Mat4 GlobeRotation, GlobeInverseRotation, SunRotation;
    Mat4 ViewProjection, GlobeModel, Projection, InverseModelView, OverlayTransform;

    float DrawInternalBorders = 1;
    float DynamicBorderScaling = 0;
    int32_t OwnershipDisplayLayer = 3;                // 3 shows owners, 0 to 2 that movement layer
    uint32_t DrawOwnershipOverlay = ~OverlayViewBit;  // bit n: player n
    bool NavalPlacement = false;                      // the player places a ship
    bool OtherPlacement = false;                      // the player places another unit
    bool FilterDialog = false;
    bool DrawRadarCoverage = false, DrawRadarCoverageForAllies = false;
    int32_t CoverageBitScale = 94;
    int32_t DrawOverlayType = TerritoriesOverlay;
    bool DrawPollution = true;
};
