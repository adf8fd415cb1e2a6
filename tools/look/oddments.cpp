/*
 * Paints single pictures and saves them under the Images folder, each on a canvas of its own at
 * one pixel for a unit. The starfield, the stripes and the water are tiles: their patterns repeat
 * after a whole number of cells or stripes, so opposite edges meet. Randomness comes from fixed
 * seeds, so a new run gives the same pictures.
 */
#include <algorithm>

#include "noise.h"
#include "palette.h"
#include "pictures.h"
#include "plate.h"

// Single pictures that the game asks for by name.

static Canvas Sign(const Icons& icons, const char* icon, double size, Ink ink) {
    Canvas canvas(size, size);
    icons.Draw(canvas, icon, 0, 0, size, ink);
    return canvas;
}

static Canvas MenuButton(const Icons& icons, const char* icon) {
    Canvas canvas(336, 92);
    Plate plate;
    plate.glass = Downwards(2, Hex(0x213742), 90, Hex(0x14232C));
    plate.line = Plain(Faded(kFrame, 0.85));
    plate.cut = 14;
    plate.cutLine = kText;
    plate.ink = 2;
    plate.highlight = 0.14;
    Draw(canvas, 2, 2, 332, 88, plate);
    // 24 + 44 + 24 = 92 centres the symbol in the height.
    icons.Draw(canvas, icon, 24, 24, 44, kText);
    return canvas;
}

static void Stars(const std::string& path) {
    Canvas sky(2048, 2048);
    sky.Everywhere([](double x, double y) {
        // x / 512 runs from 0 to 4 across the sky, which matches the period of 4; change one and
        // the edges no longer meet. Clouds below 0.45 leave no haze.
        const double haze = 0.6 * Rise(0.45, 0.85, Clouds(x / 512, y / 512, 4, 5, 4));
        return Mixed(Hex(0x03060A), Hex(0x0B141C), haze);
    });
    Dice dice(77);
    for (int i = 0; i < 5200; i++) {
        // The ninth power keeps nearly all stars close to the smallest size: a roll of 0.5 adds
        // only 0.003. The largest radius is 2.15, so the margin of 4 keeps discs from being cut at
        // the edges.
        const double size = std::pow(dice.Next(), 9) * 1.7 + 0.45, x = dice.Between(4, 2044), y = dice.Between(4, 2044);
        const Ink ink = Mixed(Hex(0xA9C8DC), Hex(0xFFF0D8), dice.Next());
        const double light = dice.Between(0.2, 0.95);
        // Needs a roll above about 0.948, so roughly one star in twenty has a halo. It goes down
        // first, under the star.
        if (size > 1.5)
            sky.Fill(Disc({x, y}, size * 2.4), Around({x, y}, 0, Faded(ink, 0.28), size * 2.4, Faded(ink, 0)));
        sky.Fill(Disc({x, y}, size), Faded(ink, light));
    }
    SavePng(sky, path);
}

void DrawOddments(const std::string& data, const Icons& icons, const Face& bold) {
    const std::string images = data + "/Images/";
    auto flat = [](double w, double h, Ink ink) {
        Canvas canvas(w, h);
        canvas.Everywhere(Plain(ink));
        return canvas;
    };

    Canvas missing(128, 128);
    Plate slot;
    slot.glass = Plain(Hex(0x10181D, 0.9));
    slot.line = Plain(Faded(kFrame, 0.4));
    slot.cut = 16;
    Draw(missing, 2, 2, 124, 124, slot);
    missing.Fill(bold.Centred("?", 84, {64, 64}), Faded(kFrame, 0.7));
    SavePng(missing, images + "Missing_Image.png");
    SavePng(Sign(icons, "delete", 64, kText), images + "trash.png");
    SavePng(Sign(icons, "locked", 64, kWhite), images + "white-lock-icon.png");
    SavePng(Canvas(32, 32), images + "transp32x32.png");
    SavePng(flat(32, 32, kWhite), images + "VB/map_bg.png");

    // The frame behind the words while others are awaited
    Canvas wait(1100, 360);
    Plate card;
    card.glass = Downwards(8, Hex(0x1A2B35, 0.96), 352, Hex(0x0B141A, 0.96));
    card.line = Downwards(11, Faded(kCold, 0.8), 60, Faded(kFrame, 0.55));
    card.cut = 26;
    card.cutLine = Faded(kHovered, 0.95);
    card.cutLineWidth = 4.4;
    card.ink = 2.5;
    card.shadow = 8;
    Draw(wait, 8, 8, 1084, 344, card);
    SavePng(wait, images + "frame_load.png");

    // Occupied ground: slanting stripes that repeat
    Canvas stripes(64, 64);
    for (int y = 0; y < 64; y++)
        for (int x = 0; x < 64; x++) {
            // Stripes 16 pixels wide with gaps as wide. At t = 0 and 16 the cover is 0.5, which
            // softens the slanting edge, from 1 to 15 it is 1, and beyond it is 0. The step of 32
            // divides 64, so the tile repeats.
            const double t = (x + y) % 32;
            const double a = std::clamp(std::min(t, 16 - t) + 0.5, 0.0, 1.0);
            // The canvas holds colour multiplied by alpha, so four equal values are white at that
            // alpha.
            std::fill_n(stripes.At(x, y), 4, float(a));
        }
    SavePng(stripes, images + "stripes.png");

    // The dark rim of the screen when the ground is seen from near
    Canvas shade(480, 270);
    shade.Everywhere([](double x, double y) {
        // Distances are scaled to 1 at the middle of each side. The shade starts at 0.62 and is
        // nearly full in the corners, at about 1.41.
        const double dx = (x - 240) / 240, dy = (y - 135) / 135;
        return Faded(kBlack, 0.85 * Rise(0.62, 1.42, std::sqrt(dx * dx + dy * dy)));
    });
    SavePng(shade, images + "VG/sh.png");

    Canvas chart(960, 540);
    chart.Everywhere(Downwards(0, Hex(0x15242D, 0.8), 540, Hex(0x0B141A, 0.88)));
    SavePng(chart, images + "VG/chart_background.png");

    Stars(images + "Starfield/plain_starfield_1.png");

    // Light on small waves; it repeats.
    Canvas water(512, 512);
    water.Everywhere([](double x, double y) {
        // Bent places hide the noise's own lattice.
        const double u = x / 512 + 0.05 * Noise(x / 512 * 6, y / 512 * 6, 30, 6),
                     v = y / 512 + 0.05 * Noise(x / 512 * 6, y / 512 * 6, 60, 6);
        auto wave = [&](int cells, double z) {
            // Gives 1 where the clouds cross 0.5 and falls off to both sides, which makes bright
            // ridges. The powers below thin them: 0.9 to the fifth is 0.59, 0.5 only 0.03. The
            // cell count is also the period, so it must stay whole.
            return 1 - std::abs(2 * Clouds(u * cells, v * cells, z, 2, cells) - 1);
        };
        // The weights add up to 1, so the light stays between 0 and 1 for the mix.
        const double light =
            std::pow(wave(9, 1), 5) * 0.45 + std::pow(wave(19, 5), 5) * 0.35 + std::pow(wave(37, 9), 4) * 0.2;
        return Mixed(Hex(0x0C1B24), Hex(0x5C7F8E), light);
    });
    SaveJpeg(water, images + "water/seamless3.jpg", 88);

    // The menu's corner buttons; the rest of its furniture is there but empty.
    SavePng(MenuButton(icons, "settings"), images + "VM/settings.png");
    SavePng(MenuButton(icons, "exit"), images + "VM/exit.png");
    SavePng(Canvas(8, 8), images + "VM/companion.png");
    SavePng(Canvas(256, 64), images + "link.png");
    SaveJpeg(flat(8, 8, Hex(0x081117)), images + "VM/logo.jpg", 95);
}
