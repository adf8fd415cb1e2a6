#pragma once

#include <cstdint>

#include "core/geometry/globe.h"
#include "core/memory/slim_vector.h"

struct Unit;

// A unit named by another object, with a number whose meaning depends on the list (mostly a world tick). Each tick
// reads thousands of them.
struct UnitRefNode {
    Unit* unit = nullptr;
    int32_t value = 0;
    uint32_t uid = 0;  // names the unit while a world is being read, until the references are resolved
};
using UnitRefList = SlimVector<UnitRefNode>;

// What one player knows of a unit. Passes over all units read it: it is as large as a line of the cache.
struct VisibilityRecord {
    static constexpr float NeverSeen = 2147483648.0f;

    int32_t vis = 0;           // 0 unseen now; -1 for the owner
    bool ghost = false;        // a last known position exists
    bool know_exists = false;  // the player knows that there is such a unit
    uint8_t precise = 0;       // bit 0: the known position is precise
    // Where it was when it was last lost from sight; while it is seen it is where it is.
    GlobePoint pos;
    Vec3 head{0, 0, 1};
    float ftseen = NeverSeen;  // NeverSeen until the player has had the launcher of this missile revealed
    // The player's units that attacked or followed this one; they resume when it shows up again.
    UnitRefList rattack;
    UnitRefList rfollow;
};

// Somebody waits for the unit to show up again.
inline bool IsAwaited(const VisibilityRecord& record) { return !record.rattack.empty() || !record.rfollow.empty(); }
