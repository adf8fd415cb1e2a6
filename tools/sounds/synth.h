#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

// A small studio: sounds are built from tones and filtered noise. Times are in seconds, levels from 0 to 1. The same
// calls give the same samples on every run.

constexpr int kRate = 44100;

class Clip {
  public:
    std::vector<float> left, right;

    explicit Clip(double seconds) : left(size_t(seconds * kRate)), right(left.size()) {}
    double Seconds() const { return double(left.size()) / kRate; }
    void Add(size_t i, double value, double pan = 0) {  // pan from -1 (left) to 1
        if (i >= left.size()) return;
        left[i] += float(value * std::min(1.0, 1 - pan));
        right[i] += float(value * std::min(1.0, 1 + pan));
    }
};

struct Tone {
    double start = 0, length = 0.1;
    double from = 440, to = 0;  // Hz; 0 stays at `from`
    double level = 0.5;
    double attack = 0.001, fade = 0.05;  // the fade is the time in which it falls to a third
    double bend = 0;                     // frequency modulation: depth in multiples of the frequency
    double bendRatio = 2;
    double pan = 0;
};
void Play(Clip& clip, const Tone& tone);

struct Hiss {
    double start = 0, length = 0.1;
    double low = 200, high = 8000;  // what is let through, in Hz
    double highTo = 0;              // where the upper bound moves to; 0 stays
    double level = 0.5;
    double attack = 0.001, fade = 0.05;
    uint32_t seed = 1;
    double pan = 0;
    double round = 0;  // after so many seconds the same noise begins again; 0 never
};
void Play(Clip& clip, const Hiss& hiss);

// Rooms: the size from 0 (a cupboard) to 1 (a valley).
void Reverb(Clip& clip, double size, double amount);
void LowPass(Clip& clip, double frequency);
// Bends peaks softly and scales the loudest one to this level. Ends fade out, so that nothing clicks.
void Finish(Clip& clip, double peak, double drive = 0);
// The loudest tenth of a second as the ear weighs it, in dB: -3 is a full tone of 1000 Hz.
double MeasureLoudness(const Clip& clip);

// Both write the same bytes for the same sound. A failure ends the program.
void SaveFlac(const Clip& clip, const std::string& path, bool stereo = false);
void SaveVorbis(const Clip& clip, const std::string& path, double quality);

class Chance {
  public:
    explicit Chance(uint32_t seed) : state(seed * 2654435761u | 1) {}
    double Next() {
        state ^= state << 13, state ^= state >> 17, state ^= state << 5;
        return (state >> 8) / 16777216.0;
    }
    double Between(double a, double b) { return a + (b - a) * Next(); }
    int Below(int n) { return int(Next() * n); }

  private:
    uint32_t state;
};

void MakeEffects(const std::string& folder);
void MakeMusic(const std::string& folder);
