#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

struct ALLEGRO_BITMAP;

// A picture in plain memory, for any thread: rows from the top, bytes red, green, blue and opacity.
struct Pixels {
    int width = 0;
    int height = 0;
    bool multiplied = false;  // colours are multiplied by opacity
    std::vector<uint8_t> data;

    Pixels() = default;
    Pixels(int width, int height) : width(width), height(height), data(size_t(width) * size_t(height) * 4) {}
    bool empty() const { return data.empty(); }
    uint8_t* At(int x, int y) { return &data[(size_t(y) * size_t(width) + size_t(x)) * 4]; }
    const uint8_t* At(int x, int y) const { return &data[(size_t(y) * size_t(width) + size_t(x)) * 4]; }
};

// Decodes PNG, JPEG, WebP or JPEG XL by its first bytes, with colours not multiplied by opacity. Nothing when the data
// are broken or the picture is larger than 16384 on a side.
std::optional<Pixels> DecodePixels(const uint8_t* data, size_t size);
// The same from a file of the data folder, with one line in the log when it can't be read.
std::optional<Pixels> LoadPixels(const std::string& name);
bool GetPictureSize(const uint8_t* data, size_t size, int& width, int& height);

// Lossy WebP of quality 85.
std::vector<uint8_t> EncodeWebP(const Pixels& pixels, float quality = 85);
std::vector<uint8_t> EncodePng(const Pixels& pixels);

void MultiplyByOpacity(Pixels& pixels);
// Shrinks or enlarges with a sharp filter, in linear light.
Pixels ResizePixels(const Pixels& source, int width, int height);
// Makes contrast stronger (above 0) or weaker (below 0) about the middle grey; settings from -254 to 254.
void ApplyContrast(Pixels& pixels, int setting);
