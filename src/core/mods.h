#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/pack.h"

struct MapStruct;

// A mod, or a data layer of the game itself (a game mode, a map's own data), from its folder's "info.txt".
struct ModRecord {
    std::string Name;
    std::string Folder;  // a real path that ends with a slash
    std::string Kind;
    bool Disabled = false;
    int Order = 0;
    int StaticSwitch = -1;  // number of the UI text shown in place of the name, or -1
    int GameModeText = -1;
    std::string Conflict;               // the mod that switched this one off
    std::vector<std::string> Excludes;  // mods that can't be on beside this one
    const MapStruct* OwnerMap = nullptr;
    bool IsLayer = false;  // mounted by the game, not chosen by the player
    std::unique_ptr<PackArchive> Pack;
    std::string Language;
};

// In the order in which files are looked up. The main thread changes the list, and only while nothing loads.
const std::vector<std::unique_ptr<ModRecord>>& ModList();
ModRecord* FindMod(const char* name);
bool IsModActive(const ModRecord* mod);
bool ModsAllowAchievements();

// Builds the list anew from the installed mods and a configuration file. Mounted layers stay.
void RescanMods(const char* configuration = "mod_config.txt");
bool WriteModConfig(const char* configuration = "mod_config.txt");

// Puts the folder's layer at the front; null when the folder holds no valid layer. The menu reloads the game's data.
ModRecord* MountDataLayer(const char* folder, bool reloadFonts);
bool UnmountDataLayer(ModRecord* layer);
ModRecord* LoadMapSpecificMod(const char* name, const MapStruct* map, bool reload);
void UnmountMapMods(const MapStruct* map);
void FreeMods();
