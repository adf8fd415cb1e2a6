#pragma once

#include <cstdint>
#include <vector>

struct MissileType;
struct RadarType;
struct UnitType;

// Marks on unit, missile and radar types, so that a pass looks at each type once. A mark counts until the buffer is
// given back, and for nobody else.
class VisitStamps {
  public:
    void MarkUnitType(const UnitType* type);
    bool IsUnitTypeMarked(const UnitType* type) const;
    bool TestAndMarkUnitType(const UnitType* type);  // false when it was marked already
    // The type, its state chain and its related types.
    void MarkUnitTypeFamily(const UnitType* type);
    // Stamps of one's own choosing: a type's stamp less the generation tells what was put there.
    void SetUnitTypeFamilyStamp(const UnitType* type, int64_t stamp);
    int64_t& GetUnitTypeSlot(const UnitType* type);

    void MarkMissileType(const MissileType* type);
    bool IsMissileTypeMarked(const MissileType* type) const;
    bool TestAndMarkMissileType(const MissileType* type);
    void SetMissileTypeStamp(const MissileType* type, int64_t stamp);
    int64_t GetMissileTypeStamp(const MissileType* type) const;

    void MarkRadarType(const RadarType* type);
    bool IsRadarTypeMarked(const RadarType* type) const;

    void Reset();

    int64_t generation = 0;  // the holder may raise it to forget all marks

  private:
    friend VisitStamps* AcquireVisitStamps();
    friend void ReleaseVisitStamps(VisitStamps* stamps);
    friend void ResetVisitStamps();
    std::vector<int64_t> m_unitTypes;
    std::vector<int64_t> m_missileTypes;
    std::vector<int64_t> m_radarTypes;
    VisitStamps* m_nextFree = nullptr;
};

// A buffer of the caller's own, never null: another is made when all are in use, so nobody waits.
VisitStamps* AcquireVisitStamps();
void ReleaseVisitStamps(VisitStamps* stamps);
void ResetVisitStamps();  // while none is held

// Holds a buffer until the end of the scope.
class HeldVisitStamps {
  public:
    HeldVisitStamps() : m_stamps(AcquireVisitStamps()) {}
    ~HeldVisitStamps() { ReleaseVisitStamps(m_stamps); }
    HeldVisitStamps(const HeldVisitStamps&) = delete;
    HeldVisitStamps& operator=(const HeldVisitStamps&) = delete;
    VisitStamps* operator->() const { return m_stamps; }
    VisitStamps* Get() const { return m_stamps; }

  private:
    VisitStamps* m_stamps;
};
