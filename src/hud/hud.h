#pragma once

#include <vector>

// The head-up display of a running game, as the game loop and the renderer see it. Main thread only.
//
// It is drawn anew in every frame, and each control notes whether the mouse is over it; the next event acts on these
// notes (hud_input.h). What wasn't drawn in the last frame takes no click.

struct Box;
struct SpeedDial;
struct Technology;
struct Unit;
struct UnitType;

// ---- Life ----
void ResetHud();  // a fresh one
void DestroyHud();
bool HudExists();
void HudDisplayResized(int oldWidth, int oldHeight);

// ---- Drawing, after the world ----
// `pointerOverHud`: the mouse was over the HUD, or a unit is being placed; then nothing on the map is hovered.
void DrawHud(bool pointerOverHud);
Box GetRightPanelPlace();   // of the scores or objectives; empty while neither is shown
void AddRadiationPulse();   // around the radiation sign
void DrawNetworkOverlay();  // notices, silent peers and chat, over the game

// The player asked to leave the results screen or the last slide. The game loop ends and clears it.
extern bool LeaveGameRequested;

// ---- The sliding panels: research on the left, production on the right, diplomacy at the bottom ----
void OpenLeftPanel();
void OpenRightPanel();
void OpenDiplomacyPanel();
void OpenResearchPanelOn(Technology* technology);  // with the branch that it belongs to
void CloseLeftPanel();
void CloseRightPanel();
void CloseBottomPanel();
void CloseAllSidePanels();
void ToggleLeftPanel();
void ToggleRightPanel();
void ToggleBottomPanel();
// Open or opening.
bool IsLeftPanelOpen();
bool IsRightPanelOpen();
bool IsBottomPanelOpen();
bool IsSidePanelOpen();          // the left or the right one stands open
bool IsLeftOrRightPanelShown();  // also while it moves
bool IsAnySidePanelShown();      // of the three
float GetDiplomacyPanelTop();

// ---- Placing units from the reserve ----
// The ghost that follows the mouse, and those that are placed with it. None without a HUD.
Unit* GetPlacementUnit();
const std::vector<Unit*>& GetPlacementUnitList();
UnitType* GetPlacementType();  // of the reserve's slot under the mouse
void StartPlacementGhost(UnitType* type);
// With `destroy` the ghosts are freed, else they are the caller's.
void EndPlacement(bool destroy);

// ---- What the mouse is over ----
Unit* GetHoveredHudUnit();      // a unit, missile or city on the map
Unit* GetLiveHoveredHudUnit();  // the same, unless it has died since it was drawn
Unit* GetHighlightedUnit();     // whose nameplate opens into a panel
bool IsInfoPanelBusy();         // the panel of the selected unit has the mouse
// For the list of selection groups while it is drawn; -1 for none.
void SetHoveredSelectionGroup(int number);

// ---- Renaming units and groups ----
bool IsRenameBoxOpen();
int OpenGroupRename(int number);  // gives the number, 0 when the local player has no such group
bool CloseRenameBoxIfOpen();
void CloseRenameForGroup(int number);  // the group goes
