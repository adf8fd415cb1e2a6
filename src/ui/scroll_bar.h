#pragma once

#include "core/color.h"

struct AtlasSprite;

// Scrolls lists and moves values. It keeps no list: its owner tells it sizes and offset once a frame and draws it.
//
//     offset -= GetScrollBarDrag(bar);  ClampScrollOffset(bar, offset);
//     ... draw the content moved up by the offset ...
//     UpdateScrollBar(bar, 0, contentSize, offset);  SetScrollBarDragOrigin(bar);  DrawScrollBar(bar);
//     on a left press: if (IsMouseOverScrollBar(bar, 0, 0.5f)) StartScrollBarDrag(bar);
//     on a left release: EndScrollBarDrag(bar);
struct ScrollBar {
    bool DrawWhenFull = true;  // also when everything is visible
    bool dragging = false;
    bool horizontal = false;
    bool HorizontalSprites = false;  // drawn as they are on a horizontal bar; with a knob it is a slider
    bool arc = false;                // a segment of a ring
    bool FilledThumb = false;
    bool arrows = false;
    bool CentreGroove = false;
    bool ArrowHover = true;

    // From the skin; without them the bar is drawn plainly.
    const AtlasSprite* trackStart = nullptr;
    const AtlasSprite* trackMiddle = nullptr;
    const AtlasSprite* trackEnd = nullptr;
    const AtlasSprite* thumbStart = nullptr;
    const AtlasSprite* thumbMiddle = nullptr;
    const AtlasSprite* thumbEnd = nullptr;
    const AtlasSprite* knob = nullptr;

    float x = 0, y = 0;  // of an arc: the ring's centre
    float thumbX = 0, thumbY = 0;
    float width = 1, height = 1;  // of an arc: the ring's thickness and the angle it spans
    float thumbRatio = 0;         // visible part of the content
    float arcStart = 0;
    float arcRadius = 0;
    float pageSize = 0;
    float contentSize = 0;
    float UnitScale = 1;  // pixels for each unit of the content

    Color highlightColor = Rgb(252, 68, 229);
    Color normalColor = Rgb(110, 30, 95);
    Color grooveColor = {0.3f, 0.3f, 0.3f, 1};
    Color fillColor = {0, 0, 0, 0};
    bool useGrooveColor = false;
    float dragOriginX = 0, dragOriginY = 0;
};

void InitScrollBar(ScrollBar& bar);
// Resets the three colours; with `scaled` the lengths are units of the layout.
void SetScrollBarRect(ScrollBar& bar, float x, float y, float width, float height, bool scaled);
void SetScrollBarSizes(ScrollBar& bar, float size);
void StartScrollBarDrag(ScrollBar& bar);
void EndScrollBarDrag(ScrollBar& bar);
void SetScrollBarDragOrigin(ScrollBar& bar);
// StartScrollBarDrag from the current mouse position.
void BeginScrollBarDrag(ScrollBar& bar);
// How far the content was dragged since the origin was set; 0 while nothing is dragged.
float GetScrollBarDrag(const ScrollBar& bar);
void ClampScrollOffset(const ScrollBar& bar, float& offset);
void UpdateScrollBar(ScrollBar& bar, float shift, float content, float offset);
// Over the thumb, widened by these parts of the bar's thickness.
bool IsMouseOverScrollBar(const ScrollBar& bar, float bandBefore, float bandAfter);
void DrawScrollBar(const ScrollBar& bar);
