#pragma once

#include <atomic>

struct InputRecord;
struct Size2;

// There is no main loop: every screen runs its own, built from the same pieces.
//
//     ProcessNetworkFrame();
//     SetMouseCursor(1);  al_clear_to_color(...);  UpdateMusic();
//     InputRecord* event = RunEventLoopStep();
//     ... the screen's own handling and drawing ...
//     FlushAllTextLayers();  RefreshMousePosition();  DrawCursorAndOverlays();  PresentFrame();

// Waits for events until the next frame is due, handles them and gives the oldest waiting record, or null. The record
// is good until the next call. With `force` the next frame also begins when events keep coming.
InputRecord* RunEventLoopStep(bool force = false);

// Ends the frame: fade, frame rate cap, frame rate line, flip.
void PresentFrame();
void StartFadeFromBlack();
void CancelFade();

// Turns the mouse's movement since the last pass into a record.
void RefreshMousePosition();
// Steps of the wheel in pixels.
float ScaleScrollDelta(int delta);
extern float GeneralWheelFactor;  // that a mod puts on top of the player's setting

// The window is lost or switched out, or only lost.
extern bool DisplayInactive;
extern bool DisplayLost;
// Follows a window that its player drew larger or smaller.
extern void (*WindowResized)(Size2 old);
// Asked when the window is closed: while this gives false, it stays.
extern bool (*MayCloseWindow)();
// Closes the window as its cross does; a signal handler may set it.
extern std::atomic<bool> WindowCloseRequested;
// One frame a second, while the game has nothing to show.
extern bool SlowFrames;
// While set, the threads that stream map tiles rest.
extern std::atomic<bool> TextureStreamingPaused;
