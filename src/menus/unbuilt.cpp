/*
 * Gives entry points of the menus bodies that do little beyond calling UNBUILT(); RunMainMenu goes
 * on to the opening view, and SaveGameWithDialog answers false.
 */
#include "core/unbuilt.h"

#include "menus/campaign.h"
#include "menus/main_menu.h"
#include "menus/opening_view.h"
#include "menus/save_games.h"

void RunMainMenu() {
    UNBUILT();
    RunOpeningView();
}

void OnDataLayersChanged(bool) { UNBUILT(); }

void UpdateLatestScenario(const char*, int) { UNBUILT(); }
std::string NextScenarioPath;
int NextScenarioSide = -1;

void AutoSave(bool) { UNBUILT(); }
void QuickSave(bool) { UNBUILT(); }
bool SaveGameWithDialog(bool) {
    UNBUILT();
    return false;
}
void AdvanceSlideProgress() {}
void DrawChartGridPattern() { UNBUILT(); }
