#pragma once

#include <functional>
#include <string>

struct ALLEGRO_DISPLAY;
struct ALLEGRO_BITMAP;

struct Size2 {
    int width = 0;
    int height = 0;
};

// The factors from the 1800 lines high reference layout of the screen's shape to pixels. Every length on a screen is
// multiplied by one of them.
struct UIScaleFactors {
    float x = 1;
    float y = 1;
};

extern UIScaleFactors UIScale;
extern Size2 DisplaySize;
inline float ScreenWidth() { return static_cast<float>(DisplaySize.width); }
inline float ScreenHeight() { return static_cast<float>(DisplaySize.height); }
// While set, mouse positions are converted to 800 x 600 units: from the making of a display until its desktop stands.
extern bool VirtualCoordinates;

// Makes the display, or makes it anew: full screen when "FullScreen" is on or a side is below 1 (0 x 0 is the desktop's
// size), else a window, no larger than the desktop. Everything registered below is made after it. Returns whether a
// display exists afterwards; false only with mayFail, otherwise a failure ends the program.
bool CreateDisplay(int width, int height, bool mayFail = false);
void DestroyDisplay();
ALLEGRO_DISPLAY* GetDisplay();

UIScaleFactors ComputeUIScale(int width, int height);
// Takes over a new size of the window.
void SetDisplaySize(int width, int height);

// What lives on the graphics card and must go before a display goes, and be made again for the next one. Makers run in
// the order of registration, droppers in the opposite one; both on the main thread. A maker that is registered while a
// display stands runs at once.
void RegisterGpuResources(const std::string& name, std::function<void()> make, std::function<void()> drop);
void UnregisterGpuResources(const std::string& name);

// Drops everything on the graphics card, and makes it again when there is a display. The event pump calls it after the
// display was lost.
void ReleaseGraphicsForDeviceReset();
// Drops everything on the graphics card.
void FreeRenderResources();
// Makes everything on the graphics card that isn't there.
void CreateRenderResources();

// The clipping rectangle in pixels of the target; without arguments the whole target.
void SetClipRect(float x, float y, float width, float height);
void SetClipRect();

// Maximum keeps the stronger of what is drawn and what is there, part by part. It counts for the 2D batch and
// card_mesh.h alone.
enum class BlendMode { Normal, Additive, Replace, Multiply, Maximum };
void SetBlendMode(BlendMode mode);
BlendMode GetBlendMode();

// The back buffer is the target again, whole, with normal blending, no shader and no transform.
void ResetDrawingState();
