#include "core/unbuilt.h"

#include "menus/main_menu.h"

void RunMainMenu() { UNBUILT(); }
void OnDataLayersChanged(bool) { UNBUILT(); }
