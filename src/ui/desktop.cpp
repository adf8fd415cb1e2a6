/*
 * Runs the root of the window tree: it works out what is visible of each window, turns input
 * records into window events and destroys closed windows. Update does this in a fixed order: stale
 * regions first, then the waiting input, then an idle event if it is due, and the removal last.
 * Handlers can therefore ask for a window to be closed while events are still being delivered. A
 * grid of cells records which parts of the screen have changed.
 */
#include "ui/desktop.h"

#include <algorithm>

#include "core/ui_clock.h"
#include "graph/color.h"
#include "graph/display.h"
#include "ui/event_pump.h"

std::unique_ptr<Desktop_Window> Desktop;

static constexpr int IdleTicks = 500;

// The extra cell covers a remainder: a height of 1080 gives 33 + 1 rows.
VDesktop::VDesktop(int screenWidth, int screenHeight)
    : width(screenWidth / CellSize + 1), height(screenHeight / CellSize + 1), cells(size_t(width) * size_t(height)) {}

void VDesktop::MarkDirty(const ScreenRect& rect) {
    // Division rounds towards zero, so a rectangle ending at -5 would otherwise mark cell 0. The
    // far edges count as covered: x from 0 to 64 marks columns 0, 1 and 2. One that starts beyond
    // the grid marks nothing, as its first column exceeds the last.
    if (!tracking || rect.x2 < 0 || rect.y2 < 0) return;
    int lastColumn = std::min(rect.x2 / CellSize, width - 1), lastRow = std::min(rect.y2 / CellSize, height - 1);
    for (int row = std::max(rect.y1, 0) / CellSize; row <= lastRow; row++) {
        for (int column = std::max(rect.x1, 0) / CellSize; column <= lastColumn; column++) {
            cells[size_t(row) * size_t(width) + size_t(column)] = 1;
            anyDirty = true;
        }
    }
}

void VDesktop::Clean() {
    std::fill(cells.begin(), cells.end(), 0);
    anyDirty = false;
}

Desktop_Window::Desktop_Window()
    : Window(nullptr, {0, 0, DisplaySize.width, DisplaySize.height}, 0),
      screen(DisplaySize.width, DisplaySize.height),
      hovered(this),
      lastPointer(Input.mouse),
      lastInputTick(UITick) {}

void Desktop_Window::Draw() {
    SetDrawColor(PaletteInk);
    FillVisible(rect);
    for (auto& child : children) child->Draw();
}

// What is left of each window under its later siblings and what lies on them.
static void ComputeRegion(Window& window, const ScreenRect& bounds, const std::vector<ScreenRect>& above) {
    ScreenRect own = IntersectRects(window.rect, bounds);
    std::vector<ScreenRect> covers = above;
    // From the topmost child down, so each child is given the covers of its later siblings. A
    // transparent child hides neither its earlier siblings nor the parent.
    for (size_t i = window.children.size(); i-- > 0;) {
        Window& child = *window.children[i];
        ComputeRegion(child, own, covers);
        if (!(child.style & WindowTransparent)) covers.push_back(IntersectRects(child.rect, own));
    }
    window.region.clear();
    if (!own.IsEmpty()) window.region.push_back(own);
    // By now the covers include the children, so a window's region leaves out what they hide of
    // it.
    for (const ScreenRect& cover : covers) {
        VisibleRegion rest;
        for (const ScreenRect& piece : window.region) SubtractRect(piece, cover, rest);
        window.region.swap(rest);
    }
}

void Desktop_Window::RecomputeVisibleRegions() {
    ComputeRegion(*this, rect, {});
    regionsStale = false;
}

void Desktop_Window::Send(WindowEventType type, const InputRecord& record) {
    ScreenPoint pointer{record.x, record.y};
    bool drags = type == WindowEventType::LeftDrag || type == WindowEventType::RightDrag;
    // Only the running drag events stick to dragTarget; the rest, keys included, go to the window
    // under the pointer. Positions are relative to the target: 150, 80 in a window at 100, 50
    // arrives as 50, 30.
    Window* target = drags && dragTarget ? dragTarget : HitTestWindow(pointer);
    if (!target) target = this;
    target->HandleEvent({type,
                         {pointer.x - target->rect.x1, pointer.y - target->rect.y1},
                         {pointer.x - lastPointer.x, pointer.y - lastPointer.y},
                         record});
}

// The window under the mouse learns that it came, the last one that it left; a drag goes on wherever the mouse is.
void Desktop_Window::FollowPointer(const InputRecord& record) {
    using enum WindowEventType;
    ScreenPoint pointer{record.x, record.y};
    if (pointer == lastPointer) return;
    Window* under = HitTestWindow(pointer);
    if (!under) under = this;
    if (under != hovered) {
        hovered->HandleEvent({Leave, {pointer.x - hovered->rect.x1, pointer.y - hovered->rect.y1}, {}, record});
        hovered = under;
        hovered->HandleEvent({Enter, {pointer.x - hovered->rect.x1, pointer.y - hovered->rect.y1}, {}, record});
    }
    Send(Moved, record);
    // A press alone is no drag; the first movement with a button held starts one, and its target
    // is the window under the pointer at that moment. With both buttons held, left wins.
    if (drag == Drag::None && (leftPressed || rightPressed)) {
        drag = leftPressed ? Drag::Left : Drag::Right;
        dragTarget = under;
        Send(leftPressed ? LeftDragStart : RightDragStart, record);
    }
    if (drag != Drag::None) Send(drag == Drag::Left ? LeftDrag : RightDrag, record);
    // Must come last, since Send measures the movement from it.
    lastPointer = pointer;
}

void Desktop_Window::Dispatch(const InputRecord& record) {
    using enum WindowEventType;
    lastInputTick = UITick;
    if (record.kind == KeyInput) return Send(Key, record);
    auto release = [&](Drag which, bool& pressed, WindowEventType dragEnd, WindowEventType up) {
        if (drag == which) {
            // The drag ends before the button event, and its state is cleared in between, so
            // LeftUp or RightUp is sent with no drag running.
            Send(dragEnd, record);
            drag = Drag::None;
            dragTarget = nullptr;
        }
        pressed = false;
        Send(up, record);
    };
    // The global qualifier picks the input flag; the plain name means the window event here.
    if (record.flags & ::LeftDown) {
        leftPressed = true;
        Send(LeftDown, record);
    }
    if (record.flags & ::LeftUp) release(Drag::Left, leftPressed, LeftDragEnd, LeftUp);
    if (record.flags & ::RightDown) {
        rightPressed = true;
        Send(RightDown, record);
    }
    if (record.flags & ::RightUp) release(Drag::Right, rightPressed, RightDragEnd, RightUp);
    if (record.flags & WheelTurned) Send(Wheel, record);
    // Buttons come first, so a record with both a press and a movement already starts a drag, and
    // one with a release no longer continues it.
    FollowPointer(record);
}

void Desktop_Window::CloseLater(Window* window) {
    // A second entry would be used after the window is destroyed.
    if (std::find(closed.begin(), closed.end(), window) == closed.end()) closed.push_back(window);
}

void Desktop_Window::RemoveClosed() {
    // Without this return, the resets below would break off a running drag at every update.
    if (closed.empty()) return;
    // Nothing may point to them any more.
    hovered = this;
    dragTarget = nullptr;
    drag = Drag::None;
    regionsStale = true;
    // A window inside another closed one goes with it.
    std::erase_if(closed, [this](Window* window) {
        for (Window* outer = window->parent; outer; outer = outer->parent) {
            if (std::find(closed.begin(), closed.end(), outer) != closed.end()) return true;
        }
        return false;
    });
    for (Window* window : closed) {
        // Has to precede the erasure, which destroys the window and all its children.
        MarkDirty(window->rect);
        std::erase_if(window->parent->children, [&](auto& child) { return child.get() == window; });
    }
    closed.clear();
}

void Desktop_Window::Update() {
    if (regionsStale) {
        RecomputeVisibleRegions();
        MarkDirty(rect);
    }
    for (InputRecord* record = RunEventLoopStep(true); record; record = Input.ring.Take()) Dispatch(*record);
    if (UITick - lastInputTick > IdleTicks) {
        // Carries no button flags. Dispatch also sets lastInputTick, so Idle comes again only
        // after another 500 ticks have passed, not at each update.
        Dispatch({.kind = MouseInput, .x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y), .tick = UITick});
        Send(WindowEventType::Idle, {.x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y), .tick = UITick});
    }
    RemoveClosed();
}

void BuildDesktop() {
    // Reads DisplaySize and the mouse, so the display must exist. Any earlier desktop is destroyed
    // with its windows, and the first Update marks the whole new one dirty.
    Desktop = std::make_unique<Desktop_Window>();
    Input.clipX1 = Input.clipY1 = 0;
    Input.clipX2 = DisplaySize.width;
    Input.clipY2 = DisplaySize.height;
    InitInput();
    VirtualCoordinates = false;
}

void FreeDesktop() { Desktop.reset(); }
