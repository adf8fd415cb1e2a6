#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "ui/input.h"

// Both run the loaded game until it is over, left or lost, and leave GameEndState for the menus.
void RunGame();  // tries to rejoin a network game that broke off
void RunSinglePlayerGame();
void RunGameLoop();

struct GameLoopFlags {
    bool running = false;
    bool exitRequested = false;
    bool networkGameAtStart = false;
    bool rejoinAllowed = false;
};
extern GameLoopFlags GameLoop;

void DrawMapAsBackground();

// In every frame of a dialog: a game with others goes on behind it.
void PlayOnBehindDialog();

// For the buttons of popups, which are pressed at any time: gives a function that has the game loop do the work as soon
// as it may touch the worlds.
std::function<void()> WhenWorldIsFree(std::function<void()> work);

// The screen and the threads of a running game; the loop is its passes until an exit is requested.
class GameScreen {
  public:
    GameScreen();
    ~GameScreen();
    GameScreen(const GameScreen&) = delete;
    GameScreen& operator=(const GameScreen&) = delete;

    bool Pass();  // takes one event; true when it also showed a frame

  private:
    bool HasViewArrived();
    bool MustWaitForPicture(const InputRecord& event, bool isOldest);
    bool MustMoveView(const InputRecord& event);
    void HoldMouse() const;
    void HandleInput();
    void AnswerInput(const InputRecord* event, bool worldFree, bool boxWasOpen);
    void RenewOrderPreview(bool worldFree) const;
    void FinishFrame();

    int m_outerScreen;
    int64_t m_uiTick, m_frame;
    int64_t m_arrival = 0;     // the frame that shows where the last flight of the view has led
    bool m_isGliding = false;  // the next picture shows a part of such a flight, or its end
    int64_t m_glideSeen = 0;   // when the last one of them was shown, by the steady clock
    bool m_newUiTick = true, m_newFrame = true;
    bool m_pointerOnHud = false;

    ScreenPoint m_mouseOnMap, m_mouseShown;     // as the last picture of the map, and of all, was drawn with it
    std::optional<ScreenPoint> m_awaitedPlace;  // a picture is to show what lies there
};
