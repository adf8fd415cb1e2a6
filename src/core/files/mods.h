#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/event.h"
#include "core/files/pack.h"

struct MapStruct;

// A mod that the player installed, or a data layer that the game mounts: a game mode, which is a folder of the data, or
// a mod that belongs to a map. Its folder holds "info.txt":
//     MOD "Name"             the kind word and the name
//     StaticSwitch 2657      optional: the number of a UI text shown in place of the name
//     Excludes "Other mod"   optional, any number: mods that can't be on beside this one
// It may hold any file of the game's data, as files or in a pack "mod".
struct ModRecord {
    std::string Name;
    std::string Folder;  // a real path that ends with a slash
    // In place of it, for a folder of the data, which any mod may add to; ends with a slash too.
    std::string DataFolder;
    std::string Kind;
    bool Disabled = false;
    int Order = 0;
    int StaticSwitch = -1;
    std::vector<std::string> Excludes;
    std::string Conflict;                 // the mod that switched this one off
    const MapStruct* OwnerMap = nullptr;  // the map that it belongs to
    bool IsMounted = false;               // by the game, not by the player
    int GameModeText = -1;                // the UI text of the game mode that it is
    std::unique_ptr<PackArchive> Pack;
};

// A file's name for messages: one that a mod brought also names the mod, which can so be found again in the message.
std::string NameWithMod(const std::string& file, const std::string& mod);
ModRecord* FindModNamedIn(const std::string& message);  // null when no active one is named

// The strongest first. Only the main thread changes the list; files that are looked up meanwhile wait.
const std::vector<std::unique_ptr<ModRecord>>& ModList();
ModRecord* FindMod(const char* name);
bool IsModActive(const ModRecord* mod);
// Only while every mod that the player has chosen is one of those known to leave the game as hard as it is.
bool ModsAllowAchievements();
extern std::vector<std::string> ApprovedMods;

// Builds the list anew from the installed mods, those in "MODS" in the user folder and the data folder, and a
// configuration file. Mounted layers stay where they are.
void RescanMods(const char* configuration = "mod_config.txt");
// False, with a line in the log, when it can't be written; the old one then stands.
bool WriteModConfig(const char* configuration = "mod_config.txt");

// Puts the folder's layer before all others and has the menu reload the game's data; null, with a line in the log,
// when the folder holds no valid layer.
ModRecord* MountDataLayer(const char* folder, bool reloadFonts);
// False when the layer isn't in the list. The caller reloads the game's data when he mounts no other layer.
bool UnmountDataLayer(ModRecord* layer);
// An installed mod as a map's own layer, until the map is freed. Both have the menu reload the game's data.
ModRecord* LoadMapSpecificMod(const char* name, const MapStruct* map, bool reloadFonts);
void UnmountMapMods(const MapStruct* map);
bool UnmountMapMods();  // those of every map; false for none. The caller reloads the game's data
// Other data hold than before: whoever has read them reads them again. With true, the fonts too.
extern Event<bool> DataLayersChanged;
void FreeMods();
