#pragma once

#include <vector>

#include "core/random.h"
#include "net/message_queue.h"
#include "rule_data.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/units.h"
#include "small_map.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_life.h"
#include "units/unit_place.h"

// The game's own units on a small map, in the world that decides. Red is player 0 and owns the west.
class UnitWorld : public testing::Test {
  protected:
    UnitWorld() {
        GetRandomEngine().seed(1);
        world.isHead = true;
        headWorld = referenceWorld = &world;
        ResetTechnologyResearchState();
        RecomputeProjectedValues(-1);
    }
    ~UnitWorld() override {
        ClearMessageQueue();
        for (UnitList* list : {&world.units, &world.missiles})
            for (const UnitNode& node : *list) FreeUnit(node.unit);
        world.units.clear();
        world.missiles.clear();
        headWorld = referenceWorld = nullptr;
    }

    static UnitType& Type(const char* name) { return *FindUnitTypeByName(name, true); }
    Unit& Add(const char* type, int owner, float x, float y) {
        UnitSetUp bare;
        bare.ranges = bare.refill = false;
        Unit* unit = NewUnit(&Type(type), owner, nullptr, bare);
        unit->Position.SetFromMapCoords(x, y);
        unit->Route = std::make_unique<Route>();
        unit->Route->ResetToPoint(unit->Position);
        world.units.push_back({unit, 0});
        return *unit;
    }

    struct LoadedRules : RuleData {
        LoadedRules() { EXPECT_EQ(Load(), ""); }
    } rules;
    SmallMap map;
    WorldState& world = map.world;
};
