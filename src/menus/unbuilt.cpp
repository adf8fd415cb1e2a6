#include "core/unbuilt.h"

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "graph/display.h"
#include "graph/music.h"
#include "menus/campaign.h"
#include "menus/distribution.h"
#include "menus/main_menu.h"
#include "menus/tutorial.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "ui/ui_clock.h"

// An empty screen until the player closes it or presses Escape.
void RunMainMenu() {
    UNBUILT();
    for (bool stays = true; stays;) {
        ActiveScreen = ScreenMainMenu;
        SetMouseCursor(CursorStandard);
        al_clear_to_color(al_map_rgb(10, 18, 24));
        UpdateMusic();
        const InputRecord* record = RunEventLoopStep();
        stays = !record || !record->IsKeyPress(ALLEGRO_KEY_ESCAPE);
        RefreshMousePosition();
        DrawCursorAndOverlays();
        PresentFrame();
    }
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
