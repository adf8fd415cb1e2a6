#pragma once

// What shows while something long is done.

void ListenForLoading();  // from now on each load of a game shows how far it is, and what went wrong

// The loading screen of the program's start and of a reload of its data, at once and after each step until it is ended.
void BeginLoadingStages(int firstStage);
void EndLoadingStages();

// One frame of the screen that shows while this process joins others.
void ShowNetworkWaitScreen(const char* text);
extern void (*NetworkWaitBackground)();  // draws what lies behind its texts; null for the plain screen

void ClearToBackground();  // the back buffer
