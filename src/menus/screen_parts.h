#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/color.h"
#include "ui/scroll_bar.h"

struct AtlasSprite;
struct InputRecord;
struct LazyImage;

// What the screens outside a game are made of. Places and sizes are pixels.

enum MenuSound { ClickSound = 3, SelectSound = 4, ToggleSound = 5, RefusedSound = 21, VolumeSampleSound = 37 };
void PlayMenuSound(int sound);

enum CommonMenuText { ErrorText = 1, OkText = 36, AttentionText = 599, CancelText = 2419, BackText = 2961 };

constexpr Color MenuDisabledColor = Rgb(94, 115, 123);

float MenuUnits(float layoutUnits);

// A screen is laid out by cutting pieces off a rectangle.
struct MenuRect {
    float x = 0, y = 0, width = 0, height = 0;

    float Right() const { return x + width; }
    float Bottom() const { return y + height; }
    MenuRect Inset(float dx, float dy) const { return {x + dx, y + dy, width - 2 * dx, height - 2 * dy}; }
    MenuRect Inset(float margin) const { return Inset(margin, margin); }
    MenuRect Centred(float innerWidth, float innerHeight) const;
    // Each gives the piece and keeps what lies beyond the gap.
    MenuRect TakeTop(float size, float gap = 0);
    MenuRect TakeBottom(float size, float gap = 0);
    MenuRect TakeLeft(float size, float gap = 0);
    MenuRect TakeRight(float size, float gap = 0);

    bool Hovered() const;  // not in what a list has scrolled away
};
MenuRect WholeScreen();

enum class TextAlign { Left, Centre, Right };
// One line with a shadow, centred in the height; a smaller size is taken where the width asks for it.
void DrawMenuText(const MenuRect& place, std::string_view text, int size, const Color& color,
                  TextAlign align = TextAlign::Left);
// Gives the height.
float DrawMenuParagraph(const MenuRect& place, std::string_view text, int size, const Color& color,
                        TextAlign align = TextAlign::Left);
Color MenuRowColor(bool hovered, bool selected);

// Frames lie around the rectangle.
void DrawMenuWindow(const MenuRect& inner);
void DrawMenuInset(const MenuRect& inner);
void DrawMenuCaption(const MenuRect& bar, std::string_view text, int size);
void DrawMenuRowMark(const MenuRect& row, bool hovered, bool selected);
void DrawMenuSeparator(const MenuRect& place);
void DrawMenuSprite(const AtlasSprite* sprite, const MenuRect& place, const Color& tint = {});  // keeps its shape
void DrawMenuImage(LazyImage* image, const MenuRect& place, const Color& tint = {});            // fills the place
void FillMenuRect(const MenuRect& place, const Color& color);
void DrawMenuCheckBox(const MenuRect& place, bool ticked, const Color& tint = {});
void DrawColourSwatch(const MenuRect& place, const Color& color, bool hovered);
// Beside the mouse, over everything drawn so far.
void DrawMenuTooltip(std::string_view heading, std::string_view text, float width);
// What is drawn from here on lies over all texts so far.
void FlushMenuDrawing();
float MenuButtonHeight();

// In the message popup, with a button to close it.
void ShowMenuMessage(std::string_view text, int titleText);

// An area whose content scrolls, with its bar inside the right edge.
class MenuScrollList {
  public:
    // `content` draws from the top of the rectangle that it gets and gives the height that it needs.
    void Draw(const MenuRect& area, const std::function<float(MenuRect)>& content);
    // Presses on the bar, releases and the wheel over the area. True when the record was for the list alone.
    bool Handle(const InputRecord& record);
    void Reveal(float top, float bottom);  // of the content
    void Reset() { *this = {}; }
    static float BarWidth();

  private:
    MenuRect m_area;
    ScrollBar m_bar;
    float m_offset = 0;
};

// Only `place` shows, and only there does the mouse hover, until the end of the scope.
class MenuClip {
  public:
    explicit MenuClip(const MenuRect& place);
    ~MenuClip();
    MenuClip(const MenuClip&) = delete;
    MenuClip& operator=(const MenuClip&) = delete;

  private:
    const MenuRect* m_outer;
    MenuRect m_place;
};

// Draws a screen that lies behind another: the mouse is over nothing of it.
void DrawWithoutMouse(const std::function<void()>& draw);

// RunModalLoop for screens that note what the mouse is over while they draw: a click is always judged by a drawing made
// with the mouse where it happened. `handle` also gets null, in frames without input.
void RunMenuLoop(const std::function<bool(const InputRecord* record)>& handle, const std::function<void()>& draw);
