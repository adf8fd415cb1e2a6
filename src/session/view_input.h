#pragma once

struct ScreenPoint;

// Forgets the wheel and pan input of this frame: the view met a limit, or somebody else moves the camera.
void ResetScrollInput();
// The zoom at which a run of the wheel will come to rest.
float ProjectInertialZoom(float zoom, float velocity);

float GetScrollSpeedFactor();  // near the poles of the globe the map scrolls faster
bool IsAtScreenEdge(const ScreenPoint& point);
bool IsEdgeScrollSuppressed();

// The player drags the map, or a box around units.
bool IsMapDragActive();
bool IsSelectionBoxActive();
bool GetSelectionBox(ScreenPoint& from, ScreenPoint& to);  // false without one
