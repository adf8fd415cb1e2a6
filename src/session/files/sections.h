#pragma once

class BitStream;
class FileStruct;
class Parser;

// The units of a world in a saved game and in the snapshot that peers exchange; all of the calling thread's world.
void WriteUnitSections(FileStruct& file);
void ReadUnitSections(Parser& reader, bool activePlayersOnly);
void WriteUnitListsStream(BitStream& stream);
bool ReadUnitListsStream(BitStream& stream);  // false when the stream is damaged
