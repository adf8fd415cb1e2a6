#pragma once

#include <functional>

struct InputRecord;

// Runs the loop of a screen or a dialog. In every frame `handle` gets all records that wait, or null when there is
// none, and ends the loop with false; then `draw` draws under the cursor and the overlays.
void RunModalLoop(const std::function<bool(const InputRecord* record)>& handle, const std::function<void()>& draw);
// From `draw`: this frame has neither cursor nor overlays.
void LeaveOutCursorOnce();
