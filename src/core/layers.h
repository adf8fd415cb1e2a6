#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/file.h"

// Where a file was found: bytes from a pack, or a path.
struct FoundFile {
    std::string path;
    std::vector<uint8_t> bytes;
    bool packed = false;
    std::string name;  // under which it was found
    std::string mod;
    int faction = 0;
    explicit operator bool() const { return packed || !path.empty(); }
};

// Ends the names of files that are being written.
constexpr char PartEnding[] = ".part~";

// The file layer's look-up order. Without `load`, bytes of packed files are not read.
FoundFile FindFile(const char* name, const LayerChoice& choice = {}, bool load = true);
