#pragma once

#include <algorithm>
#include <cstdint>
#include <mutex>
#include <vector>

#include "state/tick_key.h"
#include "state/units/schedule.h"

struct Unit;

// Units that came with messages whose tick hasn't been reached. The computer players' threads look at them while
// others come.
class QueuedUnits {
  public:
    void Add(Unit* unit, TickKey key);
    void Remove(const Unit* unit);
    void DestroyAfter(TickKey key);
    bool IsEmpty() const;
    Unit* Find(uint32_t uid) const;  // one of them or anything aboard

    // None leaves meanwhile.
    template <class Test>
    bool Any(Test&& test) const {
        std::lock_guard hold(m_lock);
        return std::ranges::any_of(m_units, [&](const Entry& entry) { return test(*entry.unit); });
    }

  private:
    struct Entry {
        Unit* unit;
        TickKey key;
        uint32_t uid;  // so that a search need not touch the unit
    };
    mutable std::mutex m_lock;
    std::vector<Entry> m_units;
};
extern QueuedUnits PendingCreatedUnits;
extern QueuedUnits PendingLaunchedMissiles;

Unit* FindQueuedUnit(uint32_t uid, bool missile);
