#include "graph/display.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include <allegro5/allegro.h>

#include "core/failure.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/gpu_queue.h"
#include "graph/shader.h"

UIScaleFactors UIScale;
Size2 DisplaySize;
bool VirtualCoordinates = false;

namespace {
Setting<std::array<int, 2>> WindowStartPosition{"WindowStartPosition", {-1, -1}};  // -1 -1: centred

ALLEGRO_DISPLAY* display = nullptr;
BlendMode blendMode = BlendMode::Normal;

struct GpuResource {
    std::string name;
    std::function<void()> make;
    std::function<void()> drop;
    bool made = false;
};
std::vector<std::unique_ptr<GpuResource>>& GpuResources() {
    static std::vector<std::unique_ptr<GpuResource>> resources;
    return resources;
}

// The reference layouts are 1800 units high; their width follows the screen's shape.
struct ReferenceLayout {
    int across, down, width;
};
constexpr ReferenceLayout ReferenceLayouts[] = {{4, 3, 2400},  {3, 2, 2700}, {16, 10, 2880},
                                                {16, 9, 3200}, {7, 3, 4200}, {32, 9, 6400}};
constexpr float ReferenceHeight = 1800;

int ChosenMonitor() { return MonitorNum >= 0 && MonitorNum < al_get_num_video_adapters() ? int(MonitorNum) : 0; }

ALLEGRO_MONITOR_INFO GetDesktop() {
    ALLEGRO_MONITOR_INFO desktop;
    const bool known =
        al_get_monitor_info(ChosenMonitor(), &desktop) && desktop.x2 > desktop.x1 && desktop.y2 > desktop.y1;
    return known ? desktop : ALLEGRO_MONITOR_INFO{0, 0, 1920, 1080};
}

// Enough of the window to take hold of it: a screen may be gone since.
bool IsWithinReach(std::array<int, 2> place, int width) {
    constexpr int Hold = 64;
    for (int i = 0; i < al_get_num_video_adapters(); i++) {
        ALLEGRO_MONITOR_INFO screen;
        if (al_get_monitor_info(i, &screen) && place[0] <= screen.x2 - Hold && place[0] >= screen.x1 - width + Hold &&
            place[1] >= screen.y1 && place[1] <= screen.y2 - Hold)
            return true;
    }
    return false;
}

void PlaceWindow(const ALLEGRO_MONITOR_INFO& desktop, int width, int height) {
    std::array<int, 2> place = WindowStartPosition.Get();
    if ((place[0] < 0 && place[1] < 0) || !IsWithinReach(place, width))
        place = {(desktop.x1 + desktop.x2 - width) / 2, (desktop.y1 + desktop.y2 - height) / 2};
    al_set_new_window_position(place[0], place[1]);
}

ALLEGRO_DISPLAY* OpenDisplay(int width, int height, bool fullScreen) {
    int flags = ALLEGRO_OPENGL | ALLEGRO_PROGRAMMABLE_PIPELINE;
    if (fullScreen)
        flags |= ALLEGRO_FULLSCREEN_WINDOW;
    else
        flags |= NoWindowBorders ? ALLEGRO_FRAMELESS : ALLEGRO_RESIZABLE;
    al_set_new_display_flags(flags);
    al_set_new_display_option(ALLEGRO_DEPTH_SIZE, 24, ALLEGRO_SUGGEST);
    al_set_new_display_option(ALLEGRO_VSYNC, VSYNC, ALLEGRO_SUGGEST);

    const ALLEGRO_MONITOR_INFO desktop = GetDesktop();
    const Size2 largest{desktop.x2 - desktop.x1, desktop.y2 - desktop.y1};
    const bool whole = width < 1 || height < 1;
    width = whole ? largest.width : std::min(width, largest.width);
    height = whole ? largest.height : std::min(height, largest.height);
    if (fullScreen)
        al_set_new_display_adapter(ChosenMonitor());
    else
        PlaceWindow(desktop, width, height);
    return al_create_display(width, height);
}

void SetFilteredBitmaps() {
    al_set_new_bitmap_flags(ALLEGRO_MIN_LINEAR | ALLEGRO_MAG_LINEAR | ALLEGRO_CONVERT_BITMAP);
    al_set_new_bitmap_format(ALLEGRO_PIXEL_FORMAT_ANY_WITH_ALPHA);
}
}  // namespace

UIScaleFactors ComputeUIScale(int width, int height) {
    const ReferenceLayout* best = nullptr;
    float bestDifference = 0;
    for (const ReferenceLayout& layout : ReferenceLayouts) {
        bool exact = width * layout.down == height * layout.across;
        float difference =
            exact ? 0 : std::abs(float(width) / float(height) - float(layout.across) / float(layout.down));
        if (!best || difference < bestDifference) {
            best = &layout;
            bestDifference = difference;
        }
    }
    const float across = float(width) / float(best->width);
    return {across, height > width ? across : float(height) / ReferenceHeight};  // none of the layouts is upright
}

void SetDisplaySize(int width, int height) {
    if (width < 1 || height < 1) return;
    DisplaySize = {width, height};
    UIScale = ComputeUIScale(width, height);
}

bool CreateDisplay(int width, int height, bool mayFail) {
    OpenGpuQueue();
    DestroyDisplay();
    VirtualCoordinates = true;
    bool fullScreen = FullScreen || width < 1 || height < 1;
    display = OpenDisplay(width, height, fullScreen);
    if (!display && fullScreen) {
        LogWarning("No full screen of %d x %d, trying 1920 x 1080\n", width, height);
        display = OpenDisplay(1920, 1080, true);
    }
    if (!display) {
        if (mayFail) return false;
        FullScreen = false;
        WriteConfigFile();
        FatalError(
            "Cannot initialize display! Either there is no display, as on a text console, or the graphics driver is "
            "too "
            "old: it must offer OpenGL 2.1 or later.\n");
    }
    SetFilteredBitmaps();
    SetDisplaySize(al_get_display_width(display), al_get_display_height(display));
    CreateSharedShaders();
    CreateRenderResources();
    ResetDrawingState();
    return true;
}

void DestroyDisplay() {
    if (!display) return;
    FreeRenderResources();
    al_destroy_display(display);
    display = nullptr;
}

ALLEGRO_DISPLAY* GetDisplay() { return display; }

void RegisterGpuResources(const std::string& name, std::function<void()> make, std::function<void()> drop) {
    UnregisterGpuResources(name);
    GpuResources().push_back(std::make_unique<GpuResource>(GpuResource{name, std::move(make), std::move(drop)}));
    if (display) CreateRenderResources();
}

void UnregisterGpuResources(const std::string& name) {
    auto& resources = GpuResources();
    for (size_t i = 0; i < resources.size(); i++) {
        if (resources[i]->name != name) continue;
        std::unique_ptr<GpuResource> resource = std::move(resources[i]);
        resources.erase(resources.begin() + long(i));
        if (resource->made) resource->drop();
        return;
    }
}

void CreateRenderResources() {
    if (!display) return;
    // By number: a maker may register more.
    for (size_t i = 0; i < GpuResources().size(); i++) {
        GpuResource* resource = GpuResources()[i].get();
        if (resource->made) continue;
        resource->made = true;
        resource->make();
    }
}

void FreeRenderResources() {
    FlushBatchAndSetTexture(nullptr);
    for (size_t i = GpuResources().size(); i-- > 0;) {
        GpuResource* resource = GpuResources()[i].get();
        if (!resource->made) continue;
        resource->made = false;
        resource->drop();
    }
}

void ReleaseGraphicsForDeviceReset() {
    FreeRenderResources();
    VideoMemoryExhausted = false;
    CreateRenderResources();
    if (display) ResetDrawingState();
}

void SetClipRect(float x, float y, float width, float height) {
    FlushSpriteBatch();
    int left = int(std::floor(x)), top = int(std::floor(y));
    int right = int(std::ceil(x + width)), bottom = int(std::ceil(y + height));
    al_set_clipping_rectangle(left, top, std::max(0, right - left), std::max(0, bottom - top));
}

void SetClipRect() {
    FlushSpriteBatch();
    al_reset_clipping_rectangle();
}

void SetBlendMode(BlendMode mode) {
    FlushSpriteBatch();
    blendMode = mode;
    switch (mode) {
        case BlendMode::Maximum:  // the batch sees to it
        case BlendMode::Normal:
            al_set_blender(ALLEGRO_ADD, ALLEGRO_ONE, ALLEGRO_INVERSE_ALPHA);
            break;
        case BlendMode::Additive:
            al_set_blender(ALLEGRO_ADD, ALLEGRO_ONE, ALLEGRO_ONE);
            break;
        case BlendMode::Replace:
            al_set_blender(ALLEGRO_ADD, ALLEGRO_ONE, ALLEGRO_ZERO);
            break;
        case BlendMode::Multiply:
            al_set_blender(ALLEGRO_ADD, ALLEGRO_DEST_COLOR, ALLEGRO_INVERSE_ALPHA);
            break;
    }
}

BlendMode GetBlendMode() { return blendMode; }

void ResetDrawingState() {
    FlushBatchAndSetTexture(nullptr);
    al_set_target_backbuffer(display);
    ALLEGRO_TRANSFORM transform;
    al_identity_transform(&transform);
    al_use_transform(&transform);
    al_orthographic_transform(&transform, 0, 0, -1, float(DisplaySize.width), float(DisplaySize.height), 1);
    al_use_projection_transform(&transform);
    SetClipRect();
    SetBlendMode(BlendMode::Normal);
    UseShader(nullptr);
}
