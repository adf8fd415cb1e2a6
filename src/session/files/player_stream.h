#pragma once

class BitStream;
struct Player;

// What changes of a player during a game, with its part of the calling thread's world, as snapshots hold it.
void WritePlayerStream(const Player& player, BitStream& stream);
void ReadPlayerStream(Player& player, BitStream& stream);
void WritePortraitAndIconStream(const Player& player, BitStream& stream);
void ReadPortraitAndIconStream(Player& player, BitStream& stream);
