#pragma once

#include <cstdint>

#include "state/map/renames.h"

class BitExchange;
class BitStream;
class FileStruct;
class Parser;
struct Player;
struct PlayerStats;
struct WarStat;

// A player's section of a map or save, behind the word Player. It fills the player and his part of the calling thread's
// world. A lenient read passes over names that don't exist and makes no computer player.
void ReadPlayerBlock(Player& player, Parser& reader, const NamePairList* renames, int scoringMode, bool lenient,
                     int strategyFlag);
void WritePlayerBlock(const Player& player, FileStruct& file, bool asTemplate);
// Reads a section for the map's checksum alone; false when it ended on an unknown word.
bool ChecksumPlayerBlock(Player& temporary, Parser& reader, BitStream& stream, int64_t value);
void ReadPlayerStats(Player& player, Parser& reader);

void ReadWarStat(WarStat& stat, Parser& reader);
void WriteWarStat(WarStat& stat, FileStruct& file);
void ExchangeWarStats(BitExchange& form);  // of all players
