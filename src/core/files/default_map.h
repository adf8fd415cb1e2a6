#pragma once

#include <string>

// "DefaultMap.txt": what the game begins with. A mod with a map or a skin of its own brings its own file:
//     Map "Maps/earth_8.txt"
//     UI "UI/UI.txt"         optional; else the player's setting DefaultUI counts
void ReadDefaultMapFile();
const std::string& DefaultMapPath();
std::string DefaultSkinPath();
