#pragma once

#include <algorithm>

#include "graph/display.h"
#include "players/player.h"
#include "units/unit.h"
#include "units/unit_queries.h"

struct MapStruct;

// What the passes ask about a unit that has been placed on the screen.

// A rectangle on the screen, in pixels.
struct MarkerBox {
    float x = 0, y = 0, width = 0, height = 0;

    float Right() const { return x + width; }
    float Bottom() const { return y + height; }
    Vec2 Centre() const { return {x + width / 2, y + height / 2}; }
    bool Contains(float pointX, float pointY) const {
        return pointX >= x && pointX < Right() && pointY >= y && pointY < Bottom();
    }
    bool Overlaps(const MarkerBox& other) const {
        return x < other.Right() && other.x < Right() && y < other.Bottom() && other.y < Bottom();
    }
    MarkerBox Scaled(float factor) const {
        return {x + width * (1 - factor) / 2, y + height * (1 - factor) / 2, width * factor, height * factor};
    }
    bool OverlapsScreen() const { return Overlaps({0, 0, float(DisplaySize.width), float(DisplaySize.height)}); }
};

// Where the screen shows it.
inline MarkerBox BoxOf(const Unit& unit) {
    const UnitDrawState& draw = unit.DrawState;
    return {draw.projectedX, draw.projectedY, draw.width * draw.nearness, draw.height * draw.nearness};
}
// Where it is drawn under the view's projection, at the z of DrawState.lift.
inline MarkerBox BoxInView(const Unit& unit) {
    const UnitDrawState& draw = unit.DrawState;
    return {draw.x, draw.y, draw.width, draw.height};
}
// Gives it both boxes, of the size that it has, around a point of MapStruct::WorldToScreen. False behind the viewer.
bool PlaceBoxes(UnitDrawState& draw, const MapStruct& map, Vec3 centre);
// Of the unit's place, with the ground below it.
float GetShownAltitude(const Unit& unit, const MapStruct& map);
inline bool IsOnScreen(const Unit& unit) { return unit.DrawState.drawn && BoxOf(unit).OverlapsScreen(); }

// While a model takes a sprite's place, the one grows as the other shrinks.
constexpr int FullModelFade = 20;
inline float GetModelShare(const Unit& unit) {
    return unit.DrawState.fading ? std::min(1.0f, float(unit.DrawState.fade + 1) / (FullModelFade + 1)) : 0;
}

// Where the unit is in the frame that is being drawn, which may lie between two ticks.
GlobePoint GetPositionInFrame(const Unit& unit);
// Where the player last saw it.
const GlobePoint& GetSeenPosition(const Unit& unit, int player);
