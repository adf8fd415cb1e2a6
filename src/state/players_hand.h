#pragma once

#include <vector>

#include "core/threads/relaxed.h"

struct Unit;

// What the player points at and holds, for scripts and for the reserve, which deploys itself. The screen sets it in
// each frame.
struct PlayersHand {
    Relaxed<float> mapX = 0, mapY = 0;  // under the mouse
    Relaxed<Unit*> selected = nullptr;
    std::vector<const Unit*> reserve;  // follow the mouse until they are put down; main thread
};
inline PlayersHand TheHand;
