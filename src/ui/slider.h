#pragma once

#include "ui/box.h"
#include "ui/scroll_bar.h"

// A knob on a track from the left value to the right one, as wide as the place. While its bar is dragged the value
// follows the mouse; it keeps to its range and, if that is above 0, to the step. True when it was dragged to another.
bool DrawSlider(ScrollBar& bar, const Box& place, float& value, float left, float right, float step = 0);
