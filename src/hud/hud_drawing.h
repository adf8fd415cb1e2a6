#pragma once

#include <cmath>
#include <string>
#include <string_view>
#include <utility>

#include "core/geometry/vector_math.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/text.h"
#include "ui/box.h"
#include "ui/hud_skin.h"
#include "ui/scrolled_list.h"

struct MissileType;
struct Player;
struct RadarType;
struct UnitType;

// The short words in which the panels of the HUD are written. Everything is in pixels and is queued: sprites lie under
// texts until FinishLayer puts both on the screen. Frames of the skin are drawn at once, so a panel that may cover
// another one begins with FinishLayer.
namespace hudkit {

// From units of the layout.
inline float Sx(float units) { return units * UIScale.x; }
inline float Sy(float units) { return units * UIScale.y; }
using ::ScreenHeight, ::ScreenWidth;
float MouseX();
float MouseY();
bool IsMouseWithin(float radius, float x, float y);

// ---- The skin ----
inline float OffsetX(int element) { return Sx(float(SkinOffsetTable[element].x)); }
inline float OffsetY(int element) { return Sy(float(SkinOffsetTable[element].y)); }
Box SkinBox(int element, float x, float y, float scale = 1);
float GetScaleOf(int element, const Box& box);  // at which it is as wide as the box

// ---- Sprites and shapes. A missing sprite draws nothing ----
inline Color Faded(float alpha) { return {alpha, alpha, alpha, alpha}; }
Box FitSprite(const AtlasSprite* sprite, const Box& box);  // as large as it goes, in its own shape
float GetSpriteAspect(const AtlasSprite* sprite);          // width over height, 1 without a sprite
void Paint(const AtlasSprite* sprite, const Box& box, const Color& tint = {}, float z = 0);
inline void Paint(int element, const Box& box, const Color& tint = {}) { Paint(Skin(element), box, tint); }
Box PaintAt(int element, float x, float y, const Color& tint = {});  // in its own size
void PaintCentred(int element, const Box& box, const Color& tint = {});
void PaintFitted(const AtlasSprite* sprite, const Box& box, const Color& tint = {}, float z = 0);
void Fill(const Box& box, const Color& color);
void Outline(const Box& box, const Color& color, float thickness);
// A round frame with an icon that fills this part of it, and a small sign on its rim.
void PaintScope(int frame, const Box& box, const AtlasSprite* icon, float iconPart, float alpha = 1);
void PaintScopeSign(int sign, const Box& box, float alpha = 1);
// Darkens what is left to do of a round frame, and lights its rim where it is done.
void PaintScopeProgress(const Box& box, float done);
void PaintColumns(const Box& area, int count);  // of a large screen
void DimMap(const Box& area);                   // under such a screen, so that no name shines through
// ---- Texts, in the selected face ----
enum Align { Left, Centre, Right };
float LineHeight(int size);
float TextWidth(std::string_view text, int size);
// Gives the width.
float Write(float x, float y, std::string_view text, int size, const Color& color = PaletteText, Align align = Left,
            TextEffect effect = TextShadowDownRight);
void WriteCentred(const Box& box, std::string_view text, int size, const Color& color = PaletteText);
// Gives the height.
float WriteWrapped(float x, float y, float width, std::string_view text, int size, const Color& color = PaletteText,
                   Align align = Left);
float WrappedHeight(float width, std::string_view text, int size);
// What a gesture does. Hints wait for DrawHints, which puts them over everything else.
void WriteHint(float x, float y, int text, Align align = Centre);
void WriteHint(float x, float y, std::string text, Align align = Centre);
// Beside a picture that has names above and below: to its left where the screen or panel ends at `right`.
void WriteHintBeside(const Box& picture, float right, int line, int text);
void DrawHints();
// A caption on a plate of the skin, centred on x, y.
void WritePlate(float x, float y, std::string_view text, int size, const Color& color = PaletteText, float alpha = 1);
void WriteCountBadge(const Box& slot, int count, float scale = 1);  // on the lower right corner
void WriteRoundBadge(float x, float y, int count);
// A word of a list from which one is chosen. Gives where the mouse can choose it: over this width at least.
Box DrawTab(float x, float y, const std::string& name, Align align, bool chosen, float leastWidth = 0);
float TabWidth(const std::string& name);
std::string InCapitals(std::string text);

const std::string& NameOf(const UnitType& type);
const std::string& NameOf(const MissileType& type);
std::string NameOf(const RadarType& type);
const std::string& NameOf(const Player& player);  // the nation, and a person who leads it

// ---- Time ----
// From `least` up to 1 and back in so many UI ticks.
float Pulse(int period, float least = 0.25f);

// ---- Sounds; each plays once in five ticks at most ----
enum Sound {
    ClickSound = 3,
    PageSound = 4,
    SwitchSound = 5,
    ExpandSound = 6,
    ChooseSound = 7,
    ChooseWarheadSound = 8,
    DisarmSound = 15,
    RefusedSound = 21,
    DiplomacySound = 23,
    OverlaySound = 24,
    CoverageSound = 25,
    MenuEntrySound = 26,
    GlobeSound = 27,
    ProductionSound = 28,
    JournalSound = 30,
    CloseJournalSound = 33,
    ChatSound = 37,
    PauseSound = 41,
    ResumeSound = 42,
    SpeedSound = 43,
    PickUpSound = 45,
    OrderSound = 51,
    CancelOrderSound = 52,
    MoveOrderSound = 53,
    SliderSound = 55,
    ResearchSound = 57,
    ScienceSound = 58,
    NotNowSound = 86,
};
void Play(Sound sound);

}  // namespace hudkit
