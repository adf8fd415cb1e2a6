#pragma once

// Draws the loading screen with a text; a text that is shown already costs nothing.
void ShowLoadingProgress(const char* message, const char* detail = nullptr);
// Keeps the connection to other players alive during long steps of a load.
void PumpSteamCallbacksWhileLoading();
// A game is being built or read.
bool IsGameLoading();
