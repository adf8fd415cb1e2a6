/*
 * Mouse drags, held keys, the screen's borders and the wheel become movement and zoom of the map,
 * and the selection box is tracked alongside. Input is gathered in View and Drags, and MoveView
 * applies it: first the gliding zoom, then drags, then keys and borders, then the pan and the
 * zoom. PanMap and ZoomMap take their value out of View as they use it, so nothing is applied
 * twice. The war plan may claim either movement before the map gets it.
 */
#include "session/view/view_input.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/display.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "render/map_camera.h"
#include "seams/turns.h"
#include "session/view/game_keys.h"
#include "state/map/map_struct.h"
#include "ui/event_pump.h"
#include "ui/game_input.h"
#include "ui/input.h"
#include "warplan/view/plan_editing.h"

MouseDrags Drags;

namespace {

constexpr float ZoomDecay = 0.9f, NoticeableZoom = 0.00005f;
constexpr float KeyZoomIn = 1.025f, KeyZoomOut = 0.975f;
constexpr float MapDragThreshold = 4, BoxThreshold = 40;  // of the UI's units
constexpr float TicksToFullScroll = 90, FullScrollFactor = 6;

struct ViewMotion {
    ScreenPoint panFrom;   // where the mouse was when the map last followed it
    ScreenPoint boxFrom;   // follows the mouse while the box's button is up
    Vec2 pan;              // of this frame, in pixels
    float scrollTime = 0;  // UI ticks of unbroken scrolling
    float zoom = 1;        // of this pass
    float zoomVelocity = 1;
    bool zoomsAtMouse = true;
} View;

Vec2 ScreenCentre() { return {static_cast<float>(DisplaySize.width) / 2, static_cast<float>(DisplaySize.height) / 2}; }
Vec2 ToVec2(ScreenPoint point) { return {static_cast<float>(point.x), static_cast<float>(point.y)}; }
// Only the part beyond 1 shrinks: 1.2 becomes 1.18, then 1.162.
float DecayedZoom(float velocity) { return (velocity - 1) * ZoomDecay + 1; }
// A reference, because IsEdgeScrollSuppressed also erases the press through it.
ScreenPoint& PanPress() { return ScrollMapWithLeftClick ? Input.leftPress : Input.middlePress; }

bool IsDrag(Vec2 way, float threshold) {
    // Each axis is judged alone. With a threshold of 4 and a UI scale of 1.5, a way of 5 by 5
    // pixels is no drag yet, though its length is over 6.
    return std::fabs(way.x) > threshold * UIScale.x || std::fabs(way.y) > threshold * UIScale.y;
}
bool HasMouseLeft(ScreenPoint point, float threshold) { return IsDrag(ToVec2(Input.mouse) - ToVec2(point), threshold); }

void AimZoomAt(float scale) {
    // Sets only the scale to aim for; the map's present scale changes in ZoomMap.
    CurrentMap->TargetMapScale = std::clamp(scale, CurrentMap->MinScale, CurrentMap->MaxScale);
}

void FollowDrags() {
    // A release that went to another window ends a drag too.
    bool nothingWaits = Input.ring.IsEmpty() && !GameInputPending;
    if (!IsPanDragActive()) {
        View.panFrom = Input.mouse;
        // The drag stays marked while input waits, so a release still in the queue can be told
        // from a click.
        if (nothingWaits) Drags.map = false;
    } else {
        if (!Drags.map) View.panFrom = PanPress();  // the mouse may have come far since the last frame
        if (Drags.map || HasMouseLeft(View.panFrom, MapDragThreshold)) {
            Drags.map = true;
            View.pan = ToVec2(Input.mouse) - ToVec2(View.panFrom);
            // Keeps the drag at the mouse's own pace, as PanMap speeds up with scrollTime.
            View.scrollTime = 0;
        }
    }
    if (!IsOtherButtonHeld()) {
        if (nothingWaits) Drags.box = false;
    } else if (!Drags.box) {
        // Until the box opens, its corner is kept at the press; from then on it stays fixed.
        View.boxFrom = GetOtherPress();
        Drags.box = HasMouseLeft(View.boxFrom, BoxThreshold);
    }
}

void ScrollByKeysAndBorders(bool keysAreFree) {
    auto held = [&](int hotkey) { return keysAreFree && IsHotkeyHeld(hotkey); };
    const auto [x, y] = Input.mouse;
    bool border = !IsEdgeScrollSuppressed(), farBorder = border && !IsMouseOverSpeedDial();
    // Opposite directions cancel each other out. The right and lower borders don't scroll while
    // the mouse is over the speed dial.
    int right = (held(ScrollRightHotkey) || (farBorder && x >= DisplaySize.width - 1)) -
                (held(ScrollLeftHotkey) || (border && x <= 0));
    int down = (held(ScrollDownHotkey) || (farBorder && y >= DisplaySize.height - 1)) -
               (held(ScrollUpHotkey) || (border && y <= 0));
    // Negative, because scrolling right moves the map to the left. It replaces what a drag set on
    // this axis.
    if (right) View.pan.x = static_cast<float>(-right) * MapScrollSpeed / GetScrollSpeedFactor();
    // Scaled to the screen's shape: at 1920 by 1080 the vertical step is 0.5625 of the horizontal
    // one.
    if (down) View.pan.y = static_cast<float>(-down) * MapScrollSpeed * ScreenCentre().y / ScreenCentre().x;

    if (held(ZoomInHotkey) || held(ZoomOutHotkey)) {
        View.zoom = held(ZoomInHotkey) ? KeyZoomIn : KeyZoomOut;
        // A key stops the wheel's glide, and zooming in wins if both keys are held.
        View.zoomVelocity = 1;
        View.zoomsAtMouse = false;
        AimZoomAt(CurrentMap->MapScale * View.zoom);
    }
}

// Near a pole a turn of the globe moves the ground less: under the mouse that drags it, else in the middle.
float GetGlobePanFactor(const MapStruct& map) {
    float x = 0, y = map.ViewCentre.mapY;
    if (Drags.map) {
        const Vec2 halfway = LerpVec2(ToVec2(Input.mouse), ToVec2(View.panFrom), 0.5f);
        if (!ScreenToGlobeMapCoords(map, halfway.x, halfway.y, x, y)) return 1;
    }
    // At the equator, y = 0.5, the factor is 1; at y = 0.25 the slope is 1 and the factor 2.
    const float slope = std::fabs(std::tan(Pi * (0.5f - y)));
    return std::isfinite(slope) ? slope + 1 : 1;
}

// Far from the viewer the mouse covers more of it.
Vec2 GetWayOverTiltedGround(const MapStruct& map) {
    auto onGround = [&](ScreenPoint point) { return ScreenToTerrainPlane(map, float(point.x), float(point.y)); };
    return onGround(Input.mouse) - onGround(View.panFrom);
}

void PanMap(MapStruct& map) {
    Vec2 way = std::exchange(View.pan, {});
    if (way != Vec2{}) {
        // Unbroken scrolling grows faster: after 45 ticks the factor is 3.5, and from 90 on it
        // stays at 6.
        way = way * LerpFloat(1, FullScrollFactor, std::min(1.0f, View.scrollTime / TicksToFullScroll));
        View.scrollTime += std::max(1.0f, static_cast<float>(LastFrameTime) * 60);
        if (InertialPan && !IsPanDragActive()) {
            StartInertialDrag();
            SetInertialVelocity(way.x, way.y);
        }
    } else {
        // Keys are read only on UI ticks, so a frame between ticks without a pan is no break in
        // the scrolling.
        if (UITickAdvanced) View.scrollTime = 0;
        if (InertialPan && View.scrollTime == 0) ApplyInertialDrag(way.x, way.y);
    }
    // Comes after the velocity is stored; otherwise a glide would get the factor twice.
    if (map.GlobeView) way.x *= GetGlobePanFactor(map);
    if (way != Vec2{} && !ForwardScrollToPlan(way.x, way.y)) {
        if (Drags.map && map.TerrainView && !map.GlobeView) way = GetWayOverTiltedGround(map);
        Pan(map, way.x, way.y);
    }
    // Must come last, since the globe's factor and the tilted ground are both worked out from the
    // old panFrom.
    if (Drags.map) View.panFrom = Input.mouse;
}

void ZoomMap(MapStruct& map) {
    float factor = std::exchange(View.zoom, 1);
    if (std::fabs(factor - 1) <= NoticeableZoom) return;
    // The plan took the zoom, so the map's aim goes back to its present scale.
    if (ForwardZoomToPlan(factor)) return AimZoomAt(map.MapScale);
    Vec2 centre = View.zoomsAtMouse ? ToVec2(Input.mouse) : ScreenCentre();
    ZoomAt(map, factor, centre.x, centre.y);
}

}  // namespace

void ResetViewInput() {
    View = {};
    View.panFrom = View.boxFrom = Input.mouse;
    Drags = {};
    StartInertialDrag();
}

void ResetScrollInput() {
    View.zoomVelocity = 1;
    // Unlike the other functions here, this one may be called without a map.
    if (CurrentMap) CurrentMap->TargetMapScale = CurrentMap->MapScale;
}

void ZoomByWheel(int steps) {
    const MapStruct& map = *CurrentMap;
    // Only the sign of steps counts. A MouseScrollSpeed of -2 gives a step of about 0.056; the
    // maximum keeps the root from a negative number.
    float step = std::sqrt(std::max(0.0f, (-MouseScrollSpeed - 2) / 43 / 10 + 0.05f)) * (steps > 0 ? 0.25f : -0.25f);
    View.zoomsAtMouse = true;
    if (!InertialZoom) {
        View.zoom = 1 + step;
        return AimZoomAt(map.MapScale * View.zoom);
    }
    // Runs from 0 at scale 1 to 1 at the largest scale, so a step of 0.056 starts at about 1.028
    // far out and 1.084 close in.
    float nearness = map.MapScale > 1 ? std::sqrt((map.MapScale - 1) / (map.MaxScale - 1)) : 0;
    View.zoomVelocity = 1 + (nearness + 0.5f) * step;
    AimZoomAt(ProjectInertialZoom(map.MapScale, View.zoomVelocity));
}

void MoveView(bool newFrame, bool keysAreFree) {
    if (UITickAdvanced && InertialZoom) {
        View.zoom = 1;
        // Catches up on each tick of a long frame: two ticks at 1.1 give 1.1 * 1.09 = 1.199.
        for (int ticks = GetTicksOfLastFrame(); ticks > 0; ticks--) {
            View.zoom *= View.zoomVelocity;
            View.zoomVelocity = DecayedZoom(View.zoomVelocity);
        }
    }
    if (newFrame) FollowDrags();
    if (UITickAdvanced) ScrollByKeysAndBorders(keysAreFree);
    if (newFrame) PanMap(*CurrentMap);
    ZoomMap(*CurrentMap);
}

float ProjectInertialZoom(float zoom, float velocity) {
    // Plays the same decay as MoveView to its end, to learn where the glide will stop. The result
    // may lie beyond the map's limits; AimZoomAt clamps it.
    for (; std::fabs(velocity - 1) > NoticeableZoom; velocity = DecayedZoom(velocity)) zoom *= velocity;
    return zoom;
}

float GetScrollSpeedFactor() {
    const MapStruct& map = *CurrentMap;
    if (!map.GlobeView) return 1;
    float byLatitude = std::sin((0.5f - std::fabs(0.5f - map.ViewCentre.mapY)) * Pi);
    // From 0.75 at scale 1 down to 0.1 at scale 10. As it never reaches 0, the scroll speed can be
    // divided by the result even at a pole.
    float byZoom = (10 - std::clamp(map.MapScale, 1.0f, 10.0f)) * 0.65f / 9 + 0.1f;
    return std::pow(std::fmax(byLatitude, byZoom), 0.25f);
}

bool IsAtScreenEdge(const ScreenPoint& point) {
    bool inside = point.x > 0 && point.x < DisplaySize.width - 1 && point.y > 0 && point.y < DisplaySize.height - 1;
    return ScrollWithMouseAtScreenBorderMainScreen && !inside;
}

bool IsEdgeScrollSuppressed() {
    if (DisplayInactive) return true;  // the mouse has passed the border on its way to another window
    if (!ScrollWithMouseAtScreenBorderMainScreen || (IsAnySidePanelShown() && !GetPlacementUnit())) return true;
    if (IsPanDragActive() || WasDragReleasedRecently()) return true;
    constexpr ScreenPoint Nowhere{-1, -1};
    // A press at the border blocks scrolling until the mouse has left the border once. During a
    // drag the return above keeps the press, which FollowDrags still needs.
    if (!IsAtScreenEdge(Input.mouse)) PanPress() = Nowhere;
    return PanPress() != Nowhere && IsAtScreenEdge(PanPress());
}

bool OpenMissedBox(const InputRecord& release) {
    const ScreenPoint way{release.moveX, release.moveY};
    if (Drags.box || !IsDrag(ToVec2(way), BoxThreshold)) return false;
    // Press and release both came before FollowDrags could open the box. A release at 300, 200
    // after a way of 120, 80 puts the corner at 180, 120.
    View.boxFrom = {release.x - way.x, release.y - way.y};
    return Drags.box = true;
}

bool GetSelectionBox(ScreenPoint& from, ScreenPoint& to) {
    // Sorted so that from is the upper left corner, whichever way the mouse went. Both are filled
    // in even when no box is open.
    from = {std::min(View.boxFrom.x, Input.mouse.x), std::min(View.boxFrom.y, Input.mouse.y)};
    to = {std::max(View.boxFrom.x, Input.mouse.x), std::max(View.boxFrom.y, Input.mouse.y)};
    return Drags.box;
}
