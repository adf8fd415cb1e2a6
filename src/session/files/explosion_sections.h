#pragma once

class BitStream;
class FileStruct;
class Parser;

// Explosions, clouds of smoke and fallout, and beams of the current world in saved games.
void WriteExplosionSections(FileStruct& file);
void ReadExplosionSections(Parser& reader);
void WriteBeamSection(FileStruct& file);
void ReadBeamSection(Parser& reader);

// Explosions and clouds in snapshots. A read replaces those of the current world; false for a damaged stream.
void WriteExplosionsToBitStream(BitStream& stream);
bool ReadExplosionsFromBitStream(BitStream& stream);
