#pragma once

#include <atomic>

struct InputRecord;

// The game screen's own queue: while the world is busy, presses and keys wait here in their order.

// With `takeQueued` the oldest waiting record comes first, then new ones. Without it presses and keys are queued, and
// only moves and turns of the wheel are given. `suppress` and `selection` are the loop's marks of a running drag of the
// map and of the selection box: a release that ends one clears it.
InputRecord* PollGameInput(bool takeQueued, bool& suppress, bool& selection);
void PutBackGameInput(const InputRecord& record, bool first);  // it comes again, before the others or behind them
void ClearGameInputQueue();

// The map goes on moving when a drag ends, and slows down at the same rate whatever the frame rate.
void StartInertialDrag();
void EndInertialDrag();
void TrackInertialDrag();  // from the current mouse position on
void RecordMotionSample(int x, int y);
void ApplyInertialDrag(float& x, float& y);
// From movements of one frame at 60 a second.
void SetInertialVelocity(float dx, float dy);
void SetInertialVelocityX(float dx);
void SetInertialVelocityY(float dy);
bool WasDragReleasedRecently();
