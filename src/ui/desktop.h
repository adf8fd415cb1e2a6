#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "ui/window.h"

// Which cells of the screen, 32 by 32 pixels, have changed.
class VDesktop {
  public:
    VDesktop(int screenWidth, int screenHeight);
    void MarkDirty(const ScreenRect& rect);
    bool IsDirty(int column, int row) const { return cells[size_t(row) * size_t(width) + size_t(column)]; }
    void Clean();

    static constexpr int CellSize = 32;
    const int width, height;  // in cells
    bool tracking = true;
    bool anyDirty = true;

  private:
    std::vector<uint8_t> cells;
};

// The root of all windows, as large as the screen.
class Desktop_Window : public Window {
  public:
    Desktop_Window();
    void Draw() override;
    // Takes the waiting input and hands it to the windows.
    void Update();
    void Dispatch(const InputRecord& record);

    void MarkDirty(const ScreenRect& rect) { screen.MarkDirty(rect); }
    void RecomputeVisibleRegions();
    void CloseLater(Window* window);

    VDesktop screen;

  private:
    void Send(WindowEventType type, const InputRecord& record);
    void FollowPointer(const InputRecord& record);
    void RemoveClosed();

    bool regionsStale = true;
    Window* hovered;
    Window* dragTarget = nullptr;
    enum class Drag { None, Left, Right } drag = Drag::None;
    bool leftPressed = false, rightPressed = false;
    ScreenPoint lastPointer;
    int64_t lastInputTick = 0;
    std::vector<Window*> closed;
};

extern std::unique_ptr<Desktop_Window> Desktop;

// Starts the input for the present display and builds the desktop for it: after every display that is made.
void BuildDesktop();
void FreeDesktop();
