/*
 * Keeps one LazyImage per normalized name and loads its bitmap when somebody first asks for it.
 * AcquireLazyImage is the way in: on the main thread it calls Load, elsewhere it queues itself and
 * returns null for now. Pixels can arrive early in image->waiting, from PrepareLazyImages,
 * PaintLazyImage or an earlier unloading, and Load uses them up. Files can be read again, but
 * painted images exist nowhere else, so UnloadKeeping saves their pixels and TrimLazyImages passes
 * them over. One recursive lock guards the cache.
 */
#include "graph/lazy_image.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include <allegro5/allegro.h>

#include "core/files/file.h"
#include "core/log.h"
#include "core/start_up.h"
#include "core/threads/parallel.h"
#include "core/threads/thread_settings.h"
#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/gpu_queue.h"
#include "graph/pixels.h"

namespace {
constexpr int StandInSize = 32;
constexpr int LongestSide = 16384;

struct ImageCache {
    // Recursive, because functions that hold it call others that take it, such as
    // EvictAllLazyImages, or AcquireLazyImage through a hand-over that runs at once.
    std::recursive_mutex lock;
    std::unordered_map<std::string, std::unique_ptr<LazyImage>> images;
    // Counted up by TrimLazyImages and compared with each image's lastUse.
    uint64_t frame = 1;
};
ImageCache& Cache() {
    static auto* cache = new ImageCache;  // handles live as long as the program
    return *cache;
}

// An image to paint on, "#abstract#WIDTH#HEIGHT#...", or a file in another way.
struct Recipe {
    bool painted = false;
    int width = 0, height = 0;
    int flags = 0, format = 0;
    bool repeats = false;
    std::string file;
};

Recipe ParseRecipe(const std::string& name) {
    Recipe recipe;
    recipe.file = name;
    // A plain name is the file itself. So is a name with an unknown word after the #, which falls
    // through both cases below.
    if (name.rfind("#", 0) != 0) return recipe;
    std::vector<std::string> words;
    for (size_t start = 1; start <= name.size();) {
        size_t end = std::min(name.find('#', start), name.size());
        words.push_back(name.substr(start, end - start));
        start = end + 1;
    }
    if (words.size() >= 3 && words[0] == "abstract") {
        recipe.painted = true;
        // Text that is no number reads as 0 and becomes 1; 20000 becomes 16384.
        recipe.width = std::clamp(atoi(words[1].c_str()), 1, LongestSide);
        recipe.height = std::clamp(atoi(words[2].c_str()), 1, LongestSide);
        for (size_t i = 3; i + 1 < words.size(); i++) {
            if (words[i] == "flags") recipe.flags = atoi(words[i + 1].c_str());
            if (words[i] == "format") recipe.format = atoi(words[i + 1].c_str());
        }
    } else if (words.size() >= 3 && words[0] == "wrap") {
        recipe.repeats = atoi(words[1].c_str()) == 1;
        // Takes everything after the third #, so the file's name may contain further ones:
        // "#wrap#1#maps/a.png" gives "maps/a.png".
        recipe.file = name.substr(name.find('#', name.find('#', 1) + 1) + 1);
    }
    return recipe;
}

// Stripes that nobody takes for a picture.
Pixels MakeStandIn() {
    Pixels pixels(StandInSize, StandInSize);
    const uint8_t dark[4] = {16, 26, 33, 255}, light[4] = {255, 148, 0, 255};
    for (int y = 0; y < StandInSize; y++)
        for (int x = 0; x < StandInSize; x++) std::copy_n((x + y) % 16 < 8 ? dark : light, 4, pixels.At(x, y));
    return pixels;
}

// Safe on any thread. Nothing when the file is missing or broken.
std::optional<Pixels> DecodeFile(const std::string& file, int contrast) {
    std::vector<uint8_t> data;
    if (!ReadWholeFile(file.c_str(), data)) return {};
    auto pixels = DecodePixels(data.data(), data.size());
    if (!pixels) return {};
    // Contrast must come first, since multiplying scales the colours by their opacity.
    ApplyContrast(*pixels, contrast);
    MultiplyByOpacity(*pixels);
    return pixels;
}

int ContrastOf(const LazyImage& image) { return image.usesMapContrast ? MapContrast : 0; }

ALLEGRO_BITMAP* CreatePaintable(const Recipe& recipe, bool mipmaps) {
    // A given format takes precedence; flags and mipmaps are then not used.
    if (recipe.format) return CreateVideoBitmap(recipe.width, recipe.height, recipe.format);
    return CreateBitmapWithFallback(recipe.width, recipe.height, recipe.flags | (mipmaps ? ALLEGRO_MIPMAP : 0));
}

void ClearBitmap(ALLEGRO_BITMAP* bitmap) {
    // Sprites batched so far belong to the target that is set now, so they go out before it
    // changes.
    FlushSpriteBatch();
    ALLEGRO_STATE state;
    al_store_state(&state, ALLEGRO_STATE_TARGET_BITMAP);
    al_set_target_bitmap(bitmap);
    al_clear_to_color(al_map_rgba(0, 0, 0, 0));
    al_restore_state(&state);
}

std::unique_ptr<LoadedImage> Load(LazyImage& image) {
    auto loaded = std::make_unique<LoadedImage>();
    Recipe recipe = ParseRecipe(image.name);
    // Remembered so that AcquireLazyImage notices when the wanted contrast has changed.
    loaded->contrast = ContrastOf(image);
    // Moved out, so the pixels serve one load and don't stay in memory.
    std::shared_ptr<Pixels> waiting = std::move(image.waiting);
    if (recipe.painted) {
        loaded->bitmap = CreatePaintable(recipe, image.wantsMipmaps);
        // Blank means that nothing has been painted yet. A new bitmap's contents are undefined, so
        // it is then cleared.
        loaded->blank = loaded->bitmap && !(waiting && WriteBitmapPixels(loaded->bitmap, *waiting));
        if (loaded->blank) ClearBitmap(loaded->bitmap);
    } else {
        std::optional<Pixels> pixels;
        if (waiting)
            pixels = std::move(*waiting);
        else
            pixels = DecodeFile(recipe.file, loaded->contrast);
        if (!pixels) {
            // A missing file still yields a loaded image, so it is not read again for each draw.
            // The warning comes once until the image is evicted.
            loaded->standIn = true;
            pixels = MakeStandIn();
            if (!image.reported) LogWarning("Image is missing or broken: %s\n", recipe.file.c_str());
            image.reported = true;
        }
        loaded->bitmap = MakeBitmap(*pixels, image.wantsMipmaps, recipe.repeats);
    }
    if (!loaded->bitmap) return nullptr;
    loaded->mipmapped = image.wantsMipmaps;
    // The bitmap's real size replaces what GetLazyImageSize may have found before.
    loaded->width = image.width = al_get_bitmap_width(loaded->bitmap);
    loaded->height = image.height = al_get_bitmap_height(loaded->bitmap);
    return loaded;
}

void Unload(LazyImage& image) {
    if (!image.loaded) return;
    // A locked bitmap must be unlocked before it is destroyed. Afterwards pointers to this
    // LoadedImage dangle, so callers should ask AcquireLazyImage again rather than keep one.
    UnlockLoadedImage(image.loaded.get());
    DestroyVideoBitmap(image.loaded->bitmap);
    image.loaded.reset();
}

// Takes a painted image off the card but keeps what was painted.
void UnloadKeeping(LazyImage& image) {
    if (!image.loaded) return;
    // A blank image has nothing worth reading back; Load clears a new one instead.
    if (ParseRecipe(image.name).painted && !image.loaded->blank) {
        UnlockLoadedImage(image.loaded.get());
        Pixels pixels = ReadBitmapPixels(image.loaded->bitmap);
        if (!pixels.empty()) image.waiting = std::make_shared<Pixels>(std::move(pixels));
    }
    Unload(image);
}

void DropImages() {
    std::lock_guard guard(Cache().lock);
    for (auto& [name, image] : Cache().images) UnloadKeeping(*image);
}
[[maybe_unused]] const bool imagesRegistered = (RegisterGpuResources(
                                                    "images", [] {}, DropImages),
                                                true);
}  // namespace

std::string NormalName(const std::string& name) {
    std::string normal = name;
    for (char& c : normal) c = c == '\\' ? '/' : char(tolower(static_cast<unsigned char>(c)));
    return normal;
}

LazyImage* GetLazyImage(const std::string& name) {
    std::lock_guard guard(Cache().lock);
    // Case and kind of slash don't matter for the key, so "Maps\A.png" and "maps/a.png" share one
    // image. The image keeps the first spelling, which is the one used to open the file.
    std::unique_ptr<LazyImage>& image = Cache().images[NormalName(name)];
    if (!image) {
        image = std::make_unique<LazyImage>();
        image->name = name;
    }
    // Entries are not erased from the cache, so the pointer stays valid and queued tasks may hold
    // it.
    return image.get();
}

LoadedImage* AcquireLazyImage(LazyImage* image) {
    if (!image) return nullptr;
    std::lock_guard guard(Cache().lock);
    // Marks the image as used in this frame, which keeps TrimLazyImages from unloading it.
    image->lastUse = Cache().frame;
    bool stale = image->loaded && image->loaded->contrast != ContrastOf(*image);
    if (image->loaded && !stale) return image->loaded.get();
    if (!IsMainThread()) {
        // The caller goes without the image this time and finds it in a later call, once the main
        // thread has loaded it.
        HandToMainThread([image] { AcquireLazyImage(image); });
        return nullptr;
    }
    if (!GetDisplay()) return nullptr;
    if (stale) Unload(*image);
    image->loaded = Load(*image);
    return image->loaded.get();
}

ALLEGRO_BITMAP* GetLoadedImageBitmap(LoadedImage* loaded) { return loaded ? loaded->bitmap : nullptr; }
ALLEGRO_BITMAP* GetLazyImageBitmap(LazyImage* image) { return GetLoadedImageBitmap(AcquireLazyImage(image)); }

void GetLazyImageSize(LazyImage* image, int& width, int& height) {
    width = height = StandInSize;
    if (!image) return;
    std::lock_guard guard(Cache().lock);
    if (!image->width) {
        Recipe recipe = ParseRecipe(image->name);
        image->width = recipe.width;
        image->height = recipe.height;
        std::vector<uint8_t> data;
        if (!recipe.painted && !(ReadWholeFile(recipe.file.c_str(), data) &&
                                 GetPictureSize(data.data(), data.size(), image->width, image->height)))
            image->width = image->height = StandInSize;
    }
    width = image->width;
    height = image->height;
}

void MakeLazyImageMipmapped(LazyImage* image, bool force) {
    if (!image || !(force || MipsSwitch)) return;
    std::lock_guard guard(Cache().lock);
    image->wantsMipmaps = true;
    // The next AcquireLazyImage builds it anew with mipmaps, from the kept pixels if it was
    // painted.
    if (image->loaded && !image->loaded->mipmapped) UnloadKeeping(*image);
}

ALLEGRO_LOCKED_REGION* LockLoadedImage(LoadedImage* loaded, int pixelFormat, int flags) {
    if (!loaded || !loaded->bitmap || loaded->locked) return nullptr;
    FlushSpriteBatch();
    ALLEGRO_LOCKED_REGION* region = al_lock_bitmap(loaded->bitmap, pixelFormat, flags);
    loaded->locked = region;
    // A successful lock counts as painting, whatever the flags say, so the contents are kept from
    // now on.
    loaded->blank &= !region;
    return region;
}

void UnlockLoadedImage(LoadedImage* loaded) {
    if (!loaded || !loaded->locked) return;
    al_unlock_bitmap(loaded->bitmap);
    loaded->locked = false;
}

void PaintLazyImage(LazyImage* image, Pixels pixels) {
    // Shared, because a std::function must be copyable and the pixels need not be copied along
    // with it.
    auto shared = std::make_shared<Pixels>(std::move(pixels));
    HandToMainThread([image, shared] {
        FlushSpriteBatch();
        if (LoadedImage* loaded = AcquireLazyImage(image))
            loaded->blank &= !WriteBitmapPixels(loaded->bitmap, *shared);
        else
            image->waiting = shared;
    });
}

void PrepareLazyImages(const std::string* names, int count) {
    for (int i = 0; i < count; i++) {
        LazyImage* image = GetLazyImage(names[i]);
        std::lock_guard guard(Cache().lock);
        Recipe recipe = ParseRecipe(image->name);
        // Skips what is loaded, under way or already decoded. Painted images have no file to
        // decode.
        if (image->loaded || image->decoding || image->waiting || recipe.painted) continue;
        image->decoding = true;
        GlobalTaskGroup().Run([image, file = recipe.file, contrast = ContrastOf(*image)] {
            // Decoding runs without the cache's lock, so drawing goes on meanwhile.
            auto pixels = DecodeFile(file, contrast);
            std::lock_guard guard(Cache().lock);
            image->decoding = false;
            if (!pixels || image->loaded || contrast != ContrastOf(*image)) return;
            image->waiting = std::make_shared<Pixels>(std::move(*pixels));
            HandToMainThread([image] { AcquireLazyImage(image); });
        });
    }
}

void TrimLazyImages() {
    std::lock_guard guard(Cache().lock);
    // Takes the frame that ends and begins the next: with 7 here, images used in 7 stay and those
    // last used in 6 or before may go.
    uint64_t frame = Cache().frame++;
    if (VideoMemoryUsed <= VideoMemoryBudget) return;
    std::vector<LazyImage*> idle;
    for (auto& [name, image] : Cache().images)
        if (image->loaded && image->lastUse < frame && !ParseRecipe(image->name).painted) idle.push_back(image.get());
    // The longest unused go first, and the loop below stops as soon as the budget is met.
    std::sort(idle.begin(), idle.end(), [](LazyImage* a, LazyImage* b) { return a->lastUse < b->lastUse; });
    for (LazyImage* image : idle) {
        if (VideoMemoryUsed <= VideoMemoryBudget) break;
        Unload(*image);
    }
}

void EvictLazyImage(LazyImage* image) {
    if (!image) return;
    std::lock_guard guard(Cache().lock);
    Unload(*image);
    // Also forgets waiting pixels, the size and the warning, so the next use begins from the name
    // alone. What was painted is lost here, unlike in UnloadKeeping.
    image->waiting.reset();
    image->width = image->height = 0;
    image->reported = false;
}

void EvictAllLazyImages() {
    std::lock_guard guard(Cache().lock);
    for (auto& [name, image] : Cache().images) EvictLazyImage(image.get());
}
