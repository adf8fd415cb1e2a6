/*
 * Times the copying of a crowded world. It fills a world with units that differ in missiles,
 * routes, orders and hosts, then copies the listed ones again and again and frees the copies. The
 * world is made the thread's own before the first unit is created and let go after the last is
 * freed.
 */
#include <memory>

#include <benchmark/benchmark.h>

#include "rules/units/unit_type.h"
#include "seams/units.h"
#include "state/player.h"
#include "state/units/route.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/unit_copy.h"
#include "units/unit_life.h"

// A request for a moment that has passed copies every unit: 3,000 of them take less than 10 ms.
static void CopyUnits(benchmark::State& state) {
    WorldState world;
    SetThreadWorldState(&world);
    PlayerCount = 10;
    UnitType type;
    for (int i = 0; i < 3000; i++) {
        Unit* unit = NewBareUnit();
        unit->Type = &type;
        unit->Owner = i % 10;
        unit->Missiles.resize(3);
        unit->StoredMissiles.resize(i % 2);
        unit->HostedConfigs.resize(i % 3);
        unit->Delays.resize(1);
        unit->Position.SetFromMapCoords(0.3f, 0.3f);
        unit->Route = std::make_unique<Route>();
        unit->Route->ResetToPoint(unit->Position);
        // The first listed unit is target and host for the later ones. It is null for unit 0
        // alone, which takes neither branch that uses it.
        Unit* target = world.units.empty() ? nullptr : world.units.front().unit;
        if (i % 2) {
            for (int step = 0; step < 4; step++)
                unit->Route->AppendStep(unit->Position, GlobePoint(0.3f + 0.01f * step, 0.31f), 0);
            unit->CurrentOrder = {InitUnitOrder(otGoto, unit->Position),
                                  InitUnitOrder(otAttack, unit->Position, target)};
            unit->LastAttacked = {{target, 1}};
        }
        // One unit in five is hosted: it is linked from both sides and kept out of the world's
        // list, which ends up with 2,400 entries.
        if (i % 5 == 4) {
            unit->OnMap = false;
            unit->Host = target;
            target->Hosted.push_back({unit});
        } else {
            world.units.push_back({unit});
        }
    }
    std::vector<Unit*> copies;
    for (auto _ : state) {
        for (const UnitNode& node : world.units) copies.push_back(CopyUnit(*node.unit));
        ApplyBackReferences();
        // With argument 1 the clock stands still while the copies are freed; with 0 freeing counts
        // too.
        if (state.range(0)) state.PauseTiming();
        for (Unit* copy : copies) FreeUnit(copy);
        copies.clear();
        if (state.range(0)) state.ResumeTiming();
    }
    state.counters["bytes"] = sizeof(Unit);
    for (const UnitNode& node : world.units) FreeUnit(node.unit);
    world.units.clear();
    SetThreadWorldState(nullptr);
}
BENCHMARK(CopyUnits)->ArgName("copyingAlone")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);
