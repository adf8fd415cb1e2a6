// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "hud/diplomacy_panel.h"
#include "hud/game_speed.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/info_panel.h"
#include "hud/panel_toggles.h"
#include "hud/research_tree.h"
#include "hud/selection.h"
#include "hud/unit_filter.h"
#include "players/offers.h"

bool IsMouseOverHud() {
    UNBUILT();
    return false;
}
Unit* GetSelectedUnit() {
    UNBUILT();
    return nullptr;
}
std::vector<Unit*> GetSelectedUnitList() {
    UNBUILT();
    return {};
}
void ForgetUnitInHud(const Unit&) { UNBUILT(); }
int GetDiplomacyPanelPlayer() {
    UNBUILT();
    return -1;
}
void ShowOfferAnswerInPanel(bool, bool) { UNBUILT(); }
int GetOfferRowLimit() {
    UNBUILT();
    return 6;
}
std::vector<OfferItem> CollectRelationOfferCandidates(int, int, const std::vector<OfferItem>&) {
    UNBUILT();
    return {};
}
std::vector<OfferItem> CollectAllOfferCandidates(int, int, const std::vector<OfferItem>&) {
    UNBUILT();
    return {};
}
bool LeaveGameRequested = false;
void ResetHud() { TheSpeedDial = std::make_unique<SpeedDial>(); }
SpeedDial& GetHudSpeedDial() {
    if (!TheSpeedDial) ResetHud();
    return *TheSpeedDial;
}
HudPanelToggles& GetHudPanelToggles() {
    UNBUILT();
    static HudPanelToggles strip;
    return strip;
}
const std::vector<Unit*>& GetPlacementUnitList() {
    UNBUILT();
    static std::vector<Unit*> none;
    return none;
}
bool PassesUnitFilter(const Unit&) {
    UNBUILT();
    return true;
}
void DestroyHud() { UNBUILT(); }
bool HudExists() {
    UNBUILT();
    return {};
}
void HudDisplayResized(int, int) { UNBUILT(); }
void DrawHud(bool) { UNBUILT(); }
void AddRadiationPulse() { UNBUILT(); }
void OpenLeftPanel() { UNBUILT(); }
void OpenRightPanel() { UNBUILT(); }
void OpenBottomPanel() { UNBUILT(); }
void OpenResearchPanelOn(Technology*) { UNBUILT(); }
void CloseLeftPanel() { UNBUILT(); }
void CloseRightPanel() { UNBUILT(); }
void CloseBottomPanel() { UNBUILT(); }
void CloseAllSidePanels() { UNBUILT(); }
void ToggleLeftPanel() { UNBUILT(); }
void ToggleRightPanel() { UNBUILT(); }
void ToggleBottomPanel() { UNBUILT(); }
bool IsLeftPanelOpen() {
    UNBUILT();
    return {};
}
bool IsRightPanelOpen() {
    UNBUILT();
    return {};
}
bool IsBottomPanelOpen() {
    UNBUILT();
    return {};
}
bool IsSidePanelOpen() {
    UNBUILT();
    return {};
}
bool IsLeftOrRightPanelShown() {
    UNBUILT();
    return {};
}
bool IsAnySidePanelShown() {
    UNBUILT();
    return {};
}
float GetDiplomacyPanelTop() {
    UNBUILT();
    return {};
}
Unit* GetPlacementUnit() {
    UNBUILT();
    return {};
}
UnitType* GetPlacementType() {
    UNBUILT();
    return {};
}
void StartPlacementGhost(UnitType*) { UNBUILT(); }
void EndPlacement(bool, bool) { UNBUILT(); }
Unit* GetHoveredHudUnit() {
    UNBUILT();
    return {};
}
Unit* GetLiveHoveredHudUnit() {
    UNBUILT();
    return {};
}
Unit* GetHighlightedUnit() {
    UNBUILT();
    return {};
}
bool IsInfoPanelBusy() {
    UNBUILT();
    return {};
}
void SetHoveredSelectionGroup(int) { UNBUILT(); }
bool IsRenameBoxOpen() {
    UNBUILT();
    return {};
}
int OpenGroupRename(int) {
    UNBUILT();
    return {};
}
bool CloseRenameBoxIfOpen() {
    UNBUILT();
    return {};
}
void CloseRenameForGroup(int) { UNBUILT(); }
bool HandleHudMouseEvent(const InputRecord*) {
    UNBUILT();
    return {};
}
bool RouteWheelToLogs(int) {
    UNBUILT();
    return {};
}
bool HandleHudMouseWheel(int) {
    UNBUILT();
    return {};
}
bool HandleHudKey(const InputRecord&) {
    UNBUILT();
    return {};
}
bool IsMouseOverSpeedDial() {
    UNBUILT();
    return {};
}
bool IsDiplomacyPanelUnderMouse() {
    UNBUILT();
    return {};
}
void TogglePause() { UNBUILT(); }
bool CloseAllHudPanels() {
    UNBUILT();
    return {};
}
void DrawUnitPanelToggles(HudPanelToggles&, float, float, float, bool) { UNBUILT(); }
void DrawUnitPanelToggleTooltip(const HudPanelToggles&, float, float, float) { UNBUILT(); }
bool HandleUnitPanelToggleClick(HudPanelToggles&, bool) {
    UNBUILT();
    return {};
}
void SetHudSelectedUnit(Unit*) { UNBUILT(); }
InfoPanelBuilder SetUpUnitInfoPanel(Unit*, int, float, float) {
    UNBUILT();
    return {};
}
float BuildUnitInfoPanel(InfoPanelBuilder&) {
    UNBUILT();
    return {};
}
float BuildCityInfoPanel(InfoPanelBuilder&, bool) {
    UNBUILT();
    return {};
}
Technology* DrawResearchScreen(float, float, Technology*, int, bool&) {
    UNBUILT();
    return {};
}
Technology* DrawStackedResearchTrees(float, float&, float, int, const TechnologyShop*) {
    UNBUILT();
    return {};
}
