#pragma once

#include "effects/explosion.h"
#include "effects/explosion_type.h"
#include "nav/map_line.h"
#include "players/player.h"
#include "units/unit_display.h"
#include "units/unit_queries.h"

// What the drawing of all effects asks about the view and the viewer.

constexpr float MapWidthKm = 2 * Pi * KmPerRadian;

inline bool IsSeen(const std::array<bool, MaxPlayers>& visibleTo) {
    return LocalPlayer < 0 || visibleTo[size_t(LocalPlayer)];
}
inline bool IsShown(const Explosion& explosion) {
    return !explosion.doNotDraw && explosion.progress < explosion.type->TimeTotal && IsSeen(explosion.visibleTo);
}
inline float GetAgeInFrame(const Explosion& explosion) { return explosion.progress + FrameTickFraction * TickTime; }

// From north to south on the flat map, in the middle of the globe.
inline float GetPixelsPerKm(const MapStruct& map) {
    return map.GlobeView ? map.GlobeRadius * RadiansPerKm : map.FlatMapWidth / MapWidthKm;
}

// Calls visit(place) for each place where the screen shows the point, or would show something so many pixels from it.
template <class Visit>
void VisitPlacesOnScreen(const MapStruct& map, float mapX, float mapY, float altitude, float reach, Visit&& visit) {
    Vec3 point;
    map.WorldToScreen(mapX, mapY, altitude, point.x, point.y, point.z);
    if (point.z < LeastVisibleDepth) return;
    VisitMapCopies(map, point.x - reach, point.x + reach, [&](float shift) {
        Vec3 place = point + Vec3{shift, 0, 0};
        if (map.TerrainView) place = map.ProjectToScreen(place);
        if (place.x > -reach && place.x < float(DisplaySize.width) + reach && place.y > -reach &&
            place.y < float(DisplaySize.height) + reach)
            visit(Vec2{place.x, place.y});
    });
}
