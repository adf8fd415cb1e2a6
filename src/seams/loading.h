#pragma once

// "session" answers. Long work shows how far it is and keeps connections alive; what is remembered by tick must know
// which game it belongs to.

#include <cstddef>

// Tells how far the load is, with a text; one that is shown already costs nothing.
void ShowLoadingProgress(const char* message, const char* detail = nullptr);
// The same for a text with "%d" for how much is done; so often only that the drawing doesn't hold up the work.
void ShowLoadingPercent(const char* format, size_t done, size_t total);
// Keeps the connection to other players alive during long steps of a load.
void KeepConnectionsAlive();
// A game is being built or read.
bool IsGameLoading();

// Changes whenever the worlds are closed. What is remembered by tick is remembered with it: ticks come again.
int GetGameSerial();
