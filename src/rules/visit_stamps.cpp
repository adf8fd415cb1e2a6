/*
 * Keeps marks on types as numbers in tables indexed by pool index. A type counts as marked while
 * its number equals the buffer's generation, so raising the generation forgets all marks without
 * touching the tables. Buffers are recycled through a chain guarded by a spin lock; marking takes
 * no lock, because a buffer belongs to one holder between AcquireVisitStamps and
 * ReleaseVisitStamps.
 */
#include "rules/visit_stamps.h"

#include <mutex>

#include "core/threads/locks.h"
#include "rules/missiles/missile_type.h"
#include "rules/radars/radar_type.h"
#include "rules/units/unit_type.h"

namespace {

// All buffers ever made; those not in use hang together.
SpinLock FreeLock;
// Head of the chain through m_nextFree, touched only under FreeLock.
VisitStamps* FreeStamps = nullptr;

// Each holder's marks lie above those of the one before; holders may raise theirs a little.
constexpr int64_t GenerationStep = 255;

// Grows the table on demand; new slots hold 0, below the first holder's generation of 255. The
// reference dies when the table grows again.
int64_t& SlotOf(std::vector<int64_t>& stamps, int index) {
    if (static_cast<size_t>(index) >= stamps.size()) stamps.resize(index + 1);
    return stamps[index];
}

int64_t StampOf(const std::vector<int64_t>& stamps, int index) {
    return static_cast<size_t>(index) < stamps.size() ? stamps[index] : 0;
}

}  // namespace

void VisitStamps::MarkUnitType(const UnitType* type) { GetUnitTypeSlot(type) = generation; }

bool VisitStamps::IsUnitTypeMarked(const UnitType* type) const {
    return StampOf(m_unitTypes, GetUnitTypePoolIndex(*type)) == generation;
}

bool VisitStamps::TestAndMarkUnitType(const UnitType* type) {
    if (IsUnitTypeMarked(type)) return false;
    MarkUnitType(type);
    return true;
}

void VisitStamps::MarkUnitTypeFamily(const UnitType* type) { SetUnitTypeFamilyStamp(type, generation); }

// Walks both ways from the type, so any member of a state chain reaches the whole chain. Both
// directions must end in null.
void VisitStamps::SetUnitTypeFamilyStamp(const UnitType* type, int64_t stamp) {
    GetUnitTypeSlot(type) = stamp;
    for (const UnitType* other = type->HighState; other; other = other->HighState) GetUnitTypeSlot(other) = stamp;
    for (const UnitType* other = type->LowState; other; other = other->LowState) GetUnitTypeSlot(other) = stamp;
}

int64_t& VisitStamps::GetUnitTypeSlot(const UnitType* type) { return SlotOf(m_unitTypes, GetUnitTypePoolIndex(*type)); }

void VisitStamps::MarkMissileType(const MissileType* type) { SetMissileTypeStamp(type, generation); }

bool VisitStamps::IsMissileTypeMarked(const MissileType* type) const { return GetMissileTypeStamp(type) == generation; }

bool VisitStamps::TestAndMarkMissileType(const MissileType* type) {
    if (IsMissileTypeMarked(type)) return false;
    MarkMissileType(type);
    return true;
}

void VisitStamps::SetMissileTypeStamp(const MissileType* type, int64_t stamp) {
    SlotOf(m_missileTypes, GetMissileTypePoolIndex(*type)) = stamp;
}

int64_t VisitStamps::GetMissileTypeStamp(const MissileType* type) const {
    return StampOf(m_missileTypes, GetMissileTypePoolIndex(*type));
}

void VisitStamps::MarkRadarType(const RadarType* type) {
    SlotOf(m_radarTypes, GetRadarTypePoolIndex(*type)) = generation;
}

bool VisitStamps::IsRadarTypeMarked(const RadarType* type) const {
    return StampOf(m_radarTypes, GetRadarTypePoolIndex(*type)) == generation;
}

// Tables and generation go back together, or old stamps could match a restarted generation. Until
// the next acquire raises it to 255, absent slots (0) equal the generation and read as marked.
void VisitStamps::Reset() {
    generation = 0;
    m_unitTypes.clear();
    m_missileTypes.clear();
    m_radarTypes.clear();
}

VisitStamps* AcquireVisitStamps() {
    VisitStamps* stamps;
    {
        std::lock_guard hold(FreeLock);
        stamps = FreeStamps;
        if (stamps) FreeStamps = stamps->m_nextFree;
    }
    // Allocated outside the lock, so that other threads don't spin meanwhile.
    if (!stamps) stamps = new VisitStamps;
    // A holder starting at 255 may write stamps up to 509; the next one starts at 510 and sees
    // none of them.
    stamps->generation += GenerationStep;
    return stamps;
}

void ReleaseVisitStamps(VisitStamps* stamps) {
    if (!stamps) return;
    std::lock_guard hold(FreeLock);
    stamps->m_nextFree = FreeStamps;
    FreeStamps = stamps;
}

// Reaches only buffers in the free chain; a held one would keep its stamps.
void ResetVisitStamps() {
    std::lock_guard hold(FreeLock);
    for (VisitStamps* stamps = FreeStamps; stamps; stamps = stamps->m_nextFree) stamps->Reset();
}
