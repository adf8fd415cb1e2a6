#include <algorithm>
#include <cmath>
#include <functional>

#include "synth.h"

// Effects by slot. 3 to 99 belong to the interface, 100 and above to units, weapons and blasts.

// A dry switch: a tick, a body and a hint of the desk below it.
static void Switch(Clip& c, double at, double pitch, double level = 1) {
    Play(c,
         Hiss{.start = at, .length = 0.012, .low = 2200, .high = 9000, .level = 0.5 * level, .fade = 0.002, .seed = 3});
    Play(c, Tone{.start = at, .length = 0.06, .from = pitch * 1.2, .to = pitch, .level = 0.5 * level, .fade = 0.011});
    Play(c, Tone{.start = at, .length = 0.07, .from = 190, .to = 140, .level = 0.3 * level, .fade = 0.016});
}
// A short pure note, as of a lamp that lights up.
static void Lamp(Clip& c, double at, double pitch, double length = 0.16, double level = 0.4) {
    Play(c, Tone{.start = at,
                 .length = length,
                 .from = pitch,
                 .level = level,
                 .attack = 0.004,
                 .fade = length * 0.3,
                 .bend = 0.7,
                 .bendRatio = 3});
    Play(c, Tone{.start = at,
                 .length = length,
                 .from = pitch * 2.003,
                 .level = level * 0.25,
                 .attack = 0.002,
                 .fade = length * 0.16});
}
// A drawer of the command desk that slides.
static void Slide(Clip& c, bool open) {
    Play(c, Hiss{.length = 0.34,
                 .low = 300,
                 .high = open ? 1200.0 : 5200.0,
                 .highTo = open ? 5200.0 : 1200.0,
                 .level = 0.3,
                 .attack = open ? 0.16 : 0.03,
                 .fade = 0.12,
                 .seed = 7});
    Switch(c, open ? 0.24 : 0.02, open ? 900 : 700, 0.6);
}
// A horn with a hard edge.
static void Horn(Clip& c, double at, double length, double pitch, double level) {
    for (double detune : {0.994, 1.0, 1.007})
        for (int harmonic = 1; harmonic < 8; harmonic++)
            Play(c, Tone{.start = at,
                         .length = length,
                         .from = pitch * detune * harmonic,
                         .level = level * 0.34 / harmonic,
                         .attack = 0.04,
                         .fade = length * 2});
}
static void Blast(Clip& c, double at, double size, uint32_t seed) {  // size 0 to 1
    const double length = 0.5 + size * 4.2;
    Play(c, Hiss{.start = at, .length = 0.05, .low = 900, .high = 11000, .level = 0.9, .fade = 0.01, .seed = seed});
    Play(c, Hiss{.start = at,
                 .length = length,
                 .low = 40,
                 .high = 2600 - size * 1200,
                 .highTo = 140,
                 .level = 1,
                 .attack = 0.002 + size * 0.03,
                 .fade = length * 0.24,
                 .seed = seed + 1});
    Play(c, Hiss{.start = at + 0.05,
                 .length = length,
                 .low = 25,
                 .high = 220,
                 .highTo = 70,
                 .level = 1.6,
                 .attack = 0.03 + size * 0.1,
                 .fade = length * 0.34,
                 .seed = seed + 2});
    Play(c, Tone{.start = at,
                 .length = length * 0.6,
                 .from = 110 - size * 50,
                 .to = 28,
                 .level = 0.9,
                 .attack = 0.003,
                 .fade = length * 0.13});
}
static void Rocket(Clip& c, double at, double length, double size, uint32_t seed) {
    Play(c, Hiss{.start = at,
                 .length = length,
                 .low = 90,
                 .high = 3800,
                 .highTo = 700,
                 .level = 0.9,
                 .attack = 0.05 + size * 0.5,
                 .fade = length * 0.4,
                 .seed = seed});
    Play(c, Hiss{.start = at,
                 .length = length,
                 .low = 25,
                 .high = 260,
                 .highTo = 90,
                 .level = 0.5 + size,
                 .attack = 0.08 + size * 0.7,
                 .fade = length * 0.45,
                 .seed = seed + 5});
}
static void Engine(Clip& c, double pitch, int parts, double noise, uint32_t seed) {
    for (int i = 1; i <= parts; i++)
        Play(c, Tone{.length = c.Seconds(),
                     .from = pitch * i,
                     .to = pitch * i * 1.04,
                     .level = 0.4 / i,
                     .attack = 0.25,
                     .fade = c.Seconds() * 0.6,
                     .bend = 0.5,
                     .bendRatio = 0.5});
    Play(c, Hiss{.length = c.Seconds(),
                 .low = 60,
                 .high = 900,
                 .level = noise,
                 .attack = 0.3,
                 .fade = c.Seconds() * 0.6,
                 .seed = seed});
}

// News of the war: two lamps tell its kind, the step between them whether it is good.
static void News(Clip& c, double first, double second, double level = 0.3) {
    Switch(c, 0, 1200, 0.5), Lamp(c, 0.02, first, 0.22, level), Lamp(c, 0.13, second, 0.34, level);
}
// Something was lost: a dull knock below two falling tones.
static void Loss(Clip& c, double pitch) {
    Play(c, Tone{.length = 0.4, .from = 95, .to = 48, .level = 0.7, .attack = 0.004, .fade = 0.1});
    Lamp(c, 0.05, pitch, 0.26, 0.28), Lamp(c, 0.2, pitch * 0.749, 0.5, 0.32);
}

struct Recipe {
    int slot;
    double seconds, level;
    double room;  // how much of a room is heard
    std::function<void(Clip&)> make;
};

static const Recipe kInterface[] = {
    {0, 0.7, 0.34, 0.15, [](Clip& c) { News(c, 659, 988), Switch(c, 0.2, 700, 0.5); }},  // unit built
    {3, 0.1, 0.42, 0, [](Clip& c) { Switch(c, 0, 1450); }},
    {4, 0.09, 0.34, 0, [](Clip& c) { Switch(c, 0, 1900, 0.8); }},
    {5, 0.08, 0.3, 0, [](Clip& c) { Switch(c, 0, 2300, 0.7); }},
    {6, 0.2, 0.36, 0, [](Clip& c) { Switch(c, 0, 1100), Switch(c, 0.07, 1500, 0.7); }},
    {7, 0.4, 0.45, 0.1,
     [](Clip& c) {
         Switch(c, 0, 620), Switch(c, 0.13, 480),
             Play(c, Hiss{.start = 0.02,
                          .length = 0.12,
                          .low = 700,
                          .high = 3000,
                          .level = 0.25,
                          .attack = 0.05,
                          .fade = 0.05});
     }},
    {8, 0.8, 0.5, 0.25, [](Clip& c) { Switch(c, 0, 420), Switch(c, 0.17, 320), Horn(c, 0.2, 0.45, 98, 0.4); }},
    {9, 0.16, 0.36, 0, [](Clip& c) { Switch(c, 0, 1300), Lamp(c, 0.02, 660, 0.12, 0.2); }},
    {10, 0.2, 0.4, 0, [](Clip& c) { Switch(c, 0, 900), Lamp(c, 0.02, 440, 0.16, 0.34); }},
    {11, 0.16, 0.36, 0, [](Clip& c) { Switch(c, 0, 1300), Lamp(c, 0.02, 880, 0.12, 0.2); }},
    {15, 0.1, 0.32, 0, [](Clip& c) { Switch(c, 0, 800, 0.8); }},
    {16, 0.36, 0.42, 0.05, [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.1, 640), Switch(c, 0.2, 760); }},
    {17, 0.5, 0.36, 0.1,
     [](Clip& c) {
         Switch(c, 0, 900), Play(c, Hiss{.start = 0.03,
                                         .length = 0.4,
                                         .low = 500,
                                         .high = 1500,
                                         .highTo = 5000,
                                         .level = 0.3,
                                         .attack = 0.15,
                                         .fade = 0.12});
     }},
    {18, 0.26, 0.34, 0, [](Clip& c) { Lamp(c, 0, 523, 0.12, 0.3), Lamp(c, 0.08, 784, 0.16, 0.3); }},
    {19, 0.26, 0.34, 0, [](Clip& c) { Lamp(c, 0, 784, 0.12, 0.3), Lamp(c, 0.08, 523, 0.16, 0.3); }},
    {20, 0.2, 0.36, 0, [](Clip& c) { Switch(c, 0, 900), Switch(c, 0.06, 620); }},
    {21, 0.24, 0.36, 0,
     [](Clip& c) {
         for (double t : {0.0, 0.09})
             Play(c, Tone{.start = t,
                          .length = 0.08,
                          .from = 165,
                          .level = 0.6,
                          .attack = 0.003,
                          .fade = 0.07,
                          .bend = 1.2,
                          .bendRatio = 1});
     }},
    {22, 1.7, 0.5, 0.3, [](Clip& c) { Horn(c, 0, 0.4, 196, 0.5), Horn(c, 0.55, 0.7, 196, 0.5); }},  // city under siege
    {23, 0.42, 0.36, 0.08, [](Clip& c) { Slide(c, true); }},
    {24, 0.24, 0.32, 0, [](Clip& c) { Switch(c, 0, 1500), Lamp(c, 0.03, 587, 0.2, 0.2); }},
    {25, 0.5, 0.32, 0.1,
     [](Clip& c) {
         Switch(c, 0, 1500),
             Play(c, Tone{.start = 0.03, .length = 0.44, .from = 1180, .level = 0.32, .attack = 0.01, .fade = 0.1});
     }},
    {26, 0.08, 0.28, 0, [](Clip& c) { Switch(c, 0, 2500, 0.7); }},
    {27, 0.6, 0.34, 0.12,
     [](Clip& c) {
         Switch(c, 0, 1200), Play(c, Hiss{.start = 0.02,
                                          .length = 0.55,
                                          .low = 250,
                                          .high = 900,
                                          .highTo = 3600,
                                          .level = 0.3,
                                          .attack = 0.25,
                                          .fade = 0.14,
                                          .seed = 9});
     }},
    {28, 0.42, 0.38, 0.08, [](Clip& c) { Slide(c, true); }},
    {29, 2.2, 0.55, 0.4,
     [](Clip& c) { Loss(c, 392), Horn(c, 0.4, 1.2, 98, 0.5), Horn(c, 0.4, 1.2, 116.5, 0.35); }},  // city lost
    {30, 0.26, 0.32, 0,
     [](Clip& c) {
         Switch(c, 0, 1700), Play(c, Hiss{.start = 0.02,
                                          .length = 0.2,
                                          .low = 1500,
                                          .high = 6000,
                                          .level = 0.25,
                                          .attack = 0.06,
                                          .fade = 0.05,
                                          .seed = 5});
     }},
    {31, 0.36, 0.34, 0.08, [](Clip& c) { Slide(c, false); }},  // journal
    {32, 0.22, 0.3, 0,
     [](Clip& c) {
         Play(c, Hiss{.length = 0.16,
                      .low = 1500,
                      .high = 6000,
                      .highTo = 2000,
                      .level = 0.25,
                      .attack = 0.04,
                      .fade = 0.05,
                      .seed = 5}),
             Switch(c, 0.1, 1200);
     }},
    {33, 0.3, 0.36, 0, [](Clip& c) { Switch(c, 0, 1000), Lamp(c, 0.04, 698, 0.2, 0.24); }},
    {34, 0.3, 0.36, 0, [](Clip& c) { Switch(c, 0, 1000), Lamp(c, 0.04, 466, 0.2, 0.24); }},
    {35, 0.1, 0.32, 0, [](Clip& c) { Switch(c, 0, 1800, 0.8); }},
    {36, 1.5, 0.48, 0.3, [](Clip& c) { Horn(c, 0, 0.3, 220, 0.5), Horn(c, 0.36, 0.7, 261.6, 0.5); }},  // region invaded
    {37, 0.24, 0.32, 0, [](Clip& c) { Switch(c, 0, 1600), Lamp(c, 0.03, 988, 0.14, 0.18); }},
    {39, 0.24, 0.34, 0, [](Clip& c) { Lamp(c, 0, 784, 0.1, 0.25), Lamp(c, 0.07, 1175, 0.14, 0.25); }},
    {41, 0.6, 0.42, 0.12,
     [](Clip& c) {
         Switch(c, 0, 520), Play(c, Tone{.start = 0.01,
                                         .length = 0.55,
                                         .from = 330,
                                         .to = 165,
                                         .level = 0.4,
                                         .attack = 0.01,
                                         .fade = 0.16});
     }},
    {42, 0.6, 0.42, 0.12,
     [](Clip& c) {
         Switch(c, 0, 620),
             Play(
                 c,
                 Tone{
                     .start = 0.01, .length = 0.5, .from = 165, .to = 330, .level = 0.4, .attack = 0.06, .fade = 0.16});
     }},
    {43, 0.12, 0.4, 0, [](Clip& c) { Switch(c, 0, 1000), Switch(c, 0.035, 1300, 0.5); }},
    {45, 0.12, 0.32, 0, [](Clip& c) { Switch(c, 0, 1550); }},
    // A unit is put down: on the ground, on the water, in orbit, on the apron.
    {46, 0.4, 0.42, 0.08,
     [](Clip& c) {
         Switch(c, 0, 520), Play(c, Tone{.length = 0.3, .from = 110, .to = 62, .level = 0.7, .fade = 0.08}),
             Play(c, Hiss{.start = 0.03, .length = 0.3, .low = 120, .high = 900, .level = 0.4, .fade = 0.08});
     }},
    {47, 0.7, 0.4, 0.15,
     [](Clip& c) {
         Switch(c, 0, 620), Play(c, Hiss{.start = 0.02,
                                         .length = 0.6,
                                         .low = 250,
                                         .high = 2600,
                                         .highTo = 700,
                                         .level = 0.5,
                                         .attack = 0.06,
                                         .fade = 0.16,
                                         .seed = 11});
     }},
    {48, 0.8, 0.36, 0.25, [](Clip& c) { Switch(c, 0, 900), Lamp(c, 0.04, 880, 0.3), Lamp(c, 0.16, 1319, 0.5, 0.3); }},
    {49, 0.6, 0.4, 0.12,
     [](Clip& c) {
         Switch(c, 0, 700), Play(c, Hiss{.start = 0.02,
                                         .length = 0.5,
                                         .low = 600,
                                         .high = 5200,
                                         .highTo = 1400,
                                         .level = 0.4,
                                         .attack = 0.1,
                                         .fade = 0.14,
                                         .seed = 12});
     }},
    {50, 0.36, 0.42, 0.04,  // it can't stand here
     [](Clip& c) {
         for (double t : {0.0, 0.13})
             Play(c, Tone{.start = t,
                          .length = 0.11,
                          .from = 139,
                          .level = 0.6,
                          .attack = 0.003,
                          .fade = 0.09,
                          .bend = 1.2,
                          .bendRatio = 1});
     }},
    {51, 0.3, 0.4, 0.05, [](Clip& c) { Switch(c, 0, 700), Lamp(c, 0.06, 587, 0.2, 0.24); }},
    {52, 0.24, 0.38, 0.05, [](Clip& c) { Switch(c, 0, 700), Switch(c, 0.08, 460, 0.8); }},
    {53, 0.26, 0.38, 0.05, [](Clip& c) { Switch(c, 0, 700), Switch(c, 0.06, 950, 0.8), Switch(c, 0.12, 1250, 0.6); }},
    {55, 0.06, 0.24, 0, [](Clip& c) { Switch(c, 0, 2700, 0.5); }},
    {57, 0.3, 0.36, 0.05, [](Clip& c) { Switch(c, 0, 1200), Lamp(c, 0.03, 880, 0.24, 0.26); }},
    {58, 0.2, 0.34, 0, [](Clip& c) { Switch(c, 0, 1200), Switch(c, 0.06, 820, 0.7); }},
    {59, 1.3, 0.44, 0.3,
     [](Clip& c) { Lamp(c, 0, 523, 0.6, 0.3), Lamp(c, 0.16, 659, 0.6, 0.3), Lamp(c, 0.32, 784, 0.8, 0.3); }},
    {60, 1.3, 0.44, 0.3, [](Clip& c) { Lamp(c, 0, 622, 0.6, 0.3), Lamp(c, 0.2, 466, 0.9, 0.34); }},
    {61, 0.12, 0.34, 0, [](Clip& c) { Switch(c, 0, 1700), Lamp(c, 0.01, 1320, 0.08, 0.12); }},
    {62, 0.2, 0.36, 0, [](Clip& c) { Switch(c, 0, 1250), Lamp(c, 0.02, 740, 0.14, 0.22); }},
    {63, 0.34, 0.44, 0.08,
     [](Clip& c) { Switch(c, 0, 760), Lamp(c, 0.02, 370, 0.14, 0.34), Lamp(c, 0.12, 370, 0.16, 0.34); }},
    {64, 0.24, 0.34, 0,
     [](Clip& c) { Switch(c, 0, 1250), Lamp(c, 0.02, 740, 0.1, 0.2), Lamp(c, 0.08, 988, 0.12, 0.2); }},
    {65, 0.24, 0.34, 0, [](Clip& c) { Switch(c, 0, 1100), Lamp(c, 0.02, 880, 0.16, 0.2); }},
    {76, 5.2, 0.8, 0.5,
     [](Clip& c) {
         for (int i = 0; i < 4; i++)
             Horn(c, i * 1.1, 0.75, i % 2 ? 311 : 370, 0.5), Horn(c, i * 1.1, 0.75, i % 2 ? 155.5 : 185, 0.4);
     }},
    {77, 2.4, 0.7, 0.4,
     [](Clip& c) {
         for (double t : {0.0, 0.5, 1.0}) Horn(c, t, 0.34, 466, 0.5), Horn(c, t, 0.34, 233, 0.4);
     }},                                                                 // a missile was launched
    {78, 0.5, 0.3, 0.1, [](Clip& c) { News(c, 587, 587, 0.24); }},       // notice
    {79, 0.8, 0.34, 0.4, [](Clip& c) { Lamp(c, 0, 1319, 0.5, 0.34); }},  // contact
    {80, 0.4, 0.26, 0.1, [](Clip& c) { Lamp(c, 0, 698, 0.26, 0.24); }},  // information
    {85, 2.2, 0.6, 0.4, [](Clip& c) { Blast(c, 0, 0.12, 301), Horn(c, 0.35, 1.1, 233, 0.4); }},  // first strike
    {86, 0.3, 0.32, 0.05, [](Clip& c) { Lamp(c, 0, 659, 0.24, 0.3), Switch(c, 0, 1600, 0.5); }},
    {87, 0.7, 0.34, 0.15, [](Clip& c) { News(c, 784, 587); }},  // production has nothing to do
    {88, 0.7, 0.34, 0.15, [](Clip& c) { News(c, 587, 784); }},  // unit ready
    {89, 1.6, 0.55, 0.35,
     [](Clip&
            c) { Switch(c, 0, 380), Switch(c, 0.16, 300), Horn(c, 0.24, 0.9, 110, 0.5), Horn(c, 0.24, 0.9, 164.8, 0.3); }},
    {90, 0.6, 0.36, 0.1,
     [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.09, 420), Lamp(c, 0.14, 523, 0.3, 0.26); }},  // missiles loaded
    {91, 0.7, 0.34, 0.15, [](Clip& c) { News(c, 988, 740); }},  // research has nothing to do
    {92, 0.9, 0.36, 0.25, [](Clip& c) { News(c, 740, 988), Lamp(c, 0.24, 1480, 0.4, 0.16); }},  // technology
    {93, 1.1, 0.42, 0.3, [](Clip& c) { Loss(c, 1175); }},                                       // satellite lost
    {94, 0.6, 0.36, 0.1,
     [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.09, 420), Lamp(c, 0.14, 659, 0.3, 0.26); }},  // aircraft loaded
    {95, 1.0, 0.42, 0.2, [](Clip& c) { Loss(c, 440); }},                                        // ground unit lost
    {96, 1.0, 0.42, 0.2, [](Clip& c) { Loss(c, 349); }},                                        // building lost
    {97, 1.0, 0.42, 0.25, [](Clip& c) { Loss(c, 294); }},                                       // ship lost
    {98, 1.2, 0.42, 0.45, [](Clip& c) { Loss(c, 233); }},                                       // submarine lost
};

static const Recipe kWorld[] = {
    // Weapons
    {100, 1.2, 0.8, 0.35, [](Clip& c) { Blast(c, 0, 0.06, 11); }},   // tank gun
    {101, 1.8, 0.85, 0.45, [](Clip& c) { Blast(c, 0, 0.14, 21); }},  // howitzer, naval gun
    {102, 2.6, 0.75, 0.3,
     [](Clip& c) {
         for (int i = 0; i < 5; i++) Rocket(c, i * 0.24, 1.2, 0.05, 31 + i);
     }},                                                                                        // rocket salvo
    {103, 2.2, 0.75, 0.3, [](Clip& c) { Rocket(c, 0, 2.1, 0.1, 41); }},                         // small missile
    {104, 4.0, 0.85, 0.4, [](Clip& c) { Rocket(c, 0, 3.9, 0.5, 51); }},                         // large missile
    {105, 7.5, 0.95, 0.5, [](Clip& c) { Blast(c, 0, 0.05, 61), Rocket(c, 0.2, 7.2, 1, 62); }},  // ballistic missile
    {106, 1.6, 0.6, 0.35,
     [](Clip& c) {
         Play(c, Hiss{.length = 0.5,
                      .low = 200,
                      .high = 1800,
                      .highTo = 400,
                      .level = 0.8,
                      .attack = 0.03,
                      .fade = 0.14,
                      .seed = 71}),
             Play(c,
                  Tone{.start = 0.2, .length = 1.3, .from = 210, .to = 260, .level = 0.3, .attack = 0.2, .fade = 0.5});
     }},  // torpedo
    {107, 2.4, 0.5, 0.3,
     [](Clip& c) {
         Play(c, Tone{.length = 2.3, .from = 1500, .to = 520, .level = 0.4, .attack = 0.25, .fade = 1.6});
     }},  // falling bomb
    {108, 0.9, 0.6, 0.25,
     [](Clip& c) {
         Play(c, Tone{.length = 0.8,
                      .from = 2600,
                      .to = 480,
                      .level = 0.5,
                      .attack = 0.002,
                      .fade = 0.2,
                      .bend = 3,
                      .bendRatio = 1.5});
     }},  // laser
    // Engines
    {110, 2.4, 0.45, 0.15, [](Clip& c) { Engine(c, 46, 6, 0.5, 81); }},  // tracks and wheels
    {111, 3.0, 0.45, 0.25, [](Clip& c) { Engine(c, 31, 7, 0.4, 82); }},  // ships
    {112, 3.0, 0.5, 0.3,
     [](Clip& c) {
         Play(c, Hiss{.length = 2.9,
                      .low = 300,
                      .high = 2600,
                      .highTo = 900,
                      .level = 0.9,
                      .attack = 0.8,
                      .fade = 0.9,
                      .seed = 83}),
             Play(c, Tone{.length = 2.9, .from = 980, .to = 620, .level = 0.12, .attack = 0.7, .fade = 0.9});
     }},  // jets
    {113, 2.4, 0.45, 0.2,
     [](Clip& c) {
         for (int i = 0; i < 26; i++)
             Play(c, Hiss{.start = i * 0.09,
                          .length = 0.08,
                          .low = 50,
                          .high = 480,
                          .level = 0.9 * (1 - i / 40.0),
                          .attack = 0.012,
                          .fade = 0.022,
                          .seed = uint32_t(90 + i)});
     }},  // rotors
    {114, 2.8, 0.5, 0.6,
     [](Clip& c) {
         Play(c, Tone{.length = 2.6, .from = 1240, .to = 1225, .level = 0.5, .attack = 0.006, .fade = 0.45});
     }},  // sonar
    {115, 0.9, 0.3, 0.2,
     [](Clip& c) {
         for (int i = 0; i < 4; i++) Lamp(c, i * 0.16, i % 2 ? 1760 : 1320, 0.08, 0.2);
     }},  // satellites
    // Blasts
    {120, 1.4, 0.8, 0.4, [](Clip& c) { Blast(c, 0, 0.1, 101); }},    // shell
    {121, 2.4, 0.9, 0.45, [](Clip& c) { Blast(c, 0, 0.3, 111); }},   // missile
    {122, 3.6, 0.95, 0.5, [](Clip& c) { Blast(c, 0, 0.55, 121); }},  // heavy bomb
    {123, 9.0, 1.0, 0.6,
     [](Clip& c) {
         Blast(c, 0, 1, 131), Blast(c, 0.9, 1, 141),
             Play(c, Hiss{.start = 1,
                          .length = 8,
                          .low = 22,
                          .high = 130,
                          .highTo = 50,
                          .level = 2,
                          .attack = 1.2,
                          .fade = 2.4,
                          .seed = 142});
     }},  // nuclear
    {124, 2.8, 0.8, 0.4,
     [](Clip& c) {
         Play(c, Hiss{.length = 2.6,
                      .low = 30,
                      .high = 420,
                      .highTo = 120,
                      .level = 1.2,
                      .attack = 0.02,
                      .fade = 0.5,
                      .seed = 151}),
             Play(c, Hiss{.start = 0.35,
                          .length = 2,
                          .low = 900,
                          .high = 6000,
                          .highTo = 2000,
                          .level = 0.35,
                          .attack = 0.3,
                          .fade = 0.5,
                          .seed = 152});
     }},                                                             // under water
    {125, 1.8, 0.75, 0.5, [](Clip& c) { Blast(c, 0, 0.16, 161); }},  // high in the air
    {126, 2.8, 0.5, 0.25,
     [](Clip& c) {
         Blast(c, 0, 0.04, 171), Play(c, Hiss{.start = 0.1,
                                              .length = 2.6,
                                              .low = 1800,
                                              .high = 9000,
                                              .highTo = 4000,
                                              .level = 0.35,
                                              .attack = 0.2,
                                              .fade = 0.8,
                                              .seed = 172});
     }},  // gas
    {127, 2.4, 0.6, 0.4,
     [](Clip& c) {
         Chance dice(4);
         for (int i = 0; i < 40; i++)
             Play(c, Hiss{.start = dice.Between(0, 1.6),
                          .length = 0.03,
                          .low = 2500,
                          .high = 12000,
                          .level = dice.Between(0.2, 0.9),
                          .fade = 0.005,
                          .seed = uint32_t(200 + i)});
         Play(c, Tone{.length = 2.2, .from = 60, .to = 2400, .level = 0.25, .attack = 0.9, .fade = 0.7});
     }},  // burst in orbit
    {128, 2.8, 0.8, 0.35,
     [](Clip& c) {
         Blast(c, 0, 0.24, 181);
         Chance dice(8);
         for (int i = 0; i < 9; i++)
             Play(c, Tone{.start = dice.Between(0.1, 1.2),
                          .length = 0.4,
                          .from = dice.Between(300, 1400),
                          .level = 0.22,
                          .fade = 0.07,
                          .bend = 4,
                          .bendRatio = 1.41});
     }},  // wreck
    {129, 4.4, 0.75, 0.45,
     [](Clip& c) {
         Blast(c, 0, 0.34, 191);
         for (int i = 0; i < 4; i++)
             Play(c, Tone{.start = 0.7 + i * 0.7,
                          .length = 1.3,
                          .from = 96.0 - i * 9,
                          .to = 62,
                          .level = 0.4,
                          .attack = 0.3,
                          .fade = 0.5,
                          .bend = 3,
                          .bendRatio = 1.02});
     }},  // sinking ship
};

// Of the loudest tenth of a second. Ears hear little of the lowest notes.
static double MeasureLoudness(const Clip& clip) {
    constexpr size_t kWindow = kRate / 10, kStep = kWindow / 10;
    const double keep = std::exp(-2 * M_PI * 200 / kRate);
    std::vector<double> sums{0};
    double low = 0;
    for (size_t i = 0; i < clip.left.size(); i++) {
        const double value = (clip.left[i] + clip.right[i]) / 2;
        low = value + (low - value) * keep;
        sums.push_back(sums.back() + (value - low) * (value - low));
    }
    double loudest = 0;
    for (size_t from = 0; from < sums.size(); from += kStep)
        loudest = std::max(loudest, sums[std::min(from + kWindow, sums.size() - 1)] - sums[from]);
    return std::sqrt(loudest / kWindow);
}

// Clicks and horns of the same level sound equally loud, as far as their peaks leave room.
void MakeEffects(const std::string& folder) {
    auto make = [&](const Recipe& recipe) {
        Clip clip(recipe.seconds + (recipe.room > 0 ? 0.2 + recipe.room : 0));
        recipe.make(clip);
        if (recipe.room > 0) Reverb(clip, recipe.room, recipe.room * 0.5);
        const bool inWorld = recipe.slot >= 100;
        Finish(clip, recipe.level, inWorld ? 0.9 : 0);
        const double even = recipe.level * (inWorld ? 0.22 : 0.15) / MeasureLoudness(clip);
        Finish(clip, std::min(recipe.level * std::clamp(even, 0.5, 1.6), 0.98));
        SaveFlac(clip, folder + "/SOUND/A/" + std::to_string(recipe.slot) + ".flac");
    };
    for (const Recipe& recipe : kInterface) make(recipe);
    for (const Recipe& recipe : kWorld) make(recipe);
}
