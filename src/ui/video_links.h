#pragma once

#include <string>

inline constexpr int VideoLinkCount = 10;
// Web addresses of films, empty where there is none; the first one is the main menu's.
extern std::string VideoLinks[VideoLinkCount];

// Reads "Lang/%s/videolinks.txt" of the current language: a slot (MainMenu, Link1 to Link9 or its number) and a quoted
// address on each line, then END. Without the file nothing changes.
void LoadVideoLinks();
