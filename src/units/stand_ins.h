#pragma once

#include <cstdint>

struct Unit;

// In the calling thread's world. An unknown unit that may still come gets a stand-in, which the real one takes over
// when it arrives.
Unit* FindUnitOrStandIn(uint32_t uid, bool mayCome = true);
void FreeDummyUnits();
