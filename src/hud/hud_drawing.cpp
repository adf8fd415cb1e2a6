/*
 * Draws the small pieces of which the HUD's panels are made: skin sprites, round frames, texts,
 * badges, tabs and hints. Sprite helpers end in Paint, which skips a missing sprite, and texts get
 * their colour and shadow set just before they are queued. Functions that don't open a
 * FontFaceScope of their own write and measure in the face the caller has selected. Hints are the
 * one thing kept back: WriteHint only collects them, and DrawHints has to run after everything
 * they should cover.
 */
#include "hud/hud_drawing.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/vector_math.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sound.h"
#include "graph/sprite.h"
#include "players/player_names.h"
#include "rules/missiles/missile_type.h"
#include "rules/radars/radar_type.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/technology.h"
#include "ui/icon_button.h"
#include "ui/input.h"

namespace hudkit {

float MouseX() { return float(Input.mouse.x); }
float MouseY() { return float(Input.mouse.y); }
bool IsMouseWithin(float radius, float x, float y) { return std::hypot(MouseX() - x, MouseY() - y) < radius; }

// Only the position is rounded to whole pixels; the size keeps its fraction.
Box SkinBox(int element, float x, float y, float scale) {
    return {std::round(x), std::round(y), SkinWidth(element) * scale, SkinHeight(element) * scale};
}

// The lower bound of 1 keeps an element without width from causing a division by zero.
float GetScaleOf(int element, const Box& box) { return box.width / std::max(SkinWidth(element), 1.f); }

// ---- Sprites and shapes ----

float GetSpriteAspect(const AtlasSprite* sprite) {
    if (!sprite) return 1;
    const float width = GetSpriteNaturalWidth(sprite), height = GetSpriteNaturalHeight(sprite);
    // The fallback of 1 also keeps FitSprite from dividing by zero.
    return width > 0 && height > 0 ? width / height : 1;
}

Box FitSprite(const AtlasSprite* sprite, const Box& box) {
    // With an aspect of 1.5, a box of 200 x 100 gives min(200, 150) = 150, so 150 x 100; a box of
    // 90 x 200 gives min(90, 300) = 90, so 90 x 60.
    const float aspect = GetSpriteAspect(sprite), width = std::min(box.width, box.height * aspect);
    return box.Resized(width, width / aspect);
}

void Paint(const AtlasSprite* sprite, const Box& box, const Color& tint, float z) {
    if (sprite) BatchSpriteQuadTinted(sprite, box.x, box.y, z, box.width, box.height, tint);
}

Box PaintAt(int element, float x, float y, const Color& tint) {
    const Box box = SkinBox(element, x, y);
    Paint(element, box, tint);
    return box;
}

void PaintCentred(int element, const Box& box, const Color& tint) {
    const Box place = box.Resized(SkinWidth(element), SkinHeight(element));
    PaintAt(element, place.x, place.y, tint);
}

void PaintFitted(const AtlasSprite* sprite, const Box& box, const Color& tint, float z) {
    Paint(sprite, FitSprite(sprite, box), tint, z);
}

void Fill(const Box& box, const Color& color) { BatchFilledRect(box.x, box.y, box.Right(), box.Bottom(), color); }
void Outline(const Box& box, const Color& color, float thickness) {
    BatchRectOutline(box.x, box.y, box.Right(), box.Bottom(), color, thickness);
}

void PaintScope(int frame, const Box& box, const AtlasSprite* icon, float iconPart, float alpha) {
    DrawIconButtonTintedFit(box.x, box.y, 0, alpha, icon, Skin(frame), nullptr, 1, GetScaleOf(frame, box), iconPart);
}

void PaintScopeSign(int sign, const Box& box, float alpha) {
    // In a frame 100 pixels wide the sign's centre is at (85, 15), 35 right of the middle and 35
    // above it. That is about 49.5 away, and so on the rim of radius 50.
    Paint(sign, SquareAround(box.x + 0.85f * box.width, box.y + 0.15f * box.height, 0.37f * box.width), Faded(alpha));
}

void PaintScopeProgress(const Box& box, float done) {
    constexpr Color Shade{0.05f, 0.05f, 0.05f, 0.5f};
    // Both shapes are measured from -Pi / 2: the lit rim covers `angle` from there and the shade
    // covers the rest. With done = 0.25 the angle is Pi / 2, so the rim spans a quarter turn, and
    // the shade starts at 0 and spans 3 * Pi / 2. At 0 and 1 the shape that would be empty is left
    // out.
    const float radius = box.width / 2, angle = 2 * Pi * std::clamp(done, 0.f, 1.f), rim = 0.05f * box.width;
    if (done < 1)
        BatchEllipseSector(box.CentreX(), box.CentreY(), 0, 0.9f * radius, 0.9f * radius, angle - Pi / 2,
                           2 * Pi - angle, Shade);
    if (done > 0)
        BatchArcBand(box.CentreX(), box.CentreY(), 0.97f * radius - rim, 0.97f * radius, -Pi / 2, angle, PaletteSand,
                     PaletteSand, 1, true);
}

void DimMap(const Box& area) { Fill(area, ScaledColor(PaletteInk, 0.8f)); }

void PaintColumns(const Box& area, int count) {
    const float line = SkinWidth(Main2_Science_Column_Div);
    Paint(Main2_Science_Column, area);
    // Starts at 1 because dividers stand only between columns: 3 columns in 900 pixels have them
    // centred at 300 and 600, and a single column has none.
    for (int i = 1; i < count; i++)
        Paint(Main2_Science_Column_Div,
              {std::round(area.x + area.width * float(i) / float(count) - line / 2), area.y, line, area.height});
    Paint(Main2_Science_Back_Top, {area.x, area.y, area.width, std::ceil(Sy(3))});
}

// ---- Texts ----

float LineHeight(int size) { return float(GetFontLineHeight(size)); }
float TextWidth(std::string_view text, int size) { return float(GetTextWidth(text, size)); }

static void UseTextColor(const Color& color) {
    SetDrawColor(color);
    // The effect takes the text's alpha, so a shadow fades together with its text.
    SetTextEffectColor({0, 0, 0, color.a});
}

float Write(float x, float y, std::string_view text, int size, const Color& color, Align align, TextEffect effect) {
    const float width = TextWidth(text, size);
    UseTextColor(color);
    // The value of Align is used as a number of half widths: a text 80 wide at x = 100 starts at
    // 100 for Left, 60 for Centre and 20 for Right. The order of that enum must therefore stay.
    QueueTextWithEffect(std::round(x - width * float(align) / 2), std::round(y), effect, text, size);
    return width;
}

void WriteCentred(const Box& box, std::string_view text, int size, const Color& color) {
    Write(box.CentreX(), box.CentreY() - LineHeight(size) / 2, text, size, color, Centre);
}

float WriteWrapped(float x, float y, float width, std::string_view text, int size, const Color& color, Align align) {
    UseTextColor(color);
    if (align == Centre) return float(QueueWrappedTextCentered(x, y, text, width, size));
    if (align == Right) return float(QueueWrappedTextRight(x, y, text, width, size));
    return float(QueueWrappedText(x, y, text, width, size));
}

float WrappedHeight(float width, std::string_view text, int size) {
    return float(CountWrappedTextHeight(width, text, size));
}

struct Hint {
    float x, y;
    std::string text;
    Align align;
};
// Filled by WriteHint and emptied by DrawHints.
static std::vector<Hint> WaitingHints;

void WriteHint(float x, float y, int text, Align align) { WriteHint(x, y, std::string(GetUIString(text)), align); }
void WriteHint(float x, float y, std::string text, Align align) {
    WaitingHints.push_back({x, y, std::move(text), align});
}

void WriteHintBeside(const Box& picture, float right, int line, int text) {
    const float y = picture.y + float(line) * LineHeight(0), gap = Sx(12);
    // Selected before measuring, since DrawHints writes in this face and another would give a
    // different width.
    FontFaceScope face(FontCondensed);
    // With a gap of 12, a picture ending at 500 and a text 100 wide need 500 + 24 + 100 = 624. If
    // `right` is 700 the hint starts at 512; if it is 600 the hint goes to the left and ends 12
    // before the picture.
    const bool fits = picture.Right() + 2 * gap + TextWidth(GetUIString(text), 0) < right;
    WriteHint(fits ? picture.Right() + gap : picture.x - gap, y, text, fits ? Left : Right);
}

void DrawHints() {
    FontFaceScope face(FontCondensed);
    // Puts what is queued so far on the screen first; texts queued earlier would otherwise lie
    // over the plates.
    FinishLayer();
    // Taking the list out leaves it empty, so a hint shows only in frames that ask for it again.
    for (const Hint& hint : std::exchange(WaitingHints, {})) {
        const float width = TextWidth(hint.text, 0) + Sx(16);
        // Kept within the right edge first and the left edge after it. On a screen 1000 wide, a
        // plate of 200 centred on 950 moves from 850 to 800; one wider than the screen starts at
        // 0.
        const float x = std::min(hint.x - width * float(hint.align) / 2, ScreenWidth() - width);
        const Box plate{std::max(x, 0.f), hint.y, width, LineHeight(0)};
        Fill(plate, ScaledColor(PaletteInk, 0.85f));
        WriteCentred(plate, hint.text, 0, PaletteHovered);
    }
}

void WritePlate(float x, float y, std::string_view text, int size, const Color& color, float alpha) {
    UseTextColor(ScaledColor(color, alpha));
    DrawTintedFramedLabel(std::round(x), std::round(y), " " + std::string(text) + " ", Main2_HostedNumberTint_Left,
                          size, alpha);
}

void WriteCountBadge(const Box& slot, int count, float scale) {
    FontFaceScope face(FontAlt);
    // Lets the badge hang a tenth of its skin's height below the slot, in step with the scale.
    const float overhang = 0.1f * SkinHeight(Main2_WeaponNumberTint_Left) * scale;
    DrawTintedNumberLabel(std::round(slot.Right()), std::round(slot.Bottom() + overhang), std::to_string(count), false,
                          scale, 1);
}

void WriteRoundBadge(float x, float y, int count) {
    FontFaceScope face(FontAlt);
    BatchSoftDisc(x, y, 0, LineHeight(5) / 2, PaletteSand, Sx(3));
    Write(x, y - LineHeight(3) / 2, std::to_string(count), 3, PaletteBlack, Centre, TextPlain);
}

constexpr int TabSize = 5;
float TabWidth(const std::string& name) { return TextWidth(InCapitals(name), TabSize); }

Box DrawTab(float x, float y, const std::string& name, Align align, bool chosen, float leastWidth) {
    const std::string text = InCapitals(name);
    const float width = TextWidth(text, TabSize), height = LineHeight(TabSize), reach = std::max(width, leastWidth);
    // The box is two lines high with the text in its middle, which leaves half a line above and
    // below for the mouse.
    const Box word{x - width * float(align) / 2, y - height / 2, width, 2 * height};
    // The mouse area may be wider than the word, while the underline keeps to the word. A word 60
    // wide at x = 10, aligned Left with a least width of 100, is underlined from 10 to 70 and can
    // be chosen from 10 to 110.
    const Box tab{x - reach * float(align) / 2, word.y, reach, word.height};
    Write(word.x, y, text, TabSize, chosen ? PaletteTitle : tab.HasMouse() ? PaletteHovered : PaletteDim);
    if (chosen) Fill({word.x, std::round(y + 1.1f * height), width, std::round(Sy(5))}, PaletteSand);
    return tab;
}

std::string InCapitals(std::string text) {
    UpperCaseUtf8(text);
    return text;
}

const std::string& NameOf(const UnitType& type) { return type.Tech ? type.Tech->localizedName : type.Name; }
const std::string& NameOf(const MissileType& type) { return type.Tech ? type.Tech->localizedName : type.Name; }
// Returns a copy, unlike its neighbours, because the localized name comes as a C string. That name
// goes first, then the technology's, then the raw one.
std::string NameOf(const RadarType& type) {
    const char* own = GetLocalizedName(type.name.c_str());
    return own ? own : type.Tech ? type.Tech->localizedName : type.name;
}

const std::string& NameOf(const Player& player) { return GetNameInTexts(player); }

float Pulse(int period, float least) {
    // With a period of 60 and least = 0.25 it gives 0.25 at tick 0, about 0.78 at 15, 1 at 30 and
    // 0.25 again at 60. The period must not be 0, as it is a divisor.
    return least + (1 - least) * std::abs(std::sin(Pi * float(UITick % period) / float(period)));
}

void Play(Sound sound) { PlaySoundEffect(sound, true); }

}  // namespace hudkit
