#pragma once

#include <cmath>

#include "core/geometry/vector_math.h"
#include "core/ui_clock.h"

// Rhythms of the map, from 0 to 1. Periods are UI ticks.

inline float Phase(int period) { return float(UITick % period) / float(period); }
inline float SlowPulse(int period) { return std::fabs(std::sin(Phase(period) * Pi)); }       // once in the period
inline float QuickPulse(int period) { return std::fabs(std::sin(Phase(period) * 2 * Pi)); }  // twice
