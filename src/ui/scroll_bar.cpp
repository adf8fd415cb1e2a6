/*
 * Keeps, hit-tests and draws a scroll bar that is straight or bent to a ring. Each frame the owner
 * takes the movement from GetScrollBarDrag, clamps its offset, passes it to UpdateScrollBar and
 * sets a new drag origin. On a straight bar thumbX or thumbY is the thumb's centre along the bar,
 * or the left edge of a slider's knob. For a ring, x and y are its middle, width is the thickness
 * of the band, and height, arcStart and thumbX are angles in radians.
 */
#include "ui/scroll_bar.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/sprite.h"
#include "ui/input.h"

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

struct Direction {
    float x, y;
};

Direction DirectionFrom(const ScrollBar& bar, float x, float y) {
    float dx = x - bar.x, dy = y - bar.y, length = std::hypot(dx, dy);
    // A point right on the middle has no direction; a fixed one avoids dividing by zero.
    return length > 0 ? Direction{dx / length, dy / length} : Direction{0, 1};
}

float Length(const ScrollBar& bar) { return bar.horizontal ? bar.width : bar.height; }
float Thickness(const ScrollBar& bar) { return bar.horizontal ? bar.height : bar.width; }
float Start(const ScrollBar& bar) { return bar.horizontal ? bar.x : bar.y; }
float ThumbCentre(const ScrollBar& bar) { return bar.horizontal ? bar.thumbX : bar.thumbY; }
bool IsSlider(const ScrollBar& bar) { return bar.horizontal && bar.HorizontalSprites && bar.knob; }

// The part of the ring that the thumb covers.
void GetArcThumb(const ScrollBar& bar, float& start, float& sweep) {
    bool full = bar.thumbRatio >= 1;
    sweep = full ? bar.height : bar.thumbRatio * bar.height;
    // At offset 0 the thumb lies at the high end of the ring, and it moves down to arcStart. With
    // arcStart 1, height 2 and a ratio of 0.25, it covers 2.5 to 3 at first and 1 to 1.5 at the
    // end.
    start = bar.height + (full ? bar.arcStart : bar.thumbX) - sweep;
}

bool IsMouseOverArc(const ScrollBar& bar) {
    float dx = float(Input.mouse.x) - bar.x, dy = float(Input.mouse.y) - bar.y, radius = std::hypot(dx, dy);
    if (radius <= 0 || std::abs(radius - bar.arcRadius) > bar.width / 2) return false;
    float start, sweep;
    GetArcThumb(bar, start, sweep);
    // The angle grows against the clock, as on paper.
    float fromMiddle = std::remainder(std::atan2(-dy, dx) - (start + sweep / 2), 2 * Pi);
    // The remainder lies within half a turn, so a thumb across the jump of atan2 still works: 3.1
    // and -3.1 are about 0.08 apart, not 6.2.
    return std::abs(fromMiddle) < sweep / 2;
}

// A rectangle that runs along the bar, across its whole thickness or a part of it.
struct Strip {
    float x0, y0, x1, y1;
};
Strip MakeStrip(const ScrollBar& bar, float from, float to, float across = 1) {
    // Centred across the bar: a thickness of 15 and a share of 0.2 give a strip 3 wide that starts
    // 6 in.
    float thickness = Thickness(bar), near = (bar.horizontal ? bar.y : bar.x) + thickness * (1 - across) / 2;
    float far = near + thickness * across;
    return bar.horizontal ? Strip{from, near, to, far} : Strip{near, from, far, to};
}

// Natural size along the bar of a sprite that was drawn for a vertical one, unless it is a horizontal bar's own.
float CapLength(const ScrollBar& bar, const AtlasSprite* sprite) {
    return float(bar.horizontal && bar.HorizontalSprites ? GetSpriteWidth(sprite) : GetSpriteHeight(sprite));
}

// The sprite keeps its own thickness and lies on the bar's centre line.
void DrawPiece(const ScrollBar& bar, const AtlasSprite* sprite, float from, float to) {
    if (!sprite || to <= from) return;
    float length = to - from;
    if (!bar.horizontal) {
        float width = float(GetSpriteWidth(sprite));
        DrawSpriteStretched(sprite, bar.x + (bar.width - width) / 2, from, width, length);
    } else if (bar.HorizontalSprites) {
        float height = float(GetSpriteHeight(sprite));
        DrawSpriteStretched(sprite, from, bar.y + (bar.height - height) / 2, length, height);
    } else {
        float width = float(GetSpriteWidth(sprite));
        // The box is that of the upright sprite, with its centre on the middle of the piece, so
        // that the quarter turn makes its length run along the bar.
        DrawSpriteSizedRotated(sprite, (from + to - width) / 2, bar.y + (bar.height - length) / 2, 0, width, length,
                               Pi / 2);
    }
}

void DrawPieces(const ScrollBar& bar, const AtlasSprite* start, const AtlasSprite* middle, const AtlasSprite* end,
                float from, float to) {
    float startLength = CapLength(bar, start), endLength = CapLength(bar, end);
    // Two ends of 10 don't fit into 15, so there the middle piece is stretched over the whole.
    if (to - from < startLength + endLength) return DrawPiece(bar, middle, from, to);
    DrawPiece(bar, start, from, from + startLength);
    DrawPiece(bar, middle, from + startLength, to - endLength);
    DrawPiece(bar, end, to - endLength, to);
}

void DrawSlider(const ScrollBar& bar) {
    float caps = CapLength(bar, bar.thumbStart) + CapLength(bar, bar.thumbEnd);
    // Here the thumb's sprites paint the filled part up to the knob. When that is too short for
    // both ends, the first one alone is drawn at its natural size.
    if (bar.thumbX - bar.x < caps) {
        DrawPiece(bar, bar.thumbStart, bar.x, bar.x + CapLength(bar, bar.thumbStart));
    } else {
        DrawPieces(bar, bar.thumbStart, bar.thumbMiddle, bar.thumbEnd, bar.x, bar.thumbX);
    }
    float width = float(GetSpriteWidth(bar.knob)), height = float(GetSpriteHeight(bar.knob));
    DrawSpriteStretched(bar.knob, bar.thumbX, bar.y + (bar.height - height) / 2, width, height);
}

void DrawArrow(const ScrollBar& bar, bool atStart, const Color& stateColor) {
    float thickness = Thickness(bar), outwards = atStart ? -1 : 1;
    // Arrows stand outside the bar, with the tip one thickness beyond its end. On a vertical bar
    // 15 thick that starts at 100, the upper one runs from 85 to 97.
    float tip = (atStart ? Start(bar) : Start(bar) + Length(bar)) + outwards * thickness;
    float length = thickness * (bar.horizontal ? 0.45f : 0.8f), base = thickness * (bar.horizontal ? 0.8f : 0.45f);
    Strip box = MakeStrip(bar, std::min(tip, tip - outwards * length), std::max(tip, tip - outwards * length), 0.8f);
    bool hovered =
        bar.horizontal && bar.ArrowHover && IsMouseOverRect(box.x0, box.y0, box.x1 - box.x0, box.y1 - box.y0);
    float middle = (bar.horizontal ? bar.y : bar.x) + thickness / 2;
    const Color& color = hovered ? bar.highlightColor : stateColor;
    if (bar.horizontal) {
        BatchArrowHead(tip, middle, outwards, 0, length, base, 4 * UIScale.x, color, color);
    } else {
        BatchArrowHead(middle, tip, 0, outwards, length, base, 4 * UIScale.x, color, color);
    }
}

void DrawGroove(const ScrollBar& bar, const Color& color) {
    Strip groove = MakeStrip(bar, Start(bar), Start(bar) + Length(bar), 0.2f);
    float edge = 2 * (bar.horizontal ? UIScale.y : UIScale.x);
    BatchRectOutline(groove.x0, groove.y0, groove.x1, groove.y1, color, edge);
    BatchGlowFrame(groove.x0, groove.y0, groove.x1, groove.y1, edge, color);
}

// Brightest around its middle.
void DrawThinThumb(const ScrollBar& bar, float from, float to) {
    const Color& middle = bar.useGrooveColor ? bar.grooveColor : bar.highlightColor;
    // The solid middle is an eighth of the thumb: a length of 160 gives 70 of gradient, 20 solid
    // and 70 again.
    float centre = (from + to) / 2, half = (to - from) / 16;
    auto shade = [&](float start, float end, const Color& first, const Color& last) {
        Strip strip = MakeStrip(bar, start, end);
        auto batch = bar.horizontal ? BatchGradientRectHorizontal : BatchGradientRectVertical;
        batch(strip.x0, strip.y0, strip.x1, strip.y1, first, last, 0);
    };
    shade(from, centre - half, bar.normalColor, middle);
    shade(centre - half, centre + half, middle, middle);
    shade(centre + half, to, middle, bar.normalColor);
}

void DrawPlainBar(const ScrollBar& bar, float from, float to, bool active) {
    const Color& color = active ? bar.highlightColor : bar.normalColor;
    if (bar.arrows) {
        DrawArrow(bar, true, color);
        DrawArrow(bar, false, color);
    }
    if (bar.CentreGroove) DrawGroove(bar, color);
    if (!bar.FilledThumb) return DrawThinThumb(bar, from, to);
    Strip thumb = MakeStrip(bar, from, to);
    BatchFilledRect(thumb.x0, thumb.y0, thumb.x1, thumb.y1, active ? bar.normalColor : bar.fillColor);
    BatchRectOutline(thumb.x0, thumb.y0, thumb.x1, thumb.y1, color, 2 * UIScale.x);
}

void DrawArc(const ScrollBar& bar, bool active) {
    float start, sweep;
    // Mirroring the angles swaps the ends: 1 to 1.5 becomes -1.5 to -1, so the band is drawn from
    // -(start + sweep).
    GetArcThumb(bar, start, sweep);
    // On the screen angles grow with the clock.
    BatchArcBand(bar.x, bar.y, bar.arcRadius - bar.width / 2, bar.arcRadius + bar.width / 2, -(start + sweep), sweep,
                 bar.normalColor, active ? bar.highlightColor : bar.normalColor, 2 * UIScale.x, active);
}

}  // namespace

void InitScrollBar(ScrollBar& bar) {
    bar = ScrollBar();
    bar.width = UIScale.x;
    bar.height = UIScale.y;
}

// With scaled set, the rectangle is multiplied by UIScale. The thumb goes to the bar's corner, a
// drag ends and the colours return to the defaults, so an owner sets its own colours afterwards.
void SetScrollBarRect(ScrollBar& bar, float x, float y, float width, float height, bool scaled) {
    float scaleX = scaled ? UIScale.x : 1, scaleY = scaled ? UIScale.y : 1;
    bar.x = bar.thumbX = x * scaleX;
    bar.y = bar.thumbY = y * scaleY;
    bar.width = width * scaleX;
    bar.height = height * scaleY;
    const ScrollBar usual;
    bar.highlightColor = usual.highlightColor;
    bar.normalColor = usual.normalColor;
    bar.grooveColor = usual.grooveColor;
    bar.dragging = false;
}

// UpdateScrollBar later replaces only the content size, so the page size set here stays. Until
// then both are equal and nothing can be scrolled.
void SetScrollBarSizes(ScrollBar& bar, float size) { bar.pageSize = bar.contentSize = size; }

void StartScrollBarDrag(ScrollBar& bar) { bar.dragging = true; }

void EndScrollBarDrag(ScrollBar& bar) { bar.dragging = false; }

void SetScrollBarDragOrigin(ScrollBar& bar) {
    bar.dragOriginX = float(Input.mouse.x);
    bar.dragOriginY = float(Input.mouse.y);
}

// Without a new origin, the next GetScrollBarDrag would also count the way the mouse went before
// the press.
void BeginScrollBarDrag(ScrollBar& bar) {
    StartScrollBarDrag(bar);
    SetScrollBarDragOrigin(bar);
}

// Positive towards the start of a straight bar, so the owner subtracts it from its offset. For a
// ring it is an angle in radians, negative when the mouse moves down, and not a distance in the
// content.
float GetScrollBarDrag(const ScrollBar& bar) {
    if (!bar.dragging) return 0;
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    if (bar.arc) {
        if (x == bar.dragOriginX && y == bar.dragOriginY) return 0;
        Direction from = DirectionFrom(bar, bar.dragOriginX, bar.dragOriginY), to = DirectionFrom(bar, x, y);
        // Rounding can push the product past 1, where acos gives no number.
        float angle = std::acos(std::clamp(from.x * to.x + from.y * to.y, -1.f, 1.f));
        return to.y > from.y ? -angle : angle;
    }
    float moved = bar.horizontal ? bar.dragOriginX - x : bar.dragOriginY - y;
    // The content moves further than the thumb: with a ratio of 0.25 and a UnitScale of 1, 10 down
    // gives -40.
    return bar.thumbRatio > 0 ? moved / (bar.thumbRatio * bar.UnitScale) : 0;
}

void ClampScrollOffset(const ScrollBar& bar, float& offset) {
    // A content of 1000 on a page of 400 can scroll to 600. One shorter than the page makes the
    // limit negative, and the outer max turns that into 0.
    offset = std::max(std::min(offset, bar.contentSize - bar.pageSize), 0.f);
}

void UpdateScrollBar(ScrollBar& bar, float shift, float content, float offset) {
    bar.contentSize = content;
    // Goes above 1 when the content is shorter than the page; drawing and hit tests take that as
    // full.
    bar.thumbRatio = content > 0 ? bar.pageSize / content : 1;
    if (bar.arc) {
        bar.thumbX = content > 0 ? shift + bar.arcStart - offset * bar.height / content : bar.arcStart;
        return;
    }
    // The thumb's centre stands where the middle of the page lies in the content. Length 400, page
    // 400, content 1000 and offset 300 give 200. The last offset, 600, gives 320, and half a thumb
    // of 80 then reaches the end at 400.
    float centre = Length(bar) * (content > 0 ? (bar.pageSize / 2 + offset) / content : 0.5f);
    bar.thumbX = bar.x + shift + (bar.horizontal ? centre : 0);
    bar.thumbY = bar.y + (bar.horizontal ? 0 : centre);
}

bool IsMouseOverScrollBar(const ScrollBar& bar, float bandBefore, float bandAfter) {
    if (bar.thumbRatio >= 1 && !bar.DrawWhenFull) return false;
    if (bar.arc) return IsMouseOverArc(bar);
    float along = float(bar.horizontal ? Input.mouse.x : Input.mouse.y);
    // Measured from the thumb, so that the shift of a vertical bar counts. With a thickness of 15,
    // bands of 0 and 0.5 accept 0 to 22.5.
    float across = float(bar.horizontal ? Input.mouse.y : Input.mouse.x) - (bar.horizontal ? bar.thumbY : bar.thumbX);
    if (across < -Thickness(bar) * bandBefore || across > Thickness(bar) * (bandAfter + 1)) return false;
    float fromCentre = along - ThumbCentre(bar);
    if (IsSlider(bar)) {
        float knob = float(GetSpriteWidth(bar.knob));
        // Takes in the knob and half its width on both sides, as its left edge is at thumbX.
        return fromCentre >= -knob * 0.5f && fromCentre <= knob * 1.5f;
    }
    return std::abs(fromCentre) <= bar.thumbRatio * Length(bar) / 2;
}

void DrawScrollBar(const ScrollBar& bar) {
    bool full = bar.thumbRatio >= 1, active = bar.dragging || IsMouseOverScrollBar(bar, 0, 0);
    if (full && !bar.DrawWhenFull) return;
    if (bar.arc) return DrawArc(bar, active);

    float start = Start(bar), end = start + Length(bar);
    float half = bar.thumbRatio * Length(bar) / 2;
    float from = full ? start : ThumbCentre(bar) - half, to = full ? end : ThumbCentre(bar) + half;
    // The track comes first because it lies under the thumb. A bar without a middle thumb sprite
    // gets plain shapes on top of it.
    if (bar.trackMiddle) DrawPieces(bar, bar.trackStart, bar.trackMiddle, bar.trackEnd, start, end);
    if (!bar.thumbMiddle) return DrawPlainBar(bar, from, to, active);
    if (IsSlider(bar)) return DrawSlider(bar);
    DrawPieces(bar, bar.thumbStart, bar.thumbMiddle, bar.thumbEnd, from, to);
}
