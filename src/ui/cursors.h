#pragma once

#include <string>
#include <string_view>

#include "core/color.h"

struct AtlasSprite;
struct Movie;
struct Unit;

// The mouse cursor, what hangs on it, and the pass that draws everything that lies over a screen.

enum CursorShape {
    CursorStandard = 1,
    CursorLaunch = 2,
    CursorSelectPath = 3,
    CursorSelect = 4,
    CursorTarget = 5,
    CursorReturn = 6,
    CursorFollow = 7,
    CursorSubmerge = 8,
    CursorSurface = 9,
    CursorDisabled = 10,
    CursorDisassemble = 11,
    CursorShapeCount = 12,
};

// Takes the cursors from the skin; after every load of one.
void InitMouseCursors();
// Also clears the drag icon. Each screen does it every frame.
void SetMouseCursor(int shape);
int GetMouseCursor();
// The first picture of a shape; null for none.
const AtlasSprite* GetCursorPicture(int shape);
const AtlasSprite* GetShownCursorPicture();
void AdvanceCursorAnimation();

// Drawn beside the cursor until the next SetMouseCursor.
extern const AtlasSprite* DragIcon;

// Two lines beside the cursor, for one frame. A hint takes the place of the second where that is free.
struct CursorTooltipLines {
    std::string line1, line2, hint;
    Color color1, color2;
};
extern CursorTooltipLines CursorTooltip;
void ClearCursorTooltip();

// Whatever a click can't do says why, in a few words at the pointer. The first is for a mouse that rests there, and
// counts for one frame; the second for the click that has just been refused, and stays for a moment.
void ShowRefusal(std::string_view reason);
void RefuseClick(std::string_view reason);
void CommentClick(std::string_view words);  // one that was obeyed; in the same place

// What the player is shown for his last clicks: the words beside them, and the signs that rise from them.
struct ClickAnswer {
    bool accepted = false, refused = false;
    std::string words{};
};
ClickAnswer GetClickAnswer();

// Hover texts, the message popup, timed messages, the cursor and its labels: after a screen's own drawing.
void DrawCursorAndOverlays();
// On a plate of its own, kept on the screen. Gives the height used.
float DrawCursorTooltip(float x, float y);
// Where the cursor's picture lies from the mouse: texts are placed below it.
void GetCursorHotSpot(int& x, int& y);

// Labels that rise and fade for 20 ticks, at a unit or at the mouse.
void AddFloatingIcon(int cursorShape, const Unit* unit = nullptr);
void AddFloatingText(std::string_view text, int fontSize, const Color& color);

// The unit that is being placed, in place of DrawCursorAndOverlays; gives the tooltip's height. The further units are a
// group that is placed together.
float DrawPlacementCursor(const Unit& unit, const Unit* const* further, int furtherCount, int cursorShape = -1);
// The animation of a unit for its owner.
const Movie* GetUnitMovie(const Unit& unit);
