#pragma once

#include <cstdint>
#include <vector>

class FileStruct;
class Parser;
struct MapStruct;
struct Vec2;

// The places that computer players know on the loaded map.

void CreateAIMaps(Parser& reader, MapStruct& map);
void WriteAICache(const char* name);
void ReadAICache(const char* name);
void MoveAIPointsToRegionTable();

// The computer players' voting tables: the key AIVoting of a map, once for each player.
void ReadAIVotingEntries(Parser& reader);
void WriteAIVotingEntries(FileStruct& file);
// The scenario sets one computer player against another.
void AddDefaultEnemy(int player, int enemy);
