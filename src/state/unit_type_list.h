#pragma once

#include <cstdint>
#include <vector>

class Parser;
struct UnitType;

// So many units of a type, and the tick of the world when they were noted.
struct UnitTypeCountNode {
    UnitType* type = nullptr;
    int32_t count = 0;
    int64_t tick = -1;  // -1 outside a game

    // ut "NAME" COUNT [at TICK]. A tolerant read gives no type for an unknown name; otherwise that is fatal.
    static UnitTypeCountNode Read(Parser& reader, bool tolerant);
};
using UnitTypeCountList = std::vector<UnitTypeCountNode>;

// The tick of the calling thread's world, -1 without one.
int64_t CurrentWorldTick();

// Made at the current tick.
UnitTypeCountNode MakeUnitTypeCount(UnitType* type, int32_t count = 1);

// Adds to the type's entry, or appends one. The result is valid until the list changes.
UnitTypeCountNode* AddUnitTypeCount(UnitTypeCountList& list, UnitType* type, int32_t count);
// Adds only to an entry of the current tick, so that what arrives later stays apart.
UnitTypeCountNode* AddUnitTypeCountAtCurrentTick(UnitTypeCountList& list, UnitType* type, int32_t count);
void AddUnitTypeCounts(UnitTypeCountList& list, const UnitTypeCountList& added);
// From the first entry of the type, which goes when nothing is left of it. False when there is none.
bool RemoveUnitTypeCount(UnitTypeCountList& list, const UnitType* type, int32_t count);
void RemoveUnitTypeNodes(UnitTypeCountList& list, const UnitType* type);
bool HasUnitTypeWithCount(const UnitTypeCountList& list, const UnitType* type);
int32_t SumUnitTypeCount(const UnitTypeCountList& list, const UnitType* type);  // of positive counts
