#include <algorithm>

#include "noise.h"
#include "palette.h"
#include "pictures.h"

// Fire, smoke and spray: balls of cloud that the game piles up to blasts.

constexpr int kSize = 128;
constexpr int kFrames = 16;

// The colour of fire that cools from white over yellow and red to soot.
static Ink Heat(double t) {
    static const struct {
        double t;
        unsigned rgb;
    } steps[] = {{0, 0x1C1A1A},    {0.18, 0x2E2523}, {0.32, 0x5A2A16}, {0.48, 0xB4481A},
                 {0.65, 0xF08A2C}, {0.82, 0xFFCE7A}, {1, 0xFFF6DC}};
    for (size_t i = 1; i < std::size(steps); i++)
        if (t <= steps[i].t)
            return Mixed(Hex(steps[i - 1].rgb), Hex(steps[i].rgb),
                         (t - steps[i - 1].t) / (steps[i].t - steps[i - 1].t));
    return Hex(0xFFF6DC);
}

// A ball of cloud. Its bulges are lit from the upper left.
static void Puff(Canvas& canvas, int left, int top, double age, double seed,
                 const std::function<Ink(double heat, double light)>& colour) {
    auto thickness = [&](double x, double y) {
        const double r = std::hypot(x, y);
        const double billow = Clouds(x * 2.2 + 9, y * 2.2 + 9, seed + age * 1.6, 5);
        return (1 - r * 1.12) + (billow - 0.5) * 1.25;
    };
    for (int v = 0; v < kSize; v++)
        for (int u = 0; u < kSize; u++) {
            const double x = (u + 0.5) / kSize * 2 - 1, y = (v + 0.5) / kSize * 2 - 1;
            const double t = thickness(x, y);
            const double alpha = Rise(0.02, 0.42, t) * Rise(1.0, 0.8, std::hypot(x, y));
            if (alpha <= 0) continue;
            const double slope = thickness(x - 0.045, y - 0.06) - t;
            const double light = std::clamp(0.55 - slope * 2.4, 0.0, 1.0);
            const double heat =
                std::clamp(t * 1.1 + 0.25 - age * 1.1 + (Clouds(x * 3 + 40, y * 3, seed, 3) - 0.5) * 0.5, 0.0, 1.0);
            const Ink ink = colour(heat, light);
            float* p = canvas.At(left + u, top + v);
            const double a = alpha * ink.a;
            p[0] = float(ink.r * a), p[1] = float(ink.g * a), p[2] = float(ink.b * a), p[3] = float(a);
        }
}

static void SaveMovie(const std::string& data, const std::string& name,
                      const std::function<Ink(double, double)>& colour, double young, double old) {
    Canvas canvas(kSize * 4, kSize * kFrames / 4);
    for (int i = 0; i < kFrames; i++)
        Puff(canvas, i % 4 * kSize, i / 4 * kSize, young + (old - young) * i / (kFrames - 1), 3, colour);
    const std::string folder = data + "/Images/Explosion/";
    SavePng(canvas, folder + name + ".png");
    const std::string side = std::to_string(kSize);
    SaveText("MOVIE\nLevel 0\nImage \"" + name + ".png\"\nFrames " + std::to_string(kFrames) + " 4 0 0 " + side + " " +
                 side + "\n[END]\n",
             folder + name + ".midx");
}

static void SaveGlow(const std::string& data, const std::string& name, double core) {
    Canvas canvas(kSize * 2, kSize);
    for (int frame = 0; frame < 2; frame++)
        for (int v = 0; v < kSize; v++)
            for (int u = 0; u < kSize; u++) {
                const double r = std::hypot(u + 0.5 - kSize / 2.0, v + 0.5 - kSize / 2.0) / (kSize / 2.0);
                const double a = r >= 1 ? 0 : std::pow(Rise(1, core, r), 1.6);
                std::fill_n(canvas.At(frame * kSize + u, v), 4, float(a));
            }
    const std::string folder = data + "/Images/Explosion/";
    SavePng(canvas, folder + name + ".png");
    const std::string side = std::to_string(kSize);
    SaveText("MOVIE\nLevel 0\nImage \"" + name + ".png\"\nFrames 2 2 0 0 " + side + " " + side + "\n[END]\n",
             folder + name + ".midx");
}

void DrawBlasts(const std::string& data) {
    auto shaded = [](Ink ink, double light) {
        return light < 0.5 ? Mixed(Faded(Mixed(ink, kBlack, 0.55), 1), ink, light * 2)
                           : Mixed(ink, kWhite, (light - 0.5) * 0.28);
    };
    SaveMovie(
        data, "Emulation_combined_512",
        [&](double heat, double light) {
            return heat > 0.45 ? Heat(heat) : shaded(Mixed(Hex(0x6B5F58), Heat(heat), heat * 2), light);
        },
        0, 1);
    SaveMovie(
        data, "Emulation_black_combined_512",
        [&](double heat, double light) {
            return heat > 0.55 ? Heat(heat) : shaded(Mixed(Hex(0x4A423E), Heat(heat), heat * 1.6), light);
        },
        0.15, 1.1);
    SaveMovie(
        data, "Emulation_water",
        [&](double, double light) { return Mixed(Hex(0x7FA3B2, 0.8), Hex(0xEAF6F8, 0.95), light); }, 0, 0.6);
    SaveGlow(data, "Emulation_White", 0);
    SaveGlow(data, "Emulation_solid_white", 0.7);

    Canvas smoke(kSize, kSize);
    Puff(smoke, 0, 0, 0.4, 21,
         [&](double, double light) { return Mixed(Hex(0x8C9295, 0.85), Hex(0xE9EEF0, 0.95), light); });
    SavePng(smoke, data + "/Images/Explosion/launch_smoke.png");

    // Burnt ground: solid in the middle, torn at the rim.
    Canvas scorch(256, 256);
    for (int v = 0; v < 256; v++)
        for (int u = 0; u < 256; u++) {
            const double x = (u + 0.5) / 128 - 1, y = (v + 0.5) / 128 - 1, r = std::hypot(x, y);
            const double torn = r + (Clouds(x * 4 + 7, y * 4 + 7, 5, 5) - 0.5) * 0.55;
            const double a = Rise(0.86, 0.3, torn) * Rise(1, 0.9, r) * (0.78 + 0.22 * Clouds(x * 9, y * 9, 11, 3));
            std::fill_n(scorch.At(u, v), 4, float(a));
        }
    SavePng(scorch, data + "/Images/ScorchMark.png");
}
