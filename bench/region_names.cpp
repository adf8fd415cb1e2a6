#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "nav/border_set.h"
#include "render/region_labels.h"

// The way that a name takes through a nation's land: worked out when the land changes, in the middle of a frame.
static void FindNationNames(benchmark::State& state) {
    SetDataFolder(BuiltDataFolder);
    BorderSet earth, nation;
    FileStruct file;
    file.Open("Maps/earth_8/borders", "rb", true);
    earth.Read(file);
    for (int64_t region = state.range(0); region < state.range(1); region++) {
        nation.Lines.push_back(earth.Lines.at(size_t(region)));
        nation.Lines.back().Number = int32_t(region);
    }
    for (auto _ : state) benchmark::DoNotOptimize(FindLabelPaths(nation));
}
// North America with its islands, Western Europe, Eurasia.
BENCHMARK(FindNationNames)->Args({0, 5})->Args({12, 17})->Args({20, 25})->Unit(benchmark::kMillisecond);
