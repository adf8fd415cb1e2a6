#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "ui/input.h"

struct ALLEGRO_SAMPLE;
struct LazyImage;

// A small tree of rectangular windows under the desktop. Screens draw themselves and read their input from the event
// pump; only the desktop itself is always there.

// In screen pixels; x2 and y2 are outside.
struct ScreenRect {
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    bool IsEmpty() const { return x1 >= x2 || y1 >= y2; }
    bool Contains(ScreenPoint point) const { return point.x >= x1 && point.x < x2 && point.y >= y1 && point.y < y2; }
    ScreenRect Moved(int dx, int dy) const { return {x1 + dx, y1 + dy, x2 + dx, y2 + dy}; }
    friend bool operator==(const ScreenRect&, const ScreenRect&) = default;
};
ScreenRect IntersectRects(const ScreenRect& a, const ScreenRect& b);
ScreenRect UniteRects(const ScreenRect& a, const ScreenRect& b);

// Rectangles that don't overlap: what is visible of a window.
using VisibleRegion = std::vector<ScreenRect>;
// Adds what the hole leaves of the rectangle: up to four pieces.
void SubtractRect(const ScreenRect& rect, const ScreenRect& hole, VisibleRegion& out);

enum WindowStyle : uint32_t {
    WindowTransparent = 0x01,  // drawn over what lies below; asks ContainsPoint
    WindowRightDragMoves = 0x04,
    WindowRaisesOnClick = 0x08,
    WindowHasCloseBox = 0x40,
    WindowLeftDragMoves = 0x80,
    WindowPassesEventsOn = 0x100,  // to its parent
};

enum class WindowEventType {
    Moved = 0,
    LeftDown = 1,
    LeftUp = 2,
    RightDown = 3,
    RightUp = 4,
    Enter = 5,
    Leave = 6,
    Raise = 10,
    LeftDragStart = 12,
    LeftDragEnd = 13,
    LeftDrag = 14,
    RightDragStart = 15,
    RightDragEnd = 16,
    RightDrag = 17,
    Idle = 18,
    Wheel = 20,
    Key,
};

struct WindowEvent {
    WindowEventType type = WindowEventType::Moved;
    ScreenPoint place;     // in the window that gets it
    ScreenPoint movement;  // of the mouse since the last event
    InputRecord record;    // what it came from
};

class Window {
  public:
    // The parent owns it. The desktop has none.
    Window(Window* parent, const ScreenRect& rect, uint32_t style);
    virtual ~Window() = default;
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    void MoveTo(int x, int y);
    // Leaves the tree with the desktop's next update.
    virtual void Close();
    virtual void Draw();
    // True when the event needs no further care.
    virtual bool HandleEvent(const WindowEvent& event);
    virtual bool ContainsPoint(ScreenPoint) const { return true; }

    // Puts the child over its siblings; true when it wasn't there.
    bool BringToFront(Window* child);
    // The deepest window under a point of this one, or null.
    Window* HitTestWindow(ScreenPoint point);

    ScreenRect rect;
    VisibleRegion region;
    Window* const parent;
    uint32_t style;
    std::vector<std::unique_ptr<Window>> children;  // the last one is on top
    LazyImage* background = nullptr;
    int backgroundX = 0, backgroundY = 0;

    bool soundsEnabled = true;
    ALLEGRO_SAMPLE* enterSample = nullptr;
    ALLEGRO_SAMPLE* pressSample = nullptr;
    ALLEGRO_SAMPLE* releaseSample = nullptr;

  protected:
    virtual void OnLeftDown(ScreenPoint) {}
    virtual void OnLeftUp(ScreenPoint) {}
    virtual void OnRightDown(ScreenPoint) {}
    virtual void OnRightUp(ScreenPoint) {}
    virtual void OnEnter() {}
    virtual void OnLeave() {}
    virtual void OnPointerMove(ScreenPoint) {}
    virtual void OnDragPress(ScreenPoint) {}
    void FillVisible(const ScreenRect& area);
    void DrawImageVisible(LazyImage* image, int x, int y);

  private:
    void MoveTree(int dx, int dy);
    void PlayWindowSound(const WindowEvent& event) const;

    enum class Drag { None, Left, Right } m_drag = Drag::None;
};

class Button : public Window {
  public:
    Button(Window* parent, const ScreenRect& rect, uint32_t style, LazyImage* released, LazyImage* pressed)
        : Window(parent, rect, style), releasedImage(released), pressedImage(pressed) {}
    void Draw() override;
    bool HandleEvent(const WindowEvent& event) override;

    LazyImage* releasedImage;
    LazyImage* pressedImage;
    bool pressed = false;

  protected:
    virtual void OnPressed() {}
    virtual void OnReleased() {}
};

class Close_Button : public Button {
  public:
    explicit Close_Button(Window* parent);
    bool HandleEvent(const WindowEvent& event) override;
};
