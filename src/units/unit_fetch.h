#pragma once

#include <iterator>
#include <utility>

#include "units/contacts/schedule.h"
#include "units/unit.h"

// A war of thousands doesn't fit into the processor's caches. While one unit has its turn, what the next ones will read
// is on its way.

inline void FetchMemory(const void* from, const void* end) {
    constexpr size_t line = 64;
    for (const char* at = static_cast<const char*>(from); at < end; at += line) __builtin_prefetch(at);
}

// What a step comes to through the unit, whose front must have come. Those without orders seldom need to be shown anew.
inline void FetchBelongings(const Unit& unit) {
    if (const ContactSchedule* schedule = unit.ContactSchedule.get()) FetchMemory(schedule, &schedule->queues);
    if (const Route* route = unit.Route.get()) FetchMemory(route, route + 1);
    if (unit.CurrentOrder.empty()) return;
    FetchMemory(&unit.CurrentOrder.front(), &unit.CurrentOrder.front() + 1);
    FetchMemory(&unit.Visibility, &unit.Timestamps);
}

// Walks that read little of each unit get further ahead: `for (Unit& unit : FetchFronts(list))`. The list stays as it
// is.
template <class List>
class FetchFronts {
    using NodeOfList = decltype(std::declval<List&>().begin());

  public:
    explicit FetchFronts(List& list) : m_begin(list.begin()), m_end(list.end()) {}

    class Walk {
      public:
        Walk(NodeOfList node, NodeOfList end) : m_node(node), m_ahead(node), m_end(end) {
            constexpr int lead = 8;
            for (int i = 0; i < lead; i++) FetchNext();
        }
        Unit& operator*() const { return *m_node->unit; }
        Walk& operator++() {
            ++m_node;
            FetchNext();
            return *this;
        }
        NodeOfList Node() const { return m_node; }
        bool operator==(const NodeOfList& end) const { return m_node == end; }

      private:
        void FetchNext() {
            if (m_ahead == m_end) return;
            constexpr size_t front = 128;
            FetchMemory(m_ahead->unit, reinterpret_cast<const char*>(m_ahead->unit) + front);
            ++m_ahead;
        }

        NodeOfList m_node, m_ahead, m_end;
    };
    Walk begin() const { return {m_begin, m_end}; }
    NodeOfList end() const { return m_end; }

  private:
    NodeOfList m_begin, m_end;
};

// Of short lists of other units: all are on their way before the first is read.
template <class List>
void FetchListed(const List& list) {
    if (list.size() < 2) return;
    for (const auto& entry : list) __builtin_prefetch(entry.unit);
}

// So many nodes on, or the end.
template <class Node>
Node PassOver(Node node, Node end, int count) {
    while (count-- > 0 && node != end) ++node;
    return node;
}

// The action may add units to the list.
template <class List, class Action>
void ForEachUnit(List& list, Action&& action) {
    for (auto node = list.begin(); node != list.end(); ++node) {
        if (auto soon = PassOver(node, list.end(), 2); soon != list.end()) {
            FetchBelongings(*soon->unit);
            if (auto later = PassOver(soon, list.end(), 2); later != list.end())
                FetchMemory(later->unit, &later->unit->Visibility);
        }
        action(*node->unit);
    }
}

// For looks at what players know, which is mostly as it was.
template <class List, class Action>
void ForEachKnownUnit(List& list, Action&& action) {
    for (auto node = list.begin(); node != list.end(); ++node) {
        if (auto soon = PassOver(node, list.end(), 4); soon != list.end()) {
            __builtin_prefetch(soon->unit->ContactSchedule.get());
            if (soon->unit->Owner >= 0) __builtin_prefetch(&soon->unit->Visibility[soon->unit->Owner]);
            if (auto later = PassOver(soon, list.end(), 4); later != list.end())
                FetchMemory(later->unit, &later->unit->RangeLeft);
        }
        action(*node->unit);
    }
}
