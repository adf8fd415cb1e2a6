#include "hands.h"

#include <cstdlib>
#include <memory>

#include <allegro5/allegro.h>
#include <gtest/gtest.h>

#include "graph/display.h"

// Last, because it brings the window system's macros along.
#include <allegro5/allegro_x.h>

namespace {

using Connection = std::unique_ptr<Display, decltype(&XCloseDisplay)>;
Connection Connect() { return {XOpenDisplay(nullptr), XCloseDisplay}; }

// Tells the window that the mouse has entered it where it stands anyway. The game takes no notice of that.
void SendMarker() {
    const Connection server = Connect();
    XEvent marker{};
    XCrossingEvent& entry = marker.xcrossing;
    entry.type = EnterNotify;
    entry.window = al_get_x_window_id(GetDisplay());
    unsigned buttons = 0;
    XQueryPointer(server.get(), entry.window, &entry.root, &entry.subwindow, &entry.x_root, &entry.y_root, &entry.x,
                  &entry.y, &buttons);
    entry.mode = NotifyNormal;
    XSendEvent(server.get(), entry.window, False, 0, &marker);
}

// The window's events keep their order, so the marker comes behind all that happened before it.
void WaitForMarker() {
    const std::unique_ptr<ALLEGRO_EVENT_QUEUE, decltype(&al_destroy_event_queue)> queue(al_create_event_queue(),
                                                                                        al_destroy_event_queue);
    al_register_event_source(queue.get(), al_get_mouse_event_source());
    SendMarker();
    ALLEGRO_EVENT event;
    do {
        ASSERT_TRUE(al_wait_for_event_timed(queue.get(), &event, 120)) << "The window takes no events";
    } while (event.type != ALLEGRO_EVENT_MOUSE_ENTER_DISPLAY);
}

}  // namespace

void UseHands(const std::string& command) {
    XAutoRepeatOff(Connect().get());  // or a key repeats when xdotool is held up between its press and its release
    EXPECT_EQ(std::system(("xdotool " + command).c_str()), 0) << command;
    WaitForMarker();
}

std::string GetWindowName() { return std::to_string(al_get_x_window_id(GetDisplay())); }

void AddKeysFor(const std::u32string& letters) {
    constexpr int FirstMediaKey = 200;
    constexpr KeySym UnicodeKeys = 0x1000000;
    {
        const Connection server = Connect();
        int key = FirstMediaKey;
        for (const char32_t letter : letters) {
            const KeySym symbol = letter < 0x100 ? letter : UnicodeKeys + letter;
            KeySym plainAndShifted[] = {symbol, symbol};
            XChangeKeyboardMapping(server.get(), key++, 2, plainAndShifted, 1);
        }
    }
    WaitForMarker();
}
