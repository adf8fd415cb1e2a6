#pragma once

#include <iterator>

#include "units/contacts/schedule.h"
#include "units/unit.h"

// A war of thousands doesn't fit into the processor's caches. While one unit has its turn, what the next ones will read
// is on its way.

inline void FetchMemory(const void* from, const void* end) {
    constexpr size_t line = 64;
    for (const char* at = static_cast<const char*>(from); at < end; at += line) __builtin_prefetch(at);
}

// What a step comes to through the unit; its own record must have come.
inline void FetchBelongings(const Unit& unit) {
    if (const ContactSchedule* schedule = unit.ContactSchedule.get()) FetchMemory(schedule, &schedule->queues);
    if (const Route* route = unit.Route.get()) FetchMemory(route, route + 1);
    if (!unit.CurrentOrder.empty()) FetchMemory(&unit.CurrentOrder.front(), &unit.CurrentOrder.front() + 1);
}

// The action may add units to the list.
template <class List, class Action>
void ForEachUnit(List& list, Action&& action) {
    for (auto node = list.begin(); node != list.end(); ++node) {
        if (auto next = std::next(node); next != list.end()) {
            FetchBelongings(*next->unit);
            if (++next != list.end()) FetchMemory(next->unit, &next->unit->Timestamps);
        }
        action(*node->unit);
    }
}
