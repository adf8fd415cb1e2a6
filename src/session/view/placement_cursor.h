#pragma once

// The units that the player puts onto the map, as they follow the mouse.

void PlaceUnitsAtCursor();      // those that the HUD holds
int GetPlacementCursorShape();  // what a click would do with them; -1: put them down
void UpdatePlacementGhost();    // while the map is drawn: it follows the mouse
