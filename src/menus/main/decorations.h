#pragma once

#include <vector>

#include "menus/screen_parts.h"

// What the main menu shows beside its buttons.

// A picture from "AdditionalElements.txt"; x and y are parts of the screen, from its centre.
struct MenuDecoration {
    LazyImage* image = nullptr;
    float x = 0, y = 0;
};
// Also sets how fast the wheel scrolls lists.
std::vector<MenuDecoration> ReadAdditionalElements();
void DrawMenuDecorations(const std::vector<MenuDecoration>& decorations);

void DrawPublisherLogos(int frameCount);  // the second one fades in
void DrawVersionText();
bool DrawLinkIcon();  // true under the mouse

Box GetAboutButtonRect();
Box GetPlayerPanelRect();
void DrawPlayerPanel();
void ForgetPlayerAvatar();  // it is made again when it is next drawn
