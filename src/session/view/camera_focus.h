#pragma once

struct GlobePoint;
struct Unit;

// The camera flies there. Without `force` it stays when the place is near the middle of the screen already.
void FocusViewOnLocation(const GlobePoint& place, bool force);
void FocusViewOnUnit(const Unit& unit, bool force);  // where the local player believes it to be
void FocusViewOnPoint(float mapX, float mapY);

// The unit alone is selected, and shown when asked for.
void SelectUnitAndShow(Unit& unit, bool refill, bool bringIntoView);

// Over the unit, or at the HUD's place for it.
void ShowUnitResponse(const Unit& unit, int icon, bool atUnit);
