#include "hud/slide_panel.h"

#include <cmath>

void SlidePanel::MoveTo(Vec2 place, bool opens, float fullLength) {
    const float distance = std::hypot(place.x - position.x, place.y - position.y);
    open = opens;
    start = position;
    target = place;
    totalTicks = ticksLeft = fullLength > 0 ? int(std::lround(distance * FullMoveTicks / fullLength)) : 0;
    if (ticksLeft == 0) PlaceAt(place);
}

void SlidePanel::Advance() {
    if (ticksLeft == 0) return;
    const float left = std::pow(float(--ticksLeft) / float(totalTicks), 3.f);
    position = {target.x + (start.x - target.x) * left, target.y + (start.y - target.y) * left};
}

void SlidePanel::Rescale(float factorX, float factorY) {
    for (Vec2* point : {&position, &start, &target}) *point = {point->x * factorX, point->y * factorY};
}
