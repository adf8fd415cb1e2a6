#pragma once

struct InputRecord;

// Clicks and the wheel on the game screen. `pointerOnHud` is set when the HUD takes the event.
void HandleGameMouseEvent(const InputRecord& event, bool& pointerOnHud);
void EndWheelRun();       // its next turn is for what lies under the mouse then
void SelectUnitsInBox();  // that was just let go
