// What it costs to hand 20,000 sprites of one atlas to the card. They lie beside the screen, so nothing is painted.
#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/lazy_image.h"

namespace {
constexpr int Sprites = 20000;

AtlasSprite MakeSprite() {
    static const bool ready = [] {
        al_init();
        al_init_primitives_addon();
        SetDataFolder(BuiltDataFolder);
        return CreateDisplay(1280, 720, true);
    }();
    return ready ? AtlasSprite{GetLazyImage("#abstract#1024#1024#atlas"), 0, 0, 32, 32} : AtlasSprite{};
}

void Batched(benchmark::State& state) {
    AtlasSprite sprite = MakeSprite();
    for (auto _ : state) {
        for (int i = 0; i < Sprites; i++) {
            sprite.sourceX = float(i % 32 * 32);
            BatchSpriteSizedTinted(&sprite, -5000 - float(i % 100), float(i / 100), 32, 32, PaletteText);
        }
        FlushSpriteBatch();
    }
    state.SetItemsProcessed(state.iterations() * Sprites);
}
BENCHMARK(Batched)->Unit(benchmark::kMillisecond);

void OneByOne(benchmark::State& state) {
    AtlasSprite sprite = MakeSprite();
    ALLEGRO_BITMAP* bitmap = GetLazyImageBitmap(sprite.image);
    for (auto _ : state)
        for (int i = 0; i < Sprites; i++)
            al_draw_tinted_scaled_bitmap(bitmap, al_map_rgb(186, 216, 224), float(i % 32 * 32), 0, 32, 32,
                                         -5000 - float(i % 100), float(i / 100), 32, 32, 0);
    state.SetItemsProcessed(state.iterations() * Sprites);
}
BENCHMARK(OneByOne)->Unit(benchmark::kMillisecond);
}  // namespace
