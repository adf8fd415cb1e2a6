#pragma once

#include <cstdint>
#include <vector>

#include "core/memory/by_world.h"

struct Unit;

// Stand-ins for units that were named before they arrived: those made in the reference world, and those of the head
// world. When the unit arrives it takes over the stand-in's record, so that pointers to it stay good.
extern ByWorld<std::vector<Unit*>> DummyUnits;
