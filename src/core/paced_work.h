#pragma once

#include "core/clock.h"

// Work that others can ask for as often as they like: it takes a fifth of the time at most.
class PacedWork {
  public:
    bool IsDue() const { return SteadyClockNow() >= m_next; }
    template <class Work>
    void Do(Work work) {
        const int64_t start = SteadyClockNow();
        work();
        const int64_t end = SteadyClockNow();
        m_next = end + 4 * (end - start);
    }

  private:
    int64_t m_next = 0;
};
