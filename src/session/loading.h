#pragma once

constexpr int CannotLoadText = 2870;

struct GameParameters;
struct OwnerGrid;

// Every game is built by LoadGameWorld and torn down by CloseGame, on the main thread and outside the game loop.

struct WorldLoad {
    // Only the map, as set-up screens show it: it stands in a scratch world and can't be played.
    bool fromSetup = false;
    bool referenceWorldOnly = false;  // a client of a network game
    bool applySetup = false;          // a new game: the set-up's options, forces and technologies go over the file's
    bool finalBuild = true;           // false: the map is closed again at once, so its own mod isn't mounted
};
// Reads the map, scenario or saved world that the set-up's MapPath names, in place of whatever was loaded. On an error
// the player is told, no game is left, and the result is false.
bool LoadGameWorld(GameParameters& setup, const WorldLoad& how);
void CloseGame();    // harmless without one
void CloseWorlds();  // with all that refers to their units; the map and the players stay
void ShowLoadFailure(const char* reason);
const OwnerGrid& GetSetupOwnerGrid();  // of a map that was loaded from the set-up
