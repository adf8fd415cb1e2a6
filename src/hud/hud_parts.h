#pragma once

#include <optional>

#include "hud/game_hud.h"

// The parts of the HUD, as its frame and its input call them. Those that draw note in the HUD's record what the mouse
// is over; those that handle a click act on these notes and tell whether they took it.

struct InputRecord;

struct MouseButtons {
    bool press = false;  // of the left button
    bool click = false;  // its release
    bool doubleClick = false;
    bool rightClick = false;
};

// ---- The map under the mouse ----
Unit* FindHoveredUnit();
Unit* FindHoveredMissile();
Unit* FindHoveredCityMarker();
Unit* ChooseHoverTarget(GameHud& hud, bool pointerOverHud);  // stays for a few frames after the mouse has left

// ---- The selected unit ----
float DrawSelectedUnitPanel(GameHud& hud, Unit& unit);  // gives how far down other things may reach
void HandleUnitPanelMouse(GameHud& hud, const MouseButtons& buttons);
void OpenUnitRename(GameHud& hud, const Unit& unit);
void DrawRenameBox(RenameBox& box, const Box& place);
void HandleRenameEvent(GameHud& hud, const InputRecord& event);
void CloseRenameBox();

// ---- Speed ----
void DrawSpeedDial(GameHud& hud);
float GetCountdownBottom();  // of the one that stands large at the top; 0 without one
// True with the mouse on a step or the centre. The snapshot is a replay's under the mouse, or -1.
bool HandleSpeedDialClick(bool click, int hoveredSnapshot);

// ---- Small buttons and signs ----
void DrawModeButtonBar(GameHud& hud);
void DrawJournalStrip(GameHud& hud);
void DrawLatestEventLine(const GameHud& hud);
void DrawNews(const GameHud& hud);
void DrawJournalOpenButton(GameHud& hud);
bool DrawRadiationIndicator(const GameHud& hud);  // true with the mouse over it
void DrawRadiationPulses(GameHud& hud);
void ActivateHoveredHudButton(GameHud& hud);
// The menus above two buttons of the bar. Each tells whether the mouse is on it or on the way there.
bool DrawOwnershipMenu(GameHud& hud, const Box& button);
bool DrawCoveragePopup(GameHud& hud, const Box& button);
void HandleOwnershipClick(int entry);
void HandleCoverageClick(int entry);
void DrawUnitFilterDialog(FilterDialogHover& hover);

// ---- Reserve, production and research ----
void DrawDeploymentBar(GameHud& hud, float bottomLimit);
void DrawStockpileStrip(const GameHud& hud);
void HandleReserveClick(GameHud& hud);
Unit* NewPlacementUnit(UnitType& type);
void DrawNewUnitPanel(GameHud& hud);
void DrawBudgetSlider(GameHud& hud);  // with the two queues under it
void HandleEconomyClick(GameHud& hud);
// From -1, all for science, to 1, all for production; nothing while the mouse isn't over the slider.
std::optional<float> GetBudgetSliderValueAtMouse(const GameHud& hud);
void ShareOutput(float value);  // as the slider stands there
float GetReserveColumnWidth();
int GetProductionEfficiencyPercent();                                           // of the local player
inline float GetScopeIconPart(bool missile) { return missile ? 0.58f : 0.7f; }  // of the round frame
constexpr float SliderStripWidth = 512;
bool DrawPanelBottomButton(float x, float y);  // closes a sliding panel; true with the mouse over it

// ---- Scores, objectives and the end ----
void DrawRightPanel(GameHud& hud);
void DrawBriefingPopup(GameHud& hud, bool outcome);
void DismissBriefing(GameHud& hud);
void DrawResultsScreen(GameHud& hud);
bool HandleResultsMouse(GameHud& hud, const MouseButtons& buttons);
void EvaluateGameEndAchievements(int player, bool victory);
