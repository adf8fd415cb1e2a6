#pragma once

#include <cstdint>
#include <vector>

struct Unit;

struct UnitGroupMember {
    Unit* unit = nullptr;
    int32_t mark = 0;  // -1: keeps its place during placement
};

// Units that follow a leader in formation.
struct UnitGroup {
    Unit* escorted = nullptr;  // a unit of another player that the group follows
    Unit* leader = nullptr;
    std::vector<UnitGroupMember> members;
    float speed = 0;
    float formationRadius = 0;  // great-circle angle
    int32_t groundCount = 0;    // members that are not airborne
    int32_t airCount = 0;
};
