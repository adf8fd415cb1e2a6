#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct ALLEGRO_BITMAP;
struct ALLEGRO_FILE;
struct Pixels;

// Bitmaps on the graphics card. Main thread only.

// A bitmap on the card, counted into VideoMemoryUsed; in plain memory when the card has no room. With no room at all
// the program ends.
ALLEGRO_BITMAP* CreateVideoBitmap(int width, int height, int pixelFormat = 0);
// A bitmap with these flags added to the usual ones, in plain memory when the card has no room, or null.
ALLEGRO_BITMAP* CreateBitmapWithFallback(int width, int height, int flags = 0);
void DestroyVideoBitmap(ALLEGRO_BITMAP* bitmap);

extern int64_t VideoMemoryUsed;
extern int64_t VideoMemoryBudget;
extern int VideoBitmapCount;
extern bool VideoMemoryExhausted;
// Fixes the budget from "AvailableVideoMem" in MiB; at 96 or less it finds out how much the card takes. Gives the
// MiB that hold.
int SetVideoMemoryBudget(int megabytes);

// A bitmap of the picture, with colours multiplied by opacity. Null when the card and the memory have no room.
ALLEGRO_BITMAP* MakeBitmap(const Pixels& pixels, bool mipmaps = false, bool repeats = false);
Pixels ReadBitmapPixels(ALLEGRO_BITMAP* bitmap);
// Writes the pixels into a bitmap of the same size, multiplied by opacity.
bool WriteBitmapPixels(ALLEGRO_BITMAP* bitmap, const Pixels& pixels);
// The same into a part of a larger one.
bool WriteBitmapPixels(ALLEGRO_BITMAP* bitmap, const Pixels& pixels, int left, int top);

// Fills the destination with the source, scaled in high quality.
bool ResizeBitmap(ALLEGRO_BITMAP* destination, ALLEGRO_BITMAP* source);
void ApplyContrast(ALLEGRO_BITMAP* bitmap, int setting);
// The contrast of maps from -254 to 254, 0 for none; images marked for it are loaded again when it changes.
extern int MapContrast;
