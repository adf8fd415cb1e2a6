#include "state/unit_type_list.h"

#include <algorithm>

#include "state/world_state.h"

int64_t CurrentWorldTick() {
    const WorldState* world = GetCurrentWorld();
    return world ? world->tick : -1;
}

UnitTypeCountNode MakeUnitTypeCount(UnitType* type, int32_t count) { return {type, count, CurrentWorldTick()}; }

static auto FindType(auto& list, const UnitType* type) {
    return std::ranges::find(list, type, &UnitTypeCountNode::type);
}

UnitTypeCountNode* AddUnitTypeCount(UnitTypeCountList& list, UnitType* type, int32_t count) {
    auto found = FindType(list, type);
    if (found == list.end()) return &list.emplace_back(MakeUnitTypeCount(type, count));
    found->count += count;
    return &*found;
}

UnitTypeCountNode* AddUnitTypeCountAtCurrentTick(UnitTypeCountList& list, UnitType* type, int32_t count) {
    int64_t tick = CurrentWorldTick();
    for (UnitTypeCountNode& node : list) {
        if (node.type != type || node.tick != tick) continue;
        node.count += count;
        return &node;
    }
    return &list.emplace_back(UnitTypeCountNode{type, count, tick});
}

void AddUnitTypeCounts(UnitTypeCountList& list, const UnitTypeCountList& added) {
    for (const UnitTypeCountNode& node : added) AddUnitTypeCount(list, node.type, node.count);
}

bool RemoveUnitTypeCount(UnitTypeCountList& list, const UnitType* type, int32_t count) {
    auto found = FindType(list, type);
    if (found == list.end()) return false;
    if (count < found->count)
        found->count -= count;
    else
        list.erase(found);
    return true;
}

void RemoveUnitTypeNodes(UnitTypeCountList& list, const UnitType* type) {
    std::erase_if(list, [type](const UnitTypeCountNode& node) { return node.type == type; });
}

bool HasUnitTypeWithCount(const UnitTypeCountList& list, const UnitType* type) {
    return std::ranges::any_of(list, [type](const UnitTypeCountNode& n) { return n.type == type && n.count > 0; });
}

int32_t SumUnitTypeCount(const UnitTypeCountList& list, const UnitType* type) {
    int32_t sum = 0;
    for (const UnitTypeCountNode& node : list)
        if (node.type == type && node.count > 0) sum += node.count;
    return sum;
}
