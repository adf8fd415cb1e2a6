#pragma once

#include <array>
#include <cstdint>
#include <string>

// How many ticks the levels of the speed dial run in a frame. With a divider one tick takes so many frames.
struct SpeedTable {
    std::array<int32_t, 5> ticks;
    std::array<int32_t, 5> dividers{1, 1, 1, 1, 1};
};
extern SpeedTable GameSpeeds, ReplaySpeeds;
void ReadSpeedConfig();  // "speed.txt"

struct SpeedChoice {
    int ticks = 0;
    int divider = 1;
};
// By the players' dials, of a replay its own choice, of a game that nobody plays the map's.
SpeedChoice GetSpeedChoice();

std::string FormatElapsedGameTime();
// Empty when nothing is counted down.
std::string FormatEndGameCountdownText();
std::string FormatNoNukesCountdownText();
std::string FormatShortPeaceCountdown();
std::string FormatPeaceCountdownText();
