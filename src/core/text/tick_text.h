#pragma once

#include <cstdint>
#include <string>

constexpr int SecondsText = 2628;

// Times of the game for the player: 60 ticks are a second.
std::string FormatTicksAsTime(int64_t ticks, bool capAt100Hours);
std::string FormatWait(int64_t ticks, bool capAt100Hours);  // the same, but seconds alone say that they are seconds
std::string FormatElapsedTicks(int64_t ticks);
