#pragma once

#include <array>
#include <cstddef>

// Waves on the sea: a field of slopes that keeps moving.
struct WaveField {
    static constexpr int Side = 256;  // it repeats in both directions
    struct Cell {
        float u = 0, v = 0;
    };
    std::array<Cell, size_t(Side) * Side> cells{};

    void Step(float factor);
};

// Reads the first waves from "Images/WaterBuffer.bin"; a missing or short file is a fatal error.
void InitWater();
void ReleaseWaterResources();
// How much of the waves one sees at a zoom: 0 from afar, 1 close by.
float GetWaterBlend(float zoom);
