#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

#include "core/memory/by_player.h"
#include "state/map/cell.h"
#include "world/color_match.h"

// Tells by its colour which player a pixel of an ownership picture means. Colours that look alike count as equal.
class PlayerColourMatcher {
  public:
    PlayerColourMatcher();
    int Match(const uint8_t* pixel);  // red, green, blue; NoOwner for no player's colour

  private:
    ByPlayer<LabColor> players;
    std::unordered_map<uint32_t, uint8_t> known;
};
