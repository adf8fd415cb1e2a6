#pragma once

#include <cstdint>

// The time of the interface. Both counters belong to the main thread and are advanced by the event pump.

extern int64_t UITick;        // 60 a second while frames are drawn; lost ticks are not caught up
extern int64_t FrameCounter;  // frames begun
extern double LastFrameTime;  // seconds that the last frame took
extern bool UITickAdvanced;   // the current frame began a new tick
int GetTicksOfLastFrame();    // lost ones too, for what is to take as long on a slow machine

// The screen whose loop runs; each screen's drawing sets its own number.
enum ScreenNumber {
    ScreenMainMenu = 1,
    ScreenGame = 2,
    ScreenOptions = 3,
    ScreenNewGame = 5,
    ScreenGameRoom = 6,
    ScreenMapList = 7,
    ScreenSinglePlayerTiles = 8,
    ScreenMultiplayerTiles = 9,
    ScreenScenarios = 11,
    ScreenRegions = 12,
    ScreenLobbyBrowser = 16,
};
extern int ActiveScreen;
