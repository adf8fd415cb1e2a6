#pragma once

#include <cstdint>

class BitStream;
class FileStruct;
class Parser;
struct Unit;
struct VisibilityRecord;

// What a player knows of a unit.
void WriteVisibilityRecord(const VisibilityRecord& record, const Unit& unit, FileStruct& file);
void ReadVisibilityRecord(VisibilityRecord& record, Parser& reader);
void WriteVisibilityStream(const VisibilityRecord& record, BitStream& stream, const Unit& unit);
bool ReadVisibilityStream(VisibilityRecord& record, BitStream& stream, const Unit& unit);
void WriteVisibilityFlags(const VisibilityRecord& record, BitStream& stream, int player);
// Gives the low four bits, which say which values follow or name the player.
uint8_t ReadVisibilityFlags(BitStream& stream, VisibilityRecord& record);

void Reset(VisibilityRecord& record);
void AddAttacker(VisibilityRecord& record, Unit* unit, int64_t expiryTick);
void AddFollower(VisibilityRecord& record, Unit* unit, int64_t expiryTick);
void Update(VisibilityRecord& record, Unit& unit);
