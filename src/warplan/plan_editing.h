#pragma once

// The plan that the player has open, as the game screen meets it.
bool IsPlanOpen();
void EndPlanEdit(bool commit);
// True when its map takes the movement in place of the game's. Pixels by which the map is to move.
bool ForwardScrollToPlan(float dx, float dy);
bool ForwardZoomToPlan(float factor);
