#include "core/unbuilt.h"

#include "menus/campaign.h"
#include "menus/main_menu.h"
#include "menus/opening_view.h"
#include "menus/save_games.h"
#include "menus/tutorial.h"

void RunMainMenu() {
    UNBUILT();
    RunOpeningView();
}

void OnDataLayersChanged(bool) { UNBUILT(); }
bool IsTutorialRunning() {
    UNBUILT();
    return false;
}

void RaiseTutorialEvent(const char*, int) {}
void AdvanceTutorial() {}
void ShowTutorialBlockedMessage() {}

void UpdateLatestScenario(const char*, int) { UNBUILT(); }
std::string NextScenarioPath;
int NextScenarioSide = -1;

void TickTutorial(int) {}
void AutoSave(bool) { UNBUILT(); }
void QuickSave(bool) { UNBUILT(); }
bool SaveGameWithDialog(bool) {
    UNBUILT();
    return false;
}
void AdvanceSlideProgress() {}
void DrawChartGridPattern() { UNBUILT(); }
