#pragma once

#include <cstdint>

struct Unit;

// Who sees a unit from now on, and what he knows of it. Thousands of these wait at once, so they have no record with a
// form like other messages, but a few bytes in the queue.
struct SightChange {
    int32_t vis = 0;
    uint8_t player = 0;
    uint8_t precise = 0;
    bool ghost = false;
    bool know_exists = false;
};

void SendUnitVisibility(Unit& unit, int player);
