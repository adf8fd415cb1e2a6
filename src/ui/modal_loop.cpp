/*
 * Repeats one frame after another until handle returns false: network and game first, then input,
 * then drawing and presenting.
 */
#include "ui/modal_loop.h"

#include <utility>

#include <allegro5/allegro.h>

#include "graph/text.h"
#include "net/senders.h"
#include "session/network_frame.h"
#include "session/view/game_loop.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/music.h"

static bool CursorLeftOut = false;

void LeaveOutCursorOnce() { CursorLeftOut = true; }

void RunModalLoop(const std::function<bool(const InputRecord* record)>& handle, const std::function<void()>& draw) {
    // Sets the same finder again, so that NotifyScreenFinder is called when this loop ends.
    const ScreenFinderScope finder(CurrentScreenFinder);
    for (;;) {
        ProcessNetworkFrame();
        PlayOnBehindDialog();
        SetMouseCursor(CursorStandard);
        UpdateMusic();
        const InputRecord* record = RunEventLoopStep(true);
        // With no input handle still gets null once per frame. When it returns false, the rest of
        // the records stay waiting and nothing more is drawn.
        do {
            if (!handle(record)) return;
        } while (record && (record = TakeInput()));
        RefreshMousePosition();
        al_clear_to_color(al_map_rgb(0, 0, 0));
        draw();
        FlushAllTextLayers();
        // The exchange clears the flag, so it holds for one frame.
        if (!std::exchange(CursorLeftOut, false)) DrawCursorAndOverlays();
        PumpNetworkCallbacks();
        PresentFrame();
    }
}
