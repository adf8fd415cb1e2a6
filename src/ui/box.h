#pragma once

#include <functional>

#include "core/geometry/vector_math.h"

// A rectangle of the screen, in pixels. Screens are laid out by cutting pieces off one.
struct Box {
    float x = 0, y = 0, width = 0, height = 0;

    float Right() const { return x + width; }
    float Bottom() const { return y + height; }
    float CentreX() const { return x + width / 2; }
    float CentreY() const { return y + height / 2; }
    Vec2 Centre() const { return {CentreX(), CentreY()}; }
    bool Contains(float pointX, float pointY) const {
        return pointX >= x && pointX < Right() && pointY >= y && pointY < Bottom();
    }
    bool Overlaps(const Box& other) const {
        return x < other.Right() && other.x < Right() && y < other.Bottom() && other.y < Bottom();
    }
    bool OverlapsScreen() const;
    bool HasMouse() const;  // not in what a ClipScope hides

    // These keep the centre; Centred puts the corner on a whole pixel.
    Box Resized(float newWidth, float newHeight) const {
        return {CentreX() - newWidth / 2, CentreY() - newHeight / 2, newWidth, newHeight};
    }
    Box Scaled(float factor) const { return Resized(width * factor, height * factor); }
    Box Centred(float innerWidth, float innerHeight) const;
    Box Inset(float dx, float dy) const { return {x + dx, y + dy, width - 2 * dx, height - 2 * dy}; }
    Box Inset(float margin) const { return Inset(margin, margin); }

    // Each gives the piece and keeps what lies beyond the gap.
    Box TakeTop(float size, float gap = 0);
    Box TakeBottom(float size, float gap = 0);
    Box TakeLeft(float size, float gap = 0);
    Box TakeRight(float size, float gap = 0);
};
inline Box SquareAround(float x, float y, float side) { return {x - side / 2, y - side / 2, side, side}; }
Box WholeScreen();

// What is drawn from here on lies over all sprites and texts so far.
void FinishLayer();

// Only the box shows, and only there does the mouse hover, until the end of the scope.
class ClipScope {
  public:
    explicit ClipScope(const Box& box);
    ~ClipScope();
    ClipScope(const ClipScope&) = delete;
    ClipScope& operator=(const ClipScope&) = delete;

  private:
    const Box* m_outer;
    Box m_box;
};

// Draws what lies under something else: the mouse is over nothing of it.
void DrawWithoutMouse(const std::function<void()>& draw);
