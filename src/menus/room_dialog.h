#pragma once

#include "menus/menu_screen.h"
#include "net/network_session.h"

// A dialog that may be open in a game room: it gives way when the host starts the game or the room is closed.
class RoomDialog : public MenuScreen {
  protected:
    void EveryFrame() override {
        if (m_inRoom && (Session.startReceived || !IsNetworkGame())) Close(false);
    }

  private:
    const bool m_inRoom = IsNetworkGame();
};
