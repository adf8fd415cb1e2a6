#pragma once

#include <vector>

struct Unit;

// Markers of units that would overlap on the screen gather in framed groups, which live for one frame. Their units
// count as not drawn: only the group shows them, and sets HoveredMarkerUnit.

// The local player's living units whose rows lie inside the rectangle, for the selection box.
std::vector<Unit*> FindGroupedUnitsInBox(float left, float top, float right, float bottom);
