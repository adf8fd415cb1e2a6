#pragma once

#include <cstdint>
#include <vector>

struct Unit;

// Marks on units, for passes that must meet each one once. A pass holds a slot, takes values that no earlier pass had,
// and needs to clear nothing.
int LockTimestamp();
void UnLockTimestamp(int slot);
int64_t& GetVisitStamp(const Unit& unit, int slot);
int64_t NewVisitStamps(int count = 1);      // the first of so many new values
int64_t GetTimestampCounter();              // the value last given out; goes into saves
void RaiseTimestampCounter(int64_t value);  // units may have newer stamps than the save that is read

// Holds a slot until the end of the scope.
class TimestampLock {
  public:
    TimestampLock() : slot(LockTimestamp()) {}
    ~TimestampLock() { UnLockTimestamp(slot); }
    TimestampLock(const TimestampLock&) = delete;
    TimestampLock& operator=(const TimestampLock&) = delete;

    const int slot;
};

// One pass over units.
class UnitWalk {
  public:
    void Mark(const Unit& unit) const { GetVisitStamp(unit, m_lock.slot) = m_stamp; }
    bool IsMarked(const Unit& unit) const { return GetVisitStamp(unit, m_lock.slot) == m_stamp; }
    // True the first time that this pass meets the unit.
    bool Visit(const Unit& unit) const { return IsMarked(unit) ? false : (Mark(unit), true); }

    int Slot() const { return m_lock.slot; }
    int64_t Stamp() const { return m_stamp; }

  private:
    TimestampLock m_lock;
    int64_t m_stamp = NewVisitStamps();
};

void StampUnitAndHostChain(const Unit& unit, int slot, int64_t stamp);
// Whatever the unit refers to: hosts, guests, attackers, blockers, the other parties of its orders and plans.
void StampLinkedUnits(const Unit& unit, int slot, int64_t stamp);
void MarkMadeInHeadWorld(Unit& unit);  // with all that it carries

Unit* FindLastAttackerInSet(const Unit& unit, const std::vector<Unit*>& units);
Unit* FindLastAttackerWithStamp(const Unit& unit, int slot, int64_t stamp);
Unit* FindAttackTargetInRange(const Unit& unit, const std::vector<Unit*>& units);  // of the first such attack order

struct ScoredUnit {
    float score = 0;
    Unit* unit = nullptr;
};
using UnitScoreList = std::vector<ScoredUnit>;
