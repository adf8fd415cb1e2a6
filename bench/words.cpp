// A screen of 2,000 words, drawn again and again: letters are cut once, so later frames only place them.
#include <string>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_primitives.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/glyphs.h"
#include "graph/text.h"

namespace {
// Laid out as 25 columns of 76 pixels and 80 rows of 13, which is 1900 by 1040 and fits the
// display.
constexpr int Words = 2000;

void Open() {
    // A static initialiser runs once, so all benchmarks share one display.
    static const bool ready = [] {
        al_init();
        al_init_primitives_addon();
        SetDataFolder(BuiltDataFolder);
        return CreateDisplay(1920, 1080, true);
    }();
    benchmark::DoNotOptimize(ready);
}

void QueueWords(bool outlined) {
    static const char* const some[] = {"Destroyer", "Київ", "radar", "4 120 km", "Attack", "Αθήνα", "patrol"};
    for (int i = 0; i < Words; i++) {
        float x = float(i % 25) * 76, y = float(i / 25) * 13;
        // Seven words and three sizes share no factor, so all 21 combinations come up.
        int size = i % 3;
        if (outlined) {
            QueueOutlinedText(x, y, some[i % 7], size);
        } else {
            QueueText(x, y, some[i % 7], size);
        }
    }
}

void Frame(benchmark::State& state) {
    Open();
    bool outlined = state.range(0);
    // One frame before the timing cuts the letters, so the counter below shows just what later
    // frames had to make again.
    QueueWords(outlined);
    FlushAllTextLayers();
    int made = CountGlyphsMade();
    for (auto _ : state) {
        QueueWords(outlined);
        FlushAllTextLayers();
        al_flip_display();
    }
    state.counters["letters cut anew"] = CountGlyphsMade() - made;
}
BENCHMARK(Frame)->ArgName("outlined")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

// The same without painting: what the program itself spends.
void PlaceOnly(benchmark::State& state) {
    Open();
    for (auto _ : state) {
        QueueWords(false);
        // An empty clipping area lets the text be placed and flushed while no pixel is painted.
        al_set_clipping_rectangle(0, 0, 0, 0);
        FlushAllTextLayers();
    }
    // Gives the whole display back, or later benchmarks would paint nothing.
    al_reset_clipping_rectangle();
}
BENCHMARK(PlaceOnly)->Unit(benchmark::kMillisecond);

void MeasureWords(benchmark::State& state) {
    Open();
    int width = 0;
    for (auto _ : state) {
        for (int i = 0; i < Words; i++) width += GetTextWidth("Destroyer", i % 12);
    }
    // Using the sum keeps the compiler from dropping the calls.
    benchmark::DoNotOptimize(width);
}
BENCHMARK(MeasureWords)->Unit(benchmark::kMicrosecond);
}  // namespace
