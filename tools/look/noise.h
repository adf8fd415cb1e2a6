#pragma once

#include <cmath>
#include <cstdint>

// Numbers that are the same on every machine and run.
class Dice {
  public:
    explicit Dice(uint32_t seed) : state(seed * 2654435761u + 1) {}
    double Next() {  // 0 to 1
        state ^= state << 13, state ^= state >> 17, state ^= state << 5;
        return (state >> 8) / 16777216.0;
    }
    double Between(double a, double b) { return a + (b - a) * Next(); }
    int Below(int n) { return int(Next() * n); }

  private:
    uint32_t state;
};

inline double LatticeValue(int x, int y, int z) {
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(z) * 2246822519u;
    h = (h ^ (h >> 13)) * 1274126177u;
    return ((h ^ (h >> 16)) & 0xFFFFFF) / 16777215.0;
}

// Smooth noise from 0 to 1. With a period it repeats after as many cells in x and y.
inline double Noise(double x, double y, double z, int period = 0) {
    const int ix = int(std::floor(x)), iy = int(std::floor(y)), iz = int(std::floor(z));
    auto ease = [](double t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    const double fx = ease(x - ix), fy = ease(y - iy), fz = ease(z - iz);
    auto wrap = [period](int v) { return period ? ((v % period) + period) % period : v; };
    double sum = 0;
    for (int k = 0; k < 8; k++) {
        const int dx = k & 1, dy = k >> 1 & 1, dz = k >> 2;
        sum += LatticeValue(wrap(ix + dx), wrap(iy + dy), iz + dz) * (dx ? fx : 1 - fx) * (dy ? fy : 1 - fy) *
               (dz ? fz : 1 - fz);
    }
    return sum;
}

// Several layers of it, each twice as fine and half as strong.
inline double Clouds(double x, double y, double z, int layers, int period = 0) {
    double sum = 0, strength = 0.5, total = 0;
    for (int i = 0; i < layers; i++) {
        sum += strength * Noise(x, y, z + i * 17.3, period);
        total += strength;
        x *= 2, y *= 2, z *= 2, period *= 2, strength *= 0.5;
    }
    return sum / total;
}

inline double Rise(double from, double to, double x) {
    const double t = (x - from) / (to - from);
    return t <= 0 ? 0 : t >= 1 ? 1 : t * t * (3 - 2 * t);
}
