/*
 * Condenses the map positions of movable units into one checksum, in which the units' order in the
 * world counts as well as their coordinates.
 */
#include "units/position_checksum.h"

#include <cmath>
#include <vector>

#include "core/files/crc32.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"

// A type with no speed of its own still counts when its speed for this owner is above 0.
static bool CanMove(const Unit& unit) {
    const UnitType& type = *unit.Type;
    return type.Speed > 0 || type.UnitClass == SatelliteClass || GetSpeed(type, unit.Owner) > 0;
}

int32_t UnitPositionChecksum() {
    const WorldState* world = GetCurrentWorld();
    if (!world) return -1;
    thread_local std::vector<int16_t> positions;
    positions.clear();
    for (const UnitNode& node : world->units) {
        if (!node.unit->Type || !CanMove(*node.unit)) continue;
        // Rounds to steps of 1/65535 of the map: 0.75 becomes 49151, stored as -16385 with the
        // same 16 bits.
        for (float coordinate : {node.unit->Position.mapX, node.unit->Position.mapY})
            positions.push_back(static_cast<int16_t>(std::lround(coordinate * 65535)));
    }
    if (positions.empty()) return -1;
    return static_cast<int32_t>(ComputeCrc32(positions.data(), positions.size() * sizeof(int16_t)));
}
