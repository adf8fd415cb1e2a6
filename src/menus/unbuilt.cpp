#include "core/unbuilt.h"

#include "menus/main_menu.h"
#include "menus/tutorial.h"

void RunMainMenu() { UNBUILT(); }
void OnDataLayersChanged(bool) { UNBUILT(); }
bool IsTutorialRunning() {
    UNBUILT();
    return false;
}
