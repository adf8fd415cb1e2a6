#pragma once

#include <cstdint>
#include <string_view>

#include "state/game_parameters.h"

// A side's forces in a file, which only fits the game mode and the prices that it was made with.

uint32_t ComputeDistributionChecksum();
void WriteDistributionPreset(FileStruct& file, std::string_view name, const DistributionLists& lists);
// Fitted to the set-up's selected side. False, with the lists untouched, for a file that can't be used.
bool ReadDistributionPreset(FileStruct& file, const GameParameters& setup, DistributionLists& lists);
