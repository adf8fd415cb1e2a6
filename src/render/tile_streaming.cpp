#include "render/tile_streaming.h"

#include <algorithm>
#include <condition_variable>
#include <malloc.h>
#include <mutex>
#include <pthread.h>
#include <thread>
#include <utility>

#include "core/parallel.h"
#include "core/stop_hooks.h"
#include "render/light_damage.h"
#include "ui/event_pump.h"

namespace {

constexpr size_t Lanes = 8;  // tiles that are read at the same time

struct Streamer {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<TileRequest> waiting;  // the most urgent last
    std::vector<TileRequest> reading;
    std::vector<LoadedTile> loaded;
    bool running = false;
    bool stopping = false;
    std::thread thread;
};
Streamer& Streaming() {
    static auto* streamer = new Streamer;  // the thread may outlive static objects when the program ends in a hurry
    return *streamer;
}

thread_local bool onStreamingThread = false;

// Marks the thread while it works for the streamer: an error there must not wait for itself.
struct StreamingMark {
    bool before = std::exchange(onStreamingThread, true);
    ~StreamingMark() { onStreamingThread = before; }
};

void TurnRows(Pixels& pixels) {
    size_t row = size_t(pixels.width) * 4;
    for (int y = 0; y < pixels.height / 2; y++)
        std::swap_ranges(pixels.At(0, y), pixels.At(0, y) + row, pixels.At(0, pixels.height - 1 - y));
}

Pixels Halved(const Pixels& pixels) {
    Pixels half(pixels.width / 2, pixels.height / 2);
    for (int y = 0; y < half.height; y++)
        for (int x = 0; x < half.width; x++) {
            const uint8_t *above = pixels.At(2 * x, 2 * y), *below = pixels.At(2 * x, 2 * y + 1);
            for (int c = 0; c < 4; c++)
                half.At(x, y)[c] = uint8_t((above[c] + above[c + 4] + below[c] + below[c + 4] + 2) / 4);
        }
    return half;
}

bool TakeRequest(Streamer& streamer, TileRequest& request) {
    std::lock_guard guard(streamer.lock);
    if (streamer.stopping || streamer.waiting.empty() || TextureStreamingPaused) return false;
    request = std::move(streamer.waiting.back());
    streamer.waiting.pop_back();
    streamer.reading.push_back(request);
    return true;
}

void Deliver(Streamer& streamer, LoadedTile tile) {
    std::lock_guard guard(streamer.lock);
    std::erase_if(streamer.reading, [&](const TileRequest& request) { return request.IsSameAs(tile.request); });
    streamer.loaded.push_back(std::move(tile));
    streamer.changed.notify_all();
}

void ReadTiles(Streamer& streamer) {
    StreamingMark mark;
    TileRequest request;
    while (TakeRequest(streamer, request)) Deliver(streamer, LoadTile(request));
}

void BigTextureHandler() {
    pthread_setname_np(pthread_self(), "tiles");
    StreamingMark mark;
    Streamer& streamer = Streaming();
    for (;;) {
        {
            std::unique_lock guard(streamer.lock);
            streamer.changed.wait(
                guard, [&] { return streamer.stopping || (!streamer.waiting.empty() && !TextureStreamingPaused); });
            if (streamer.stopping) return;
        }
        ParallelFor(0, Lanes, 1, [&](size_t, size_t) { ReadTiles(streamer); });
    }
}

// For the ends without a shut-down, on any thread.
void HaltBigTextureThread() {
    Streamer& streamer = Streaming();
    {
        std::lock_guard guard(streamer.lock);
        if (!streamer.running) return;
        streamer.stopping = true;
        streamer.running = false;
        streamer.waiting.clear();
        streamer.changed.notify_all();
    }
    if (onStreamingThread)
        streamer.thread.detach();
    else
        streamer.thread.join();
}

}  // namespace

LoadedTile LoadTile(const TileRequest& request) {
    LoadedTile tile;
    tile.request = request;
    const TileSource& source = *request.source;
    auto load = [&](TileFile file) {
        return LoadPixels(GetTileFileName(source.folder, source.extension, file, request.level, request.column,
                                          request.row, request.reducedWidth));
    };
    auto fits = [](const std::optional<Pixels>& pixels) {
        return pixels && pixels->width == BigTextureTile::Width && pixels->height == BigTextureTile::Height;
    };
    std::optional<Pixels> colour = load(TileFile::Colour);
    if (!fits(colour)) return tile;
    tile.readable = true;
    tile.colour = std::move(*colour);
    ApplyContrast(tile.colour, source.contrast);
    if (request.light)
        if (std::optional<Pixels> lights = load(TileFile::Light); fits(lights)) {
            if (request.damage)
                DimLights(*lights, source.damage, source.damagePower, source.dimsOpacity, request.west, request.east,
                          request.north, request.south);
            BlendLights(tile.colour, *lights);
        }
    TurnRows(tile.colour);
    if (request.normal)
        if (std::optional<Pixels> normal = load(TileFile::Normal); fits(normal)) {
            tile.normal = Halved(*normal);
            TurnRows(tile.normal);
        }
    if (!request.reliefFile.empty()) tile.relief = ReadHeightMesh(request.reliefFile, request.relief);
    return tile;
}

void StartBigTextureStreaming() {
    Streamer& streamer = Streaming();
    std::lock_guard guard(streamer.lock);
    if (streamer.running) return;
    streamer.running = true;
    streamer.stopping = false;
    // Tiles come and go; their memory stays with the program, for taking it from the system anew is slow.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    streamer.thread = std::thread(BigTextureHandler);
    AddStopHook(StopOrder::TextureStreaming, "terrain tiles", HaltBigTextureThread);
}

void StopBigTextureStreaming() {
    HaltBigTextureThread();
    OpenBigTexture(nullptr, false);
    std::lock_guard guard(Streaming().lock);
    Streaming().loaded.clear();
}

void RequestTiles(std::vector<TileRequest> requests) {
    Streamer& streamer = Streaming();
    std::ranges::stable_sort(requests, std::ranges::greater(), &TileRequest::priority);
    std::lock_guard guard(streamer.lock);
    if (!streamer.running) return;
    std::erase_if(requests, [&](const TileRequest& request) {
        auto same = [&](const TileRequest& other) { return request.IsSameAs(other); };
        return std::ranges::any_of(streamer.reading, same) ||
               std::ranges::any_of(streamer.loaded, same, &LoadedTile::request);
    });
    streamer.waiting = std::move(requests);
    if (!streamer.waiting.empty()) streamer.changed.notify_all();
}

std::vector<LoadedTile> TakeLoadedTiles() {
    std::lock_guard guard(Streaming().lock);
    return std::exchange(Streaming().loaded, {});
}

bool AbortBigTextureCycle() {
    Streamer& streamer = Streaming();
    std::unique_lock guard(streamer.lock);
    streamer.waiting.clear();
    if (onStreamingThread) return false;
    streamer.changed.wait(guard, [&] { return streamer.reading.empty() || !streamer.running; });
    return true;
}

int CountWaitingTiles() {
    std::lock_guard guard(Streaming().lock);
    return int(Streaming().waiting.size() + Streaming().reading.size() + Streaming().loaded.size());
}
