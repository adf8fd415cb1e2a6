#include "menus/main/slides.h"

#include <algorithm>
#include <chrono>
#include <vector>

#include "core/files/file.h"
#include "core/random.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "menus/screen_parts.h"
#include "menus/user_files.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr char ProgressFile[] = "slide.num";
constexpr size_t MaxSlides = 1024;
constexpr float GlassColumn = 1270, UsualSlideWidth = 1920;  // in the slide's pixels
constexpr std::chrono::minutes TimeForASlide{20}, TimeForAnExtraSlide{120};

struct {
    std::vector<LazyImage*> images;
    Clock::time_point LastAdvance = Clock::now();
    int Current = 0;
    int Unlocked = 0;

    int LastIndex() const { return int(images.size()) - 1; }
} Slides;

// Later ones are likelier: slide k has the weight k + 1.
int ChooseSlide(int unlocked) {
    int draw = RandomBelow((unlocked + 1) * (unlocked + 2) / 2), slide = 0;
    while (draw > slide * (slide + 3) / 2) slide++;
    return slide;
}

}  // namespace

void LoadMenuSlides() {
    Slides.images.clear();
    while (Slides.images.size() < MaxSlides) {
        std::string name = FormatText("Images/VM/Slide/%d.jpg", Slides.images.size());
        if (!FileExists(name.c_str())) break;
        Slides.images.push_back(GetLazyImage(name));
    }
    if (Parser reader; reader.OpenFile(ProgressFile))
        Slides.Unlocked = int(std::clamp<int64_t>(reader.ReadInt(true), 0, std::max(0, Slides.LastIndex())));
    Slides.Current = ChooseSlide(Slides.Unlocked);
}

void AdvanceSlideProgress() {
    Clock::duration waited = Clock::now() - Slides.LastAdvance;
    if (waited <= TimeForASlide) return;
    Slides.LastAdvance = Clock::now();
    if (Slides.Current >= Slides.LastIndex()) return;
    Slides.Current++;
    if (Slides.Unlocked < Slides.Current)
        Slides.Unlocked = Slides.Current;
    else if (waited > TimeForAnExtraSlide && Slides.Unlocked < Slides.LastIndex())
        Slides.Unlocked++;
    WriteUserText(ProgressFile, FormatText("%d\n", Slides.Unlocked));
}

float DrawSlideBackdrop(const Color& tint) {
    const Box screen = WholeScreen();
    if (Slides.images.empty()) return screen.width * (1 - GlassColumn / UsualSlideWidth);
    LazyImage* slide = Slides.images[size_t(std::min(Slides.Current, Slides.LastIndex()))];
    DrawMenuImage(slide, screen, tint);
    int width, height;
    GetLazyImageSize(slide, width, height);
    float scale = std::max(screen.width / float(width), screen.height / float(height));
    return (screen.width + scale * float(width)) / 2 - scale * GlassColumn;
}

void DrawChartGridPattern() {
    constexpr Color Strong = Rgb(60, 248, 121, 38), Weak = Rgb(57, 227, 113, 12), Faint = Rgb(36, 219, 109, 5);
    const int cell = std::max(1, DisplaySize.width / 9);
    const struct {
        int at;
        Color color;
    } stops[] = {{0, Strong},
                 {DisplaySize.width / 72, Strong},
                 {DisplaySize.width / 72, Weak},
                 {DisplaySize.width / 18, Faint},
                 {7 * cell / 8, Weak},
                 {7 * cell / 8, Strong},
                 {cell, Strong}};
    auto weighted = [](Color c) { return Color{c.r * c.a, c.g * c.a, c.b * c.a, c.a}; };
    auto drawEdges = [&](float x, float y) {
        for (size_t i = 1; i < std::size(stops); i++) {
            float from = float(stops[i - 1].at), to = float(stops[i].at);
            Color first = weighted(stops[i - 1].color), last = weighted(stops[i].color);
            BatchGradientRectHorizontal(x + from, y, x + to, y + 1, first, last);
            BatchGradientRectVertical(x, y + from, x + 1, y + to, first, last);
        }
    };
    FlushSpriteBatch();
    SetBlendMode(BlendMode::Additive);
    for (int y = DisplaySize.height % cell / 2 - cell; y < DisplaySize.height; y += cell)
        for (int x = -(DisplaySize.width / 18); x < DisplaySize.width; x += cell) drawEdges(float(x), float(y));
    FlushSpriteBatch();
    SetBlendMode(BlendMode::Normal);
}
