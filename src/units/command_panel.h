#pragma once

struct CommandPanel;
struct Unit;

// The buttons of the selected unit, or of the whole selection.
void FillCommandPanel(Unit& unit, CommandPanel& panel);
void ResetCommandPanel(CommandPanel& panel);
void PressStateDownButton();
void PressStateUpButton();
