/*
 * Moves the view by panning, zooming, switching between globe and flat map, and timed flights.
 * Panning, zooming and switching change the shift, scale or mode in the map and then call
 * NormaliseView, which brings the shift back into range and refreshes the matrices.
 * CameraFlight::Update works in stages: a running flight sets the shift, without one a drift runs
 * out, and only then is a unit followed.
 */
#include <algorithm>
#include <cmath>

#include "core/ui_clock.h"
#include "graph/display.h"
#include "render/map_camera.h"
#include "session/view/view_input.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/unit_queries.h"

namespace {

// fmod keeps the sign: with a span of 1000, 2300 becomes 300 and -2300 becomes -300.
float WrapShift(float shift, float span) { return shift >= span || shift < -span ? std::fmod(shift, span) : shift; }

float EaseInOut(float t) { return t <= 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t); }

bool CanFollow(const Unit* unit) {
    return unit && unit->power > 0 && unit->OnMap && (LocalPlayer < 0 || unit->Visibility[LocalPlayer].vis != 0);
}

}  // namespace

// The first update gives the sizes that the limits need, the second the matrices for the shift
// that came out of them.
void NormaliseView(MapStruct& map) {
    UpdateView(map);
    if (map.GlobeView) {
        // A whole turn around changes nothing, so the globe may be turned on for ever.
        map.MapShiftX = WrapShift(map.MapShiftX, map.FlatMapWidth);
        // One map height is only half a turn, hence two of them.
        map.MapShiftY = WrapShift(map.MapShiftY, 2 * map.FlatMapHeight);
    } else {
        // A map shorter than the screen gets equal strips above and below: 960 rows on a screen of
        // 1080 leave 60, and the two limits then allow just that position.
        float margin = std::max(0.0f, (ScreenHeight() - map.FlatMapHeight) * 0.5f);
        if (map.FlatMapOffsetY + map.MapShiftY > margin) map.MapShiftY = margin - map.FlatMapOffsetY;
        if (ScreenHeight() - margin > map.FlatMapOffsetY + map.MapShiftY + map.FlatMapHeight)
            map.MapShiftY = ScreenHeight() - margin - map.FlatMapOffsetY - map.FlatMapHeight;
        if (map.FlatMapWidth + map.MapShiftX < 0)
            map.MapShiftX += std::ceil(-map.MapShiftX / map.FlatMapWidth - 1) * map.FlatMapWidth;
        if (map.MapShiftX > ScreenWidth())
            map.MapShiftX -= std::ceil((map.MapShiftX - ScreenWidth()) / map.FlatMapWidth) * map.FlatMapWidth;
    }
    ClampViewToRestrictions(map);
    UpdateView(map);
}

void Pan(MapStruct& map, float dx, float dy) {
    if (dx != 0 || dy != 0) map.CameraFlight.Stop();
    map.MapShiftX += dx;
    map.MapShiftY += dy;
    NormaliseView(map);
}

void ZoomAt(MapStruct& map, float factor, float screenX, float screenY) {
    map.CameraFlight.Stop();
    float x = 0, y = 0;
    bool onGlobe = false;
    if (map.GlobeView) {
        onGlobe = ScreenToMapInView(map, screenX, screenY, x, y);
    } else if (factor < 1) {
        screenX = static_cast<float>(DisplaySize.width / 2);
        screenY = static_cast<float>(DisplaySize.height / 2);
    }
    // The point of the flat map that stays where it is; the globe keeps the one that faces the viewer.
    const auto getAnchor = [&] {
        return map.GlobeView     ? Vec2{}
               : map.TerrainView ? ScreenToTerrainPlane(map, screenX, screenY)
                                 : Vec2{screenX, screenY};
    };
    // The shift seen from the anchor, at scale 1, so that it can be multiplied by the new scale.
    // With the anchor at 400, a shift of -600 at scale 2 gives -500; at scale 4 the shift becomes
    // -2000 + 400 = -1600, and the same place is still at 400.
    const Vec2 shift = (Vec2{map.MapShiftX, map.MapShiftY} - getAnchor()) * (1 / map.MapScale);

    float wanted = map.MapScale * factor;
    float lowest = map.GlobeView ? map.MinScale : std::max(1.0f, map.MinScale);
    map.MapScale = std::max(lowest, std::min(wanted, map.MaxScale));
    if (map.MapScale != wanted) ResetScrollInput();

    UpdateView(map);  // its tilt grows with the scale
    const Vec2 anchor = getAnchor();
    map.MapShiftX = shift.x * map.MapScale + anchor.x;
    map.MapShiftY = shift.y * map.MapScale + anchor.y;
    // Zooming in turns the globe until the same place lies under the given screen point again;
    // zooming out keeps the centre.
    if (onGlobe && factor > 1) AimGlobeAt(map, x, y, screenX, screenY);
    NormaliseView(map);
}

void ToggleGlobeView(MapStruct& map) {
    UpdateView(map);
    float x, y;
    ScreenToMap(map, ScreenWidth() / 2, ScreenHeight() / 2, false, x, y);
    if (map.GlobeView && map.MapScale < 1) {
        map.MapScale = 1;
        // A flight still under way sets TargetScale at its end and would bring back a scale below
        // 1.
        map.CameraFlight.TargetScale = std::max(map.CameraFlight.TargetScale, 1.0f);
        UpdateView(map);
    }
    map.GlobeView = !map.GlobeView;
    ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
    NormaliseView(map);
}

// Tries small turns around the best one so far, and smaller ones once those come closer.
void AimGlobeAt(MapStruct& map, float x, float y, float screenX, float screenY) {
    UpdateView(map);
    auto turnTo = [&](Vec2 shift) {
        map.MapShiftX = shift.x;
        map.MapShiftY = shift.y;
        if (map.TerrainView) return UpdateView(map);
        // All that the globe without a tilt needs here: a far zoom takes thousands of turns.
        map.GlobeInverseRotation = Mat4();
        al_rotate_transform_3d(&map.GlobeInverseRotation, 1, 0, 0, shift.y / map.FlatMapHeight * Pi);
        al_rotate_transform_3d(&map.GlobeInverseRotation, 0, 1, 0, -shift.x / map.FlatMapWidth * 2 * Pi);
    };
    auto distance = [&](Vec2 shift) {
        turnTo(shift);
        float foundX, foundY;
        ScreenToMapInView(map, screenX, screenY, foundX, foundY);
        float dx = std::fabs(foundX - x);
        // Counts the way across the date line too: 0.98 and 0.01 are 0.03 apart, not 0.97.
        dx = std::min(dx, 1 - dx);
        return dx * dx + (foundY - y) * (foundY - y);
    };
    Vec2 shift{map.MapShiftX, map.MapShiftY};
    float best = distance(shift);
    float stepX = map.FlatMapWidth / 4096, stepY = map.FlatMapHeight / 2048;
    for (bool improved = true; improved;) {
        improved = false;
        constexpr float steps[] = {-1, -0.5f, 0.5f, 1};
        // All sixteen turns of a round start here, while shift already takes the best one. A step
        // is halved when the best turn used its half, and the search ends with the first round
        // that brings no gain.
        const Vec2 from = shift;
        bool halfX = false, halfY = false;
        for (float dx : steps)
            for (float dy : steps) {
                const Vec2 turned = from + Vec2{dx * stepX, dy * stepY};
                float score = distance(turned);
                if (!(score < best)) continue;
                best = score;
                shift = turned;
                halfX = std::fabs(dx) < 1;
                halfY = std::fabs(dy) < 1;
                improved = true;
            }
        if (halfX) stepX /= 2;
        if (halfY) stepY /= 2;
    }
    turnTo(shift);
    UpdateView(map);
}

bool CameraFlight::Start(MapStruct& map, int64_t duration, float toX, float toY) {
    StartTick = UITick;
    EndTick = UITick + duration;
    bool onMap = ScreenToMap(map, ScreenWidth() / 2, ScreenHeight() / 2, false, FromX, FromY);
    TargetScale = map.MapScale;
    ToX = toX;
    ToY = toY;
    Active = true;
    Unasked = false;
    return onMap;
}

void CameraFlight::Update(MapStruct& map) {
    if (Active) {
        const int lost = GetTicksOfLastFrame() - 1;
        // Both ends move back by the ticks beyond one, which keeps the length and lets the flight
        // catch up: after a frame of 3 ticks it is 2 further on.
        StartTick -= lost;
        EndTick -= lost;
        DriftX = DriftY = 0;
        float fromX, fromY, toX, toY;
        // Computed anew from map points each frame, as the shifts change with scale and mode.
        ShiftForMapPoint(map, FromX, FromY, fromX, fromY);
        ShiftForMapPoint(map, ToX, ToY, toX, toY);
        if (UITick >= EndTick) {
            map.MapShiftX = toX;
            map.MapShiftY = toY;
            map.MapScale = TargetScale;
            Active = false;
        } else {
            // The shorter way around is taken: with a width of 1000, a way of 900 becomes -100.
            float way = toX - fromX;
            for (float other : {way + map.FlatMapWidth, way - map.FlatMapWidth})
                if (std::fabs(other) < std::fabs(way)) way = other;
            float done = EaseInOut(static_cast<float>(UITick - StartTick) / static_cast<float>(EndTick - StartTick));
            map.MapShiftX = fromX + done * way;
            map.MapShiftY = fromY + done * (toY - fromY);
        }
        NormaliseView(map);
    }
    if (!Active) {
        // Each frame goes a twentieth of what is left, so the steps add up to the whole drift: 100
        // gives 5, then 4.75.
        map.MapShiftX += 0.05f * DriftX;
        map.MapShiftY += 0.05f * DriftY;
        DriftX *= 0.95f;
        DriftY *= 0.95f;
    }
    // Following waits for flight and drift to end, as CentreOnUnit would take up the rest of a
    // drift at once.
    if (map.CameraFollowMeUnitUID == -1 || Active || std::fabs(DriftX) >= 0.0001f || std::fabs(DriftY) >= 0.0001f)
        return;
    const Unit* unit = FindUnitByUID(map.CameraFollowMeUnitUID);
    if (CanFollow(unit))
        CentreOnUnit(map, *unit);
    else
        map.CameraFollowMeUnitUID = -1;
}
