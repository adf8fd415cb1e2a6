#pragma once

struct Unit;

// The units that the player puts onto the map, as they follow the mouse.

void PlaceUnitsAtCursor();      // those that the HUD holds
int GetPlacementCursorShape();  // what a click would do with them; -1: put them down
void UpdatePlacementGhost();    // while the map is drawn: it follows the mouse
// True once for each unit that the player has put down; others come out of the reserve by themselves.
bool WasPlacedByHand(const Unit& unit);
