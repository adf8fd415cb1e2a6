/*
 * Creates, fills, reads and destroys Allegro bitmaps and keeps count of the memory they take on
 * the card. CreateCounted tries the card first and falls back to plain memory; DestroyVideoBitmap
 * takes back what was counted, so bitmaps from here must end there. Pixels travel through
 * LockedBitmap in one fixed byte order, with colours multiplied by opacity on the bitmap's side.
 * Allegro's settings for new bitmaps are changed only for the moment of creation.
 */
#include "graph/bitmap.h"

#include <algorithm>
#include <cstring>

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "core/log.h"
#include "graph/batch2d.h"
#include "graph/opengl.h"
#include "graph/pixels.h"

// Grows in CreateCounted and shrinks in DestroyVideoBitmap; a bitmap destroyed in another way
// would stay counted.
int64_t VideoMemoryUsed = 0;
int64_t VideoMemoryBudget = int64_t(512) << 20;
int VideoBitmapCount = 0;
bool VideoMemoryExhausted = false;
int MapContrast = 0;

namespace {
constexpr int UsualFlags = ALLEGRO_MIN_LINEAR | ALLEGRO_MAG_LINEAR;
constexpr int ByteOrder = ALLEGRO_PIXEL_FORMAT_ABGR_8888_LE;  // bytes red, green, blue, opacity

// Counts four bytes a pixel whatever the format, and leaves out mipmaps. Creation and destruction
// must use the same sum or the total drifts. A bitmap of 1024 by 1024 counts as 4 MiB.
int64_t BytesOf(ALLEGRO_BITMAP* bitmap) {
    return int64_t(al_get_bitmap_width(bitmap)) * al_get_bitmap_height(bitmap) * 4;
}

// Makes a bitmap with these flags and leaves the settings for new bitmaps as they were.
ALLEGRO_BITMAP* CreateWithFlags(int width, int height, int flags, int format, bool repeats) {
    int oldFlags = al_get_new_bitmap_flags(), oldFormat = al_get_new_bitmap_format();
    al_set_new_bitmap_flags(flags);
    al_set_new_bitmap_format(format);
    // By default an edge may mix with the opposite one.
    auto wrap = repeats ? ALLEGRO_BITMAP_WRAP_REPEAT : ALLEGRO_BITMAP_WRAP_CLAMP;
    al_set_new_bitmap_wrap(wrap, wrap);
    ALLEGRO_BITMAP* bitmap = al_create_bitmap(width, height);
    al_set_new_bitmap_wrap(ALLEGRO_BITMAP_WRAP_DEFAULT, ALLEGRO_BITMAP_WRAP_DEFAULT);
    al_set_new_bitmap_flags(oldFlags);
    al_set_new_bitmap_format(oldFormat);
    return bitmap;
}

ALLEGRO_BITMAP* CreateCounted(int width, int height, int flags, int format, bool repeats) {
    // An empty size gives null without trying either kind of memory.
    if (width < 1 || height < 1) return nullptr;
    ALLEGRO_BITMAP* bitmap = nullptr;
    // A video bitmap needs a current display; without one the plain memory is used at once.
    if (al_get_current_display())
        bitmap = CreateWithFlags(width, height, flags | ALLEGRO_VIDEO_BITMAP, format, repeats);
    if (bitmap) {
        VideoMemoryUsed += BytesOf(bitmap);
        VideoBitmapCount++;
        return bitmap;
    }
    // True when a display was there and the card refused, false when there was no display to ask.
    VideoMemoryExhausted = al_get_current_display() != nullptr;
    // Not counted, which is why DestroyVideoBitmap looks at the flag before it subtracts.
    return CreateWithFlags(width, height, flags | ALLEGRO_MEMORY_BITMAP, format, repeats);
}

// Holds a bitmap locked for as long as the object lives. The lock can fail, so test the object
// before calling Row.
class LockedBitmap {
  public:
    LockedBitmap(ALLEGRO_BITMAP* bitmap, int flags) : bitmap(bitmap) {
        region = bitmap ? al_lock_bitmap(bitmap, ByteOrder, flags) : nullptr;
    }
    LockedBitmap(ALLEGRO_BITMAP* bitmap, int x, int y, int width, int height) : bitmap(bitmap) {
        // Locked for writing only, the old pixels need not be loaded, so the caller has to write
        // every pixel of the region. The bitmap must not be null here, unlike above.
        region = al_lock_bitmap_region(bitmap, x, y, width, height, ByteOrder, ALLEGRO_LOCK_WRITEONLY);
    }
    ~LockedBitmap() {
        if (region) al_unlock_bitmap(bitmap);
    }
    LockedBitmap(const LockedBitmap&) = delete;
    explicit operator bool() const { return region; }
    // The pitch may be negative, as Allegro keeps OpenGL bitmaps with the lowest row first; the
    // signed offset allows for that.
    uint8_t* Row(int y) const { return static_cast<uint8_t*>(region->data) + ptrdiff_t(y) * region->pitch; }

  private:
    ALLEGRO_BITMAP* bitmap;
    ALLEGRO_LOCKED_REGION* region;
};
}  // namespace

ALLEGRO_BITMAP* CreateVideoBitmap(int width, int height, int pixelFormat) {
    int format = pixelFormat ? pixelFormat : int(ALLEGRO_PIXEL_FORMAT_ANY_WITH_ALPHA);
    ALLEGRO_BITMAP* bitmap = CreateCounted(width, height, UsualFlags, format, false);
    // Sizes below 1 end up here as well, since CreateCounted gives null for them.
    if (!bitmap) FatalError("Fatal fail! %d %d.\n", width, height);
    return bitmap;
}

ALLEGRO_BITMAP* CreateBitmapWithFallback(int width, int height, int flags) {
    // The memory flag is taken out so that the card is always tried first; CreateCounted adds it
    // itself for the fallback.
    return CreateCounted(width, height, UsualFlags | (flags & ~ALLEGRO_MEMORY_BITMAP),
                         ALLEGRO_PIXEL_FORMAT_ANY_WITH_ALPHA, false);
}

void DestroyVideoBitmap(ALLEGRO_BITMAP* bitmap) {
    if (!bitmap) return;
    // Comes before the destruction, while the pointer still names a living bitmap.
    ForgetBatchTexture(bitmap);
    if (al_get_bitmap_flags(bitmap) & ALLEGRO_VIDEO_BITMAP) {
        // The size has to be read before the bitmap is destroyed.
        VideoMemoryUsed -= BytesOf(bitmap);
        VideoBitmapCount--;
    }
    al_destroy_bitmap(bitmap);
}

// Finds the room on the card by filling it: each probe takes 4096 * 2048 * 4 bytes, 32 MiB, and
// all are kept until one fails or 48 fit. Two thirds of the sum are given back as the answer, so
// 48 probes, 1536 MiB, make 1024.
static int ProbeVideoMegabytes() {
    constexpr int ProbeWidth = 4096, ProbeHeight = 2048, MostProbes = 48;
    // A driver that draws on the processor takes any amount, from the program's own memory.
    auto* renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    if (renderer && (strstr(renderer, "llvmpipe") || strstr(renderer, "softpipe"))) return 512;
    std::vector<ALLEGRO_BITMAP*> probes;
    while (int(probes.size()) < MostProbes) {
        // CreateWithFlags is used directly, so the probes touch neither the counters nor
        // VideoMemoryExhausted.
        ALLEGRO_BITMAP* probe =
            CreateWithFlags(ProbeWidth, ProbeHeight, ALLEGRO_VIDEO_BITMAP, ALLEGRO_PIXEL_FORMAT_ANY_WITH_ALPHA, false);
        if (!probe) break;
        probes.push_back(probe);
    }
    int64_t fitted = int64_t(probes.size()) * ProbeWidth * ProbeHeight * 4;
    for (ALLEGRO_BITMAP* probe : probes) al_destroy_bitmap(probe);
    return int((fitted * 2 / 3) >> 20);
}

int SetVideoMemoryBudget(int megabytes) {
    constexpr int Least = 96;
    if (megabytes <= Least) {
        // A poor result of the probing is still raised to 96.
        megabytes = std::max(Least, ProbeVideoMegabytes());
        LogInfo("Memory for textures: %d MiB\n", megabytes);
    }
    VideoMemoryBudget = int64_t(megabytes) << 20;
    return megabytes;
}

ALLEGRO_BITMAP* MakeBitmap(const Pixels& pixels, bool mipmaps, bool repeats) {
    ALLEGRO_BITMAP* bitmap =
        CreateCounted(pixels.width, pixels.height, UsualFlags | (mipmaps ? ALLEGRO_MIPMAP : 0), ByteOrder, repeats);
    if (bitmap) WriteBitmapPixels(bitmap, pixels);
    return bitmap;
}

Pixels ReadBitmapPixels(ALLEGRO_BITMAP* bitmap) {
    Pixels pixels;
    LockedBitmap source(bitmap, ALLEGRO_LOCK_READONLY);
    // A missing bitmap or a failed lock gives an empty picture, which callers can test for.
    if (!source) return pixels;
    pixels = Pixels(al_get_bitmap_width(bitmap), al_get_bitmap_height(bitmap));
    // The colours in a bitmap already contain their opacity. The mark makes WriteBitmapPixels copy
    // them as they are; otherwise a round trip would darken translucent pixels.
    pixels.multiplied = true;
    for (int y = 0; y < pixels.height; y++) memcpy(pixels.At(0, y), source.Row(y), size_t(pixels.width) * 4);
    return pixels;
}

bool WriteBitmapPixels(ALLEGRO_BITMAP* bitmap, const Pixels& pixels) {
    if (!bitmap || al_get_bitmap_width(bitmap) != pixels.width || al_get_bitmap_height(bitmap) != pixels.height)
        return false;
    return WriteBitmapPixels(bitmap, pixels, 0, 0);
}

bool WriteBitmapPixels(ALLEGRO_BITMAP* bitmap, const Pixels& pixels, int left, int top) {
    // The region must lie inside the bitmap; this version compares no sizes.
    LockedBitmap target(bitmap, left, top, pixels.width, pixels.height);
    if (!target) return false;
    for (int y = 0; y < pixels.height; y++) {
        const uint8_t* from = pixels.At(0, y);
        uint8_t* to = target.Row(y);
        if (pixels.multiplied) {
            memcpy(to, from, size_t(pixels.width) * 4);
            continue;
        }
        for (int x = 0; x < pixels.width; x++, from += 4, to += 4) {
            // Adding 127 rounds to the nearest value: 200 at opacity 128 gives 25727 / 255 = 100,
            // and at opacity 255 it stays 200.
            for (int c = 0; c < 3; c++) to[c] = uint8_t((from[c] * from[3] + 127) / 255);
            to[3] = from[3];
        }
    }
    return true;
}

bool ResizeBitmap(ALLEGRO_BITMAP* destination, ALLEGRO_BITMAP* source) {
    if (!destination || !source) return false;
    Pixels pixels = ReadBitmapPixels(source);
    return !pixels.empty() && WriteBitmapPixels(destination, ResizePixels(pixels, al_get_bitmap_width(destination),
                                                                          al_get_bitmap_height(destination)));
}

void ApplyContrast(ALLEGRO_BITMAP* bitmap, int setting) {
    // A setting of 0 changes nothing, so the costly way from the card and back is spared.
    if (setting == 0 || !bitmap) return;
    Pixels pixels = ReadBitmapPixels(bitmap);
    ApplyContrast(pixels, setting);
    WriteBitmapPixels(bitmap, pixels);
}
