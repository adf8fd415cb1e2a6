#pragma once

#include <functional>

// Both run the loaded game until it is over, left or lost, and leave GameEndState for the menus.
void RunGame();  // tries to rejoin a network game that broke off
void RunSinglePlayerGame();
void RunGameLoop();

struct GameLoopFlags {
    bool exitRequested = false;
    bool networkGameAtStart = false;
    bool networkGameUnfinished = false;  // cleared when a network game ends as it should
    bool rejoinAllowed = false;
};
extern GameLoopFlags GameLoop;

// Tells who watches a game from outside, such as a test, that a frame was shown and the worlds may be touched.
extern std::function<void()> AfterGameFrame;
