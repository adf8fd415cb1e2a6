#pragma once

#include <cstdint>

// Of where the current world's movable units stand: equal worlds give equal numbers. -1 when nothing can move.
int32_t UnitPositionChecksum();
