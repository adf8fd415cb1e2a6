#pragma once

#include <cstdint>

// False when the map can't be checked. Kept by file name until the cache is cleared.
bool ComputeMapChecksum(const char* mapPath, uint32_t& checksum);
void ClearMapChecksumCache();
// Whether the map file has a display name.
bool ReadMapDisplayName(const char* mapPath);
