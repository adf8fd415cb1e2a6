#pragma once

#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/scene.h"
#include "render/unit_display.h"
#include "rules/explosions/explosion_type.h"
#include "state/explosion.h"
#include "state/player.h"
#include "units/unit_queries.h"

// What the drawing of all effects asks about the view and the viewer.

inline bool IsSeen(PlayerSet visibleTo) { return LocalPlayer < 0 || visibleTo.Has(LocalPlayer); }
inline bool IsShown(const Explosion& explosion) {
    return !explosion.doNotDraw && explosion.progress < explosion.type->TimeTotal && IsSeen(explosion.visibleTo);
}
inline float GetAgeInFrame(const Explosion& explosion) { return explosion.progress + FrameTickFraction * TickTime; }

// From north to south on the flat map, in the middle of the globe.
inline float GetPixelsPerKm(const MapStruct& map) {
    return map.GlobeView ? map.GlobeRadius * RadiansPerKm : map.FlatMapWidth / MapWidthKm;
}

inline bool IsNearScreen(Vec2 point, float reach) {
    return point.x > -reach && point.x < float(DisplaySize.width) + reach && point.y > -reach &&
           point.y < float(DisplaySize.height) + reach;
}

// Calls visit(place, point of the screen) for each place where the screen shows the point, or would show something so
// many pixels from it. The place is for the batch, under the view's projection.
template <class Visit>
void VisitPlacesOnScreen(const MapStruct& map, float mapX, float mapY, float altitude, float reach, Visit&& visit) {
    Vec3 point;
    WorldToScreen(map, mapX, mapY, LiftOntoRelief(map, mapX, mapY, altitude), point.x, point.y, point.z);
    if (point.z < LeastVisibleDepth) return;
    VisitMapCopies(map, point.x - reach, point.x + reach, [&](float shift) {
        const ViewedPoint viewed = ViewPoint(map, point + Vec3{shift, 0, 0});
        if (viewed.nearness > 0 && IsNearScreen(viewed.screen, reach * viewed.nearness))
            visit(Vec3{point.x + shift, point.y, viewed.height}, viewed.screen);
    });
}
