/*
 * Paints town skylines in four states of damage, each in a near and a wide view, and wall textures
 * in seven stages of burning. DrawPlaces calls Skyline and Facade for each state and saves what
 * they return. Both mix smooth noise for smoke and soot with seeded dice for houses and windows,
 * so a picture follows from its arguments alone.
 */
#include <algorithm>

#include "noise.h"
#include "palette.h"
#include "pictures.h"

// Cities at night, whole and in ruins, and the walls of their models.

// Houses in three rows, the far ones paler. Damage from 0 to 3 breaks walls, puts out lights and lights fires.
static Canvas Skyline(int damage, bool wide, uint32_t seed) {
    const double w = 512, h = 400, ground = wide ? 300 : 330;
    Canvas canvas(w, h);
    const Ink high = damage > 1 ? Hex(0x2A3238) : Hex(0x2B5064), low = damage > 1 ? Hex(0x5A3A2A) : Hex(0x53707C);
    canvas.Everywhere(Downwards(0, high, ground + 30, low));
    if (damage > 0)
        canvas.Everywhere([&](double x, double y) {
            // The noise decides where smoke hangs, and the second factor thins it towards the
            // ground. Its greatest opacity grows with damage: 0.5, 0.7 and 0.9.
            const double smoke =
                Rise(0.45, 0.85, Clouds(x / 170 + seed, y / 120, damage, 5)) * Rise(ground + 20, ground - 180, y);
            return Hex(0x14181B, smoke * (0.3 + 0.2 * damage));
        });
    // One stream of numbers serves the whole picture. Adding or skipping a draw changes the houses
    // that follow, and ruins draw differently from whole houses.
    Dice dice(seed);
    struct Fire {
        double x, y;
    };
    std::vector<Fire> fires;
    for (int row = 0; row < 3; row++) {
        // The share of the dark ink is 0.35, 0.65 and 0.95, so rows come closer by getting darker.
        const Ink wall = Mixed(low, Hex(0x0B151B), 0.35 + row * 0.3);
        double x = -10 + dice.Between(0, 12);
        while (x < w) {
            const double width = dice.Between(26, 54) * (0.7 + row * 0.22);
            const double middle = 1 - std::abs((x + width / 2) / w * 2 - 1);
            double height = dice.Between(50, 120) + (wide ? 30 : 130) * std::pow(middle, 1.5) * dice.Between(0.4, 1);
            // Nearer rows are lower, and each stands 14 pixels further down, so the far roofs
            // remain visible above them.
            height *= row == 2 ? 0.62 : row == 1 ? 0.85 : 1;
            const double top = ground + row * 14 - height;
            // The chance of ruin is 30, 60 or 90 percent for damage 1 to 3.
            const bool ruined = damage > 0 && dice.Next() < damage * 0.3;
            Outline house;
            if (ruined) {
                // Up the left side, across a broken top with corners at each fifth of the width,
                // and down the right. The walls go to ground + 80 so that the foreground hides
                // their feet.
                Outline::Loop loop{{x, ground + 80}, {x, top + height * dice.Between(0.2, 0.6)}};
                for (int k = 1; k < 5; k++)
                    loop.push_back({x + width * k / 5, top + height * dice.Between(0.25, 0.75)});
                loop.push_back({x + width, top + height * dice.Between(0.2, 0.7)});
                loop.push_back({x + width, ground + 80});
                house = Outline(loop);
                // Fires are collected here and painted after all rows, otherwise nearer houses
                // would cover them.
                if (dice.Next() < 0.24) fires.push_back({x + width / 2, top + height * 0.7});
            } else {
                house = Rect(x, top, width, ground + 80 - top);
                // The mast begins 24 above the roof and is 25 high, so it joins the house by one
                // pixel.
                if (dice.Next() < 0.22) house.Add(Rect(x + width / 2 - 1, top - 24, 2, 25));
            }
            canvas.Fill(house, Downwards(top, Mixed(wall, kCold, 0.1), ground + 60, wall));
            canvas.FillWithin(canvas.Cover(house),
                              Rect(x + width * 0.62, top - 30, width * 0.4, ground + 80 - top + 30),
                              Plain(Hex(0x0A2430, 0.4)));
            // The farthest row and ruins stay dark. A window is lit with a chance of 0.42 in a
            // whole town and 0.15, 0.10 or 0.05 as damage rises.
            if (row > 0 && !ruined)
                for (double v = top + 8; v < ground + 10; v += 9)
                    for (double u = x + 5; u < x + width - 5; u += 7)
                        if (dice.Next() < (damage == 0 ? 0.42 : 0.2 - damage * 0.05))
                            canvas.Fill(Rect(u, v, 3, 4), Hex(0xF2D79A, 0.5 + 0.3 * dice.Next()));
            x += width + dice.Between(-2, 7);
        }
    }
    for (const Fire& fire : fires) {
        canvas.Shine(Disc({fire.x, fire.y}, 54), [=](double x, double y) {
            // Falls from 1 at the fire to 0 at 54 pixels. Squaring it keeps the glow tight:
            // halfway out the opacity is 0.125 against 0.5 at the centre.
            const double near = std::max(0.0, 1 - std::hypot(x - fire.x, y - fire.y) / 54);
            return Hex(0xF0702A, 0.5 * near * near);
        });
        canvas.Fill(Outline({{fire.x - 6, fire.y + 6},
                             {fire.x - 2, fire.y - 9},
                             {fire.x + 1, fire.y - 2},
                             {fire.x + 4, fire.y - 7},
                             {fire.x + 6, fire.y + 6}}),
                    Hex(0xFFC070, 0.9));
    }
    if (wide) {  // open land before the town
        Outline::Loop hills{{0, h}, {0, 330}};
        // 33 points 16 pixels apart reach exactly from 0 to the width of 512.
        for (int i = 0; i <= 32; i++) hills.push_back({i * 16.0, 322 + 26 * Noise(i * 0.22, seed, 1)});
        hills.push_back({w, h});
        canvas.Fill(Outline(hills), Downwards(320, Hex(0x13232B), 400, Hex(0x0A151B)));
    } else {
        canvas.Fill(Rect(0, ground + 40, w, h), Downwards(ground + 40, Hex(0x10222B), h, Hex(0x081318)));
        for (int i = 0; i < 46; i++)
            canvas.Fill(Rect(dice.Between(0, w), dice.Between(ground + 44, h), dice.Between(10, 40), 1.6),
                        Hex(0xBAD8E0, dice.Between(0.04, 0.13)));
    }
    return canvas;
}

// A wall with windows that repeats in both directions; level 0 whole, 6 burnt out.
static Canvas Facade(int level) {
    Canvas canvas(256, 256);
    const double burnt = level / 6.0;
    canvas.Everywhere([&](double x, double y) {
        // Burning lowers both thresholds, from 0.75 and 1.05 at level 0 to 0 and 0.55 at level 6,
        // so soot spreads over more of the wall. The 256 pixels span four whole noise cells, as a
        // repeating pattern needs.
        const double soot = Rise(0.75 - burnt * 0.75, 1.05 - burnt * 0.5, Clouds(x / 64, y / 64, 3, 4, 4));
        return Mixed(Hex(0x8C989C), Hex(0x16191B), soot * (level ? 0.95 : 0.25));
    });
    Dice dice(level + 5);
    for (int row = 0; row < 8; row++)
        for (int column = 0; column < 8; column++) {
            // The margins of 7 at the sides and 6 above and below are equal on both sides of a
            // window, so the spacing carries on across the tile's edge.
            const double x = column * 32 + 7, y = row * 32 + 6;
            // As the wall burns, lit windows go from 30 percent to none and fires from none to 10
            // percent. If both come up, the light wins.
            const bool lit = dice.Next() < 0.3 * (1 - burnt), fire = dice.Next() < burnt * 0.1;
            canvas.Fill(Rect(x, y, 18, 20), lit    ? Hex(0xEBCB8A)
                                            : fire ? Hex(0xE2672A)
                                                   : Mixed(Hex(0x2A4654), Hex(0x07090A), burnt));
            canvas.Fill(Rect(x + 8, y, 2, 20), Hex(0x1A2226, 0.7));
        }
    return canvas;
}

void DrawPlaces(const std::string& data) {
    for (int i = 0; i < 4; i++) {
        // The whole town has no number in its name: Default, then Default1 to Default3.
        const std::string number = i ? std::to_string(i) : "";
        SavePng(Skyline(i, false, 11), data + "/Units/Images/City/Default" + number + ".png");
        SavePng(Skyline(i, true, 5), data + "/Units/Images/Region/Default" + number + ".png");
    }
    for (int i = 0; i < 7; i++) SavePng(Facade(i), data + "/Images/Destruction" + std::to_string(i) + ".png");
}
