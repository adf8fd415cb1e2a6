#include "render/tile_store.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <utility>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/threads/parallel.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/opengl.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto UploadTime = std::chrono::microseconds(1500);  // a frame

// Beyond this much, tiles that left the view go, so that the screens' images have room.
int64_t PlentyOfMemory() { return VideoMemoryBudget / 4 * 3; }

// Without a card, textures come from the heap, from which the driver also borrows megabytes for each frame. Pages are
// slow at their first use: that is now, on another thread, and not all at once in some later frame.
void KeepHeapWarm() {
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // their heaps hand out fresh pages every time
    constexpr size_t Cushion = 16 << 20, Page = 4096;
    // This thread's heap gives the memory, and has it back from wherever it is freed.
    GlobalTaskGroup().Run([memory = std::make_shared_for_overwrite<char[]>(Cushion)] {
        for (size_t i = 0; i < Cushion; i += Page) static_cast<volatile char&>(memory[i]) = 0;
    });
#endif
}

// Making a bitmap takes far longer than filling it, so some wait ready made, and those of tiles that went wait with
// them.
struct BitmapPool {
    int width, height;
    std::vector<ALLEGRO_BITMAP*> idle{};

    void Add() {
        idle.push_back(CreateBitmapWithFallback(width, height, ALLEGRO_NO_PRESERVE_TEXTURE));  // tiles are read anew
        // A driver may put off half of the work to the first drawing: that is now, with a triangle of no size.
        const ALLEGRO_VERTEX nothing[3] = {};
        al_draw_prim(nothing, nullptr, idle.back(), 0, 3, ALLEGRO_PRIM_TRIANGLE_LIST);
    }
    ALLEGRO_BITMAP* Take() {
        if (idle.empty()) {
            Add();
            KeepHeapWarm();
        }
        ALLEGRO_BITMAP* bitmap = idle.back();
        idle.pop_back();
        return bitmap;
    }
    void Return(ALLEGRO_BITMAP* bitmap) {
        constexpr size_t MostIdle = 128;
        if (bitmap && idle.size() < MostIdle)
            idle.push_back(bitmap);
        else
            DestroyVideoBitmap(bitmap);
    }
    void Drop() {
        for (ALLEGRO_BITMAP* bitmap : idle) DestroyVideoBitmap(bitmap);
        idle.clear();
    }
};
BitmapPool Bitmaps{BigTextureTile::Width, BigTextureTile::Height};

// They outlive the tile set that filled them, but not the display.
void DropIdleBitmaps() { Bitmaps.Drop(); }
[[maybe_unused]] const bool tilesRegistered = (RegisterGpuResources(
                                                   "idle tiles", [] {}, DropIdleBitmaps),
                                               true);

// The rows come from below, as the card keeps them.
ALLEGRO_BITMAP* Upload(const Pixels& pixels) {
    ALLEGRO_BITMAP* bitmap = Bitmaps.Take();
    GLuint texture = al_get_opengl_texture(bitmap);
    if (!texture) {
        DestroyVideoBitmap(bitmap);
        return nullptr;
    }
    GLint bound = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
    glBindTexture(GL_TEXTURE_2D, texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, pixels.width, pixels.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data.data());
    glBindTexture(GL_TEXTURE_2D, GLuint(bound));
    return bitmap;
}

void Unload(BigTextureTile::Variant& variant) {
    variant.pictures.reset();
    variant.relief.reset();
}

}  // namespace

TilePictures::~TilePictures() {
    Bitmaps.Return(colour);
    Bitmaps.Return(normal);
}

void TileStore::BeginFrame() {
    frame++;
    missing.clear();
}

TilePictures* TileStore::Need(int level, int column, int row, bool globe, int priority) {
    BigTextureTile& tile = set.Levels[size_t(level)].At(column, row);
    if (!tile.exists) return nullptr;
    BigTextureTile::Variant& variant = tile.Get(globe);
    bool known = variant.neededFrame == frame;
    variant.priority = known ? std::min(variant.priority, priority) : priority;
    variant.neededFrame = frame;
    const TilePictures* pictures = variant.pictures.get();
    bool good = pictures && pictures->damage == variant.damage.version && pictures->contrast == MapContrast;
    bool hasRoom = priority < LaterTiles || VideoMemoryUsed < PlentyOfMemory();
    if (known || !hasRoom) return variant.pictures.get();

    if (!good && !variant.unreadable)
        missing.push_back(MakeRequest(level, column, row, globe && tile.hasReduced, priority));
    if (variant.reliefVertices && !variant.relief) {
        // Ahead of the pictures of its level, so that stand-ins lie on it.
        TileRequest& request =
            missing.emplace_back(MakeRequest(level, column, row, globe && tile.hasReduced, priority - LaterTiles / 2));
        const int width = variant.ownRelief ? request.reducedWidth : set.Levels[size_t(level)].width;
        request.reliefFile = GetTileFileName(set.folder, set.extension, TileFile::Relief, level, column, row, width);
        request.relief = {variant.reliefVertices, variant.reliefIndices};
    }
    return variant.pictures.get();
}

TileRequest TileStore::MakeRequest(int number, int column, int row, bool reduced, int priority) {
    if (!source || source->set != set.number || source->contrast != MapContrast)
        source = std::make_shared<const TileSource>(
            TileSource{set.folder, set.extension, set.number, {set.LightBlendAlpha, set.LightBlendPower}, MapContrast});

    const BigTexture::Level& level = set.Levels[size_t(number)];
    const BigTextureTile& tile = level.At(column, row);
    const BigTextureTile::Variant& variant = tile.variants[reduced];
    TileRequest request;
    request.source = source;
    request.level = number;
    request.column = column;
    request.row = row;
    request.reduced = reduced;
    request.reducedWidth = reduced ? level.width / level.rowSteps[size_t(row)] : level.width;
    request.light = variant.light;
    request.normal = variant.normal;
    request.damage = variant.damage;
    request.priority = priority;
    request.part = {variant.west, variant.east, tile.north, tile.south};
    return request;
}

BigTextureTile::Variant& TileStore::VariantOf(const TileRequest& request) {
    return set.Levels[size_t(request.level)].At(request.column, request.row).variants[request.reduced];
}

// What nobody needs any more goes; the nearest comes last.
void TileStore::TakeArrivals() {
    std::ranges::move(TakeLoadedTiles(), std::back_inserter(arrived));
    std::erase_if(arrived, [&](const LoadedTile& tile) {
        if (tile.request.source->set != set.number) return true;
        if (!tile.readable) VariantOf(tile.request).unreadable = true;
        return !tile.readable || VariantOf(tile.request).neededFrame != frame;
    });
    std::ranges::sort(arrived, std::ranges::greater(), [&](const LoadedTile& tile) {
        return std::pair(!tile.relief, VariantOf(tile.request).priority);
    });
}

void TileStore::EndFrame() {
    TakeArrivals();
    std::set<decltype(TileRequest().Key())> here;
    for (const LoadedTile& tile : arrived) here.insert(tile.request.Key());
    std::erase_if(missing, [&](const TileRequest& request) { return here.contains(request.Key()); });
    RequestTiles(std::exchange(missing, {}));

    constexpr int Calm = 20;
    calmFrames = arrived.empty() ? calmFrames + 1 : 0;
    if (calmFrames > Calm) MakeSpareBitmaps(1);
    for (auto end = Clock::now() + UploadTime; !arrived.empty(); arrived.pop_back()) {
        PutOnCard(arrived.back());
        if (Clock::now() >= end) {
            arrived.pop_back();
            break;
        }
    }
    KeepBudget();
}

void TileStore::MakeSpareBitmaps(int count) {
    constexpr size_t Spares = 96;
    constexpr size_t BetweenWarmings = 4;  // they take but little of the cushion
    for (int i = 0; i < 2 * count && Bitmaps.idle.size() < Spares; i++) {
        Bitmaps.Add();
        if (Bitmaps.idle.size() % BetweenWarmings == 0) KeepHeapWarm();
    }
}

void TileStore::PutOnCard(LoadedTile& tile) {
    const TileRequest& request = tile.request;
    BigTextureTile::Variant& variant = VariantOf(request);
    if (!variant.pictures && !variant.relief && !std::ranges::count(resident, &variant)) resident.push_back(&variant);
    if (tile.relief) return void(variant.relief = std::move(tile.relief));

    // Its next picture need only work in the areas that come later.
    if (TileDamage& damage = variant.damage; tile.lightLeft && damage.lightLeft == request.damage.lightLeft) {
        damage.lightLeft = tile.lightLeft;
        damage.areas.erase(damage.areas.begin(), damage.areas.begin() + std::ssize(request.damage.areas));
    }
    if (Bitmaps.idle.size() < 2) DropLongestUnseen();
    auto pictures = std::make_shared<TilePictures>();
    pictures->colour = Upload(tile.colour);
    if (!tile.normal.empty()) pictures->normal = Upload(tile.normal);
    pictures->damage = request.damage.version;
    pictures->contrast = request.source->contrast;
    if (pictures->colour) variant.pictures = std::move(pictures);
}

// On a flight new tiles take the bitmaps of those left behind; the store grows while the view is calm.
void TileStore::DropLongestUnseen() {
    auto oldest = std::ranges::min_element(resident, {}, &BigTextureTile::Variant::neededFrame);
    if (oldest == resident.end() || (*oldest)->neededFrame == frame) return;
    Unload(**oldest);
    resident.erase(oldest);
}

void TileStore::KeepBudget() {
    if (VideoMemoryUsed <= PlentyOfMemory()) return;
    std::ranges::sort(resident, [](const BigTextureTile::Variant* a, const BigTextureTile::Variant* b) {
        return a->neededFrame != b->neededFrame ? a->neededFrame > b->neededFrame : a->priority < b->priority;
    });
    while (!resident.empty() && VideoMemoryUsed > PlentyOfMemory()) {
        BigTextureTile::Variant* last = resident.back();
        bool inUse = last->neededFrame == frame;
        if (inUse && (last->priority < LaterTiles || VideoMemoryUsed <= VideoMemoryBudget)) break;
        Unload(*last);
        resident.pop_back();
    }
}

void TileStore::Drop() {
    for (BigTextureTile::Variant* variant : resident) Unload(*variant);
    resident.clear();
    DropIdleBitmaps();
}
