#pragma once

#include "core/geometry/globe.h"

struct MapStruct;
struct Unit;
struct WorldState;

// Close to the ground a model is far longer than the way to its neighbour. Those that would hide each other, a town or
// its name stand aside, as they do on any map, while the game reckons with their true places. What they fire leaves
// them where they are shown, and what hits them hits them there.

// Once in a UI tick they come a little nearer to where they have room; PlaceOnScreen puts them there.
void MakeElbowRoom(const WorldState& world, const MapStruct& map);
// Where the place of a unit, or one on its way or beside it, is shown.
GlobePoint GetShownPlace(const Unit& unit, const GlobePoint& place);
GlobePoint GetShownPlaceOfHit(const GlobePoint& place);
