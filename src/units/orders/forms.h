#pragma once

#include <cstdint>
#include <string>

#include "state/units/order.h"

class BitStream;
class FileStruct;
class Parser;
struct Color;
struct Unit;
struct UnitType;

// Orders and patrol points in saves and messages.
void WriteOrderText(const UnitOrder& order, FileStruct& file);
UnitOrder ReadOrderText(Parser& reader);  // names its units by UID
void WriteOrderBits(const UnitOrder& order, BitStream& stream);
uint8_t PackOptions(const UnitOrder& order);  // as both hold them
// `followed` stands in for the target of a follow order. Without `resolve` the order names its units by UID.
UnitOrder ReadOrderBits(BitStream& stream, Unit* followed, int64_t baseTick, bool resolve);

void WritePatrolPointText(const PatrolPoint& point, FileStruct& file);
PatrolPoint ReadPatrolPointText(Parser& reader);
void WritePatrolPointBits(const PatrolPoint& point, BitStream& stream);
PatrolPoint ReadPatrolPointBits(BitStream& stream);

// The order as the panel shows it. `stateType` is the unit's type after the orders before this one, and moves on.
std::string DescribeOrder(const UnitOrder& order, Color& color, UnitType*& stateType, const Unit& unit, int64_t ticks);
