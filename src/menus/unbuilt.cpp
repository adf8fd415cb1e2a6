#include "core/unbuilt.h"

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "graph/display.h"
#include "menus/distribution.h"
#include "menus/main_menu.h"
#include "menus/tutorial.h"

// An empty window until the player closes it or presses Escape.
void RunMainMenu() {
    UNBUILT();
    ALLEGRO_EVENT_QUEUE* const queue = al_create_event_queue();
    al_register_event_source(queue, al_get_display_event_source(GetDisplay()));
    if (al_install_keyboard()) al_register_event_source(queue, al_get_keyboard_event_source());
    for (bool stays = true; stays;) {
        al_clear_to_color(al_map_rgb(8, 20, 32));
        al_flip_display();
        ALLEGRO_EVENT event;
        al_wait_for_event(queue, &event);
        if (event.type == ALLEGRO_EVENT_DISPLAY_CLOSE) ExitAfterDisplayClose();
        if (event.type == ALLEGRO_EVENT_DISPLAY_RESIZE) al_acknowledge_resize(event.display.source);
        stays = event.type != ALLEGRO_EVENT_KEY_DOWN || event.keyboard.keycode != ALLEGRO_KEY_ESCAPE;
    }
    al_destroy_event_queue(queue);
}

void OnDataLayersChanged(bool) { UNBUILT(); }
bool IsTutorialRunning() {
    UNBUILT();
    return false;
}

float ComputeDistributionCost(const DistributionLists&, int) {
    UNBUILT();
    return 0;
}
void ClearDistribution(GameParameters&) { UNBUILT(); }
void RestoreDistributionSnapshot(GameParameters&) { UNBUILT(); }
