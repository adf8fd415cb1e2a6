#pragma once

// Frees all of the game's data and reads them again through the layers that are mounted now. No game may be loaded.
// On a mistake in them the player is told, and the mods are set back to what last worked, or the faulty one is switched
// off. A mistake in a map's own mod ends the reading of that map: it is thrown as a DataError.
void ReloadGameData(bool keepLoadingScreen, bool reloadFonts);

// At the program's start. False when the player gives up; else the data are to be read again.
bool AskAboutMistake(const char* mistake);

// The mods as they were before the last change.
constexpr char ModBackupFile[] = "mod_config_backup.txt";
