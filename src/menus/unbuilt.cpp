#include "core/unbuilt.h"

#include "menus/campaign.h"
#include "menus/distribution.h"
#include "menus/main_menu.h"
#include "menus/opening_view.h"
#include "menus/save_slots.h"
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

float ComputeDistributionCost(const DistributionLists&, int) {
    UNBUILT();
    return 0;
}
void ClearDistribution(GameParameters&) { UNBUILT(); }
void RestoreDistributionSnapshot(GameParameters&) { UNBUILT(); }
void UpdateLatestScenario(const char*, int) { UNBUILT(); }
std::string NextScenarioPath;
int NextScenarioSide = -1;

void TickTutorial(int) {}
void AutoSave(bool) { UNBUILT(); }
