#pragma once

#include <cstdint>
#include <memory>
#include <string>

struct ALLEGRO_BITMAP;
struct ALLEGRO_LOCKED_REGION;
struct Color;
struct Pixels;

// A file's name as a key: in small letters, with forward slashes.
std::string NormalName(const std::string& name);

// The pixels of an image that is loaded at the moment.
struct LoadedImage {
    ALLEGRO_BITMAP* bitmap = nullptr;
    int width = 32;
    int height = 32;
    bool mipmapped = false;
    bool locked = false;
    bool blank = false;    // an image to paint on that nobody has painted yet
    bool standIn = false;  // the file is missing or broken
    int contrast = 0;
    int64_t bytes = 0;
};

// An image by file name or recipe. It is loaded when first drawn, leaves the card when the memory budget asks for it,
// and comes back by itself. Handles live as long as the program.
//
// Bitmaps of images stay valid for the frame in which they were asked for.
//
// Recipes: "#abstract#WIDTH#HEIGHT#..." is an empty image to paint on, with "flags#N" for Allegro's bitmap flags or
// "format#N" for its pixel format; the rest only tells images apart. "#wrap#1#FILE" is a file whose texture repeats.
struct LazyImage {
    std::string name;
    std::unique_ptr<LoadedImage> loaded;
    int width = 0;  // known once the image was loaded or measured
    int height = 0;
    uint64_t lastUse = 0;             // the number of the frame
    std::shared_ptr<Pixels> waiting;  // ready for the card: decoded ahead, or painted and kept for the next display
    bool decoding = false;
    bool wantsMipmaps = false;
    bool usesMapContrast = false;  // takes the contrast of maps
    bool reported = false;         // the log knows that the file is missing or broken
};

// The handle of the name, made on first use, never null. File names are the same without regard to case.
LazyImage* GetLazyImage(const std::string& name);
// The loaded image, loaded now when it isn't; a stand-in when its file is missing or broken. Null only without a
// display.
LoadedImage* AcquireLazyImage(LazyImage* image);
ALLEGRO_BITMAP* GetLoadedImageBitmap(LoadedImage* loaded);
// The bitmap of AcquireLazyImage.
ALLEGRO_BITMAP* GetLazyImageBitmap(LazyImage* image);
// 32 x 32 when the image can't be loaded.
void GetLazyImageSize(LazyImage* image, int& width, int& height);
// The image has mipmaps from now on when forced or with the switch "-MIPS".
void MakeLazyImageMipmapped(LazyImage* image, bool force);

// Locks the bitmap; pixel format and flags are Allegro's.
ALLEGRO_LOCKED_REGION* LockLoadedImage(LoadedImage* loaded, int pixelFormat, int flags);
void UnlockLoadedImage(LoadedImage* loaded);

// Fills an image with pixels of its size. Any thread may call it; the main thread takes them in one of its next frames.
void PaintLazyImage(LazyImage* image, Pixels pixels);

// Decodes on the workers what the next screens will draw; drawing one that isn't ready yet decodes it at once.
void PrepareLazyImages(const std::string* names, int count);

// Ends a frame: while the card holds more than VideoMemoryBudget, images that weren't drawn for the longest time leave
// it.
void TrimLazyImages();
// Drops one image, or all: the data folder is read again. Painted images lose their contents.
void EvictLazyImage(LazyImage* image);
void EvictAllLazyImages();

// Draws the whole image into the rectangle at once.
void DrawLazyImageQuad(LazyImage* image, float x, float y, float z, float width, float height);
void DrawLazyImageStretched(LazyImage* image, float x, float y, float z, float width, float height, const Color& tint);
// Draws a region of it, in the image's pixels.
void DrawLazyImageRegion(LazyImage* image, float sourceX, float sourceY, float sourceWidth, float sourceHeight, float x,
                         float y, float z, float width, float height, const Color& tint);
