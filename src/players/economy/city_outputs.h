#pragma once

#include <array>
#include <vector>

#include "core/memory/by_world.h"
#include "state/map/city.h"

// Production, science and espionage: each as it were with all its people alive, and of those who are left.
using CityOutputs = std::array<std::array<float, 2>, 3>;
// Of each city in turn; nothing while it is besieged.
std::vector<CityOutputs> GetCityOutputs(const CityList& cities, WorldHalf half);
float GetOutputShare(const City& city);  // of what its owner's land yields, in the reference world
