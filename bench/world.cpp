/*
 * Measures three hot paths of the map: reading the owner at a point, rebuilding the ownership
 * raster and projecting points to the screen. The first two share one made-up world of 2048 by
 * 1024 cells, which World() builds on its first call and keeps. Readers go through a published
 * raster, so that case also runs with eight threads at once.
 */
#include <random>

#include <benchmark/benchmark.h>

#include "graph/display.h"
#include "render/map_camera.h"
#include "state/map/map_struct.h"

namespace {

// Coasts as ragged as those of a real map: noise of several scales, cut at the sea's level.
std::vector<int32_t> MakeLand(int width, int regions) {
    // A fixed seed and the plain output of the generator give the same land on each run, so
    // timings stay comparable.
    std::mt19937 random(7);
    std::vector<float> height(size_t(width) * width / 2);
    float weight = 1;
    // Each layer halves the grid step and weighs 0.55 of the one before: a width of 2048 starts at
    // step 256 with weight 1 and ends at step 1, nine layers in all.
    for (int step = width / 8; step >= 1; step /= 2, weight *= 0.55f) {
        // The extra row gives the lowest cells something below them to blend with.
        int columns = width / step, rows = width / 2 / step + 1;
        std::vector<float> grid(size_t(columns) * rows);
        for (float& value : grid) value = float(random() % 1000) / 500 - 1;
        for (int row = 0; row < width / 2; row++)
            for (int column = 0; column < width; column++) {
                float u = float(column % step) / step, v = float(row % step) / step;
                // Columns wrap round so that the left and right edges of the map join: with step
                // 256 there are 8 columns, and column 7 blends into column 0.
                int c = column / step, r = row / step, next = (c + 1) % columns, below = std::min(r + 1, rows - 1);
                auto at = [&](int gridColumn, int gridRow) { return grid[size_t(gridRow) * columns + gridColumn]; };
                height[size_t(row) * width + column] += weight * ((at(c, r) * (1 - u) + at(next, r) * u) * (1 - v) +
                                                                  (at(c, below) * (1 - u) + at(next, below) * u) * v);
            }
    }
    std::vector<int32_t> cells(height.size());
    for (size_t i = 0; i < cells.size(); i++) {
        int column = int(i) % width, row = int(i) / width;
        // Cuts the map into 10 by 6 blocks: column 1024 and row 512 give 5 * 6 + 3 = 33. With 60
        // regions each block has its own.
        int region = (column * 10 / width * 6 + row * 12 / width) % regions;
        cells[i] = EncodeCellOwner(0, height[i] > 0.1f ? region : NoRegion);
    }
    return cells;
}

const EncodedMapRaster& World() {
    static const auto raster = EncodedMapRaster::FromCells(2048, MakeLand(2048, 60));
    return *raster;
}

// Sampled as the game does: through the published raster, a reading for each point.
PublishedRaster published;

void BM_SampleRandomPoints(benchmark::State& state) {
    // One thread publishes for all; the others start the timed loop together with it, so none
    // reads before the raster is there.
    if (state.thread_index() == 0) published.Publish(std::make_unique<EncodedMapRaster>(World()));
    std::mt19937 random(state.thread_index());
    std::vector<Vec2> points(4096);
    for (Vec2& point : points) point = {float(random() % 65536) / 65536, float(random() % 65536) / 65536};
    int32_t sum = 0;
    for (auto _ : state)
        for (const Vec2& point : points) sum += published.Read()->SampleAt(point.x, point.y);
    // Keeps the sum in use, or the optimiser could drop the reads.
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * int64_t(points.size()));
}
BENCHMARK(BM_SampleRandomPoints)->Threads(1)->Threads(8)->UseRealTime();

void BM_BuildOwnershipRaster(benchmark::State& state) {
    MapStruct map;
    OwnerTable owners;
    for (int i = 0; i < MaxRegions; i++) owners[i] = i < 60 ? i % 7 : NoOwner;
    for (auto _ : state) benchmark::DoNotOptimize(map.BuildOwnershipRaster(World(), nullptr, owners));
}
BENCHMARK(BM_BuildOwnershipRaster)->Unit(benchmark::kMillisecond);

void BM_ProjectPoints(benchmark::State& state) {
    DisplaySize = {1920, 1080};
    auto map = std::make_unique<MapStruct>();
    // Bit 0 of the argument picks the globe and bit 1 the altitude, so 0 to 3 cover the four
    // combinations: 2 is the flat map at 300.
    map->GlobeView = state.range(0) & 1;
    float altitude = state.range(0) & 2 ? 300.0f : 0;
    map->MapScale = 2;
    UpdateView(*map);
    float x = 0, sum = 0;
    for (auto _ : state)
        for (int i = 0; i < 1000; i++) {
            float sx, sy, depth;
            x = x < 0.999f ? x + 0.001f : 0;
            WorldToScreen(*map, x, 0.4f, altitude, sx, sy, depth);
            sum += sx + sy + depth;
        }
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(BM_ProjectPoints)->DenseRange(0, 3);

}  // namespace
