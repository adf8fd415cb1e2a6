#pragma once

#include <cstdint>
#include <list>

struct MissileType;
struct UnitType;

// One order of a production queue: a unit type or a missile type, never both.
struct ConstructionItem {
    int32_t id = 0;  // from NewConstructionItemId; a copy takes a new one
    UnitType* unitType = nullptr;
    MissileType* missileType = nullptr;
    // In hundredths of a production cost.
    float totalCost = 0;
    float remainingCost = 0;
    uint8_t opt = 0;
    bool hold = false;  // nothing is spent while the first item has it; never stored or sent
};

using ConstructionQueue = std::list<ConstructionItem>;
