#pragma once

class BitStream;
class FileStruct;
class Parser;

// What belongs to a running game beside its worlds, named once. Every way into a game and out of it runs this list: it
// follows the snapshot for who joins or comes back, for a saved network game and for a jump in a replay, and stands at
// the end of a save's text.

void WriteBelongings(BitStream& stream);
// What an older game didn't write stays as a new game has it. False when the stream is damaged.
bool ReadBelongings(BitStream& stream);

// Only what the text has no words of its own for.
void WriteBelongingsText(FileStruct& file);
void ReadBelongingsText(Parser& reader);

void ClearBelongings();
