#pragma once

#include <string>

// Mouse and keyboard of the test's own window, through the window system.

// Runs a command of xdotool, and returns when all that it did waits in the game's event queue.
void UseHands(const std::string& command);

// The window as xdotool names it.
std::string GetWindowName();

// Gives keys of their own to letters that the keyboard lacks. Without one, xdotool changes the layout for a moment,
// which a busy machine misses.
void AddKeysFor(const std::u32string& letters);
