/*
 * Reads map tiles in the background and hands them back as pixels in plain memory. RequestTiles
 * replaces the waiting list, several lanes take from its end, and each tile passes from waiting to
 * reading to loaded, where TakeLoadedTiles fetches it. Dimming of the whole-map lights travels the
 * same way and is looked for between tiles. The lists lie in one Streamer behind its lock, and one
 * condition variable wakes both the idle thread and whoever waits for the reading to end.
 * StartBigTextureStreaming has to come first: without it tile requests are dropped and dimming
 * runs on the caller's thread.
 */
#include "render/tile_streaming.h"

#include <algorithm>
#include <condition_variable>
#include <malloc.h>
#include <mutex>
#include <pthread.h>
#include <set>
#include <thread>
#include <utility>

#include "core/stop_hooks.h"
#include "core/threads/parallel.h"
#include "render/light_damage.h"
#include "ui/event_pump.h"

namespace {

constexpr size_t Lanes = 8;  // tiles that are read at the same time

struct Streamer {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<TileRequest> waiting;  // the most urgent last
    // Copies of what the lanes are loading. Deliver moves a tile from here to loaded under one
    // lock, so RequestTiles always finds it in one of the two.
    std::vector<TileRequest> reading;
    std::vector<LoadedTile> loaded;
    std::shared_ptr<WholeMapLights> toDim;
    // Lanes that are inside ApplyQueuedAreas. By then toDim is empty, and CountWaitingTiles would
    // miss the work without this.
    int dimming = 0;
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
    // The former value is put back, not false, because marks can nest on one thread.
    bool before = std::exchange(onStreamingThread, true);
    ~StreamingMark() { onStreamingThread = before; }
};

void TurnRows(Pixels& pixels) {
    // Four bytes a pixel. With five rows, 0 swaps with 4 and 1 with 3, and row 2 stays.
    size_t row = size_t(pixels.width) * 4;
    for (int y = 0; y < pixels.height / 2; y++)
        std::swap_ranges(pixels.At(0, y), pixels.At(0, y) + row, pixels.At(0, pixels.height - 1 - y));
}

void DimLights(Streamer& streamer) {
    std::unique_lock guard(streamer.lock);
    // Taken out under the lock, so only one lane gets the lights; the slow work then runs unlocked
    // and the others can go on delivering.
    const std::shared_ptr<WholeMapLights> lights = std::exchange(streamer.toDim, nullptr);
    if (!lights) return;
    streamer.dimming++;
    guard.unlock();
    lights->ApplyQueuedAreas();
    guard.lock();
    streamer.dimming--;
}

LoadedTile LoadRelief(const TileRequest& request) {
    LoadedTile tile;
    tile.request = request;
    tile.readable = true;
    tile.relief = ReadHeightMesh(request.reliefFile, request.relief);
    const MapPart& part = request.part;
    // North and south count in units of pi from the pole. The smaller sine belongs to the edge
    // where the parallels are shortest; the floor of 0.05 below keeps a tile that touches the pole
    // at a stretch of 20 instead of dividing by zero.
    const float parallel = std::min(std::sin(part.north * Pi), std::sin(part.south * Pi));
    SurveyRelief(*tile.relief, 1 / std::max(parallel, 0.05f), (part.east - part.west) / (part.south - part.north));
    return tile;
}

bool TakeRequest(Streamer& streamer, TileRequest& request) {
    std::lock_guard guard(streamer.lock);
    // False ends the lane, which also happens on a pause; the waiting requests then stay in the
    // list.
    if (streamer.stopping || streamer.waiting.empty() || TextureStreamingPaused) return false;
    request = std::move(streamer.waiting.back());
    streamer.waiting.pop_back();
    streamer.reading.push_back(request);
    return true;
}

void Deliver(Streamer& streamer, LoadedTile tile) {
    std::lock_guard guard(streamer.lock);
    std::erase_if(streamer.reading, [&](const TileRequest& request) { return request.Key() == tile.request.Key(); });
    streamer.loaded.push_back(std::move(tile));
    // Wakes AbortBigTextureCycle, which waits for reading to become empty.
    streamer.changed.notify_all();
}

void ReadTiles(Streamer& streamer) {
    StreamingMark mark;
    TileRequest request;
    for (DimLights(streamer); TakeRequest(streamer, request); DimLights(streamer)) Deliver(streamer, LoadTile(request));
}

void BigTextureHandler() {
    pthread_setname_np(pthread_self(), "tiles");
    StreamingMark mark;
    Streamer& streamer = Streaming();
    for (;;) {
        {
            std::unique_lock guard(streamer.lock);
            streamer.changed.wait(guard, [&] {
                return streamer.stopping || streamer.toDim || (!streamer.waiting.empty() && !TextureStreamingPaused);
            });
            if (streamer.stopping) return;
        }
        // The guard is gone by now, as the lanes take the lock themselves. Each lane runs until
        // there is nothing to take, then the loop waits again.
        ParallelFor(0, Lanes, 1, [&](size_t, size_t) { ReadTiles(streamer); });
    }
}

// For the ends without a shut-down, on any thread.
void HaltBigTextureThread() {
    Streamer& streamer = Streaming();
    {
        std::lock_guard guard(streamer.lock);
        // Makes a second call harmless, as both the stop hook and StopBigTextureStreaming come
        // here.
        if (!streamer.running) return;
        streamer.stopping = true;
        streamer.running = false;
        streamer.waiting.clear();
        streamer.toDim.reset();
        streamer.changed.notify_all();
    }
    // A lane or the thread itself would wait for its own end in join. Elsewhere join lasts until
    // the tiles already begun are done.
    if (onStreamingThread)
        streamer.thread.detach();
    else
        streamer.thread.join();
}

}  // namespace

LoadedTile LoadTile(const TileRequest& request) {
    if (!request.reliefFile.empty()) return LoadRelief(request);
    LoadedTile tile;
    tile.request = request;
    const TileSource& source = *request.source;
    auto load = [&](TileFile file) {
        return LoadPixels(GetTileFileName(source.folder, source.extension, file, request.level, request.column,
                                          request.row, request.reducedWidth));
    };
    // A missing picture and one of the wrong size count the same: without colour the tile comes
    // back unreadable, without lights or normals it merely lacks them.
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
            // A copy, since the request is constant and travels back with the tile; only lightLeft
            // carries the outcome.
            TileDamage damage = request.damage;
            ApplyDamageAreas(damage, request.part, source.dimming.power);
            ApplyContrast(*lights, source.contrast);
            BlendLightTile(tile.colour, *lights, damage, source.dimming.opacity);
            tile.lightLeft = damage.lightLeft;
        }
    // Only after the blending, because the lights are still in the row order of their file and
    // would otherwise land upside down.
    TurnRows(tile.colour);
    if (request.normal)
        if (std::optional<Pixels> normal = load(TileFile::Normal); fits(normal)) {
            tile.normal = std::move(*normal);
            TurnRows(tile.normal);
        }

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
    // Blocks below 32 MiB now come from the heap, and its top is given back only when more than
    // 256 MiB lie free there.
    mallopt(M_TRIM_THRESHOLD, 256 << 20);
    streamer.thread = std::thread(BigTextureHandler);
    AddStopHook(StopOrder::TextureStreaming, "terrain tiles", HaltBigTextureThread);
}

void StopBigTextureStreaming() {
    HaltBigTextureThread();
    OpenBigTexture(nullptr, false);
    std::lock_guard guard(Streaming().lock);
    // Lanes can deliver until the join in HaltBigTextureThread, so the list is cleared after it.
    Streaming().loaded.clear();
}

void RequestTiles(std::vector<TileRequest> requests) {
    Streamer& streamer = Streaming();
    // Priorities 3, 1, 2 become 3, 2, 1, and TakeRequest takes the 1 from the end. Among equals
    // the one named last is read first.
    std::ranges::stable_sort(requests, std::ranges::greater(), &TileRequest::priority);
    std::lock_guard guard(streamer.lock);
    if (!streamer.running) return;
    std::set<decltype(TileRequest().Key())> begun;
    for (const TileRequest& request : streamer.reading) begun.insert(request.Key());
    // Tiles that are read but not yet fetched count as begun too, or they would be read twice.
    for (const LoadedTile& tile : streamer.loaded) begun.insert(tile.request.Key());
    std::erase_if(requests, [&](const TileRequest& request) { return begun.contains(request.Key()); });

    streamer.waiting = std::move(requests);
    if (!streamer.waiting.empty()) streamer.changed.notify_all();
}

void RequestDimming(std::shared_ptr<WholeMapLights> lights) {
    Streamer& streamer = Streaming();
    std::lock_guard guard(streamer.lock);
    // Done at once, with the lock held, as no thread would come to it later.
    if (!streamer.running) return lights->ApplyQueuedAreas();
    streamer.toDim = std::move(lights);
    streamer.changed.notify_all();
}

std::vector<LoadedTile> TakeLoadedTiles() {
    std::lock_guard guard(Streaming().lock);
    return std::exchange(Streaming().loaded, {});
}

bool AbortBigTextureCycle() {
    Streamer& streamer = Streaming();
    std::unique_lock guard(streamer.lock);
    // Cleared before the wait, so that lanes find nothing after their present tile. Tiles in
    // loaded stay for TakeLoadedTiles.
    streamer.waiting.clear();
    if (onStreamingThread) return false;
    // The second condition ends the wait when the thread is halted meanwhile.
    streamer.changed.wait(guard, [&] { return streamer.reading.empty() || !streamer.running; });
    return true;
}

int CountWaitingTiles(bool withArrived) {
    const Streamer& streamer = Streaming();
    std::lock_guard guard(Streaming().lock);
    // Three waiting, two being read, one loaded and lights still to dim make 7, or 6 without the
    // arrived.
    return int(streamer.waiting.size() + streamer.reading.size() + (withArrived ? streamer.loaded.size() : 0)) +
           bool(streamer.toDim) + streamer.dimming;
}
