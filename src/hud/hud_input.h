#pragma once

struct InputRecord;

// Each tells whether the HUD took the event; the game loop uses the others for the map.
bool HandleHudMouseEvent(const InputRecord* event);  // presses and releases; null counts as neither
bool RouteWheelToLogs(int delta);                    // the journal and the chat; asked before the next one
bool HandleHudMouseWheel(int delta);
// Asked first, for keys and the mouse alike: an open chat takes every key, the slide show and a name that is being
// typed take everything.
bool HandleHudKey(const InputRecord& event);

// Whether the mouse is over a panel, so that a click is none on the map.
bool IsMouseOverHud();
bool IsMouseOverSpeedDial();
bool IsGroupListUnderMouse();  // it lies over the map, which takes the right clicks on it

void TogglePause();  // the pause key

// What a step of the wheel is multiplied by in each list: the section "Scroller" of "AdditionalElements.txt".
struct WheelFactors {
    float TechTree = 1;
    float ResearchQueue = 1;
    float AvailableUnits = 1;
    float ConstructionUnits = 1;
    float ConstructionQueue = 1;
    float DestroyedCities = 1;
};
inline WheelFactors HudWheelFactors;
