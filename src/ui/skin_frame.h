#pragma once

#include <optional>

#include "core/color.h"
#include "graph/picture_pairs.h"

// Frames and bars from the skin's elements, in pixels. A set is named by the number of its first element; nine-slice
// sets run from the upper left to the lower right corner. Most of them tell whether the mouse is over what they drew.

// x, y, width and height are the inner rectangle; the border lies around it. An inset of 1 draws the border inside.
bool DrawNineSliceFrame(int firstElement, float x, float y, float z, float width, float height, float inset = 0,
                        const Color& color = {});
bool DrawNineSliceFrameFlat(int firstElement, float x, float y, float width, float height, float inset = 0,
                            const Color& color = {});
bool DrawWindowFrame(float x, float y, float width, float height, float inset = 0, const Color& color = {});
bool DrawHeaderWindowFrame(float x, float y, float width, float height, float inset = 0, const Color& color = {});
bool DrawInsetFrame(float x, float y, float width, float height, float inset = 0, const Color& color = {});
bool DrawAccentFrame(float x, float y, float width, float height, float inset = 0);
// The same, queued into the sprite batch.
bool DrawCityNameFrame(float x, float y, float z, float width, float height, float inset = 0);
// The border pieces are squeezed into a border of this thickness inside the rectangle. Queued.
void BatchBorderFrame(int firstElement, float x, float y, float z, float width, float height, float border,
                      const Color& color = {});

// Many such frames of one set, each over one of another set.
class BorderFramePairs {
  public:
    BorderFramePairs(int lowerFirstElement, int upperFirstElement);
    void Add(float x, float y, float width, float height, float border, const Color& lower, const Color& upper);

  private:
    int lower, upper;
    std::optional<PicturePairs> pairs;  // while the skin has the pieces of each set side by side
};

// A left cap, a stretched middle and a right cap.
bool DrawThreeSlice(int firstElement, float x, float y, float width, float heightFactor = 1);
bool BatchThreeSlice(int firstElement, float x, float y, float width);
bool BatchThreeSliceScaled(int firstElement, float x, float y, float z, float width, float factor);
bool BatchThreeSliceScaledTinted(int firstElement, float x, float y, float z, float width, float factor,
                                 const Color& color);
// With a middle piece between two stretched ones; twice the half width wide.
bool DrawFiveSliceBar(int firstElement, float x, float y, float halfWidth);
void DrawTitleBar(float x, float y, float middleWidth, float height);
void DrawTitleBarFitted(float x, float y, float width, float height);

// A window frame around a numbered text; gives the text's height.
int DrawUIStringBox(int stringNumber, float x, float y, int fontSize);
