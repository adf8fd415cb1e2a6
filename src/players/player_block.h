#pragma once

#include <cstdint>

#include "world/renames.h"

class BitStream;
class FileStruct;
class Parser;
struct Alliance;
struct Player;

// A player's section of a map or save.
void ReadPlayerBlock(Player& player, Parser& reader, const RenameList* renames, int scoringMode, bool lenient,
                     int strategyFlag);
void WritePlayerBlock(const Player& player, FileStruct& file, bool asTemplate);
// Reads a section for the map's checksum alone; false when it ended on an unknown word.
bool ChecksumPlayerBlock(Player& temporary, Parser& reader, BitStream& stream, int64_t value);

// Behind the word Alliance.
void ReadAlliance(Alliance& alliance, Parser& reader);
void WriteAlliance(const Alliance& alliance, FileStruct& file);
