/*
 * Keeps a tree of windows whose rectangles are all in screen pixels, draws them and hands them
 * events. Changes to the tree or to a position end with the desktop working out the visible
 * regions anew and marking the touched area dirty; drawing then keeps to those regions. Events
 * carry a place relative to the window that gets them, and may go on from there to the parent.
 * Buttons add a pressed state on top of this.
 */
#include "ui/window.h"

#include <algorithm>

#include <allegro5/allegro.h>
#include <allegro5/allegro_audio.h>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/sound.h"
#include "graph/sound_mixing.h"
#include "ui/desktop.h"

// Rectangles that only touch share nothing: 0 to 10 and 10 to 20 give x1 = x2 = 10. Each empty
// result becomes the same all-zero rectangle, so empty ones compare equal.
ScreenRect IntersectRects(const ScreenRect& a, const ScreenRect& b) {
    ScreenRect common{std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2)};
    return common.IsEmpty() ? ScreenRect{} : common;
}

// The result also covers the space between the two. An empty rectangle isn't left out: its corners
// count like any others.
ScreenRect UniteRects(const ScreenRect& a, const ScreenRect& b) {
    return {std::min(a.x1, b.x1), std::min(a.y1, b.y1), std::max(a.x2, b.x2), std::max(a.y2, b.y2)};
}

// A rectangle 0, 0, 10, 10 with a hole 2, 3, 5, 6 leaves 0, 0, 10, 3 above, 0, 3, 2, 6 to the
// left, 5, 3, 10, 6 to the right and 0, 6, 10, 10 below.
void SubtractRect(const ScreenRect& rect, const ScreenRect& hole, VisibleRegion& out) {
    ScreenRect common = IntersectRects(rect, hole);
    if (common.IsEmpty()) {
        if (!rect.IsEmpty()) out.push_back(rect);
        return;
    }
    // The upper and lower pieces take the full width, the side ones only the hole's height, so
    // they never overlap. A hole over the whole rectangle leaves four empty pieces and adds
    // nothing.
    for (const ScreenRect& piece :
         {ScreenRect{rect.x1, rect.y1, rect.x2, common.y1}, ScreenRect{rect.x1, common.y1, common.x1, common.y2},
          ScreenRect{common.x2, common.y1, rect.x2, common.y2}, ScreenRect{rect.x1, common.y2, rect.x2, rect.y2}}) {
        if (!piece.IsEmpty()) out.push_back(piece);
    }
}

// The parent takes this into a unique_ptr, so a window with a parent must be made with new and not
// deleted by its maker. It starts on top of its siblings.
Window::Window(Window* parent, const ScreenRect& rect, uint32_t style) : rect(rect), parent(parent), style(style) {
    if (!parent) return;
    parent->children.emplace_back(this);
    // Not a leak: the button's own constructor hands it to this window's children. It reads this
    // window's rect, which is already set here.
    if (style & WindowHasCloseBox) new Close_Button(this);
    Desktop->RecomputeVisibleRegions();
    Desktop->MarkDirty(IntersectRects(rect, parent->rect));
}

void Window::MoveTo(int x, int y) {
    if (!parent) return;
    ScreenRect before = rect;
    // Must come before the regions are worked out, as they depend on the new rectangles.
    MoveTree(x - rect.x1, y - rect.y1);
    Desktop->RecomputeVisibleRegions();
    // The old place is included so that what lay under the window gets drawn again.
    Desktop->MarkDirty(IntersectRects(UniteRects(before, rect), parent->rect));
}

// Children hold screen positions, not offsets from the parent, so each must move by the same
// amount.
void Window::MoveTree(int dx, int dy) {
    rect = rect.Moved(dx, dy);
    for (auto& child : children) child->MoveTree(dx, dy);
}

void Window::Close() {
    // Put off, since the call may come from within an event of this window or its child, as with
    // Close_Button.
    if (parent) Desktop->CloseLater(this);
}

// Uses the current draw colour, so the caller sets it first.
void Window::FillVisible(const ScreenRect& area) {
    for (const ScreenRect& piece : region) {
        ScreenRect part = IntersectRects(piece, area);
        if (part.IsEmpty()) continue;
        BatchFilledRect(float(part.x1), float(part.y1), float(part.x2), float(part.y2), GetDrawColor());
    }
    FlushSpriteBatch();
}

void Window::DrawImageVisible(LazyImage* image, int x, int y) {
    int width, height;
    GetLazyImageSize(image, width, height);
    SetBlendMode(style & WindowTransparent ? BlendMode::Normal : BlendMode::Replace);
    // The image is drawn whole once for each visible piece and clipped to it, which keeps it off
    // the windows above.
    for (const ScreenRect& piece : region) {
        SetClipRect(float(piece.x1), float(piece.y1), float(piece.x2 - piece.x1), float(piece.y2 - piece.y1));
        DrawLazyImageQuad(image, float(rect.x1 + x), float(rect.y1 + y), 0, float(width), float(height));
    }
    SetClipRect();
    SetBlendMode(BlendMode::Normal);
}

void Window::Draw() {
    if (background) {
        DrawImageVisible(background, backgroundX, backgroundY);
    } else {
        SetDrawColor(PaletteInk);
        FillVisible(rect);
    }
    // In list order, so that the last child ends up on top.
    for (auto& child : children) child->Draw();
}

bool Window::BringToFront(Window* child) {
    // Only children that can be raised are compared; one without that style may lie higher and
    // doesn't count.
    auto top = std::find_if(children.rbegin(), children.rend(),
                            [](auto& other) { return other->style & WindowRaisesOnClick; });
    if (top == children.rend() || top->get() == child) return false;
    auto place = std::find_if(children.begin(), children.end(), [&](auto& other) { return other.get() == child; });
    if (place == children.end()) return false;
    // Moves the child to the end and keeps the order of the rest: A, B, C becomes B, C, A when A
    // is raised.
    std::rotate(place, place + 1, children.end());
    Desktop->RecomputeVisibleRegions();
    Desktop->MarkDirty(IntersectRects(child->rect, rect));
    return true;
}

// The point is relative to this window and is turned into a screen point and back for each child.
// Children are asked from the top down, and only within this window's rectangle.
Window* Window::HitTestWindow(ScreenPoint point) {
    ScreenPoint onScreen{point.x + rect.x1, point.y + rect.y1};
    if (!rect.Contains(onScreen)) return nullptr;
    for (size_t i = children.size(); i-- > 0;) {
        Window& child = *children[i];
        if (Window* hit = child.HitTestWindow({onScreen.x - child.rect.x1, onScreen.y - child.rect.y1})) return hit;
    }
    // Children have been asked by now, so one can be hit even where its transparent parent has no
    // substance.
    return style & WindowTransparent && !ContainsPoint(point) ? nullptr : this;
}

bool Window::HandleEvent(const WindowEvent& event) {
    using enum WindowEventType;
    PlayWindowSound(event);
    switch (event.type) {
        case LeftDown:
            OnLeftDown(event.place);
            break;
        case LeftUp:
            OnLeftUp(event.place);
            break;
        case RightDown:
            OnRightDown(event.place);
            break;
        case RightUp:
            OnRightUp(event.place);
            break;
        case Enter:
            OnEnter();
            return false;
        case Leave:
            OnLeave();
            return false;
        case Raise:
            // Raising climbs the tree.
            if (!parent || !(style & WindowRaisesOnClick)) return false;
            parent->BringToFront(this);
            // Goes on upward until a window without the style, or the root, ends it.
            parent->HandleEvent(event);
            return true;
        case LeftDragStart:
            OnDragPress(event.place);
            if (style & WindowLeftDragMoves) m_drag = Drag::Left;
            break;
        case RightDragStart:
            if (style & WindowRightDragMoves) m_drag = Drag::Right;
            break;
        case LeftDragEnd:
        case RightDragEnd:
            m_drag = Drag::None;
            break;
        case LeftDrag:
        case RightDrag:
            // Only a drag that began on this window with the matching style moves it; otherwise
            // the drag counts as a plain pointer move.
            if (m_drag == (event.type == LeftDrag ? Drag::Left : Drag::Right)) {
                MoveTo(rect.x1 + event.movement.x, rect.y1 + event.movement.y);
                return true;
            }
            [[fallthrough]];
        case Moved:
            OnPointerMove(event.place);
            break;
        case Wheel:
        case Key:
            return false;
        case Idle:
            break;
    }
    // Relies on the four button events having neighbouring numbers, 1 to 4.
    if (event.type >= LeftDown && event.type <= RightUp && parent) {
        WindowEvent raise = event;
        raise.type = Raise;
        HandleEvent(raise);
    }
    if (parent && style & WindowPassesEventsOn) {
        WindowEvent passed = event;
        // From this window to the screen, then to the parent: place 5 in a window at 100 is 65 in
        // a parent at 40.
        passed.place = {event.place.x + rect.x1 - parent->rect.x1, event.place.y + rect.y1 - parent->rect.y1};
        parent->HandleEvent(passed);
    }
    return false;
}

void Window::PlayWindowSound(const WindowEvent& event) const {
    using enum WindowEventType;
    ALLEGRO_SAMPLE* sample = event.type == LeftDown || event.type == RightDown ? pressSample
                             : event.type == LeftUp || event.type == RightUp   ? releaseSample
                             : event.type == Enter                             ? enterSample
                                                                               : nullptr;
    if (!sample || !soundsEnabled || !IsSoundAvailable() || IsSoundMuted()) return;
    // At least 2 pixels, so that the division below never meets a zero.
    float half = float(std::max(DisplaySize.width, 2)) / 2;
    // Pans by the place on the screen: on a width of 1000, x = 750 gives 750 / 500 - 1 = 0.5,
    // halfway to the right.
    float side = std::clamp(float(event.place.x + rect.x1) / half - 1, -1.f, 1.f);
    al_play_sample(sample, GetEffectGain(), side, 1, ALLEGRO_PLAYMODE_ONCE, nullptr);
}

void Button::Draw() {
    if (LazyImage* image = pressed ? pressedImage : releasedImage; image) DrawImageVisible(image, 0, 0);
}

bool Button::HandleEvent(const WindowEvent& event) {
    bool press = event.type == WindowEventType::LeftDown;
    // Leaving with the button held also counts as a release, or it would stay pressed after the
    // mouse has gone. OnReleased therefore runs in both cases, with pressed already false.
    bool release = event.type == WindowEventType::LeftUp || (event.type == WindowEventType::Leave && pressed);
    if (press || release) {
        pressed = press;
        Desktop->MarkDirty(rect);
        press ? OnPressed() : OnReleased();
    }
    return Window::HandleEvent(event);
}

Close_Button::Close_Button(Window* parent)
    : Button(parent, {parent->rect.x1, parent->rect.y1, parent->rect.x1, parent->rect.y1}, WindowRaisesOnClick,
             GetLazyImage("CURSOR"), GetLazyImage("CURSOR")) {}

bool Close_Button::HandleEvent(const WindowEvent& event) {
    bool used = Button::HandleEvent(event);
    if (event.type != WindowEventType::LeftUp) return used;
    // Close only queues the parent, so this button still exists when the call returns.
    parent->Close();
    return true;
}
