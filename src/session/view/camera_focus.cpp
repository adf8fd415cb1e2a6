/*
 * Moves the camera to points, places and units, selects a unit and shows responses over it. The
 * calls narrow down: FocusViewOnUnit finds where the unit is or was seen, FocusViewOnLocation
 * drops flights that aren't needed, and FocusViewOnPoint starts the flight.
 */
#include "session/view/camera_focus.h"

#include "graph/display.h"
#include "hud/units/group_selection.h"
#include "render/map_camera.h"
#include "render/map_line.h"
#include "render/unit_display.h"
#include "session/view/event_log_panel.h"
#include "session/view/order_input.h"
#include "session/view/view_input.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "ui/cursors.h"
#include "ui/game_input.h"
#include "units/unit_queries.h"

namespace {

constexpr int FlightTicks = 25;

bool IsNearScreenCentre(float x, float y) {
    // On a width of 1000 that is between 200 and 800, edges left out.
    auto isCentral = [](float at, int size) { return at > 0.2f * float(size) && at < 0.8f * float(size); };
    return isCentral(x, DisplaySize.width) && isCentral(y, DisplaySize.height);
}

}  // namespace

void FocusViewOnPoint(float mapX, float mapY) {
    ResetScrollInput();
    SetInertialVelocity(0, 0);               // a map that still glides would end the flight
    CurrentMap->CameraFollowMeUnitUID = -1;  // or the view would come back to the tracked unit at once
    CurrentMap->CameraFlight.Start(*CurrentMap, FlightTicks, mapX, mapY);
}

void FocusViewOnLocation(const GlobePoint& place, bool force) {
    float x = 0, y = 0, depth = 0;
    ProjectRecordToScreen(*CurrentMap, place.mapX, place.mapY, x, y, depth);
    // A depth below the limit counts as out of sight, whatever x and y say.
    if (force || depth < LeastVisibleDepth || !IsNearScreenCentre(x, y)) FocusViewOnPoint(place.mapX, place.mapY);
}

void FocusViewOnUnit(const Unit& unit, bool force) {
    if (LocalPlayer < 0 || unit.Owner == LocalPlayer || unit.City) return FocusViewOnLocation(unit.Position, force);
    // Another player's unit is shown where the local player believes it; with no ghost known to
    // him the camera stays, even with `force`.
    const VisibilityRecord& known = unit.Visibility[LocalPlayer];
    if (known.ghost) FocusViewOnLocation(GetSeenPosition(unit, known), force);
}

void SelectUnitAndShow(Unit& unit, bool refill, bool bringIntoView) {
    ClearUnitSelection();
    Select(unit, refill);
    if (bringIntoView && CurrentMap) FocusViewOnUnit(unit, false);
}

void ShowUnitResponse(const Unit& unit, int icon, bool atUnit) {
    AddFloatingIcon(icon, atUnit ? &unit : nullptr);
    ResumeAfterOrderTo(unit);
}
