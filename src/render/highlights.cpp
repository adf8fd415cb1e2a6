/*
 * Draws pulsing rings around marked places or units. Outdated entries are erased from the map's
 * list first, then the rest are projected to the screen, and those too far round the globe are
 * skipped.
 */
#include "render/highlights.h"

#include "core/ui_clock.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/map_overlays.h"
#include "render/pulse.h"
#include "render/scene.h"
#include "session/map_highlight.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "units/unit_queries.h"

static const GlobePoint& GetShownPlace(const MapHighlight& highlight) {
    if (!highlight.unit) return highlight.position;
    return highlight.atLastSeen ? GetSeenPosition(*highlight.unit, LocalPlayer) : highlight.unit->Position;
}

void DrawHighlights(MapStruct& map) {
    constexpr int PulseTicks = 75;
    constexpr float RingWidth = 3;
    // Must come before the drawing, which reads the unit's position. An entry is still drawn in
    // the tick equal to its endTime.
    std::erase_if(map.Highlights, [](const MapHighlight& highlight) {
        return highlight.endTime < UITick || (highlight.unit && !IsOperational(*highlight.unit));
    });
    for (const MapHighlight& highlight : map.Highlights) {
        const GlobePoint& place = GetShownPlace(highlight);
        float x = 0, y = 0, depth = 0;
        WorldToScreen(map, place.mapX, place.mapY, LiftOntoRelief(map, place.mapX, place.mapY, place.height), x, y,
                      depth);
        if (depth < LeastVisibleDepth) continue;
        // Kilometres become a share of the map's width, then a length on screen. A pulse of 0
        // gives 0.75 of the radius, 1 gives 1.5.
        float radius = (SlowPulse(PulseTicks) + 1) * 0.75f * map.FlatMapWidth * highlight.radius / MapWidthKm;
        DrawWrappedSoftRing(map, x, y, ViewPoint(map, {x, y, depth}).height, radius, RingWidth, highlight.color);
    }
}
