/*
 * Cuts screen rectangles into pieces for layouts and limits drawing and hovering to one of them.
 * CurrentClip is the shared state: a ClipScope points it to its own box and HasMouse reads it. The
 * destructor puts the outer box back, so scopes must end in the reverse order of their start.
 */
#include "ui/box.h"

#include <cmath>
#include <utility>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/text.h"
#include "ui/input.h"

static const Box* CurrentClip = nullptr;

bool Box::HasMouse() const {
    auto holdsMouse = [](const Box& box) { return IsMouseOverRect(box.x, box.y, box.width, box.height); };
    return holdsMouse(*this) && (!CurrentClip || holdsMouse(*CurrentClip));
}

Box Box::Centred(float innerWidth, float innerHeight) const {
    return {std::round(x + (width - innerWidth) / 2), std::round(y + (height - innerHeight) / 2), innerWidth,
            innerHeight};
}

Box Box::TakeTop(float size, float gap) {
    // With y 0 and height 100, size 20 and gap 5 give the piece from 0 to 20 and leave y 25,
    // height 75. Nothing is clamped.
    Box piece{x, y, width, size};
    y += size + gap;
    height -= size + gap;
    return piece;
}

Box Box::TakeBottom(float size, float gap) {
    Box piece{x, Bottom() - size, width, size};
    height -= size + gap;
    return piece;
}

Box Box::TakeLeft(float size, float gap) {
    Box piece{x, y, size, height};
    x += size + gap;
    width -= size + gap;
    return piece;
}

Box Box::TakeRight(float size, float gap) {
    Box piece{Right() - size, y, size, height};
    width -= size + gap;
    return piece;
}

bool Box::OverlapsScreen() const { return Overlaps(WholeScreen()); }

Box WholeScreen() { return {0, 0, ScreenWidth(), ScreenHeight()}; }

void FinishLayer() {
    FlushSpriteBatch();
    FlushAllTextLayers();
}

static void ClipTo(const Box* box) {
    // What is queued belongs to the old clip, so it is drawn before the rectangle changes.
    FinishLayer();
    CurrentClip = box;
    box ? SetClipRect(box->x, box->y, box->width, box->height) : SetClipRect();
}

ClipScope::ClipScope(const Box& box) : m_outer(CurrentClip), m_box(box) { ClipTo(&m_box); }
ClipScope::~ClipScope() { ClipTo(m_outer); }

void DrawWithoutMouse(const std::function<void()>& draw) {
    ScreenPoint mouse = std::exchange(Input.mouse, {-DisplaySize.width, -DisplaySize.height});
    draw();
    Input.mouse = mouse;
    FinishLayer();
}
