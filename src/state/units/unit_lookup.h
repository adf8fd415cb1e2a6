#pragma once

#include <cstdint>

struct Unit;

// In the calling thread's world, also inside hosts, in the reserve and among those whose message waits for its tick.
Unit* FindUnitByUID(uint32_t uid);
Unit* FindHostedByUID(Unit& unit, uint32_t uid);  // the unit itself or anything aboard
uint32_t GetUnitUIDOrZero(const Unit* unit);
