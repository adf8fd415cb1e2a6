// Decoding 300 images of 512 x 512 on one thread and on all.
#include <cmath>

#include <benchmark/benchmark.h>

#include "core/threads/parallel.h"
#include "graph/pixels.h"

namespace {
constexpr size_t Images = 300;

// Encoded once, on the first call; threads that arrive meanwhile wait, as C++ demands for static
// locals.
const std::vector<uint8_t>& Picture() {
    static const std::vector<uint8_t> data = [] {
        Pixels pixels(512, 512);
        for (int y = 0; y < 512; y++)
            for (int x = 0; x < 512; x++) {
                uint8_t* pixel = pixels.At(x, y);
                // The sine keeps the value between 7 and 247, so it never wraps around in a byte.
                pixel[0] = uint8_t(127 + 120 * std::sin(float(x) / 9));
                pixel[1] = uint8_t(127 + 120 * std::sin(float(y) / 7));
                pixel[2] = uint8_t((x * y) >> 8);
                pixel[3] = 255;
            }
        return EncodeWebP(pixels);
    }();
    return data;
}

// Takes the images from first up to but not including end, the form ParallelFor hands out.
void Decode(size_t first, size_t end) {
    for (size_t i = first; i < end; i++) benchmark::DoNotOptimize(DecodePixels(Picture().data(), Picture().size()));
}

void OneThread(benchmark::State& state) {
    for (auto _ : state) Decode(0, Images);
}
BENCHMARK(OneThread)->Unit(benchmark::kMillisecond)->UseRealTime();

void AllThreads(benchmark::State& state) {
    for (auto _ : state) ParallelFor(0, Images, 1, Decode);
}
// Real time, because the calling thread's processor time would leave out the work of the helpers.
BENCHMARK(AllThreads)->Unit(benchmark::kMillisecond)->UseRealTime();
}  // namespace
