#pragma once

// Frees all of the game's data and reads them again through the layers that are mounted now. No game may be loaded.
// On a mistake in them the player is told, and the mods are set back to what last worked.
void ReloadGameData(bool keepLoadingScreen, bool reloadFonts);

// The mods as they were before the last change.
constexpr char ModBackupFile[] = "mod_config_backup.txt";
