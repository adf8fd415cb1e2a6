#pragma once

#include <atomic>
#include <cstdint>

#include "core/memory/pool_allocator.h"

struct GlobePoint;
struct MissileType;
struct Unit;
struct UnitNode;
struct UnitOrder;
struct UnitType;
struct WeaponConfig;

// How a new unit starts.
struct UnitSetUp {
    bool ranges = true;              // builds its range rings
    bool contacts = true;            // takes part in sight and combat
    bool refill = true;              // with weapons, guests and stores
    WeaponConfig* config = nullptr;  // null: its type's usual one
};

// A new object with a new id, not yet in any world's lists. Any thread may make one.
Unit* NewUnit(UnitType* type, int owner, Unit* host, const UnitSetUp& setUp = {});
// Its orders are an attack on the point or target. With an order it only serves an estimate: it has neither id nor
// contacts.
Unit* ConstructMissile(MissileType* type, Unit* launcher, int launchIndex, const GlobePoint& point, Unit* target,
                       Unit* subject, const UnitOrder* order);
void ShowToOwner(Unit& unit);           // who always knows where it is
Unit* NewBareUnit();                    // for those who fill it themselves: without id, type and contacts
Unit* NewUnitLike(const Unit& source);  // with all but what is OfOneWorld

// Gives up the contacts of the unit and of all that it carries.
void ReleaseContactSchedules(Unit& unit);
// One pass over a list of killed units: those above the greatest age are freed, those from the release age on give up
// their contacts.
void AgeKilledList(PooledList<UnitNode>& list, int64_t maximumAge, int64_t releaseAge);

struct UnitCounts {
    std::atomic<int32_t> live{0};
    std::atomic<int32_t> made{0};
    std::atomic<int32_t> destroyed{0};
};
extern UnitCounts TheUnitCounts;
