#pragma once

// A mistake in the game's data, on a screen of its own, until the player has mended the files and wants them read again
// (true), or gives up (false).
bool ShowLoadError(const char* message);
