#pragma once

#include <mutex>

// Held by the war planner while it computes a plan on a world, and by whoever replaces the head world.
extern std::mutex WarPlanWorldMutex;
