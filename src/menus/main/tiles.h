#pragma once

#include "core/clock.h"

// The main menu's pages of large pictures. Tiles and buttons go by the numbers of their texts; each page gives the one
// under the mouse, or -1.

enum MenuTile {
    ReconnectTile = 2466,
    LeaderboardTile = 2600,
    TournamentTile = 2855,
    LoadNetworkGameTile = 3340,
    FindGameTile = 3351,
    HostGameTile = 3352,
};

// The tile for hosting opens into one for each game mode.
class ModeFan {
  public:
    void Open() { m_openedAt = SteadyClockNow(), m_open = true; }
    float Progress() const;  // 0 to 1

  private:
    bool m_open = false;
    int64_t m_openedAt = 0;
};

int DrawSinglePlayerTiles();
int DrawMultiplayerTiles(const ModeFan& fan);
