#pragma once

#include <string_view>

#include "core/color.h"
#include "graph/color.h"

// Words beside the mouse, over all that is drawn so far. They are wrapped at the width.
struct TooltipWords {
    std::string_view text;
    float width = 0;
    int size = 2;
    Color color = PaletteText;
    std::string_view heading = {};
};
void DrawTooltip(const TooltipWords& words);
