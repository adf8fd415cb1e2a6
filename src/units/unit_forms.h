#pragma once

#include <cstddef>
#include <cstdint>

#include "state/units/unit_visibility.h"

class BitExchange;
class BitStream;
class FileStruct;
class Parser;
struct City;
class TextExchange;
struct Unit;

// Units in saves, snapshots and messages. The readers make new units, which name others by UID until
// ResolveUIDReferences.
void WriteText(const Unit& unit, FileStruct& file);
Unit* ReadUnitText(Parser& reader);
// Cities keep theirs in a section of their own.
void ExchangeLastingExplosions(TextExchange& form, Unit& unit);
void ExchangeReferences(TextExchange& form, UnitRefList& list, bool withTick);

// In snapshots. The brief form is that of guests in their host. Null when the stream is damaged.
void WriteBits(Unit& unit, BitStream& stream, bool brief);
Unit* ReadUnitBits(BitStream& stream, bool brief);
void ExchangeRestOfUnits(BitExchange& form);                // what that form leaves out, of all of the world
void ExchangePlacesSeen(BitExchange& form);                 // of guests, before they went aboard
void ExchangeMemoriesOfUnits(BitExchange& form);            // of strikes, of launchers, and who waits for whom
void WriteHeaderBits(const Unit& unit, BitStream& stream);  // of a killed one

// In messages that bring a new unit, which the head world numbers anew. The ages in its orders count from the tick.
// Units of a group follow the leader that came before them. Null when the message is damaged.
void WriteMessageBits(const Unit& unit, BitStream& stream);
Unit* ReadUnitMessageBits(BitStream& stream, int64_t tick, Unit* leader = nullptr);
int ReadMessageOwner(BitStream& stream, size_t bit);  // of the unit that begins there; -1 when it can't be read
// What the message doesn't carry: hit points, fuel, and weapons out of the stockpile. At the tick at which it appears.
void EquipNewUnit(Unit& unit);

struct WeaponDelay;
void WriteDelayBits(const WeaponDelay& delay, BitStream& stream);
WeaponDelay ReadDelayBits(BitStream& stream);
