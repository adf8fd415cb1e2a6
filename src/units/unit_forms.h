#pragma once

class BitStream;
class FileStruct;
class Parser;
struct City;
struct Unit;

// Units in saves, snapshots and messages. The readers make new units, which name others by UID until
// ResolveUIDReferences.
void WriteText(const Unit& unit, FileStruct& file);
Unit* ReadUnitText(Parser& reader);

void WriteBits(const Unit& unit, BitStream& stream, bool brief);
Unit* ReadUnitBits(BitStream& stream, bool brief);
void WriteHeaderBits(const Unit& unit, BitStream& stream);  // of a killed one
void WriteMessageBits(const Unit& unit, BitStream& stream, bool nested, bool withOrders);
Unit* ReadUnitMessageBits(BitStream& stream, bool nested, Unit* host);

struct WeaponDelay;
void WriteDelayBits(const WeaponDelay& delay, BitStream& stream);
WeaponDelay ReadDelayBits(BitStream& stream);
