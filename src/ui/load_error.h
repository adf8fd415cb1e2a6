#pragma once

enum class LoadErrorAnswer { ReadAgain, WithoutMods, Quit };

// Shows a mistake in the game's data on a screen of its own, until the player has mended the files or gives up. With a
// label he may also go on without mods.
LoadErrorAnswer AskAboutLoadError(const char* message, const char* withoutMods);
