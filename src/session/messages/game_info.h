#pragma once

#include <cstdint>

class BitStream;
struct GameParameters;

// The session's set-up, sides and peers, as a player who joins gets them. Network saves begin with them too.

// With computeMasks the set-up first takes from the players who is in the game and whom the computer leads.
void WriteGameInfo(BitStream& stream, bool computeMasks, bool withSideLists);
// From the message's number on. Outside a game it also loads the set-up's map. False for a damaged one.
bool ReadGameInfo(BitStream& stream);

// Behind that, for who comes into a running game: its cities, which the map can't tell once land has changed hands.
void WriteCitiesOfGame(BitStream& stream);
void ReadCitiesOfGame(BitStream& stream);  // into the set-up; none in an older stream

void TakeSideMasksFromPlayers(GameParameters& setup);
void SendGameInfoToAll(bool withSideLists);
void SendGameInfoWithSlot(uint64_t peerId, int slot);

// Of the set-up's map and of the data that are loaded, into the session.
void ComputeDataChecksums();
