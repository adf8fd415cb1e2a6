#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The file of a city's model: blocks of houses around a few towers. Its name decides how they stand, its people how
// many they are and how high.
std::vector<uint8_t> BuildCityModel(const std::string& name, double people);
