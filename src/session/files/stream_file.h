#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class BitStream;
class FileStruct;

// Pieces of the files that hold a bit stream: presets and saved network games. Their numbers are little-endian. The
// readers give false at a file's end.

void WriteFileInt(FileStruct& file, int32_t value);
bool ReadFileInt(FileStruct& file, int32_t& value);

// The length, then the bytes.
void WriteFileStream(FileStruct& file, const BitStream& stream);
bool ReadFileBytes(FileStruct& file, int32_t length, std::vector<uint8_t>& bytes);

// A preset begins with its name; a deleted one has none.
void WritePresetName(FileStruct& file, std::string_view name);
bool SkipPresetName(FileStruct& file);  // false for a deleted one too
