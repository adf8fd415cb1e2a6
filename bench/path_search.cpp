// Searches over the movement layers of the real Earth, and the making of one.
#include "nav/path_search.h"

#include <algorithm>
#include <chrono>

#include <benchmark/benchmark.h>

#include "../tests/nav/earth_layers.h"
#include "state/units/route.h"

static void FindPaths(benchmark::State& state) {
    int layer = int(state.range(0));
    const MadeLayer& made = EarthLayer(layer);
    // The seed depends only on the layer, so every run searches the same 1000 journeys and the
    // times can be compared.
    std::vector<Journey> journeys = RandomJourneys(layer, 1000, 11 + layer);
    std::vector<double> times;
    for (auto _ : state)
        for (const Journey& journey : journeys) {
            auto begin = std::chrono::steady_clock::now();
            Route route;
            SearchGeneral(route, *made.graph, *made.raster, journey.from, journey.to);
            times.push_back(
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count());
        }
    std::ranges::sort(times);
    // Times of all iterations are sorted together. With one iteration of 1000 journeys the median
    // is at index 500, and the next figure at 990, which about 10 searches reach or exceed.
    state.counters["median_ms"] = times[times.size() / 2];
    state.counters["of_100_99_ms"] = times[times.size() * 99 / 100];
    state.counters["longest_ms"] = times.back();
}
BENCHMARK(FindPaths)->DenseRange(0, 2)->Unit(benchmark::kMillisecond);

// Times only the test whether a straight way over water crosses the coast, without any search.
static void TestStraightMoves(benchmark::State& state) {
    const MadeLayer& made = EarthLayer(WaterLayer);
    std::vector<Journey> journeys = RandomJourneys(WaterLayer, 1000, 5);
    for (auto _ : state)
        for (const Journey& journey : journeys)
            benchmark::DoNotOptimize(
                made.graph->coast.FindCrossing(GreatCircleArc(journey.from.vector, journey.to.vector)));
    // Has to match the number of journeys made above, or the rate per second is wrong.
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(TestStraightMoves)->Unit(benchmark::kMillisecond);
