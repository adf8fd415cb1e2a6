#pragma once

struct GameParameters;

// The screens that edit a set-up, for a new game and in the game room. Each tells whether the player accepted.

bool RunNewGameScreen(GameParameters& setup);
// True only for another map than before; the set-up is then a fresh one for that map.
bool RunMapListScreen(GameParameters& setup);
bool RunRegionDistributionScreen(GameParameters& setup);
// `newGame` leaves out what only concerns network games.
bool RunAdvancedSettingsDialog(GameParameters& setup, bool readOnly, bool newGame);
// Edits the working lists, and lowers the budget by what they cost. `mapStart`: a scenario asks for it.
bool RunDistributionEditor(float& budget, GameParameters& setup, bool mapStart);
