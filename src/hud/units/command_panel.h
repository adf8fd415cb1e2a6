#pragma once

struct HudPanelToggles;
struct Unit;

// The buttons of the selected unit, or of the whole selection.
void FillCommandPanel(Unit& unit, HudPanelToggles& panel);
void ResetCommandPanel(HudPanelToggles& panel);
void PressStateDownButton();
void PressStateUpButton();

void StopSelectedUnits();
