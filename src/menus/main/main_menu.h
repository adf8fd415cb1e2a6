#pragma once

struct SpriteButton;

// The main menu, until the player quits.
void RunMainMenu();

// Walks the menu's elements up to the named one, and locks or frees those on the way. A lock holds while a lesson runs.
enum ElementLookup { FindElement = 1, LockElements = 2, UnlockElements = 4 };
SpriteButton* FindMainMenuElement(const char* name, int flags);

// The menu's slide, darkened: what every other screen outside a game draws first.
void DrawMenuBackdrop();
// The menu itself, as the background of a dialog.
void DrawMenuCallback();
// The backdrop with the frame of the password prompt, and the text field that stands in it.
void DrawMenuWithWaitFrame();
void DrawWaitFrameField(const char* text, const char* before, const char* after);
int GetWaitFrameClickIndex(const char* text, int caret);

// Something else had the screen: the first page shows, and fades in anew.
void ReturnToMainPage();
void RestartMenuFadeIn();
// After a change of the language, the skin or the display.
void RebuildMainMenuElements();

// The mounted mods and data layers have changed: reads the game's data again when the menu is up.
void OnDataLayersChanged(bool reloadFonts);
