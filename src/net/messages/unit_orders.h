#pragma once

#include <cstdint>

class BitStream;
struct GameMessage;
struct Unit;

// The unit's list of orders becomes its list in every world.
void RequestUnitOrder(Unit& unit, bool forgetLastAttacked);
void SendUnitOrder(Unit& unit, bool request, bool forgetLastAttacked);

// From the head world: orders and movement, or the route alone.
void SendUnitPathAndOrders(Unit& unit);
void SendUnitPath(Unit& unit);

// What a unit does and where it stands. Ages count from the tick. The reader for a unit keeps the ids of others.
void WriteMovementState(Unit& unit, BitStream& stream, bool withRangeLeft, bool withAttackReadiness, bool withUid);
void ReadMovementState(Unit& unit, BitStream& stream, bool withUid, int64_t tick);
void ReadMovementState(GameMessage& message, BitStream& stream, bool withUid, int64_t tick);
