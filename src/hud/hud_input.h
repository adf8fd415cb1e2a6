#pragma once

// Whether the mouse is over a panel, so that a click is none on the map.
bool IsMouseOverHud();
