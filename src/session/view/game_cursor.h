#pragma once

struct Unit;

// Chooses the cursor and its texts by what a click would do.
void ChooseCursor();
// The same, draws it with all overlays, and shows the frame.
void DrawCursorAndFrameEnd(bool pointerOnHud);
// Why the selected unit can't attack the one under the mouse.
void UpdateTargetHintText(const Unit& hovered);
