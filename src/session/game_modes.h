#pragma once

struct ModRecord;

// A game mode is a layer of data over the standard ones, and goes by the number of its name among the UI texts.
enum GameModeText { BlitzMode = 3342, StandoffMode = 3343, ConquestMode = 3344, CampaignMode = 3345 };
// The same as network games number them, in Session.gameMode.
enum GameModeNumber { ConquestModeNumber = 0, BlitzModeNumber = 1, StandoffModeNumber = 2, NoModeNumber = 3 };
int GameModeTextOfNumber(int number);

extern ModRecord* GameModeLayer;  // null: the standard data

// Mounts the mode's layer, which reloads the game's data. No game may be loaded.
void SelectGameMode(int modeText, bool reloadFonts, bool keepModeNumber);
// Back to the standard data.
void UnmountGameMode();
int GetGameModeText();  // Conquest without a layer
