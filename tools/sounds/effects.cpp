/*
 * Draws the sounds of the interface, the weapons and the engines, and saves each as a FLAC file
 * named by its slot. Helpers lay tones and noise onto a clip; the recipes in three tables combine
 * them with a length, a loudness and a room. MakeEffects makes a clip with time for its echo,
 * draws the recipe, adds the room, evens the loudness and saves. Engines go through MakeRound
 * instead, which draws two rounds and keeps the second, so that they repeat without a seam.
 * Recipes must not share a slot, or the later one would overwrite the earlier.
 */
#include <algorithm>
#include <cmath>
#include <functional>

#include "synth.h"

// Effects by slot. 3 to 99 belong to the interface, 100 and above to units, weapons and blasts.

// A dry switch: a tick, a body and a hint of the desk below it.
static void Switch(Clip& c, double at, double pitch, double level = 1) {
    // The level scales the three layers together, and the fixed seed gives each switch the same
    // tick.
    Play(c,
         Hiss{.start = at, .length = 0.012, .low = 2200, .high = 9000, .level = 0.5 * level, .fade = 0.002, .seed = 3});
    // Starts 20 percent above its pitch and drops onto it: 1450 starts at 1740. The tone after it
    // ignores the pitch, so high and low switches share one body.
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
    // A touch above the octave, at a quarter of the level and with a shorter fade: 880 gets
    // 1762.6, not 1760.
    Play(c, Tone{.start = at,
                 .length = length,
                 .from = pitch * 2.003,
                 .level = level * 0.25,
                 .attack = 0.002,
                 .fade = length * 0.16});
}
// A drawer of the command desk that slides.
static void Slide(Clip& c, bool open) {
    // Opening lets more and more of the highs through, closing takes them away, so one recipe
    // serves both ways.
    Play(c, Hiss{.length = 0.34,
                 .low = 300,
                 .high = open ? 1200.0 : 5200.0,
                 .highTo = open ? 5200.0 : 1200.0,
                 .level = 0.3,
                 .attack = open ? 0.16 : 0.03,
                 .fade = 0.12,
                 .seed = 7});
    // The catch clicks near the end of opening, but at the beginning of closing.
    Switch(c, open ? 0.24 : 0.02, open ? 900 : 700, 0.6);
}
// A horn with a hard edge.
static void Horn(Clip& c, double at, double length, double pitch, double level) {
    // Three voices a little apart make the horn waver: 392 sounds with about 389.6 and 394.7. Each
    // has seven harmonics, weaker in proportion to their number, so one call plays 21 tones.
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
    // From 0.5 s at size 0 to 4.7 s at size 1, and the fades below go with it. The row in the
    // table has to allow for that: size 0.3 takes 1.76 s, and the deep layer starts 0.05 s later.
    const double length = 0.5 + size * 4.2;
    // The crack is the same at any size but for its seed. The layers take seed, seed + 1 and seed
    // + 2, so blasts in one clip need seeds at least 3 apart to share no noise.
    Play(c, Hiss{.start = at, .length = 0.05, .low = 900, .high = 11000, .level = 0.9, .fade = 0.01, .seed = seed});
    // Larger blasts are duller and swell more slowly: size 1 starts with highs up to 1400 instead
    // of 2600, and has an attack of 0.032 s instead of 0.002.
    Play(c, Hiss{.start = at,
                 .length = length,
                 .low = 40,
                 .high = 2600 - size * 1200,
                 .highTo = 140,
                 .level = 1,
                 .attack = 0.002 + size * 0.03,
                 .fade = length * 0.24,
                 .seed = seed + 1});
    // The rumble comes a moment after the crack and has the highest level of the layers.
    Play(c, Hiss{.start = at + 0.05,
                 .length = length,
                 .low = 25,
                 .high = 220,
                 .highTo = 70,
                 .level = 1.6,
                 .attack = 0.03 + size * 0.1,
                 .fade = length * 0.34,
                 .seed = seed + 2});
    // Falls to 28 from 110 for the smallest blast and from 60 for the largest.
    Play(c, Tone{.start = at,
                 .length = length * 0.6,
                 .from = 110 - size * 50,
                 .to = 28,
                 .level = 0.9,
                 .attack = 0.003,
                 .fade = length * 0.13});
}
static void Rocket(Clip& c, double at, double length, double size, uint32_t seed) {
    // Size slows the start of both layers but strengthens just the deep one: size 1 has an attack
    // of 0.55 s here, size 0.04 one of 0.07.
    Play(c, Hiss{.start = at,
                 .length = length,
                 .low = 90,
                 .high = 3800,
                 .highTo = 700,
                 .level = 0.9,
                 .attack = 0.05 + size * 0.5,
                 .fade = length * 0.4,
                 .seed = seed});
    // 5 above the first seed, so that five rockets with seeds in a row share no noise: the salvo
    // uses 31 to 35 for the layer above and 36 to 40 for this one.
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
// An even hum that goes round in so many seconds. Pitches are whole numbers, so that their ends meet too.
static void Hum(Clip& c, double round, int pitch, int parts, double noise, double high, uint32_t seed) {
    // So long a fade that the hum doesn't die down within the clip. Together with an attack of 0
    // it lets the end of a round join its start.
    constexpr double kEven = 1e9;
    // The second voice of a part lies 1, 2 or 0 Hz above the first, so some parts beat slowly and
    // each third one is just doubled. Whole numbers make whole waves in a round of 4 s: 47 Hz
    // gives 188. Parts below 150 Hz are played softer: 46 gets a level of 0.031, not 0.1.
    for (int i = 1; i <= parts; i++)
        for (int voice : {0, 1})
            Play(c, Tone{.length = c.Seconds(),
                         .from = double(pitch * i + voice * (i % 3)),
                         .level = 0.1 * std::min(1.0, pitch * i / 150.0),
                         .attack = 0,
                         .fade = kEven,
                         .bend = 0.6,
                         .bendRatio = 1});
    // Noise has no pitch whose waves could fit, so it is told the round.
    Play(c, Hiss{.length = c.Seconds(),
                 .low = 150,
                 .high = high,
                 .level = noise,
                 .attack = 0,
                 .fade = kEven,
                 .seed = seed,
                 .round = round});
}
// The same short noises in every round.
static void Beat(Clip& c, double round, int strokes, double low, double high, double level, uint32_t seed) {
    // 44 strokes in 4 s are 11 a second, 0.091 s each.
    const double step = round / strokes;
    // Strokes go on through the whole clip as long as they fit: 8.1 s hold 89 of them. The seeds
    // start again with each round, so stroke 44 repeats stroke 0 and the loop has no seam.
    for (int i = 0; (i + 1) * step < c.Seconds(); i++)
        Play(c, Hiss{.start = i * step,
                     .length = step * 0.95,
                     .low = low,
                     .high = high,
                     .level = level,
                     .attack = step * 0.15,
                     .fade = step * 0.25,
                     .seed = seed + i % strokes});
}
// What can't be done: two dull knocks that small speakers carry too.
static void Refusal(Clip& c, double pitch, double apart) {
    // Each knock is its pitch and, two octaves up, a part at twice the level: 165 sounds with 660.
    // The upper one is what a small speaker can still play.
    for (double t : {0.0, apart})
        for (int part : {1, 4})
            Play(c, Tone{.start = t,
                         .length = 0.1,
                         .from = pitch * part,
                         .level = part > 1 ? 0.4 : 0.2,
                         .attack = 0.003,
                         .fade = 0.07,
                         .bend = 1.2,
                         .bendRatio = 1});
}

// News of the war: two lamps tell its kind, the step between them whether it is good.
static void News(Clip& c, double first, double second, double level = 0.3) {
    // The second lamp starts 0.11 s later and is longer. 587 to 784 goes up for a unit that is
    // ready, 784 to 587 goes down when production has nothing to do.
    Switch(c, 0, 1200, 0.5), Lamp(c, 0.02, first, 0.22, level), Lamp(c, 0.13, second, 0.34, level);
}
// Something was lost: a dull knock below two falling tones.
static void Loss(Clip& c, double pitch) {
    Play(c, Tone{.length = 0.4, .from = 190, .to = 70, .level = 0.3, .attack = 0.004, .fade = 0.1});
    // 0.749 is a fourth down: 1175 is followed by 880. Callers choose the pitch by what was lost,
    // high for a satellite, low for a submarine.
    Lamp(c, 0.05, pitch, 0.26, 0.28), Lamp(c, 0.2, pitch * 0.749, 0.5, 0.32);
}

struct Recipe {
    int slot;
    // Of a single shot, before time for its echo is added; of an engine, the round.
    double seconds;
    double loudness;  // in dB; a click has -24
    double room;      // how much of a room is heard
    // Draws onto a clip that may be longer than seconds, so a sound that has to fill it must ask
    // for the clip's own length.
    std::function<void(Clip&)> make;
};

// The order of the rows doesn't matter, the slot decides. Even brings the finished clip to its
// loudness, so the levels inside a row set the balance between its layers.
static const Recipe kInterface[] = {
    {0, 0.7, -24, 0.15, [](Clip& c) { News(c, 659, 988), Switch(c, 0.2, 700, 0.5); }},  // unit built
    {3, 0.1, -23, 0, [](Clip& c) { Switch(c, 0, 1450); }},
    {4, 0.09, -24, 0, [](Clip& c) { Switch(c, 0, 1900, 0.8); }},
    {5, 0.08, -26, 0, [](Clip& c) { Switch(c, 0, 2300, 0.7); }},
    {6, 0.2, -24, 0, [](Clip& c) { Switch(c, 0, 1100), Switch(c, 0.07, 1500, 0.7); }},
    {7, 0.4, -22, 0.1,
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
    {8, 0.8, -21, 0.25,
     [](Clip& c) {
         // Both horns start after the second switch, an octave apart, and end at 0.65 s.
         Switch(c, 0, 420), Switch(c, 0.17, 320), Horn(c, 0.2, 0.45, 196, 0.2), Horn(c, 0.2, 0.45, 392, 0.2);
     }},
    {9, 0.16, -24, 0, [](Clip& c) { Switch(c, 0, 1300), Lamp(c, 0.02, 660, 0.12, 0.2); }},
    {10, 0.2, -23, 0, [](Clip& c) { Switch(c, 0, 900), Lamp(c, 0.02, 440, 0.16, 0.34); }},
    {11, 0.16, -24, 0, [](Clip& c) { Switch(c, 0, 1300), Lamp(c, 0.02, 880, 0.12, 0.2); }},
    {15, 0.1, -25, 0, [](Clip& c) { Switch(c, 0, 800, 0.8); }},
    {16, 0.36, -23, 0.05, [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.1, 640), Switch(c, 0.2, 760); }},
    {17, 0.5, -24, 0.1,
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
    {18, 0.26, -24, 0, [](Clip& c) { Lamp(c, 0, 523, 0.12, 0.3), Lamp(c, 0.08, 784, 0.16, 0.3); }},
    {19, 0.26, -24, 0, [](Clip& c) { Lamp(c, 0, 784, 0.12, 0.3), Lamp(c, 0.08, 523, 0.16, 0.3); }},
    {20, 0.2, -24, 0, [](Clip& c) { Switch(c, 0, 900), Switch(c, 0.06, 620); }},
    {21, 0.24, -24, 0, [](Clip& c) { Refusal(c, 165, 0.09); }},
    {22, 1.7, -18, 0.3, [](Clip& c) { Horn(c, 0, 0.4, 392, 0.5), Horn(c, 0.55, 0.7, 392, 0.5); }},  // city under siege
    {23, 0.42, -24, 0.08, [](Clip& c) { Slide(c, true); }},
    {24, 0.24, -25, 0, [](Clip& c) { Switch(c, 0, 1500), Lamp(c, 0.03, 587, 0.2, 0.2); }},
    {25, 0.5, -25, 0.1,
     [](Clip& c) {
         Switch(c, 0, 1500),
             Play(c, Tone{.start = 0.03, .length = 0.44, .from = 1180, .level = 0.32, .attack = 0.01, .fade = 0.1});
     }},
    {26, 0.08, -26, 0, [](Clip& c) { Switch(c, 0, 2500, 0.7); }},
    {27, 0.6, -24, 0.12,
     [](Clip& c) {
         // Like slot 17, but from a duller start and with a slower swell, 0.25 s instead of 0.15.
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
    {28, 0.42, -24, 0.08, [](Clip& c) { Slide(c, true); }},
    {29, 1.6, -17, 0.3,
     [](Clip& c) {
         // The falling tones come first, the horns join at 0.4 s and end at 1.3. They play two
         // notes three semitones apart, 196 and 233, and the same two an octave higher.
         Loss(c, 523);
         for (double pitch : {196.0, 233.0, 392.0, 466.0}) Horn(c, 0.4, 0.9, pitch, 0.3);
     }},  // city lost
    {30, 0.26, -25, 0,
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
    {31, 0.36, -24, 0.08, [](Clip& c) { Slide(c, false); }},  // journal
    {32, 0.22, -26, 0,
     [](Clip& c) {
         // The rustle leads, and the switch closes it at 0.1 s, before the noise has ended.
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
    {33, 0.3, -24, 0, [](Clip& c) { Switch(c, 0, 1000), Lamp(c, 0.04, 698, 0.2, 0.24); }},
    {34, 0.3, -24, 0, [](Clip& c) { Switch(c, 0, 1000), Lamp(c, 0.04, 466, 0.2, 0.24); }},
    {35, 0.1, -25, 0, [](Clip& c) { Switch(c, 0, 1800, 0.8); }},
    {36, 1.5, -18, 0.3, [](Clip& c) { Horn(c, 0, 0.3, 349, 0.5), Horn(c, 0.36, 0.7, 415, 0.5); }},  // region invaded
    {37, 0.24, -25, 0, [](Clip& c) { Switch(c, 0, 1600), Lamp(c, 0.03, 988, 0.14, 0.18); }},
    {39, 0.24, -24, 0, [](Clip& c) { Lamp(c, 0, 784, 0.1, 0.25), Lamp(c, 0.07, 1175, 0.14, 0.25); }},
    {41, 0.6, -23, 0.12,
     [](Clip& c) {
         // Falls by an octave. Slot 42 rises over the same one, so the two sound like opposites.
         Switch(c, 0, 520), Play(c, Tone{.start = 0.01,
                                         .length = 0.55,
                                         .from = 330,
                                         .to = 165,
                                         .level = 0.4,
                                         .attack = 0.01,
                                         .fade = 0.16});
     }},
    {42, 0.6, -23, 0.12,
     [](Clip& c) {
         Switch(c, 0, 620),
             Play(
                 c,
                 Tone{
                     .start = 0.01, .length = 0.5, .from = 165, .to = 330, .level = 0.4, .attack = 0.06, .fade = 0.16});
     }},
    {43, 0.12, -23, 0, [](Clip& c) { Switch(c, 0, 1000), Switch(c, 0.035, 1300, 0.5); }},
    {45, 0.12, -25, 0, [](Clip& c) { Switch(c, 0, 1550); }},
    // A unit is put down: on the ground, on the water, in orbit, on the apron.
    {46, 0.4, -23, 0.08,
     [](Clip& c) {
         Switch(c, 0, 520), Play(c, Tone{.length = 0.3, .from = 180, .to = 80, .level = 0.3, .fade = 0.08}),
             Play(c, Hiss{.start = 0.03, .length = 0.3, .low = 120, .high = 900, .level = 0.4, .fade = 0.08});
     }},
    {47, 0.7, -23, 0.15,
     [](Clip& c) {
         // A splash whose highs sink from 2600 to 700. Slot 49 does the same for the apron, but
         // brighter, from 5200 to 1400.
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
    {48, 0.8, -24, 0.25, [](Clip& c) { Switch(c, 0, 900), Lamp(c, 0.04, 880, 0.3), Lamp(c, 0.16, 1319, 0.5, 0.3); }},
    {49, 0.6, -23, 0.12,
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
    {50, 0.36, -24, 0.04, [](Clip& c) { Refusal(c, 139, 0.13); }},  // it can't stand here
    {51, 0.3, -23, 0.05, [](Clip& c) { Switch(c, 0, 700), Lamp(c, 0.06, 587, 0.2, 0.24); }},
    {52, 0.24, -24, 0.05, [](Clip& c) { Switch(c, 0, 700), Switch(c, 0.08, 460, 0.8); }},
    {53, 0.26, -24, 0.05, [](Clip& c) { Switch(c, 0, 700), Switch(c, 0.06, 950, 0.8), Switch(c, 0.12, 1250, 0.6); }},
    {55, 0.06, -28, 0, [](Clip& c) { Switch(c, 0, 2700, 0.5); }},
    {57, 0.3, -24, 0.05, [](Clip& c) { Switch(c, 0, 1200), Lamp(c, 0.03, 880, 0.24, 0.26); }},
    {58, 0.2, -24, 0, [](Clip& c) { Switch(c, 0, 1200), Switch(c, 0.06, 820, 0.7); }},
    {59, 1.3, -22, 0.3,
     [](Clip& c) { Lamp(c, 0, 523, 0.6, 0.3), Lamp(c, 0.16, 659, 0.6, 0.3), Lamp(c, 0.32, 784, 0.8, 0.3); }},
    {60, 1.3, -22, 0.3, [](Clip& c) { Lamp(c, 0, 622, 0.6, 0.3), Lamp(c, 0.2, 466, 0.9, 0.34); }},
    {61, 0.12, -24, 0, [](Clip& c) { Switch(c, 0, 1700), Lamp(c, 0.01, 1320, 0.08, 0.12); }},
    {62, 0.2, -24, 0, [](Clip& c) { Switch(c, 0, 1250), Lamp(c, 0.02, 740, 0.14, 0.22); }},
    {63, 0.34, -22, 0.08,
     [](Clip& c) { Switch(c, 0, 760), Lamp(c, 0.02, 370, 0.14, 0.34), Lamp(c, 0.12, 370, 0.16, 0.34); }},
    {64, 0.24, -24, 0,
     [](Clip& c) { Switch(c, 0, 1250), Lamp(c, 0.02, 740, 0.1, 0.2), Lamp(c, 0.08, 988, 0.12, 0.2); }},
    {65, 0.24, -24, 0, [](Clip& c) { Switch(c, 0, 1100), Lamp(c, 0.02, 880, 0.16, 0.2); }},
    {76, 3.6, -10, 0.3,
     [](Clip& c) {
         // Two notes take turns, 277 for even i and 233 for odd, each in three octaves. A horn of
         // 0.75 s every 0.9 s leaves gaps of 0.15 s, and the last ends at 3.45 s of 3.6. At -10 dB
         // this is the loudest row of the tables.
         for (int i = 0; i < 4; i++)
             for (int octave : {1, 2, 4}) Horn(c, i * 0.9, 0.75, (i % 2 ? 233 : 277) * octave, 0.4);
     }},  // nuclear warheads are coming
    {77, 2.4, -16, 0.4,
     [](Clip& c) {
         // Three calls, half a second apart, each on one note in two octaves.
         for (double t : {0.0, 0.5, 1.0}) Horn(c, t, 0.34, 466, 0.5), Horn(c, t, 0.34, 233, 0.4);
     }},                                                                // a missile was launched
    {78, 0.5, -25, 0.1, [](Clip& c) { News(c, 587, 587, 0.24); }},      // notice
    {79, 0.8, -24, 0.4, [](Clip& c) { Lamp(c, 0, 1319, 0.5, 0.34); }},  // contact
    {80, 0.4, -26, 0.1, [](Clip& c) { Lamp(c, 0, 698, 0.26, 0.24); }},  // information
    {85, 2.2, -17, 0.4, [](Clip& c) { Blast(c, 0, 0.12, 301), Horn(c, 0.35, 1.1, 233, 0.4); }},  // first strike
    {86, 0.3, -25, 0.05, [](Clip& c) { Lamp(c, 0, 659, 0.24, 0.3), Switch(c, 0, 1600, 0.5); }},
    {87, 0.7, -24, 0.15, [](Clip& c) { News(c, 784, 587); }},  // production has nothing to do
    {88, 0.7, -24, 0.15, [](Clip& c) { News(c, 587, 784); }},  // unit ready
    {89, 1.6, -20, 0.35,
     [](Clip&
            c) { Switch(c, 0, 380), Switch(c, 0.16, 300), Horn(c, 0.24, 0.9, 220, 0.4), Horn(c, 0.24, 0.9, 329.6, 0.3); }},
    {90, 0.6, -24, 0.1,
     [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.09, 420), Lamp(c, 0.14, 523, 0.3, 0.26); }},  // missiles loaded
    {91, 0.7, -24, 0.15, [](Clip& c) { News(c, 988, 740); }},  // research has nothing to do
    {92, 0.9, -24, 0.25, [](Clip& c) { News(c, 740, 988), Lamp(c, 0.24, 1480, 0.4, 0.16); }},  // technology
    {93, 1.1, -20, 0.3, [](Clip& c) { Loss(c, 1175); }},                                       // satellite lost
    {94, 0.6, -24, 0.1,
     [](Clip& c) { Switch(c, 0, 520), Switch(c, 0.09, 420), Lamp(c, 0.14, 659, 0.3, 0.26); }},  // aircraft loaded
    {95, 1.0, -20, 0.2, [](Clip& c) { Loss(c, 659); }},                                         // ground unit lost
    {96, 1.0, -20, 0.2, [](Clip& c) { Loss(c, 554); }},                                         // building lost
    {97, 1.0, -20, 0.25, [](Clip& c) { Loss(c, 466); }},                                        // ship lost
    {98, 1.2, -20, 0.45, [](Clip& c) { Loss(c, 415); }},                                        // submarine lost
};

// Rows that differ just in size and seed, such as 100, 132 and 133, are variants of one sound at
// the same loudness.
static const Recipe kWorld[] = {
    // Weapons
    {100, 1.2, -21, 0.35, [](Clip& c) { Blast(c, 0, 0.06, 11); }},  // tank gun
    {132, 1.2, -21, 0.35, [](Clip& c) { Blast(c, 0, 0.045, 14); }},
    {133, 1.2, -21, 0.35, [](Clip& c) { Blast(c, 0, 0.08, 17); }},
    {101, 1.8, -20, 0.45, [](Clip& c) { Blast(c, 0, 0.14, 21); }},  // howitzer, naval gun
    {102, 2.6, -21, 0.3,
     [](Clip& c) {
         // Five starts 0.24 s apart. The last begins at 0.96 and ends at 2.16 s, within the 2.6 s
         // of the clip.
         for (int i = 0; i < 5; i++) Rocket(c, i * 0.24, 1.2, 0.05, 31 + i);
     }},                                                                // rocket salvo
    {103, 2.2, -22, 0.3, [](Clip& c) { Rocket(c, 0, 2.1, 0.1, 41); }},  // small missile
    {130, 2.2, -22, 0.3, [](Clip& c) { Rocket(c, 0, 1.9, 0.04, 44); }},
    {131, 2.2, -22, 0.3, [](Clip& c) { Rocket(c, 0, 2.1, 0.16, 47); }},
    {104, 4.0, -21, 0.4, [](Clip& c) { Rocket(c, 0, 3.9, 0.5, 51); }},                         // large missile
    {105, 7.5, -19, 0.5, [](Clip& c) { Blast(c, 0, 0.05, 61), Rocket(c, 0.2, 7.2, 1, 62); }},  // ballistic missile
    {106, 1.6, -24, 0.35,
     [](Clip& c) {
         // The splash comes first; a slowly rising tone sets in at 0.2 s and lasts until 1.5.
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
    {107, 2.4, -26, 0.3,
     [](Clip& c) {
         Play(c, Tone{.length = 2.3, .from = 1500, .to = 520, .level = 0.4, .attack = 0.25, .fade = 1.6});
     }},  // falling bomb
    {108, 0.9, -23, 0.25,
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
    {138, 0.9, -28, 0.1,
     [](Clip& c) {
         // The gaps shrink, 0.22, 0.16 and 0.1 s, so the ticking hurries.
         for (double t : {0.0, 0.22, 0.38, 0.48}) Switch(c, t, 1400, 0.6);
         Play(c,
              Hiss{.start = 0.1, .length = 0.75, .low = 2500, .high = 8000, .level = 0.2, .attack = 0.3, .fade = 0.3});
     }},  // a charge with a fuse
    {139, 1.4, -24, 0.35,
     [](Clip& c) {
         // Two strikes, the second a fourth higher: 390, then 520. They overlap, as each lasts 0.9
         // s.
         for (double t : {0.0, 0.16})
             Play(c, Tone{.start = t,
                          .length = 0.9,
                          .from = t > 0 ? 520.0 : 390.0,
                          .level = 0.4,
                          .attack = 0.002,
                          .fade = 0.16,
                          .bend = 3,
                          .bendRatio = 1.41});
         Play(c, Hiss{.start = 0.2, .length = 1, .low = 120, .high = 900, .level = 0.6, .attack = 0.1, .fade = 0.25});
     }},  // a mine breaks loose
    // Aircraft that take off
    {136, 3.0, -25, 0.3,
     [](Clip& c) {
         // Swells for most of a second, while both the highs and the whistle sink.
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
    {137, 2.4, -25, 0.2,
     [](Clip& c) {
         // 26 strokes, about 11 a second like those of slot 113. The level falls from 0.9 to 0.34,
         // as i / 40 stops at 25 / 40. Each has its own seed, so they don't repeat one noise.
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
    // Blasts
    {120, 1.4, -22, 0.4, [](Clip& c) { Blast(c, 0, 0.1, 101); }},  // shell
    {134, 1.4, -22, 0.4, [](Clip& c) { Blast(c, 0, 0.08, 104); }},
    {135, 1.4, -22, 0.4, [](Clip& c) { Blast(c, 0, 0.13, 107); }},
    {121, 2.4, -20, 0.45, [](Clip& c) { Blast(c, 0, 0.3, 111); }},  // missile
    {122, 3.6, -18, 0.5, [](Clip& c) { Blast(c, 0, 0.55, 121); }},  // heavy bomb
    {123, 9.0, -16, 0.6,
     [](Clip& c) {
         // The second blast comes in while the first, 4.7 s long, is still going. The deep noise
         // then lasts from 1 to 9 s, the whole rest of the clip.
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
    {124, 2.8, -20, 0.4,
     [](Clip& c) {
         // Has few highs at first; the brighter spray follows at 0.35 s.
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
     }},                                                            // under water
    {125, 1.8, -23, 0.5, [](Clip& c) { Blast(c, 0, 0.16, 161); }},  // high in the air
    {126, 2.8, -23, 0.25,
     [](Clip& c) {
         // A size of 0.04 is just a pop, about 0.67 s long, over which the hiss swells and then
         // goes on until 2.7 s.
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
    {127, 3.0, -19, 0.5,
     [](Clip& c) {
         Play(c, Hiss{.length = 0.3, .low = 1500, .high = 14000, .level = 1, .fade = 0.04, .seed = 199});
         // A fixed seed, so that each run makes the same sound.
         Chance dice(4);
         for (int i = 0; i < 50; i++) {
             // Squaring draws the crackles together towards the start: 0.5 gives 0.5 s instead of
             // 1, and 0.9 gives 1.62. Late ones are weaker too: 0.9 leaves 0.37 of the level.
             const double at = dice.Next();
             Play(c, Hiss{.start = at * at * 2,
                          .length = 0.03,
                          .low = 2500,
                          .high = 12000,
                          .level = dice.Between(0.2, 0.9) * (1 - at * 0.7),
                          .fade = 0.005,
                          .seed = uint32_t(200 + i)});
         }
         // The four parts fall by three octaves together, 240 to 30 and 1200 to 150, so they stay
         // in tune with each other.
         for (int part : {1, 2, 3, 5})  // and all that hums goes out
             Play(c, Tone{.start = 0.05,
                          .length = 2.6,
                          .from = 240.0 * part,
                          .to = 30.0 * part,
                          .level = 0.5 / part,
                          .attack = 0.01,
                          .fade = 0.8});
     }},  // an electromagnetic pulse
    {128, 2.8, -21, 0.35,
     [](Clip& c) {
         Blast(c, 0, 0.24, 181);
         Chance dice(8);
         // Start and pitch are drawn in the order they stand in, so a draw that is added or moved
         // changes the ones after it.
         for (int i = 0; i < 9; i++)
             Play(c, Tone{.start = dice.Between(0.1, 1.2),
                          .length = 0.4,
                          .from = dice.Between(300, 1400),
                          .level = 0.22,
                          .fade = 0.07,
                          .bend = 4,
                          .bendRatio = 1.41});
     }},  // wreck
    {129, 4.4, -20, 0.45,
     [](Clip& c) {
         Blast(c, 0, 0.34, 191);
         // Groans that start 0.7 s apart and last 1.3 s, so they overlap. Each starts lower, at
         // 96, 87, 78 and 69, and sinks to 62.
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

// Serves both as the length in the rows and as the round given to Hum and Beat: if the two
// differed, the loop would have a seam. A whole number of seconds also lets whole pitches end on a
// full wave.
constexpr double kRound = 4;  // seconds

// Go on without end or beat, far below a single shot.
static const Recipe kEngines[] = {
    {110, kRound, -35, 0.15,
     [](Clip& c) { Hum(c, kRound, 46, 7, 0.5, 1100, 81), Beat(c, kRound, 44, 300, 1500, 0.3, 300); }},  // tracks
    {111, kRound, -35, 0.25, [](Clip& c) { Hum(c, kRound, 31, 9, 0.7, 700, 82); }},                     // ships
    {112, kRound, -35, 0.3, [](Clip& c) { Hum(c, kRound, 420, 2, 2.2, 1800, 83); }},                    // jets
    {113, kRound, -36, 0.2,
     [](Clip& c) { Hum(c, kRound, 90, 3, 0.3, 900, 84), Beat(c, kRound, 44, 80, 700, 0.9, 400); }},  // rotors
    {114, kRound, -42, 0.4, [](Clip& c) { Hum(c, kRound, 55, 3, 1, 420, 85); }},                     // submarines
    {115, kRound, -37, 0.15, [](Clip& c) { Hum(c, kRound, 62, 6, 0.5, 900, 86); }},                  // lorries
    {116, kRound, -37, 0.15,
     [](Clip& c) { Hum(c, kRound, 62, 5, 0.4, 800, 87), Hum(c, kRound, 1140, 1, 0, 800, 88); }},  // jammers
    {117, kRound, -35, 0.25, [](Clip& c) { Hum(c, kRound, 74, 5, 1.1, 1500, 89); }},              // fast boats
};

// Brings the clip to its loudness. Where the peaks leave no room for that, they are bent.
static void Even(Clip& clip, double loudness) {
    // The highest peak allowed, and the drive from which no harder bend is tried.
    constexpr double kHighest = 0.9, kHardest = 12;
    // With the peak at 1, a gain is also the peak it leads to, which is why it can be held against
    // kHighest below.
    Finish(clip, 1);
    // The drives are 0, 0.5, 1.25, 2.375 and so on up to 16.1, the first one not under kHardest,
    // so the loop ends after eight tries at most.
    for (double drive = 0;; drive = drive * 1.5 + 0.5) {
        // Starts from the unbent clip each time, so the bends don't add up.
        Clip bent = clip;
        Finish(bent, 1, drive);
        // From dB to a factor: a clip at -14 that should have -20 gets 10^(-6 / 20) = 0.5. One at
        // -12 that should have -10 would need 1.26, more than there is room for, and is bent
        // harder.
        const double peak = std::pow(10, (loudness - MeasureLoudness(bent)) / 20);
        if (peak > kHighest && drive < kHardest) continue;
        // The limit counts when the last drive still wasn't enough. The clip then stays quieter
        // than asked.
        Finish(bent, std::min(peak, kHighest));
        clip = bent;
        return;
    }
}

static void Save(const Clip& clip, const std::string& folder, int slot) {
    SaveFlac(clip, folder + "/SOUND/A/" + std::to_string(slot) + ".flac");
}

// The second round of two: what rings on from the first is in it.
static Clip MakeRound(const Recipe& recipe) {
    // For a round of 4 s this draws 8.1 s; the last tenth lies behind the part that is kept.
    Clip both(2 * recipe.seconds + 0.1), round(recipe.seconds);
    recipe.make(both);
    // Before the cut, so that the echo of the first round runs into the second, just as it will
    // when the sound repeats.
    Reverb(both, recipe.room, recipe.room * 0.5);
    // A plain gain, without the limit on peaks that Even has. The loudness is measured over both
    // rounds.
    const double gain = std::pow(10, (recipe.loudness - MeasureLoudness(both)) / 20);
    // Skips the first round and writes the mean of left and right to both channels, so an engine
    // sounds the same on either side.
    for (size_t i = 0; i < round.left.size(); i++)
        round.left[i] = round.right[i] =
            float((both.left[i + round.left.size()] + both.right[i + round.left.size()]) / 2 * gain);
    return round;
}

void MakeEffects(const std::string& folder) {
    auto make = [&](const Recipe& recipe) {
        // Leaves time for the echo: a room of 0.3 adds 0.5 s, a room of 0 adds nothing.
        Clip clip(recipe.seconds + (recipe.room > 0 ? 0.2 + recipe.room : 0));
        recipe.make(clip);
        if (recipe.room > 0) Reverb(clip, recipe.room, recipe.room * 0.5);
        // After the echo, which changes the loudness too.
        Even(clip, recipe.loudness);
        Save(clip, folder, recipe.slot);
    };
    for (const Recipe& recipe : kInterface) make(recipe);
    for (const Recipe& recipe : kWorld) make(recipe);
    // These already have their loudness, and an added tail would break the loop.
    for (const Recipe& engine : kEngines) Save(MakeRound(engine), folder, engine.slot);
}
