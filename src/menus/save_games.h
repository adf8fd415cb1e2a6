#pragma once

#include <string>

// Folders end with a slash here.

// False, after telling the player, when it can't be written; what the slot held then stays.
bool WriteSave(const std::string& folder, const std::string& name, bool multiplayer);
// True when the game is loaded and may be run.
bool LoadSinglePlayerSave(const std::string& folder);

// Into the next of the rotating slots. An automatic save is finished beside the game; whoever looks at saves awaits it.
void AutoSave(bool multiplayer);
void AwaitAutoSave();
void TellOfFailedAutoSave();
bool QuickSave(bool multiplayer);

// What the game that was just written to be resumed is called should another one take its place.
void NameWaitingGame();

// Lets the player choose, name and delete slots. False when none was chosen.
bool OpenSaveSlotDialog(bool saving, std::string& folder, std::string& name, bool multiplayer);
// The dialog, the save and a notice. True when the game was saved.
bool SaveGameWithDialog(bool multiplayer);
