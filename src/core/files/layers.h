#pragma once

#include <cstdint>
#include <shared_mutex>
#include <string>
#include <vector>

#include "core/files/file.h"

// The file layer's inner workings: the layers that files are looked for in, and their order.

// Held shared while a file is looked up, alone while mods or packs come and go.
std::shared_mutex& LayersLock();

// Where a file was found: bytes from a pack, or a path.
struct FoundFile {
    std::string path;
    std::vector<uint8_t> bytes;
    bool packed = false;
    std::string name;  // under which it was found
    std::string mod, layer;
    int faction = 0;
    explicit operator bool() const { return packed || !path.empty(); }
};
// Without `load`, the bytes of packed files are not read.
FoundFile FindFile(const char* name, const LayerChoice& choice = {}, bool load = true);

// Before something is written that a map names: maps come from strangers. Fatal for what is the player's own, or the
// game's.
void CheckNameFromMap(const std::string& name);

// In every layer that has it, the strongest first; without regard to factions.
std::vector<FoundFile> FindAllFiles(const char* name);

// The real path of a file that stands in a folder, not in a pack; empty without one.
std::string FindFilePath(const char* name);

// The names in a folder over the chosen layers, each once, in the order of the alphabet.
std::vector<std::string> ListLayerFiles(const char* folder, const LayerChoice& choice);
std::vector<std::string> ListLayerFolders(const char* folder, const LayerChoice& choice);

// Ends the names of files that are being written.
constexpr char PartEnding[] = ".part~";
