/*
 * Generates sound into a clip and then shapes it. The two Play functions add to what is there, so
 * sources overlap freely, while Reverb, LowPass and Finish rewrite the whole clip in place and
 * MeasureLoudness only reads it. The same one-step filter serves the hiss, the low pass and the
 * loudness meter, and its state starts from zero on every call. Finish sets the peak, so sound
 * added after it can exceed that level.
 */
#include "synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr double kTurn = 2 * std::numbers::pi;

// How much of the way to its input a filter goes in one sample.
static double FilterStep(double frequency) { return 1 - std::exp(-kTurn * frequency / kRate); }

// Multiplies a smooth rise, a decay that starts once the attack is over, and a straight ramp to
// zero at the end. The ramp takes 0.02 s or a quarter of the length, whichever is shorter: with a
// length of 0.1 it stands at one half at 0.09. The fade must be above zero.
static double Envelope(double t, double length, double attack, double fade) {
    const double rise = attack > 0 ? std::min(1.0, t / attack) : 1;
    const double end = std::min(1.0, (length - t) / std::min(0.02, length / 4));
    return rise * rise * (3 - 2 * rise) * std::exp(-std::max(0.0, t - attack) / fade) * std::max(0.0, end);
}

void Play(Clip& clip, const Tone& tone) {
    // Phases count cycles and are summed sample by sample, because multiplying the time by a
    // moving frequency would give the wrong pitch during a glide.
    double phase = 0, bendPhase = 0;
    const double to = tone.to > 0 ? tone.to : tone.from;
    const size_t first = size_t(tone.start * kRate), count = size_t(tone.length * kRate);
    for (size_t i = 0; i < count; i++) {
        const double t = double(i) / kRate;
        // Glides by equal ratios in equal times: from 440 to 880 the midpoint is about 622, not
        // 660.
        const double frequency = to == tone.from ? to : tone.from * std::pow(to / tone.from, t / tone.length);
        phase += frequency / kRate;
        bendPhase += frequency * tone.bendRatio / kRate;
        // The depth decays with the tone's own fade, counted from the start, so the timbre gets
        // plainer as the tone dies away.
        const double bend = tone.bend > 0 ? tone.bend * std::exp(-t / tone.fade) * std::sin(kTurn * bendPhase) : 0;
        const double value = std::sin(kTurn * phase + bend);
        clip.Add(first + i, value * tone.level * Envelope(t, tone.length, tone.attack, tone.fade), tone.pan);
    }
}

void Play(Clip& clip, const Hiss& hiss) {
    Chance noise(hiss.seed);
    double a = 0, b = 0, c = 0, d = 0;
    const double to = hiss.highTo > 0 ? hiss.highTo : hiss.high;
    const size_t first = size_t(hiss.start * kRate), count = size_t(hiss.length * kRate);
    const double lowStep = FilterStep(hiss.low);
    double highStep = FilterStep(hiss.high);
    const size_t round = size_t(hiss.round * kRate);
    for (size_t i = 0; i < count; i++) {
        // Only the noise starts over, while the filters run on. A round of 0.5 repeats every 22050
        // samples.
        if (round > 0 && i % round == 0) noise = Chance(hiss.seed);
        const double t = double(i) / kRate;
        if (to != hiss.high) highStep = FilterStep(hiss.high * std::pow(to / hiss.high, t / hiss.length));
        const double white = noise.Next() * 2 - 1;
        a += (white - a) * highStep;  // two steps down at the top, two at the bottom
        b += (a - b) * highStep;
        c += (b - c) * lowStep;
        // Here c follows the slow part of b, and d the slow part of what remains, so b - c - d
        // keeps what lies above the low bound.
        d += (b - c - d) * lowStep;
        clip.Add(first + i, (b - c - d) * hiss.level * 2.2 * Envelope(t, hiss.length, hiss.attack, hiss.fade),
                 hiss.pan);
    }
}

// Eight delay lines that feed one another.
void Reverb(Clip& clip, double size, double amount) {
    // Unequal lengths keep the echoes from falling together. The shortest line holds 390 samples
    // at size 0 and 2178 at size 1.
    static const int lengths[8] = {1117, 1361, 1543, 1789, 2011, 2293, 2539, 2833};
    std::vector<std::vector<float>> lines;
    for (int length : lengths) lines.emplace_back(size_t(length * (0.35 + size * 1.6)));
    std::vector<size_t> at(8);
    double soft[8] = {};
    // Larger rooms ring longer and lose less treble. With a size from 0 to 1, keep runs from 0.55
    // to 0.97 and stays below 1, so the echoes die out.
    const double keep = 0.55 + 0.42 * std::sqrt(size), damp = 0.5 - 0.25 * size;
    for (size_t i = 0; i < clip.left.size(); i++) {
        double out[8], sum = 0;
        // All lines are read before any is written, since each one's feedback needs the sum of all
        // eight.
        for (int k = 0; k < 8; k++) {
            out[k] = lines[k][at[k]];
            soft[k] += (out[k] - soft[k]) * (1 - damp);
            sum += soft[k];
        }
        const double wetLeft = out[0] - out[2] + out[4] - out[6], wetRight = out[1] - out[3] + out[5] - out[7];
        for (int k = 0; k < 8; k++) {
            const double in = k % 2 ? clip.right[i] : clip.left[i];
            // Taking a quarter of the sum from each of eight lines mixes them without changing
            // their energy: a lone 1 becomes 0.75 and seven times -0.25, whose squares add up to
            // 1.
            lines[k][at[k]] = float(in * 0.5 + (soft[k] - sum * 0.25) * keep);
            if (++at[k] == lines[k].size()) at[k] = 0;
        }
        clip.left[i] += float(wetLeft * amount * 0.5);
        clip.right[i] += float(wetRight * amount * 0.5);
    }
}

void LowPass(Clip& clip, double frequency) {
    const double step = FilterStep(frequency);
    for (std::vector<float>* side : {&clip.left, &clip.right}) {
        double a = 0, b = 0;
        for (float& s : *side) {
            a += (s - a) * step;
            b += (a - b) * step;
            s = float(b);
        }
    }
}

void Finish(Clip& clip, double peak, double drive) {
    // The tiny floor avoids dividing by zero, so a silent clip stays silent.
    double loudest = 1e-9;
    for (std::vector<float>* side : {&clip.left, &clip.right}) {
        for (float& s : *side) {
            // Quiet samples pass almost unchanged while loud ones are squeezed: with a drive of 2,
            // a sample of 1 becomes about 0.48.
            if (drive > 0) s = float(std::tanh(s * drive) / drive);
            loudest = std::max(loudest, double(std::abs(s)));
        }
    }
    const size_t tail = std::min<size_t>(clip.left.size(), kRate / 100);
    for (std::vector<float>* side : {&clip.left, &clip.right}) {
        // One gain for both sides keeps their balance. The fade then covers the last 441 samples
        // and ends on exactly zero.
        for (float& s : *side) s = float(s * peak / loudest);
        for (size_t i = 0; i < tail; i++) (*side)[side->size() - 1 - i] *= float(i) / tail;
    }
}

// The A curve: four steps up from the lowest notes, two down at the top.
double MeasureLoudness(const Clip& clip) {
    constexpr size_t kWindow = kRate / 10, kStep = kWindow / 10;
    constexpr double kAtThousand = 1.259;
    const double riseSteps[] = {FilterStep(20.6), FilterStep(20.6), FilterStep(107.7), FilterStep(737.9)};
    const double fallStep = FilterStep(12194);
    double rises[4] = {}, falls[2] = {};
    // Running sums of squares with a leading zero, so the energy of a window is one subtraction.
    std::vector<double> sums{0};
    sums.reserve(clip.left.size() + 1);
    for (size_t i = 0; i < clip.left.size(); i++) {
        double value = (clip.left[i] + clip.right[i]) / 2 * kAtThousand;
        // Each stage updates its slow follower and then subtracts it, handing only the faster part
        // to the next stage.
        for (int k = 0; k < 4; k++) value -= rises[k] += (value - rises[k]) * riseSteps[k];
        for (int k = 0; k < 2; k++) value = falls[k] += (value - falls[k]) * fallStep;
        sums.push_back(sums.back() + value * value);
    }
    double loudest = 1e-12;
    for (size_t from = 0; from < sums.size(); from += kStep)
        loudest = std::max(loudest, sums[std::min(from + kWindow, sums.size() - 1)] - sums[from]);
    // Divides by a full window even where the clip ends sooner, so very short sounds read quieter.
    // The floor above keeps silence finite.
    return 10 * std::log10(loudest / kWindow);
}
