#pragma once

#include <algorithm>

#include "state/player.h"
#include "state/units/unit.h"
#include "ui/box.h"
#include "units/unit_queries.h"

struct MapStruct;

// What the passes ask about a unit that has been placed on the screen.

// Where the screen shows it.
inline Box BoxOf(const Unit& unit) {
    const UnitDrawState& draw = unit.DrawState;
    return {draw.projectedX, draw.projectedY, draw.width * draw.nearness, draw.height * draw.nearness};
}
// What its model covers of that.
Box BodyOf(const Unit& unit);
// Where it is drawn under the view's projection, at the z of DrawState.lift.
inline Box BoxInView(const Unit& unit) {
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
    return unit.DrawState.modelShown ? std::min(1.0f, float(unit.DrawState.fade + 1) / (FullModelFade + 1)) : 0;
}

// Where the unit is in the frame that is being drawn, which may lie between two ticks.
GlobePoint GetPositionInFrame(const Unit& unit);

float GetAnimationFraction(const Unit& unit);
