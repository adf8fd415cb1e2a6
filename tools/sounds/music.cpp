/*
 * Turns a table of written pieces into one Ogg Vorbis file each, with every sound computed rather
 * than sampled. MakeMusic starts a thread per piece. Perform walks the bars of that piece, laying
 * held strings, bass, pulse, drum and keys into one Clip, then adds wind and treats the finished
 * mix before saving. The threads share the constant piece table and the string wave, while the
 * clip, the string envelope and the random source belong to one Perform call.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <thread>

#include "synth.h"

// Quiet pieces for the game's moods: slow chords, a few keys, a pulse where there is danger. Notes are MIDI numbers.

static double Pitch(double note) { return 440 * std::pow(2, (note - 69) / 12); }

// One round of a soft string tone.
static const std::vector<float>& StringWave() {
    // A function-local static is built by the first caller while other threads wait, so the piece
    // threads can all ask for it without a lock of their own.
    static const std::vector<float> soft = [] {
        std::vector<float> wave(4096);
        // The table holds exactly one period, so reading can wrap from the last entry to the first
        // without a click. Twelve harmonics, weakening as n to the power 2.1, keep the tone soft.
        for (size_t i = 0; i < wave.size(); i++) {
            double sum = 0;
            for (int n = 1; n <= 12; n++)
                sum += std::sin(2 * std::numbers::pi * n * i / wave.size()) / std::pow(n, 2.1);
            // The harmonic weights add up to less than 1.6, so halving keeps the wave within -1 to
            // 1.
            wave[i] = float(sum * 0.5);
        }
        return wave;
    }();
    return soft;
}

// Three voices that hold each note for a bar. What all notes have in common is worked out once.
class Strings {
  public:
    // Works out the envelope and the pitch drift for a note of the given length, which is one bar.
    // The attack is 2.6 s, or 40% of a shorter bar: 2.6 s for an 8 s bar, 1.6 s for a 4 s one.
    // Notes therefore always reach full swell before they fade.
    explicit Strings(double length) {
        const double attack = std::min(2.6, length * 0.4);
        // A note outlasts its bar by one attack, so its fade lies under the rise of the next bar's
        // notes.
        const size_t count = size_t((length + attack) * kRate);
        for (size_t i = 0; i < count; i++) {
            const double t = double(i) / kRate;
            // Rises from 0 to 1 over the attack, stays at 1, then falls from the end of the bar
            // until length + attack.
            m_swell.push_back(std::min(std::min(1.0, t / attack), std::min(1.0, (length + attack - t) / attack)));
            for (int voice = 0; voice < 3; voice++)
                m_drift[voice].push_back(1 + 0.0012 * std::sin(2 * std::numbers::pi * (0.17 + 0.05 * (voice - 1)) * t));
        }
    }

    // Adds one note to the clip as three slightly detuned voices, 0.07 of a semitone apart and
    // spread from left to right. It changes nothing in the object, so one Strings serves all notes
    // of a piece.
    void Play(Clip& c, double note, double start, double level) const {
        const std::vector<float>& wave = StringWave();
        const size_t first = size_t(start * kRate);
        for (int voice = -1; voice <= 1; voice++) {
            const std::vector<double>& drift = m_drift[voice + 1];
            // Starts each voice elsewhere in the wave so that they don't begin in step: note 57
            // gives about 0.88, 0.09 and 0.30. The 2 keeps the value positive for the voice at -1,
            // since fmod keeps the sign and a negative phase would break the table index.
            double phase = std::fmod(note * 0.37 + voice * 0.21 + 2, 1.0);
            const double step = Pitch(note + voice * 0.07) / kRate;
            for (size_t i = 0; i < m_swell.size(); i++) {
                const double swell = m_swell[i];
                phase += step * drift[i];
                // One subtraction is enough because a step is far below a whole period.
                if (phase >= 1) phase -= 1;
                // The smooth curve s*s*(3-2s) and its mirror image add up to 1, so the fade of one
                // bar and the rise of the next cross without a dip in the envelope. The 0.33
                // shares the level among three voices.
                c.Add(first + i, wave[size_t(phase * 4096) & 4095] * level * 0.33 * swell * swell * (3 - 2 * swell),
                      voice * 0.55);
            }
        }
    }

  private:
    std::vector<double> m_swell, m_drift[3];  // by sample
};

// An electric piano, struck gently.
static void Keys(Clip& c, double note, double start, double level, double pan = 0) {
    // Higher notes die away sooner: the fade halves every 22 semitones, from 2.4 s at note 60 to
    // 1.2 s at note 82.
    const double f = Pitch(note), ring = 2.4 * std::pow(0.5, (note - 60) / 22.0);
    Play(c, Tone{.start = start,
                 .length = 5,
                 .from = f,
                 .level = level,
                 .attack = 0.006,
                 .fade = ring,
                 .bend = 0.55,
                 .bendRatio = 1,
                 .pan = pan});
    // The strike: a short, faint tone just off the fourth harmonic, which is gone long before the
    // main tone.
    Play(c, Tone{.start = start,
                 .length = 1.2,
                 .from = f * 4.01,
                 .level = level * 0.1,
                 .attack = 0.002,
                 .fade = 0.16,
                 .pan = pan});
}
// A slow attack and a fade as long as the note make this a swell under the chord rather than a
// plucked bass.
static void Bass(Clip& c, double note, double start, double length, double level) {
    Play(c, Tone{.start = start,
                 .length = length,
                 .from = Pitch(note),
                 .level = level,
                 .attack = 0.35,
                 .fade = length,
                 .bend = 0.25,
                 .bendRatio = 1});
}
static void Pulse(Clip& c, double note, double start, double level) {
    Play(c, Tone{.start = start,
                 .length = 0.3,
                 .from = Pitch(note),
                 .level = level,
                 .attack = 0.004,
                 .fade = 0.09,
                 .bend = 1.1,
                 .bendRatio = 1});
}
// A tone dropping from 96 to 38 makes the body, and a short burst of low noise makes the hit.
static void Drum(Clip& c, double start, double level) {
    Play(c, Tone{.start = start, .length = 0.6, .from = 96, .to = 38, .level = level, .attack = 0.003, .fade = 0.16});
    Play(c, Hiss{.start = start, .length = 0.2, .low = 60, .high = 500, .level = level * 0.4, .fade = 0.04, .seed = 5});
}

constexpr double kTail = 8;  // seconds in which the last bar dies away

// Notes are listed from low to high, because strokes pick them by position. There must be at least
// one.
struct Chord {
    int bass;
    std::vector<int> notes;
};
// What the keys play over a chord: beat and note, in steps of the chord's own notes; -1 is the note below the lowest.
struct Stroke {
    double beat;
    int step;
    double level;
};

// Both chords and figures need at least one entry, since Perform takes remainders by their sizes.
// An empty figure inside the list is allowed and leaves the keys silent for that bar. A pulse,
// drum or wind level of 0 leaves that part out.
struct Piece {
    const char* file;
    double bar;  // seconds a chord lasts
    int beats;   // in a bar
    int rounds;
    std::vector<Chord> chords;
    std::vector<std::vector<Stroke>> figures;  // taken in turn
    double strings, keys, pulse;               // levels
    double drum;
    double wind;
    bool runsOn = false;  // at full strength to its last bar; music.txt says when that is over
};

// Entries are filled by position, so a new field in Piece must go last or be added to each entry.
// Pieces that leave out runsOn fade in and out.
static const Piece kPieces[] = {
    {"night_watch",
     8,
     8,
     2,
     {{38, {57, 60, 64, 65}},
      {34, {57, 62, 65}},
      {33, {55, 60, 64}},
      {36, {55, 57, 62, 64}},
      {31, {58, 62, 65, 69}},
      {41, {57, 62, 64}},
      {34, {60, 62, 65, 69}},
      {33, {55, 62, 64}}},
     {{{0, 2, 1}, {3, 3, 0.7}, {4, 1, 0.6}},
      {{0, 3, 0.9}, {2, 2, 0.7}, {5, 1, 0.6}},
      {{1, 2, 0.8}, {4, 3, 0.8}},
      {{0, 1, 0.8}, {1.5, 2, 0.7}, {3, 3, 0.9}}},
     0.3,
     0.22,
     0,
     0,
     0},
    {"long_orbit",
     7,
     8,
     2,
     {{36, {55, 59, 62, 64}},
      {33, {55, 60, 64}},
      {41, {57, 60, 64, 67}},
      {38, {57, 60, 65}},
      {43, {57, 60, 62}},
      {36, {55, 60, 64}},
      {40, {55, 59, 62}},
      {41, {57, 60, 64}}},
     {{{0, 0, 0.7}, {1, 1, 0.6}, {2, 2, 0.7}, {3, 3, 0.8}, {5, 2, 0.5}},
      {{0, 1, 0.7}, {2, 2, 0.6}, {4, 3, 0.8}},
      {{0, 2, 0.8}, {3, 1, 0.6}}},
     0.26,
     0.2,
     0,
     0,
     0},
    {"quiet_front",
     8,
     6,
     2,
     {{33, {55, 60, 64, 71}},
      {40, {55, 59, 62}},
      {41, {57, 60, 64}},
      {36, {55, 60, 62}},
      {38, {57, 60, 65}},
      {40, {57, 60, 64}},
      {41, {55, 60, 64}},
      {40, {57, 59, 64}}},
     {{{0, 3, 0.8}, {4, 2, 0.6}}, {{1, 2, 0.7}, {3, 1, 0.6}}, {{0, 2, 0.8}, {2, 3, 0.7}, {5, 1, 0.5}}, {{2, 1, 0.7}}},
     0.3,
     0.2,
     0,
     0,
     0.03},
    {"border",
     5,
     8,
     3,
     {{28, {55, 59, 66}},
      {28, {55, 60, 64}},
      {28, {57, 60, 66}},
      {28, {55, 59, 64}},
      {26, {57, 60, 66}},
      {24, {55, 59, 64}},
      {29, {57, 60, 64}},
      {28, {54, 59, 64}}},
     {{{0, 2, 0.5}}, {{4, 1, 0.5}, {6, 2, 0.4}}, {}, {{2, 2, 0.5}, {7, 1, 0.4}}},
     0.26,
     0.15,
     0.3,
     0.16,
     0,
     true},
    {"no_mans_land",
     6,
     6,
     3,
     {{26, {57, 62, 65}},
      {26, {58, 63, 67}},
      {26, {58, 62, 67}},
      {33, {57, 61, 67}},
      {34, {58, 62, 65}},
      {31, {55, 58, 62}},
      {27, {58, 63, 67}},
      {33, {57, 61, 64}}},
     {{{1, 2, 0.5}}, {}, {{0, 1, 0.5}, {3, 2, 0.4}}, {{2, 0, 0.4}, {5, 1, 0.5}}, {}, {{4, 2, 0.5}}},
     0.28,
     0.16,
     0.26,
     0.14,
     0.02,
     true},
    {"inbound",
     4,
     8,
     4,
     {{25, {56, 61, 64}},
      {25, {57, 61, 64}},
      {25, {57, 61, 66}},
      {25, {56, 60, 66}},
      {28, {56, 59, 64}},
      {26, {57, 62, 66}},
      {30, {57, 61, 66}},
      {32, {56, 60, 63}}},
     {{{0, 2, 0.5}, {3, 2, 0.4}}, {{0, 2, 0.5}, {3, 2, 0.4}, {6, 1, 0.4}}},
     0.26,
     0.13,
     0.36,
     0.4,
     0,
     true},
    {"nine_minutes",
     3.5,
     8,
     5,
     {{29, {56, 60, 65}},
      {29, {56, 61, 65}},
      {25, {56, 61, 65}},
      {27, {55, 58, 63}},
      {29, {56, 60, 67}},
      {32, {56, 60, 63}},
      {31, {55, 58, 61}},
      {24, {55, 60, 64}}},
     {{{0, 1, 0.5}, {1.5, 2, 0.4}, {3, 1, 0.4}}, {{4, 0, 0.4}}, {{0, 2, 0.5}, {1.5, 1, 0.4}}, {}, {{6, 2, 0.4}}},
     0.26,
     0.13,
     0.34,
     0.36,
     0,
     true},
    {"ash",
     11,
     8,
     1,
     {{29, {56, 60, 67}},
      {25, {56, 60, 65}},
      {32, {55, 60, 63}},
      {27, {55, 58, 65}},
      {34, {56, 61, 65}},
      {29, {55, 60, 65}},
      {25, {56, 61, 68}},
      {24, {55, 58, 64}}},
     {{{0, 2, 1}, {3, 1, 0.6}}, {{1, 0, 0.7}}, {{0, 2, 0.9}, {5, 0, 0.5}}, {{2, 1, 0.7}}},
     0.24,
     0.28,
     0,
     0,
     0.09}};

static void Perform(const Piece& p, const std::string& folder) {
    const int inRound = int(p.chords.size()), bars = inRound * p.rounds;
    // For night_watch, 8 chords in 2 rounds make 16 bars of 8 s, so 128 s with a beat of 1 s.
    const double length = bars * p.bar, beat = p.bar / p.beats;
    // The tail must hold whatever starts before the end and rings past it, such as strings by up
    // to 2.6 s and wind by up to 5 s, and leaves space for the reverb.
    Clip c(length + kTail);
    Chance hand(7);
    const Strings strings(p.bar);
    for (int bar = 0; bar < bars; bar++) {
        const Chord& chord = p.chords[bar % inRound];
        const int round = bar / inRound;
        const double start = bar * p.bar;
        // Unless the piece runs on, the first bars play at 1/3, 2/3 and then full strength, and
        // the last bar at half. The wind doesn't follow this.
        const double whole = p.runsOn ? 1 : std::min(1.0, (bar + 1) / 3.0) * std::min(1.0, (bars - bar) / 2.0);
        for (int note : chord.notes) strings.Play(c, note, start, p.strings * whole * (note > 66 ? 0.6 : 1));
        strings.Play(c, chord.bass + 12, start, p.strings * 0.8 * whole);
        Bass(c, chord.bass, start, p.bar + 0.4, (p.runsOn ? 0.12 : 0.2) * whole);
        // No round is like the one before: the pulse leaps elsewhere, and every second one has no drum.
        const int leap = 6 - 2 * (round % 3);
        // Two pulses to a beat, accented by their place in groups of eight counted from the start
        // of the bar. The leap falls on pulse 6, 4 or 2 in successive rounds and sounds a fifth
        // above the usual octave over the bass.
        if (p.pulse > 0)
            for (int i = 0; i < p.beats * 2; i++) {
                const double accent = i % 8 == 0 ? 1 : i % 4 == 0 ? 0.75 : i % 2 == 0 ? 0.5 : round % 2 ? 0.15 : 0.3;
                Pulse(c, chord.bass + (i % 8 == leap ? 19 : 12), start + i * beat / 2, p.pulse * accent * whole);
            }
        // A strike every four beats, each with a softer one three quarters of a beat later. With
        // half-second beats that is 0, 0.375, 2 and 2.375 s.
        if (p.drum > 0 && round % 2 == 0)
            for (int i = 0; i < p.beats; i += 4)
                Drum(c, start + i * beat, p.drum * whole), Drum(c, start + (i + 0.75) * beat, p.drum * 0.6 * whole);
        // The keys stay out of the opening bar. Anything added below this line in the loop would
        // be skipped there too.
        if (bar == 0) continue;
        // Adding the round shifts the figures against the chords. In night_watch the second chord
        // gets figure 1 in the first round and figure 2 in the next.
        for (const Stroke& s : p.figures[(bar + round) % p.figures.size()]) {
            // A step beyond the chord takes its highest note, so step 3 on 57, 62, 65 plays 65.
            // The octave rise comes in every fourth bar and in alternate groups of four; with
            // eight chords, the next round swaps those groups.
            const int note = chord.notes[std::min<size_t>(s.step, chord.notes.size() - 1)] +
                             (bar % 4 == 3 || (bar / 4 + round) % 2 ? 12 : 0);
            // Small random delays, levels and positions keep the strokes from sounding mechanical.
            // The delay is never negative, so no stroke comes before its beat.
            Keys(c, note, start + s.beat * beat + hand.Between(0, 0.03), p.keys * s.level * hand.Between(0.85, 1),
                 hand.Between(-0.3, 0.3));
        }
    }
    if (p.wind > 0)
        for (int i = 0; i < int(length / 6); i++)
            Play(c, Hiss{.start = i * 6.0,
                         .length = 11,
                         .low = 150,
                         .high = 700 + 300.0 * (i % 3),
                         .highTo = 500,
                         .level = p.wind,
                         .attack = 5,
                         .fade = 4,
                         .seed = uint32_t(i + 40),
                         .pan = i % 2 ? 0.4 : -0.4});
    // These work on the whole mix, so every sound must be in the clip by now, and saving comes
    // last.
    Reverb(c, 0.95, 0.55);
    LowPass(c, 7500);
    Finish(c, 0.6, 0.5);
    SaveVorbis(c, folder + "/ogg/" + p.file + ".ogg", 0.25);
}

void MakeMusic(const std::string& folder) {
    std::vector<std::thread> players;
    // Each thread holds references to its table entry and to the folder name, so both must outlive
    // it.
    for (const Piece& piece : kPieces) players.emplace_back([&] { Perform(piece, folder); });
    // Joining keeps folder valid until the last piece is written, and destroying a thread that is
    // still joinable would end the program.
    for (std::thread& player : players) player.join();
}
