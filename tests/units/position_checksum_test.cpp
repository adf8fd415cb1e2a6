/*
 * Checks that the checksum of positions follows units that can move, ignores buildings and tiny
 * shifts, and is -1 while nothing in the world counts.
 */
#include "units/position_checksum.h"

#include <memory>
#include <vector>

#include <gtest/gtest.h>

#include "rules/units/unit_type.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"

TEST(PositionChecksum, CoversWhatCanMove) {
    UnitType tank, house, satellite;
    tank.Speed = 30;
    satellite.UnitClass = SatelliteClass;
    std::vector<std::unique_ptr<Unit>> units;
    WorldState world;
    WorldScope scope(&world);
    EXPECT_EQ(UnitPositionChecksum(), -1);
    auto add = [&](UnitType& type, float x, float y) {
        Unit* unit = units.emplace_back(std::make_unique<Unit>()).get();
        unit->Type = &type;
        unit->Position.SetFromMapCoords(x, y);
        world.units.push_back({unit, 0});
        return unit;
    };
    Unit* still = add(house, 0.1f, 0.1f);
    // A unit whose type has no speed adds nothing, so the result is still that of an empty world.
    EXPECT_EQ(UnitPositionChecksum(), -1);
    Unit* moving = add(tank, 0.25f, 0.5f);
    add(satellite, 0.75f, 0.5f);
    int32_t before = UnitPositionChecksum();
    still->Position.SetFromMapCoords(0.2f, 0.2f);
    // At 0.25 this is about three steps of a float: the stored position does change, but by less
    // than the checksum may notice.
    moving->Position.SetFromMapCoords(0.25f + 1e-7f, 0.5f);
    EXPECT_EQ(UnitPositionChecksum(), before);
    moving->Position.SetFromMapCoords(0.2501f, 0.5f);
    EXPECT_NE(UnitPositionChecksum(), before);
    world.units.clear();  // they are the test's own
}
