/*
 * Keeps a list's offset and its scroll bar in step through a frame. Begin places the bar and takes
 * the drag into the offset, the caller draws its content, and End gives the bar the content height
 * and restarts the drag measure. Begin must come first, since End works with the page size set
 * there.
 */
#include "ui/scrolled_list.h"

#include "graph/batch2d.h"
#include "graph/color.h"
#include "ui/hud_skin.h"

void SetListBarLook(ScrollBar& bar) {
    bar.DrawWhenFull = false;
    bar.FilledThumb = true;
    bar.highlightColor = PaletteHovered;
    bar.normalColor = PaletteEdge;
    bar.trackStart = SkinSpriteTable[Unit_Scroll_Background_Top];
    bar.trackMiddle = SkinSpriteTable[Unit_Scroll_Background_Middle];
    bar.trackEnd = SkinSpriteTable[Unit_Scroll_Background_Bottom];
    bar.thumbStart = SkinSpriteTable[Unit_Scroll_Handler_Top];
    bar.thumbMiddle = SkinSpriteTable[Unit_Scroll_Handler_Middle];
    bar.thumbEnd = SkinSpriteTable[Unit_Scroll_Handler_Bottom];
}

void ScrolledList::Begin(const Box& track) {
    bar.x = bar.thumbX = track.x;  // SetScrollBarRect would end a drag
    bar.y = track.y;
    bar.width = track.width;
    bar.height = bar.pageSize = track.height;
    SetListBarLook(bar);
    offset -= GetScrollBarDrag(bar);
    // Before the first End there is no content height to clamp against.
    if (measured) ClampScrollOffset(bar, offset);
}

void ScrolledList::End(float contentHeight) {
    UpdateScrollBar(bar, 0, contentHeight, offset);
    SetScrollBarDragOrigin(bar);
    measured = true;
}

void ScrolledList::DrawBar() const {
    FlushSpriteBatch();
    DrawScrollBar(bar);
}

void ScrolledList::Scroll(float distance) {
    offset += distance;
    ClampScrollOffset(bar, offset);
}

bool ScrolledList::GrabBar() {
    // A ratio of 1 means that everything is in view, with nothing to grab.
    if (bar.thumbRatio >= 1 || !IsMouseOverScrollBar(bar, 0, 0.5f)) return false;
    BeginScrollBarDrag(bar);
    return true;
}
