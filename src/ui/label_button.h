#pragma once

#include "core/color.h"

// Buttons without a record: a numbered text on a bar of the skin. `out` becomes the text's number while the mouse is
// over the button, and stays as it is otherwise.

void DrawLabelButton(float x, float y, float width, int stringNumber, int idleSet, int hoverSet, int& out, int size = 4,
                     float scale = 1);
void DrawMenuButton(float x, float y, float width, int stringNumber, bool emphasised, int& out, int size = 4);
void DrawLabelButtonScaled(float x, float y, float width, float scale, int stringNumber, int& out, int size = 4);
// In the current text colours.
void DrawLabelButtonPlain(float x, float y, float width, int stringNumber, int idleSet, int hoverSet, int& out,
                          int size = 4, float scale = 1);
void DrawColouredTextButton(float x, float y, float width, float height, int stringNumber, int size,
                            const Color& idleColor, const Color& hoverColor, int& out);
void DrawSmallLabelButton(float x, float y, int stringNumber, int& out);
