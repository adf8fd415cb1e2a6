#pragma once

#include "ui/box.h"
#include "ui/scroll_bar.h"

// A list that moves under the wheel and the mouse.
struct ScrolledList {
    ScrollBar bar;
    float offset = 0;
    bool hovered = false;
    bool measured = false;  // until then an offset from outside stands

    // Before and after the content is drawn, moved up by the offset. The bar lies in the track.
    void Begin(const Box& track);
    void End(float contentHeight);
    void DrawBar() const;  // unless everything is in view
    void Scroll(float distance);
    bool GrabBar();  // the left button went down; true when that was on the bar
};

void SetListBarLook(ScrollBar& bar);  // that all lists share
