#pragma once

#include "icons.h"
#include "sheet.h"

// The skin's elements by kind. Lengths are units of the 3200 x 1800 screen, one pixel each.
void DrawFrames(Sheet& sheet);
void DrawButtons(Sheet& sheet, const Icons& icons);
void DrawControls(Sheet& sheet, const Icons& icons);
void DrawSlots(Sheet& sheet, const Icons& icons);
void DrawDial(Sheet& sheet, const Face& bold);
void DrawSigns(Sheet& sheet, const Icons& icons, const Face& bold);
void DrawCursors(Sheet& sheet, const Icons& icons);
void DrawBackdrops(Sheet& sheet, const Icons& icons, const Face& bold);
void DrawPatterns(Sheet& sheet);
void SetOffsets(Sheet& sheet);
