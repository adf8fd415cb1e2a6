#pragma once

struct InputRecord;
struct ScreenPoint;

// How the player moves the camera in a game.

void ResetViewInput();
void MoveView(bool newFrame, bool keysAreFree);  // once in each pass of the game loop
void ZoomByWheel(int steps);
// Ends the inertia of the wheel: the view met a limit, or somebody else moves the camera.
void ResetScrollInput();
// The zoom at which a run of the wheel will come to rest.
float ProjectInertialZoom(float zoom, float velocity);

float GetScrollSpeedFactor();  // near the poles of the globe the map scrolls faster
bool IsAtScreenEdge(const ScreenPoint& point);
bool IsEdgeScrollSuppressed();

// The player drags the map, or a box around units.
struct MouseDrags {
    bool map = false;
    bool box = false;
};
extern MouseDrags Drags;
bool OpenMissedBox(const InputRecord& release);            // one that was drawn between two frames
bool GetSelectionBox(ScreenPoint& from, ScreenPoint& to);  // its corners; false when it isn't open
