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

// A game that was just written to be resumed stays among the saves when another one takes its place. `loaded` is the
// save that is about to be read, if any.
void KeepGamePutAside(const std::string& loaded);

// Lets the player choose, name and delete slots. False when none was chosen.
bool OpenSaveSlotDialog(bool saving, std::string& folder, std::string& name, bool multiplayer);
// The dialog, the save and a notice. True when the game was saved.
bool SaveGameWithDialog(bool multiplayer);
