#pragma once

#include <cstdint>
#include <vector>

struct Unit;
struct UnitType;

// A unit that can carry others, or launch something that can.
struct CarrierReachEntry {
    Unit* Host = nullptr;
    std::vector<UnitType*> CarrierTypes;
    std::vector<float> Reaches;  // of each type, in km
};

struct CarrierReachTable {
    int64_t BuiltTick = -1;
    std::vector<CarrierReachEntry> Entries;
};
void UpdateCarrierReachTable(CarrierReachTable& table, int player);  // once a tick
