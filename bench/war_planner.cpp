/*
 * Measures two stages of planning a large missile strike: computing the strikes, and applying the
 * result to the plan. Both run on one Earth that is loaded once per process and filled with silos
 * and radar stations, while each iteration builds a fresh plan. The benchmark argument picks the
 * variant, which decides the kind of target and how the plan spreads or saturates its attack.
 */
#include <cstdlib>
#include <filesystem>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "seams/loading.h"
#include "session/loading.h"
#include "state/game_parameters.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "warplan/plan_orders.h"
#include "warplan/strike_computation.h"

namespace {

constexpr int Silos = 300, Targets = 2000;
// The order matters: Prepare takes everything from AgainstCities on as an attack on cities, and
// ApplyLargePlan runs the whole range from first to last.
enum Variant { AgainstUnits, Saturating, AgainstCities, SpreadingOverCities };

void Scatter(const char* typeName, const char* cityName, int count) {
    const City& city = *FindCityByName(cityName, true);
    // Up to 0.015 map units either way from the city. The generator is not seeded here.
    auto offset = [] { return (float(std::rand()) / float(RAND_MAX) - 0.5f) * 0.03f; };
    for (int i = 0; i < count; i++) {
        Unit* unit = NewUnit(FindUnitTypeByName(typeName, true), city.Owner, nullptr);
        PrepareUnitWithoutReserve(*unit, nullptr, city.Position.mapX + offset(), city.Position.mapY + offset());
        // A type without weapon configurations stays unarmed; others get the first one, and their
        // missiles are filled from it.
        if (!unit->Type->WeaponConfigs.empty()) {
            unit->ConfigUsed = unit->ChosenConfig = &unit->Type->WeaponConfigs.front();
            unit->Missiles = GetMissilesForUnit(*unit->ConfigUsed, *unit);
        }
        // Makes the unit known to LocalPlayer at its real position, so this has to follow the
        // placing above.
        VisibilityRecord& known = unit->Visibility[LocalPlayer];
        known.vis = known.ghost = true;
        known.pos = unit->Position;
        unit->OnMap = true;
        referenceWorld->units.push_back({unit});
    }
}

// Silos around Madrid, and radar stations around Moscow.
void SetUpEarth() {
    // The loaded world itself marks the setup as done, so later calls return at once.
    if (referenceWorld) return;
    al_init(), al_init_font_addon(), al_init_ttf_addon();
    SetUserFolder(std::filesystem::temp_directory_path() / "bench_war_planner");
    SetDataFolder(BuiltDataFolder);
    LoadTechnologies();
    LoadUnitTypes();
    GameParameters setup;
    setup.SetTechLevel(4);
    LoadGameWorld(setup, {.referenceWorldOnly = true, .applySetup = true});
    referenceWorld->peaceTimer = referenceWorld->noNukesTimer = 0;
    // Has to be set before Scatter, which writes the visibility records of LocalPlayer.
    LocalPlayer = FindCityByName("Madrid", true)->Owner;
    Scatter("MissileSilo", "Madrid", Silos);
    Scatter("RadarStation", "Moscow", Targets);
}

void Prepare(PlayerAISubPlan& plan, int64_t variant) {
    SetUpEarth();
    // The missile type is shared by all plans, so the flag is written on every call; otherwise one
    // variant's setting would carry over into the next.
    FindMissileTypeByName("IntercontinentalMissile", true)->MaximizeExposure = variant == SpreadingOverCities;
    plan.Attackers.ToggleUnitType(FindUnitTypeByName("MissileSilo", true), false);
    plan.Targets.ToggleUnitType(variant >= AgainstCities ? CityUnitType : FindUnitTypeByName("RadarStation", true),
                                false);
    plan.EnemyBitscale = PlayerSet::Everybody - PlayerSet(LocalPlayer);
    plan.AllowNuclear = true;
    plan.SaturateAttack = variant == Saturating;
    // Comes after the settings above, and before the callers use plan.Computation.
    plan.Prepare();
}

// On the planner's own thread: under a second.
void ComputeLargePlan(benchmark::State& state) {
    // Loads the world outside the loop, which keeps loading out of the measured time. Prepare is
    // still measured along with the computation.
    SetUpEarth();
    for (auto _ : state) {
        PlayerAISubPlan plan;
        Prepare(plan, state.range(0));
        ComputeStrikes(*plan.Computation, {});
        state.counters["strikes"] = double(plan.Computation->FirstAssignments.size());
    }
}
BENCHMARK(ComputeLargePlan)->Arg(AgainstUnits)->Arg(AgainstCities)->Unit(benchmark::kMillisecond);

// Inside a frame: under 5 ms.
void ApplyLargePlan(benchmark::State& state) {
    for (auto _ : state) {
        // Preparing and computing are left out of the time, as is loading the world, which the
        // first Prepare may have to do.
        state.PauseTiming();
        PlayerAISubPlan plan;
        Prepare(plan, state.range(0));
        ComputeStrikes(*plan.Computation, {});
        state.ResumeTiming();
        ApplyComputation(plan);
        state.counters["struck"] = double(plan.CurrentTarget.size());
    }
}
// The count is fixed because the library would otherwise repeat until the short timed part added
// up, running the long untimed part each time.
BENCHMARK(ApplyLargePlan)->DenseRange(AgainstUnits, SpreadingOverCities)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace
