/*
 * Builds stretchable frames and bars from runs of neighbouring sprites in SkinSpriteTable, each
 * run named by the index of its first sprite. Nine-piece frames go through LayNineSlice, which
 * works out the places and leaves the drawing to a callback, so direct and queued frames share one
 * layout and one hit test. BatchBorderFrame lays its grid inside the rectangle instead, and
 * BorderFramePairs draws two such grids as whole pictures where the skin allows it. Bars keep the
 * width of their caps and stretch what lies between. The table has to be filled before anything
 * here draws.
 */
#include "ui/skin_frame.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "core/text/language.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "ui/hud_skin.h"
#include "ui/input.h"

namespace {

// Nine consecutive table entries, indexed by the enum below. It holds just a pointer into the
// table and owns no sprite.
struct NineSlice {
    explicit NineSlice(int first) : sprites(SkinSpriteTable + first) {}
    const AtlasSprite* operator[](int i) const { return sprites[i]; }
    float Width(int i) const { return float(GetSpriteWidth(sprites[i])); }
    float Height(int i) const { return float(GetSpriteHeight(sprites[i])); }

    AtlasSprite* const* sprites;
};

// Row by row, as the sets lie in the table, so a piece's number is row * 3 + column;
// BatchBorderFrame and JoinPieces count on that.
enum { TopLeft, Top, TopRight, Left, Centre, FrameRight, BottomLeft, FrameBottom, BottomRight };

// The right and bottom edges are left out, so the mouse is never in two areas that merely share an
// edge.
bool IsMouseIn(float left, float top, float right, float bottom) {
    float x = float(Input.mouse.x), y = float(Input.mouse.y);
    return x >= left && x < right && y >= top && y < bottom;
}

// Calls draw(sprite, x, y, width, height) for the nine pieces.
template <class Draw>
bool LayNineSlice(int first, float x, float y, float width, float height, float inset, Draw draw) {
    NineSlice set(first);
    // The inner rectangle shrinks by the border's share. With corners 20 wide, x = 100, width =
    // 200 and an inset of 1, it becomes x = 120 and width = 160, and the border then ends at 100
    // and 300, the edges asked for. An inset of 0 puts the border outside, from 80 to 320.
    if (inset > 0) {
        width -= std::round((set.Width(TopLeft) + set.Width(TopRight)) * inset);
        height -= std::round((set.Height(TopLeft) + set.Height(BottomLeft)) * inset);
        x += std::round(set.Width(TopLeft) * inset);
        y += std::round(set.Height(TopLeft) * inset);
    }
    // Rounded after the inset, so that the inner edges, where the pieces meet, fall on whole
    // pixels.
    x = std::round(x);
    y = std::round(y);
    width = std::round(width);
    height = std::round(height);
    float right = x + width, bottom = y + height;
    // Each border piece reaches outward from the inner rectangle by its own size, so pieces of
    // unequal thickness still meet at the inner edge.
    draw(set[TopLeft], x - set.Width(TopLeft), y - set.Height(TopLeft), set.Width(TopLeft), set.Height(TopLeft));
    draw(set[Top], x, y - set.Height(Top), width, set.Height(Top));
    draw(set[TopRight], right, y - set.Height(TopRight), set.Width(TopRight), set.Height(TopRight));
    draw(set[Left], x - set.Width(Left), y, set.Width(Left), height);
    draw(set[Centre], x, y, width, height);
    draw(set[FrameRight], right, y, set.Width(FrameRight), height);
    draw(set[BottomLeft], x - set.Width(BottomLeft), bottom, set.Width(BottomLeft), set.Height(BottomLeft));
    draw(set[FrameBottom], x, bottom, width, set.Height(FrameBottom));
    draw(set[BottomRight], right, bottom, set.Width(BottomRight), set.Height(BottomRight));
    // The border counts as part of the frame; the corner pieces give its thickness.
    return IsMouseIn(x - set.Width(TopLeft), y - set.Height(TopLeft), right + set.Width(TopRight),
                     bottom + set.Height(BottomLeft));
}

}  // namespace

bool DrawNineSliceFrame(int first, float x, float y, float z, float width, float height, float inset,
                        const Color& color) {
    return LayNineSlice(first, x, y, width, height, inset,
                        [&](const AtlasSprite* sprite, float pieceX, float pieceY, float w, float h) {
                            DrawSpriteQuadTinted(sprite, pieceX, pieceY, z, w, h, color);
                        });
}

bool DrawNineSliceFrameFlat(int first, float x, float y, float width, float height, float inset, const Color& color) {
    return DrawNineSliceFrame(first, x, y, 0, width, height, inset, color);
}

bool DrawWindowFrame(float x, float y, float width, float height, float inset, const Color& color) {
    return DrawNineSliceFrame(Main2_WindowTop_Left, x, y, 0, width, height, inset, color);
}

bool DrawHeaderWindowFrame(float x, float y, float width, float height, float inset, const Color& color) {
    return DrawNineSliceFrame(Main2_HeaderWindowTop_Left, x, y, 0, width, height, inset, color);
}

bool DrawInsetFrame(float x, float y, float width, float height, float inset, const Color& color) {
    return DrawNineSliceFrame(Blue_Win_Back_Top_Left, x, y, 0, width, height, inset, color);
}

bool DrawAccentFrame(float x, float y, float width, float height, float inset) {
    return DrawNineSliceFrame(Main2_SkewedWindow_Top_Left, x, y, 0, width, height, inset);
}

// Shares the layout of DrawNineSliceFrame but queues its pieces, untinted, so they come out with
// the batch.
bool DrawCityNameFrame(float x, float y, float z, float width, float height, float inset) {
    return LayNineSlice(City_Name_Frame_Top_Left, x, y, width, height, inset,
                        [&](const AtlasSprite* sprite, float pieceX, float pieceY, float w, float h) {
                            BatchSpriteQuad(sprite, pieceX, pieceY, z, w, h);
                        });
}

void BatchBorderFrame(int first, float x, float y, float z, float width, float height, float border,
                      const Color& color) {
    NineSlice set(first);
    x = std::round(x);
    y = std::round(y);
    // The middle takes what two borders leave, in whole pixels, while the border itself stays
    // unrounded: a width of 100 and a border of 2.3 give 100 - 5 = 95, and the three columns add
    // up to 99.6.
    float middleWidth = std::round(width - std::round(2 * border));
    float middleHeight = std::round(height - std::round(2 * border));
    const float widths[3] = {border, middleWidth, border}, heights[3] = {border, middleHeight, border};
    float top = y;
    for (int row = 0; row < 3; row++) {
        float left = x;
        for (int column = 0; column < 3; column++) {
            BatchSpriteQuadTinted(set[row * 3 + column], left, top, z, widths[column], heights[row], color);
            left += widths[column];
        }
        top += heights[row];
    }
}

// The nine pieces as one picture, where the skin has them side by side around a square.
static std::optional<AtlasSprite> JoinPieces(int first) {
    const NineSlice set(first);
    // These two are checked ahead of the loop because the measures below are read from them.
    if (!set[TopLeft] || !set[Centre]) return std::nullopt;
    AtlasSprite whole = *set[TopLeft];
    const float rim = whole.sourceWidth, middle = set[Centre]->sourceWidth;
    const float starts[3] = {0, rim, rim + middle}, sizes[3] = {rim, middle, rim};
    // With a rim of 16 and a middle of 32, the pieces must start 0, 16 and 48 from the first one
    // on both axes and share its image. A single missing or displaced piece means that there is no
    // joined picture.
    for (int i = 0; i < 9; i++)
        if (!set[i] || set[i]->image != whole.image || set[i]->sourceX != whole.sourceX + starts[i % 3] ||
            set[i]->sourceY != whole.sourceY + starts[i / 3] || set[i]->sourceWidth != sizes[i % 3] ||
            set[i]->sourceHeight != sizes[i / 3])
            return std::nullopt;
    whole.sourceWidth = whole.sourceHeight = 2 * rim + middle;
    return whole;
}

// Pairs are set up if both sets can be joined, lie in the same image and have rims of equal width;
// otherwise `pairs` stays empty and Add queues the pieces one by one. The choice is made once, so
// an object made before the skin's table changes keeps its old choice.
BorderFramePairs::BorderFramePairs(int lowerFirst, int upperFirst) : lower(lowerFirst), upper(upperFirst) {
    const std::optional<AtlasSprite> below = JoinPieces(lower), above = JoinPieces(upper);
    if (!below || !above || below->image != above->image) return;
    const float rim = Skin(upper)->sourceWidth;
    if (rim == Skin(lower)->sourceWidth) pairs.emplace(&*below, &*above, rim);
}

void BorderFramePairs::Add(float x, float y, float width, float height, float border, const Color& lowerColor,
                           const Color& upperColor) {
    if (pairs) {
        // Rounded as in BatchBorderFrame, so that a frame covers the same area on either path.
        const float middleWidth = std::round(width - std::round(2 * border)),
                    middleHeight = std::round(height - std::round(2 * border));
        return pairs->Add(std::round(x), std::round(y), 0, middleWidth + 2 * border, middleHeight + 2 * border,
                          lowerColor, upperColor, border);
    }
    // The lower frame is queued first, for the upper one to lie over it at the same z.
    BatchBorderFrame(lower, x, y, 0, width, height, border, lowerColor);
    BatchBorderFrame(upper, x, y, 0, width, height, border, upperColor);
}

// The caps keep their natural width at the interface's scale, and heightFactor changes the heights
// alone. Caps of 10 and 14 pixels leave 76 of a width of 100 to the middle. The width must be at
// least that of both caps, or the middle turns negative.
bool DrawThreeSlice(int first, float x, float y, float width, float heightFactor) {
    AtlasSprite* const* set = SkinSpriteTable + first;
    float widths[3], heights[3];
    for (int i = 0; i < 3; i++) {
        widths[i] = GetSpriteNaturalWidth(set[i]) * UIScale.x;
        heights[i] = GetSpriteNaturalHeight(set[i]) * UIScale.y * heightFactor;
    }
    widths[1] = width - widths[0] - widths[2];
    float left = x;
    for (int i = 0; i < 3; i++) {
        DrawSpriteStretched(set[i], left, y, widths[i], heights[i]);
        left += widths[i];
    }
    // The left cap's height stands for that of the whole bar.
    return IsMouseIn(x, y, x + width, y + heights[0]);
}

bool BatchThreeSlice(int first, float x, float y, float width) {
    return BatchThreeSliceScaled(first, x, y, 0, width, 1);
}

bool BatchThreeSliceScaled(int first, float x, float y, float z, float width, float factor) {
    return BatchThreeSliceScaledTinted(first, x, y, z, width, factor, PaletteWhite);
}

// The factor applies to the caps and the heights, while `width` is already the final length: at
// 0.5, caps of 20 pixels take 10 each and leave 80 of 100 to the middle.
bool BatchThreeSliceScaledTinted(int first, float x, float y, float z, float width, float factor, const Color& color) {
    AtlasSprite* const* set = SkinSpriteTable + first;
    float leftWidth = float(GetSpriteWidth(set[0])) * factor, rightWidth = float(GetSpriteWidth(set[2])) * factor;
    // The middle is measured unrounded: neighbours must meet.
    float caps = (GetSpriteNaturalWidth(set[0]) + GetSpriteNaturalWidth(set[2])) * UIScale.x * factor;
    float middleWidth = width - caps;
    BatchSpriteQuadTinted(set[0], x, y, z, leftWidth, float(GetSpriteHeight(set[0])) * factor, color);
    BatchSpriteQuadTinted(set[1], x + leftWidth, y, z, middleWidth, float(GetSpriteHeight(set[1])) * factor, color);
    BatchSpriteQuadTinted(set[2], x + leftWidth + middleWidth, y, z, rightWidth,
                          float(GetSpriteHeight(set[2])) * factor, color);
    // Adds up the widths as drawn. That can differ slightly from `width`, since the middle is
    // measured from the natural caps.
    return IsMouseIn(x, y, x + leftWidth + middleWidth + rightWidth, y + float(GetSpriteHeight(set[0])) * factor);
}

bool DrawFiveSliceBar(int first, float x, float y, float halfWidth) {
    AtlasSprite* const* set = SkinSpriteTable + first;
    x = std::round(x);
    y = std::round(y);
    float caps = float(GetSpriteWidth(set[0]) + GetSpriteWidth(set[2]) + GetSpriteWidth(set[4]));
    // The two stretched pieces share what the three fixed ones leave. With fixed widths of 10, 20
    // and 10 and a half width of 100, each gets 100 - 20 = 80, which makes 200 in all.
    float fill = std::round(halfWidth - caps * 0.5f);
    float left = x;
    for (int i = 0; i < 5; i++) {
        float width = i % 2 ? fill : float(GetSpriteWidth(set[i]));
        DrawSpriteQuad(set[i], left, y, 0, width, float(GetSpriteHeight(set[i])));
        left += width;
    }
    return IsMouseIn(x, y, x + 2 * halfWidth, y + float(GetSpriteHeight(set[0])));
}

// The caps come on top of middleWidth, and the height stretches all three pieces.
void DrawTitleBar(float x, float y, float middleWidth, float height) {
    float leftWidth = float(GetSpriteWidth(SkinSpriteTable[Blue_Back_Left]));
    float rightWidth = float(GetSpriteWidth(SkinSpriteTable[Blue_Back_Right]));
    DrawSpriteStretched(SkinSpriteTable[Blue_Back_Left], x, y, leftWidth, height);
    DrawSpriteStretched(SkinSpriteTable[Blue_Back_Mid], x + leftWidth, y, middleWidth, height);
    DrawSpriteStretched(SkinSpriteTable[Blue_Back_Right], x + leftWidth + middleWidth, y, rightWidth, height);
}

void DrawTitleBarFitted(float x, float y, float width, float height) {
    float caps =
        float(GetSpriteWidth(SkinSpriteTable[Blue_Back_Left]) + GetSpriteWidth(SkinSpriteTable[Blue_Back_Right]));
    // A whole width of 300 with caps of 20 leaves a middle of 260.
    DrawTitleBar(x, y, width - caps, height);
}

int DrawUIStringBox(int stringNumber, float x, float y, int fontSize) {
    const char* text = GetUIString(stringNumber);
    // A short text gets a box of its own width and 16 units to spare. At 768 units the box stops
    // growing and the text wraps, so the height has to be counted with this final width.
    float width = std::min(768 * UIScale.x, float(GetTextWidth(text, fontSize)) + 16 * UIScale.x);
    float height = float(CountWrappedTextHeight(width, text, fontSize));
    float frame = float(GetSpriteHeight(SkinSpriteTable[Blue_Win_Back_Top_Left]) +
                        GetSpriteHeight(SkinSpriteTable[Blue_Win_Back_Bottom_Left]));
    // Moves a box up that would pass the lower edge: on a screen 1080 high, a text of 100 and a
    // frame of 40 allow a y of 940 at most.
    y = std::min(y, float(DisplaySize.height) - height - frame);
    DrawWindowFrame(x, y, width, height);
    SetDrawColor(PaletteText);
    return QueueWrappedText(x, y, text, width, fontSize);
}
