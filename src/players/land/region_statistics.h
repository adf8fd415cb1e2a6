#pragma once

#include <cstdint>

struct StatisticsTable;

// Statistics by name, as scripts ask for them: 0 to 7 by region, 8 to 17 by player; 18 for an unknown name.
constexpr int RegionStatCount = 18;
int GetRegionStatId(const char* name);
inline bool IsRegionStatId(int id) { return id < 8; }
int64_t GetRegionStatValue(const StatisticsTable& statistics, int id, int index);
// Of all active players, now and at the start.
float GetWorldPopulationRatio();
