/*
 * Shows a world map that the player can scroll, drag and zoom until Escape is pressed.
 * RunOpeningView builds a world and a map of its own, makes them known through global pointers,
 * and then repeats input, movement and drawing. MoveView keeps the zoom speed and the last mouse
 * position in the caller's variables, so that both carry over from one frame to the next.
 */
#include "menus/opening_view.h"

#include <cmath>

#include <allegro5/allegro.h>

#include "core/hotkeys.h"
#include "core/parser.h"
#include "core/settings.h"
#include "core/world_slot.h"
#include "graph/display.h"
#include "graph/music.h"
#include "graph/text.h"
#include "menus/game_parameters.h"
#include "players/player.h"
#include "render/map_frame.h"
#include "session/world_state.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/game_input.h"
#include "ui/input.h"
#include "ui/ui_clock.h"
#include "world/map_struct.h"

namespace {

enum { ZoomOutKey = 5, ZoomInKey = 6, GlobeKey = 10, LeftKey = 28, RightKey = 29, UpKey = 30, DownKey = 31 };

// Only an action's first slot counts here. A key of 0 or below is no key and is never looked up.
bool IsHeld(int hotkey) { return Hotkeys[hotkey].Slots[0].Key > 0 && IsKeyHeld(Hotkeys[hotkey].Slots[0].Key); }

// Keys and the screen's borders scroll, a drag takes the map along, the wheel zooms at the mouse.
void MoveView(MapStruct& map, const InputRecord* record, float& zoomSpeed, ScreenPoint& dragged) {
    ScreenPoint mouse = Input.mouse;
    if (record && record->IsKeyPress(Hotkeys[GlobeKey].Slots[0].Key)) map.ToggleGlobeView();
    if (record && record->Is(WheelTurned) && record->wheelZ) zoomSpeed = record->wheelZ > 0 ? 1.06f : 1 / 1.06f;
    if (IsHeld(ZoomInKey)) zoomSpeed = 1.025f;
    if (IsHeld(ZoomOutKey)) zoomSpeed = 1 / 1.025f;

    // A drag follows the mouse in each call, as its distance comes from the mouse itself. Keys and
    // borders move the map only when the clock ticks, so their speed doesn't depend on the frame
    // rate.
    if (IsLeftButtonHeld() || IsMiddleButtonHeld())
        map.Pan(float(mouse.x - dragged.x), float(mouse.y - dragged.y));
    else if (UITickAdvanced) {
        bool border = ScrollWithMouseAtScreenBorderMainScreen;
        // Opposite directions cancel out: with both keys held, 1 - 1 gives 0.
        float x = float(IsHeld(LeftKey) || (border && mouse.x <= 0)) -
                  float(IsHeld(RightKey) || (border && mouse.x >= DisplaySize.width - 1));
        float y = float(IsHeld(UpKey) || (border && mouse.y <= 0)) -
                  float(IsHeld(DownKey) || (border && mouse.y >= DisplaySize.height - 1));
        if (x != 0 || y != 0) map.Pan(x * MapScrollSpeed, y * MapScrollSpeed);
    }
    // Noted even while no button is held, so a new drag starts from where the mouse is and the map
    // doesn't jump.
    dragged = mouse;

    // The zoom runs out smoothly: a turn of the wheel gives 1.06, then 1.051, then about 1.043.
    // After some 26 ticks the rest is below 0.001 and it stops. A held key sets the speed afresh
    // in each call.
    if (UITickAdvanced && std::fabs(zoomSpeed - 1) > 0.001f) {
        map.ZoomAt(zoomSpeed, float(mouse.x), float(mouse.y));
        zoomSpeed = 1 + (zoomSpeed - 1) * 0.85f;
    }
    map.TargetMapScale = map.MapScale;
}

}  // namespace

void RunOpeningView() {
    GameParameters setup;
    WorldState world;
    SetThreadWorldState(&world);
    Parser reader;
    reader.OpenFile("Maps/earth_8.txt");
    auto map = std::make_unique<MapStruct>(reader, &setup, true);
    CurrentMap = map.get();
    displayWorld = &world;
    map->NormaliseView();

    float zoomSpeed = 1;
    ScreenPoint dragged = Input.mouse;
    for (bool stays = true; stays;) {
        ActiveScreen = ScreenGame;
        SetMouseCursor(CursorStandard);
        al_clear_to_color(al_map_rgb(10, 18, 24));
        UpdateMusic();
        const InputRecord* record = RunEventLoopStep();
        // A step without a record keeps the loop going. The frame in which Escape arrives is still
        // drawn to its end.
        stays = !record || !record->IsKeyPress(ALLEGRO_KEY_ESCAPE);
        MoveView(*map, record, zoomSpeed, dragged);
        DrawWorld(*map, false);
        FlushAllTextLayers();
        RefreshMousePosition();
        DrawCursorAndOverlays();
        PresentFrame();
    }

    // The map goes while its world is still set. The pointers are cleared next, because the world
    // is a local that ends with this function.
    map.reset();
    CurrentMap = nullptr;
    displayWorld = nullptr;
    SetThreadWorldState(nullptr);
}
