#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "core/color.h"
#include "ui/box.h"
#include "ui/scrolled_list.h"
#include "ui/texts.h"

struct AtlasSprite;
struct InputRecord;
struct LazyImage;

// What the screens outside a game are made of. Places and sizes are pixels.

enum MenuSound { ClickSound = 3, SelectSound = 4, ToggleSound = 5, RefusedSound = 21, VolumeSampleSound = 37 };
void PlayMenuSound(int sound);

enum CommonMenuText { BackText = 2961 };

constexpr Color MenuDisabledColor = Rgb(94, 115, 123);

float MenuUnits(float layoutUnits);

enum class TextAlign { Left, Centre, Right };
// One line with a shadow, centred in the height; a smaller size is taken where the width asks for it.
void DrawMenuText(const Box& place, std::string_view text, int size, const Color& color,
                  TextAlign align = TextAlign::Left);
// Gives the height.
float DrawMenuParagraph(const Box& place, std::string_view text, int size, const Color& color,
                        TextAlign align = TextAlign::Left);
Color MenuRowColor(bool hovered, bool selected);

// Frames lie around the rectangle.
void DrawMenuWindow(const Box& inner);
void DrawMenuInset(const Box& inner);
void DrawMenuCaption(const Box& bar, std::string_view text, int size);
void DrawMenuRowMark(const Box& row, bool hovered, bool selected);
void DrawMenuSeparator(const Box& place);
void DrawMenuSprite(const AtlasSprite* sprite, const Box& place, const Color& tint = {});  // keeps its shape
void DrawMenuImage(LazyImage* image, const Box& place, const Color& tint = {});            // fills the place
void FillMenuRect(const Box& place, const Color& color);
void DrawColourSwatch(const Box& place, const Color& color, bool hovered);
float MenuButtonHeight();

// An area whose content scrolls, with its bar inside the right edge.
class MenuScrollList {
  public:
    // `content` draws from the top of the rectangle that it gets and gives the height that it needs.
    void Draw(const Box& area, const std::function<float(Box)>& content);
    // Presses on the bar, releases and the wheel over the area. True when the record was for the list alone.
    bool Handle(const InputRecord& record);
    void Reveal(float top, float bottom);  // of the content
    void Reset() { *this = {}; }
    static float BarWidth();

  private:
    Box m_area;
    ScrolledList m_list;
};

// RunModalLoop for screens that note what the mouse is over while they draw: a click is always judged by a drawing made
// with the mouse where it happened. `handle` also gets null, in frames without input.
void RunMenuLoop(const std::function<bool(const InputRecord* record)>& handle, const std::function<void()>& draw);
