#pragma once

// The main menu, until the player quits.
void RunMainMenu();

// The mounted mods and data layers have changed: reads the game's data again when the menu is up.
void OnDataLayersChanged(bool reloadFonts);
