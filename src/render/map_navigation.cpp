#include <algorithm>
#include <cmath>

#include "core/ui_clock.h"
#include "graph/display.h"
#include "session/view/view_input.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/unit_queries.h"

namespace {

float WrapShift(float shift, float span) { return shift >= span || shift < -span ? std::fmod(shift, span) : shift; }

float EaseInOut(float t) { return t <= 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t); }

bool CanFollow(const Unit* unit) {
    return unit && unit->power > 0 && unit->OnMap && (LocalPlayer < 0 || unit->Visibility[LocalPlayer].vis != 0);
}

}  // namespace

void MapStruct::NormaliseView() {
    UpdateView();
    if (GlobeView) {
        // A whole turn around changes nothing, so the globe may be turned on for ever.
        MapShiftX = WrapShift(MapShiftX, FlatMapWidth);
        MapShiftY = WrapShift(MapShiftY, 2 * FlatMapHeight);
    } else {
        float margin = std::max(0.0f, (ScreenHeight() - FlatMapHeight) * 0.5f);
        if (FlatMapOffsetY + MapShiftY > margin) MapShiftY = margin - FlatMapOffsetY;
        if (ScreenHeight() - margin > FlatMapOffsetY + MapShiftY + FlatMapHeight)
            MapShiftY = ScreenHeight() - margin - FlatMapOffsetY - FlatMapHeight;
        if (FlatMapWidth + MapShiftX < 0) MapShiftX += std::ceil(-MapShiftX / FlatMapWidth - 1) * FlatMapWidth;
        if (MapShiftX > ScreenWidth())
            MapShiftX -= std::ceil((MapShiftX - ScreenWidth()) / FlatMapWidth) * FlatMapWidth;
    }
    ClampViewToRestrictions();
    UpdateView();
}

void MapStruct::Pan(float dx, float dy) {
    if (dx != 0 || dy != 0) CameraFlight.Active = false;
    MapShiftX += dx;
    MapShiftY += dy;
    NormaliseView();
}

void MapStruct::ZoomAt(float factor, float screenX, float screenY) {
    CameraFlight.Active = false;
    float x = 0, y = 0;
    bool onGlobe = false;
    if (GlobeView) {
        onGlobe = ScreenToGlobeMapCoords(screenX, screenY, x, y);
    } else if (factor < 1) {
        screenX = static_cast<float>(DisplaySize.width / 2);
        screenY = static_cast<float>(DisplaySize.height / 2);
    }
    // The point of the flat map that stays where it is; the globe keeps the one that faces the viewer.
    float anchorX = GlobeView ? 0 : screenX, anchorY = GlobeView ? 0 : screenY;
    float shiftX = (MapShiftX - anchorX) / MapScale, shiftY = (MapShiftY - anchorY) / MapScale;

    float wanted = MapScale * factor;
    float lowest = GlobeView ? MinScale : std::max(1.0f, MinScale);
    MapScale = std::max(lowest, std::min(wanted, MaxScale));
    if (MapScale != wanted) ResetScrollInput();

    MapShiftX = shiftX * MapScale + anchorX;
    MapShiftY = shiftY * MapScale + anchorY;
    if (onGlobe && factor > 1) AimGlobeAt(x, y, screenX, screenY);
    NormaliseView();
}

void MapStruct::ToggleGlobeView() {
    UpdateView();
    float x, y;
    ScreenToMap(ScreenWidth() / 2, ScreenHeight() / 2, false, x, y);
    if (GlobeView && MapScale < 1) {
        MapScale = 1;
        UpdateView();
    }
    GlobeView = !GlobeView;
    ShiftForMapPoint(x, y, MapShiftX, MapShiftY);
    NormaliseView();
}

// Tries small turns around the best one so far, and smaller ones once those come closer.
void MapStruct::AimGlobeAt(float x, float y, float screenX, float screenY) {
    UpdateView();
    auto distance = [&](float shiftX, float shiftY) {
        float turnX = shiftX / FlatMapWidth * 2 * Pi, turnY = shiftY / FlatMapHeight * Pi;
        GlobeInverseRotation = Mat4();
        al_rotate_transform_3d(&GlobeInverseRotation, 1, 0, 0, turnY);
        al_rotate_transform_3d(&GlobeInverseRotation, 0, 1, 0, -turnX);
        float foundX, foundY;
        ScreenToGlobeMapCoords(screenX, screenY, foundX, foundY);
        float dx = std::fabs(foundX - x);
        dx = std::min(dx, 1 - dx);
        return dx * dx + (foundY - y) * (foundY - y);
    };
    float best = distance(MapShiftX, MapShiftY);
    float stepX = FlatMapWidth / 4096, stepY = FlatMapHeight / 2048;
    for (bool improved = true; improved;) {
        improved = false;
        constexpr float steps[] = {-1, -0.5f, 0.5f, 1};
        float fromX = MapShiftX, fromY = MapShiftY;
        bool halfX = false, halfY = false;
        for (float dx : steps)
            for (float dy : steps) {
                float score = distance(fromX + dx * stepX, fromY + dy * stepY);
                if (!(score < best)) continue;
                best = score;
                MapShiftX = fromX + dx * stepX;
                MapShiftY = fromY + dy * stepY;
                halfX = std::fabs(dx) < 1;
                halfY = std::fabs(dy) < 1;
                improved = true;
            }
        if (halfX) stepX /= 2;
        if (halfY) stepY /= 2;
    }
    UpdateView();
}

bool CameraFlight::Start(MapStruct& map, int64_t duration, float toX, float toY) {
    StartTick = UITick;
    EndTick = UITick + duration;
    bool onMap = map.ScreenToMap(ScreenWidth() / 2, ScreenHeight() / 2, false, FromX, FromY);
    StartScale = TargetScale = map.MapScale;
    ToX = toX;
    ToY = toY;
    Active = true;
    return onMap;
}

void CameraFlight::Update(MapStruct& map) {
    if (Active) {
        DriftX = DriftY = 0;
        float fromX, fromY, toX, toY;
        map.ShiftForMapPoint(FromX, FromY, fromX, fromY);
        map.ShiftForMapPoint(ToX, ToY, toX, toY);
        if (UITick >= EndTick) {
            map.MapShiftX = toX;
            map.MapShiftY = toY;
            map.MapScale = TargetScale;
            Active = false;
        } else {
            float way = toX - fromX;
            for (float other : {way + map.FlatMapWidth, way - map.FlatMapWidth})
                if (std::fabs(other) < std::fabs(way)) way = other;
            float done = EaseInOut(static_cast<float>(UITick - StartTick) / static_cast<float>(EndTick - StartTick));
            map.MapShiftX = fromX + done * way;
            map.MapShiftY = fromY + done * (toY - fromY);
        }
        map.NormaliseView();
    }
    if (!Active) {
        map.MapShiftX += 0.05f * DriftX;
        map.MapShiftY += 0.05f * DriftY;
        DriftX *= 0.95f;
        DriftY *= 0.95f;
    }
    if (map.CameraFollowMeUnitUID == -1 || Active || std::fabs(DriftX) >= 0.0001f || std::fabs(DriftY) >= 0.0001f)
        return;
    const Unit* unit = FindUnitByUID(map.CameraFollowMeUnitUID);
    if (CanFollow(unit))
        map.CentreOnUnit(*unit);
    else
        map.CameraFollowMeUnitUID = -1;
}
