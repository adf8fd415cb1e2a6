/*
 * Loads, saves and clears the script held in a player's world state, either as text from a parser
 * or file, or as bits in a stream.
 */
#pragma once

#include <cstdint>

class BitStream;
class FileStruct;
class Parser;
struct PlayerWorldState;

// The scenario's scripts of a player.
void ReadPlayerEvents(PlayerWorldState& state, Parser& reader, int player);
void ReadPlayerEventsFile(PlayerWorldState& state, const char* name, int player);
void WritePlayerEvents(const PlayerWorldState& state, FileStruct& file);
void ResetPlayerEvents(PlayerWorldState& state);
void WritePlayerEventsStream(const PlayerWorldState& state, BitStream& stream);
void ReadPlayerEventsStream(PlayerWorldState& state, BitStream& stream, int player);
