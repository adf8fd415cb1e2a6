#pragma once

struct Unit;
struct UnitType;

// The units that the player puts onto the map, as they follow the mouse.

void PlaceUnitsAtCursor();       // those that the HUD holds
void EndPlacementOfLostUnits();  // research or a treaty may have taken them out of the reserve
int GetPlacementCursorShape();   // what a click would do with them; -1: put them down
void UpdatePlacementGhost();     // while the map is drawn: it follows the mouse

// Whether the player has put a new unit down, or the reserve has deployed it; answered once for each.
enum class Arrival { Unknown, PlacedByHand, LeftReserveByItself };
void NoteComingUnit(const UnitType& type, bool byHand);
Arrival FindOutArrival(const Unit& unit);
