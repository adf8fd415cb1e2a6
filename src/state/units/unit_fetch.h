#pragma once

#include <array>
#include <iterator>
#include <vector>

#include "core/memory/fetch.h"
#include "core/threads/parallel.h"
#include "state/units/guest_changes.h"
#include "state/units/schedule.h"
#include "state/units/unit.h"

// A war of thousands doesn't fit into the processor's caches. While one unit has its turn, what the next ones will read
// is on its way.

constexpr size_t FrontOfUnit = 4 * LineOfCache;  // what every step reads

// In the coming step: most have nothing to fire at.
inline bool MayEngage(const Unit& unit) {
    return unit.ContactSchedule && !unit.MissileType && (unit.HasMissilesInRange || unit.EngageCountdown == 0);
}
inline bool MayUseWeapons(const Unit& unit) { return unit.CurrentOrder.MayHold(otAttack) || MayEngage(unit); }

// What a step comes to through the unit, whose front must have come. Mostly those around it needn't be looked at.
inline void FetchBelongings(const Unit& unit, bool looksAround = true) {
    if (MayEngage(unit)) FetchMemory<3 * LineOfCache>(unit.ContactSchedule.get());  // to its targets
    if (const Route* route = unit.Route.get()) FetchToWrite<LineOfCache>(route);
    if (!unit.CurrentOrder.empty()) {
        FetchToWrite<sizeof(UnitOrder)>(&unit.CurrentOrder.front());
        if (unit.CurrentOrder.MayNameUnits()) Fetch(&unit.CurrentOrder.back());
    }
    Fetch(unit.Delays.data());
    if (!unit.LastAttacked.empty()) FetchMemory<3 * LineOfCache>(unit.LastAttacked.data());
    if (looksAround) Fetch(unit.PotentialBlockers.data());
    if (!unit.CurrentOrder.empty() || !unit.Hosted.empty()) FetchToWrite<LineOfCache>(&unit.Place);
    if (MayUseWeapons(unit)) Fetch(&unit.Missiles);
    Fetch(unit.Hosted.data());
    Fetch(unit.LaunchedHosted.data());
}

// What it comes to through its belongings, which must have come.
inline void FetchWayAndOthers(const Unit& unit, bool looksAround = true) {
    if (const size_t orders = unit.CurrentOrder.size(); orders > 1 && unit.CurrentOrder.MayNameUnits()) {
        FetchMemory<sizeof(UnitOrder)>(&*std::next(unit.CurrentOrder.begin()));
        if (orders > 3) Fetch(&*std::prev(unit.CurrentOrder.end(), 2));
    }
    if (const Unit* target = unit.CurrentOrder.empty() ? nullptr : unit.CurrentOrder.front().target) {
        Fetch(target);
        Fetch(&target->Missiles);
        if (unit.Owner >= 0) Fetch(&target->Visibility[unit.Owner]);
    }
    if (looksAround)
        for (const UnitRefNode& node : unit.PotentialBlockers) Fetch(node.unit);
    if (!unit.Hosted.empty() && !AreGuestsAsTidied(unit))
        for (const HostedEntry& guest : unit.Hosted) FetchMemory<2 * LineOfCache>(guest.unit);
    for (const UnitRefNode& guest : unit.LaunchedHosted) FetchMemory<2 * LineOfCache>(guest.unit);
    if (unit.Route && !unit.Route->steps.empty()) Fetch(&unit.Route->steps.front());
    if (MayUseWeapons(unit)) Fetch(unit.Missiles.data());
    if (!MayEngage(unit)) return;
    const ContactSchedule& schedule = *unit.ContactSchedule;
    if (unit.HasMissilesInRange) Fetch(schedule.missilesToStop.data());
    if (schedule.hasMissilesComing) Fetch(schedule.missilesComing.data());
}

// What it comes to through these others.
inline void FetchWhatOthersHave(const Unit& unit) {
    if (const Unit* target = unit.CurrentOrder.empty() ? nullptr : unit.CurrentOrder.front().target)
        Fetch(target->Missiles.data());
    if (!MayEngage(unit)) return;
    const ContactSchedule& schedule = *unit.ContactSchedule;
    if (unit.HasMissilesInRange)
        for (const ContactEvent& event : schedule.missilesToStop) Fetch(event.subject->unit);
    if (schedule.hasMissilesComing) Fetch(&*schedule.missilesComing.front().subject);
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
            constexpr int lead = 16;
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
            FetchMemory<2 * LineOfCache>(m_ahead->unit);
            ++m_ahead;
        }

        NodeOfList m_node, m_ahead, m_end;
    };
    Walk begin() const { return {m_begin, m_end}; }
    NodeOfList end() const { return m_end; }

  private:
    NodeOfList m_begin, m_end;
};

// For walks by number.
template <class List>
std::vector<Unit*> ListUnits(const List& list) {
    std::vector<Unit*> units;
    units.reserve(list.size());
    for (const auto& node : list) units.push_back(node.unit);
    return units;
}

// For looks that change nothing of others: several threads share the numbers below `count` where that pays. The action
// gets the first of a share and the end.
template <class Action>
void ShareOut(size_t count, Action&& action) {
    static LoopCost cost;  // of this action
    ParallelForAtOnce(cost, count, action);
}
// The action gets one number after the other.
template <class Action>
void SideBySide(size_t count, Action&& action) {
    ShareOut(count, [&](size_t first, size_t end) {
        for (size_t i = first; i < end; i++) action(i);
    });
}

// Of short lists of other units: all are on their way before the first is read.
template <class List>
void FetchListed(const List& list) {
    if (list.size() < 2) return;
    for (const auto& entry : list) Fetch(entry.unit);
}

// So many nodes on, or the end.
template <class Node>
Node PassOver(Node node, Node end, int count) {
    while (count-- > 0 && node != end) ++node;
    return node;
}

// The unit that stands so many places ahead in a walk which calls Follow after each; null beyond the end.
template <class List>
class UnitAhead {
  public:
    UnitAhead(List& list, int count) : m_node(PassOver(list.begin(), list.end(), count)), m_end(list.end()) {}
    void Follow() {
        if (m_node != m_end) ++m_node;
    }
    Unit* Get() const { return m_node != m_end ? m_node->unit : nullptr; }

  private:
    decltype(std::declval<List&>().begin()) m_node, m_end;
};

// The action may add units to the list.
template <class List, class Action>
void ForEachUnit(List& list, Action&& action) {
    constexpr size_t nearest = 1, next = 3, soon = 6, later = 12;
    std::array<const Unit*, 16> coming{};
    auto ahead = list.begin();
    auto fetch = [&](size_t turn) {
        const Unit* unit = ahead == list.end() ? nullptr : (ahead++)->unit;
        coming[turn % coming.size()] = unit;
        if (!unit) return;
        FetchToWrite<FrontOfUnit>(unit);
    };
    for (size_t turn = 0; turn < later; turn++) fetch(turn);
    size_t turn = 0;
    for (auto node = list.begin(); node != list.end(); ++node, turn++) {
        auto in = [&](size_t turns) { return coming[(turn + turns) % coming.size()]; };
        if (const Unit* unit = in(nearest)) FetchWhatOthersHave(*unit);
        if (const Unit* unit = in(next)) FetchWayAndOthers(*unit);
        if (const Unit* unit = in(soon)) FetchBelongings(*unit);
        fetch(turn + later);
        action(*node->unit);
    }
}

// For looks at what players know, which is mostly as it was. The action gets the unit and its number and changes
// nothing of others.
template <class Action>
void ForEachKnownUnit(const std::vector<Unit*>& units, Action&& action) {
    SideBySide(units.size(), [&](size_t i) {
        constexpr size_t soon = 4, later = 8;
        if (i + soon < units.size()) {
            const Unit& unit = *units[i + soon];
            Fetch(unit.ContactSchedule.get());
            if (unit.Owner >= 0) Fetch(&unit.Visibility[unit.Owner]);
        }
        if (i + later < units.size()) FetchMemory<2 * LineOfCache>(units[i + later]);
        action(*units[i], i);
    });
}
