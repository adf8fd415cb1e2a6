#pragma once

#include "menus/menu_screen.h"
#include "net/network_session.h"

// A dialog that may be open in a game room: it gives way when the host starts the game.
class RoomDialog : public MenuScreen {
  protected:
    void EveryFrame() override {
        if (IsNetworkGame() && Session.startReceived) Close(false);
    }
};
