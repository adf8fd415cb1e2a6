#include <algorithm>
#include <array>

#include "noise.h"
#include "palette.h"
#include "pictures.h"

// Fire, smoke and spray. The game piles the clouds of three films up to blasts, each turned its own way, so that no
// light may fall on them from one side: their bulges are bright and the clefts between them dark. A shell's burst and
// its splash stand alone; they open, and leave what fades.

constexpr int kSize = 128;

// The colour of fire that cools from white over yellow and red.
static Ink Heat(double t) {
    static const struct {
        double t;
        unsigned rgb;
    } steps[] = {{0, 0x3A1810},    {0.2, 0x6E2410},  {0.38, 0xC04A16}, {0.55, 0xF5842A},
                 {0.72, 0xFFC05A}, {0.86, 0xFFE7A6}, {1, 0xFFFBEC}};
    for (size_t i = 1; i < std::size(steps); i++)
        if (t <= steps[i].t)
            return Mixed(Hex(steps[i - 1].rgb), Hex(steps[i].rgb),
                         std::max(0.0, t - steps[i - 1].t) / (steps[i].t - steps[i - 1].t));
    return Hex(0xFFFBEC);
}

// Round bulges of several sizes with clefts between them, from 0 in the clefts to 1. They swell and drift with time.
static double Bulges(double x, double y, int seed, double time) {
    constexpr double kLargest = 0.62, kFiner = 1.9, kTurnCos = 0.8, kTurnSin = 0.6;  // no layer lies like the last one
    double sum = 0, strength = kLargest, total = 0;
    for (int layer = 0; layer < 4; layer++) {
        const int column = int(std::floor(x)), row = int(std::floor(y));
        double highest = 0;
        for (int j = row - 1; j <= row + 1; j++)
            for (int i = column - 1; i <= column + 1; i++) {
                const double phase = 6.283 * LatticeValue(i, j, seed + layer) + time;
                const double dx = i + 0.5 + 0.42 * std::cos(phase) - x,
                             dy = j + 0.5 + 0.42 * std::sin(phase * 1.3 + layer) - y;
                highest = std::max(highest, 1 - (dx * dx + dy * dy) / 0.9);
            }
        sum += strength * highest;
        total += strength;
        const double turned = x * kTurnCos - y * kTurnSin;
        y = (x * kTurnSin + y * kTurnCos) * kFiner + 3.7, x = turned * kFiner + 1.3;
        strength *= 0.5;
    }
    return Rise(0.42, 0.98, sum / total);
}

// The colour at a place of a frame, from -1 to 1 in both directions, at a time of the film from 0 to 1.
using Film = std::function<Ink(double x, double y, double time)>;

static void SaveMovie(const std::string& data, const std::string& name, int frames, const Film& film,
                      int unseenFrames = 0) {
    Canvas canvas(kSize * 4, kSize * frames / 4);
    for (int frame = 0; frame < frames; frame++)
        for (int v = 0; v < kSize; v++)
            for (int u = 0; u < kSize; u++) {
                const double x = (u + 0.5) / kSize * 2 - 1, y = (v + 0.5) / kSize * 2 - 1;
                if (x * x + y * y >= 1) continue;
                const Ink ink = film(x, y, double(frame) / (frames - 1));
                float* p = canvas.At(frame % 4 * kSize + u, frame / 4 * kSize + v);
                p[0] = float(ink.r * ink.a), p[1] = float(ink.g * ink.a), p[2] = float(ink.b * ink.a);
                p[3] = float(ink.a);
            }
    const std::string folder = data + "/Images/Explosion/", side = std::to_string(kSize),
                      first = "0 0 " + side + " " + side + "\n";
    SavePng(canvas, folder + name + ".png");
    std::string text = "MOVIE\nLevel 0\nImage \"" + name + ".png\"\n";
    for (int i = 0; i < unseenFrames; i++) text += "Frame " + first;
    SaveText(text + "Frames " + std::to_string(frames) + " 4 " + first + "[END]\n", folder + name + ".midx");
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

// Of a ball of cloud, whose bulges stand out at its rim.
static double Cover(double r, double bulge) { return Rise(0, 0.35, 1 - r * 1.25 + bulge * 0.42) * Rise(1, 0.85, r); }

// A ball of cloud that cools to smoke.
struct Smoke {
    unsigned cleft, bulge;
    double hotUntil, coldFrom;  // times of the film
};

static Film CoolingCloud(const Smoke& smoke) {
    return [=](double x, double y, double time) {
        const double r = std::hypot(x, y), bulge = Bulges(x * 1.25 + 9.2, y * 1.25 + 9.4, 3, time * 2);
        const double height = bulge * (1 - 0.55 * r * r);  // of a ball
        const double cooled = std::clamp((time - smoke.hotUntil) / (smoke.coldFrom - smoke.hotUntil), 0.0, 1.0);
        // While it burns its bulges are the hottest; later the fire is seen in the clefts alone.
        const double inClefts = Rise(0.15, 0.6, cooled);
        const double heat = 0.76 - 0.98 * cooled + (height - 0.5) * (0.85 - 1.45 * inClefts) +
                            (Clouds(x * 2.5 + 5, y * 2.5, 13, 3) - 0.5) * 0.45;
        const Ink bulges = Mixed(Hex(0x4A3D36), Hex(smoke.bulge), Rise(0.45, 0.95, cooled));  // soot settles first
        Ink ink = Mixed(Mixed(Hex(smoke.cleft), bulges, height), Heat(heat), Rise(0.1, 0.4, heat));
        ink.a = Cover(r, bulge);
        return ink;
    };
}

static Film Vapour(Ink cleft, Ink bulge) {
    return [=](double x, double y, double time) {
        const double r = std::hypot(x, y), high = Bulges(x * 1.8 + 30.3, y * 1.8 + 0.4, 11, time * 2);
        Ink ink = Mixed(cleft, bulge, Rise(0, 0.8, high * (1 - 0.4 * r * r)));
        ink.a *= Cover(r, high);
        return ink;
    };
}

// Gas that creeps outwards until it is too thin to be seen.
static Film Gas() {
    return [](double x, double y, double time) {
        const double opened = 0.35 + 0.6 * std::sqrt(time), r = std::hypot(x, y);
        const double high = Bulges(x / opened * 1.4 + 70.3, y / opened * 1.4 + 0.4, 31, time * 2);
        Ink ink = Mixed(Hex(0x6B6A3A), Hex(0xD2CF94), high);
        ink.a = Rise(0, 0.9, 1 - r / opened * 1.25 + (high - 0.4) * 0.7) * (0.8 - 0.35 * time) * Rise(1, 0.8, r);
        return ink;
    };
}

// A flash, fire that opens, sparks, and thin smoke at the end.
static Film Burst() {
    struct Spark {
        double angle, reach, life;
    };
    std::array<Spark, 22> sparks;
    Dice dice(5);
    for (Spark& spark : sparks) spark = {dice.Between(0, 6.283), dice.Between(0.5, 0.95), dice.Between(0.35, 0.8)};
    return [=](double x, double y, double time) {
        const double r = std::hypot(x, y), opened = 0.3 + 0.55 * std::sqrt(time);
        const double bulge = Bulges(x / opened * 1.5 + 60.5, y / opened * 1.5 + 0.5, 20, time * 2);
        const double depth = 1 - r / opened * 1.05 + (bulge - 0.45) * 1.1;
        // The smoke tears as it thins.
        const double left = Rise(0.02 + 0.35 * time * time, 0.35 + 0.6 * time, depth) * (1 - 0.5 * time * time);
        const double heat = 1.12 - 1.45 * time + (depth - 0.5) * 0.5;
        Ink ink = Mixed(Mixed(Hex(0x2B2523), Hex(0x7C7068), bulge), Heat(heat), Rise(0.1, 0.4, heat));
        ink.a = left * Rise(1, 0.85, r);
        const double flash = Rise(0.22, 0, time) * Rise(0.75, 0, r);
        double glow = flash * flash;
        for (const Spark& spark : sparks) {
            const double age = time / spark.life;
            if (age <= 0 || age >= 1) continue;
            const double out = 0.12 + spark.reach * (1 - (1 - age) * (1 - age)) * 0.88, along = std::cos(spark.angle),
                         across = std::sin(spark.angle);
            const double ahead = x * along + y * across - out, beside = y * along - x * across;
            const double length = 0.02 + 0.09 * (1 - age);
            glow = std::max(glow, (1 - age * age) * Rise(1, 0.2, std::hypot(ahead / length, beside / 0.022)));
        }
        const double alpha = glow + ink.a * (1 - glow);
        ink = alpha > 0 ? Mixed(ink, Heat(1 - 0.5 * time), glow / alpha) : ink;
        ink.a = alpha;
        return ink;
    };
}

// Jets of water over a ring of foam, lit by the fire below at first. They fall as mist.
static Film Splash() {
    return [](double x, double y, double time) {
        constexpr double Foot = 0.5;
        const double up = Foot - y, lean = std::atan2(x, std::max(up, 0.0) + 0.12), far = std::hypot(x, up);
        const double risen = std::sin(std::min(1.0, 0.2 + time * 0.8) * 1.5708);
        const double reach =
            risen * (0.45 + 1.35 * Clouds(lean * 6 + 20, 3, time * 0.5, 3)) * std::pow(std::cos(lean), 2.5);
        const double streaks = Clouds(lean * 16 + 40, far * 2.5 - time * 3, 8, 4);
        double jets = up < -0.05 ? 0 : Rise(reach, reach * 0.45, far) * Rise(-0.05, 0.04, up);
        jets *= Rise(0.2 + 0.3 * time, 0.62 + 0.2 * time, streaks + 0.3 * Rise(0.5, 0, far)) * (1 - 0.75 * time * time);

        const double ring = std::hypot(x, (y - Foot) / 0.42), around = std::atan2((y - Foot) / 0.42, x);
        const double front = (0.14 + 0.62 * std::sqrt(time)) *
                             (0.85 + 0.3 * Clouds(std::cos(around) * 2 + 9, std::sin(around) * 2 + 9, 5, 2));
        const double foamy = Clouds(x * 8 + 20, y * 17, 9 + time, 4);
        const double foam = Rise(0.12 + 0.2 * time, 0, std::fabs(ring - front)) *
                            Rise(0.36 + 0.12 * time, 0.62 + 0.12 * time, foamy) * (0.95 - 0.6 * time);
        const double alpha = jets + foam * (1 - jets);
        Ink ink = Mixed(Hex(0x9CBECB), Hex(0xF7FCFD), Rise(0.3, 0.65, streaks + 0.15 * foamy));
        const double fire = Rise(0.3, 0.05, time) * Rise(0.5, 0.05, std::hypot(x, (up - 0.08) * 1.2));
        ink = Mixed(ink, Heat(0.55 + 0.45 * fire), Rise(0, 0.5, fire));
        ink.a = std::max(alpha, fire) * Rise(1, 0.9, std::hypot(x, y));
        return ink;
    };
}

void DrawBlasts(const std::string& data) {
    SaveMovie(data, "Emulation_combined_512", 32, CoolingCloud({0x3E342F, 0xB3A496, 0.24, 1}));
    SaveMovie(data, "Emulation_black_combined_512", 16, CoolingCloud({0x3A312B, 0x9C8C7C, 0.22, 0.75}));
    SaveMovie(data, "Emulation_water", 16, Vapour(Hex(0x7FA3B2, 0.8), Hex(0xEAF6F8, 0.95)));
    constexpr int kUnseen = 5;  // an explosion is a tenth of its time old when it is first drawn
    SaveMovie(data, "shell_burst", 16, Burst(), kUnseen);
    SaveMovie(data, "splash", 16, Splash(), kUnseen);
    SaveMovie(data, "gas", 16, Gas());
    SaveMovie(data, "spray", 4, [](double x, double y, double time) {  // many lie on one another
        const double drops = Clouds(x * 6 + 9, y * 6, 40 + 3 * time, 4);
        Ink ink = Mixed(Hex(0xA9C6D1), Hex(0xF7FCFD), drops);
        ink.a = 0.3 * Rise(0.35, 0.75, drops) * Rise(1, 0.2, std::hypot(x, y));
        return ink;
    });
    SaveGlow(data, "Emulation_White", 0);
    SaveGlow(data, "Emulation_solid_white", 0.7);

    Canvas smoke(kSize, kSize);
    const Film puff = Vapour(Hex(0x8C9295, 0.85), Hex(0xE9EEF0, 0.95));
    smoke.Everywhere([&](double x, double y) { return puff(x / kSize * 2 - 1, y / kSize * 2 - 1, 0.4); });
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
