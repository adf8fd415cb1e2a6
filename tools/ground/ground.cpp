// Makes the ground of the Earth that the game draws under everything: a pyramid of tiles with colours, the lights of
// the towns and the slopes of the land, and for the finest tiles their relief.
//   ground SOURCE_ROOT DATA_FOLDER

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <malloc.h>
#include <map>
#include <mutex>
#include <stdexcept>
#include <tuple>

#include "core/threads/parallel.h"
#include "graph/pixels.h"
#include "light.h"
#include "lights.h"
#include "painter.h"
#include "relief.h"

namespace {

constexpr int TileWidth = 512, TileHeight = 256;
constexpr int LastLevel = 3;
constexpr int LevelWidth(int level) { return 2048 << level; }

uint8_t Byte(float share) { return uint8_t(std::lround(std::clamp(share, 0.f, 1.f) * 255)); }

// A stretch of the map in the three pictures that the game wants.
struct Picture {
    Pixels colors, lights, normals;
};

// Up close the towns shine less, so that what stands there is seen.
constexpr float LightStrength[LastLevel + 1] = {0.65f, 0.6f, 0.5f, 0.42f};

Picture Finish(const Painting& painting, const std::vector<float>& lights, int level) {
    Picture picture{Pixels(painting.width, painting.height), Pixels(painting.width, painting.height),
                    Pixels(painting.width, painting.height)};
    for (size_t i = 0; i < painting.colors.size(); i++) {
        const Rgb32& color = painting.colors[i];
        uint8_t* to = &picture.colors.data[i * 4];
        to[0] = Byte(FromLinear(color.r)), to[1] = Byte(FromLinear(color.g)), to[2] = Byte(FromLinear(color.b));
        to[3] = 255;

        // Warm lights that turn white where they are bright.
        float light = lights[i], white = light * light * light;
        to = &picture.lights.data[i * 4];
        to[0] = 255, to[1] = Byte(Mix(0.74f, 1, white)), to[2] = Byte(Mix(0.40f, 1, white)),
        to[3] = Byte(light * LightStrength[level]);

        constexpr float steepness = 12;
        float east = painting.slopeEast[i] * steepness, south = painting.slopeSouth[i] * steepness;
        float length = std::sqrt(1 + east * east + south * south);
        to = &picture.normals.data[i * 4];
        to[0] = Byte(0.5f - 0.5f * east / length), to[1] = Byte(0.5f - 0.5f * south / length);
        to[2] = Byte(0.5f + 0.5f / length), to[3] = 255;
    }
    return picture;
}

void WriteFile(const std::string& name, const std::vector<uint8_t>& bytes) {
    std::ofstream file(name, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    if (!file.flush()) throw std::runtime_error("Can't write " + name);
}

class TileWriter {
  public:
    explicit TileWriter(const std::string& folder) : m_folder(folder) {
        for (const char* layer : {"", "/LIGHTS", "/NORMALS"})
            for (int level = 0; level <= LastLevel; level++)
                std::filesystem::create_directories(folder + layer + "/" + std::to_string(level));
    }

    void WriteWhole(const Picture& picture) const {
        Write("", "default.webp", picture.colors, 92);
        Write("/LIGHTS", "default.webp", picture.lights, 85);
        Write("/NORMALS", "default.webp", picture.normals, 85);
    }
    // What map lists and set-up screens show.
    void WritePreview(const Pixels& colors) const { WriteFile(m_folder + "/default_small.png", EncodePng(colors)); }
    // `x` and `y` say where in the picture the tile lies; a narrowed row has its width in its name.
    void WriteTile(const Picture& picture, int x, int y, int level, int column, int row, int narrowed = 0) const {
        char name[64];
        if (narrowed)
            std::snprintf(name, sizeof name, "%d/_r%d_%.2d%.2d.webp", level, narrowed, column, row);
        else
            std::snprintf(name, sizeof name, "%d/%.2d%.2d.webp", level, column, row);
        Write("", name, Cut(picture.colors, x, y), 90);
        Write("/LIGHTS", name, Cut(picture.lights, x, y), 80);
        Write("/NORMALS", name, Cut(picture.normals, x, y), 75);
    }

  private:
    // Tiles are drawn beside each other as pictures of their own, so both show at their common edge what lies between
    // their last pixels. The whole map begins anew at its edge.
    static Pixels Cut(const Pixels& from, int x, int y) {
        Pixels tile(TileWidth, TileHeight);
        for (int row = 0; row < TileHeight; row++) {
            std::copy_n(from.At(x, y + row), size_t(TileWidth) * 4, tile.At(0, row));
            const int beyond = row == 0 ? -1 : row == TileHeight - 1 ? 1 : 0;
            for (int column = 0; column < TileWidth; column += beyond ? 1 : TileWidth - 1) {
                const int aside = column == 0 ? -1 : column == TileWidth - 1 ? 1 : 0;
                const int columns[] = {x + column, (x + column + aside + from.width) % from.width};
                const int rows[] = {y + row, std::clamp(y + row + beyond, 0, from.height - 1)};
                for (int c = 0; c < 4; c++) {
                    int sum = 2;
                    for (int i : columns)
                        for (int j : rows) sum += from.At(i, j)[c];
                    tile.At(column, row)[c] = uint8_t(sum / 4);
                }
            }
        }
        return tile;
    }
    void Write(const char* layer, const std::string& name, const Pixels& pixels, float quality) const {
        WriteFile(m_folder + layer + "/" + name, Encode(pixels, quality));
    }
    // Half the tiles have neither lights nor slopes.
    std::vector<uint8_t> Encode(const Pixels& pixels, float quality) const {
        const std::vector<uint8_t>& data = pixels.data;
        const bool isPlain = pixels.width == TileWidth && std::equal(data.begin() + 4, data.end(), data.begin());
        if (!isPlain) return EncodeWebP(pixels, quality);
        std::lock_guard lock(m_encoding);
        std::vector<uint8_t>& encoded = m_plain[{data[0], data[1], data[2], data[3], quality}];
        if (encoded.empty()) encoded = EncodeWebP(pixels, quality);
        return encoded;
    }

    std::string m_folder;
    mutable std::mutex m_encoding;
    mutable std::map<std::tuple<int, int, int, int, float>, std::vector<uint8_t>> m_plain;  // by colour and quality
};

// Averages blocks of pixels, colours as light, without so many columns at the left and the right.
Pixels Shrunk(const Pixels& from, int across, int down, int without = 0) {
    Pixels to((from.width - 2 * without) / across, from.height / down);
    float count = float(across * down);
    for (int y = 0; y < to.height; y++)
        for (int x = 0; x < to.width; x++) {
            float sum[4] = {};
            for (int j = 0; j < down; j++)
                for (int i = 0; i < across; i++) {
                    const uint8_t* pixel = from.At(without + x * across + i, y * down + j);
                    for (int c = 0; c < 3; c++) sum[c] += float(pixel[c]) * float(pixel[c]);
                    sum[3] += pixel[3];
                }
            for (int c = 0; c < 3; c++) to.At(x, y)[c] = uint8_t(std::lround(std::sqrt(sum[c] / count)));
            to.At(x, y)[3] = uint8_t(std::lround(sum[3] / count));
        }
    return to;
}
Picture Shrunk(const Picture& from, int across, int down, int without = 0) {
    return {Shrunk(from.colors, across, down, without), Shrunk(from.lights, across, down, without),
            Shrunk(from.normals, across, down, without)};
}

// How often a row's width is halved near the poles, where it would show the same ground many times over.
int RowStep(int level, int row) {
    int width = LevelWidth(level), rows = width / 2 / TileHeight;
    if (width <= 4096) return 1;
    double latitude = (rows / 2 - (row + 0.5)) * 1.5707963267948966 / (rows / 2);
    int needed = int(std::lround(width * float(std::cos(latitude))));
    int step = 1;
    while (needed < width / step / 2) step *= 2;
    return step;
}

void Paste(const Pixels& from, Pixels& to, int x) {
    for (int y = 0; y < from.height; y++) std::copy_n(from.At(0, y), size_t(from.width) * 4, to.At(x, y));
}

void PaintRow(const Painter& painter, const TownLights& towns, const TileWriter& writer, int level, int row) {
    constexpr int Stretch = 4 * TileWidth;  // painted at once: what fits the processor's cache
    constexpr int Rim = 1;                  // of the neighbours, for the tiles' edges
    int width = LevelWidth(level), step = RowStep(level, row), top = row * TileHeight;
    Pixels empty(step > 1 ? width / step : 0, TileHeight + 2 * Rim);
    Picture narrow{empty, empty, empty};
    for (int x = 0; x < width; x += Stretch) {
        Picture picture =
            Finish(painter.Paint(x - Rim, top - Rim, Stretch + 2 * Rim, TileHeight + 2 * Rim),
                   towns.Paint(width, x - Rim, top - Rim, Stretch + 2 * Rim, TileHeight + 2 * Rim), level);
        for (int tile = 0; tile < Stretch; tile += TileWidth)
            writer.WriteTile(picture, Rim + tile, Rim, level, (x + tile) / TileWidth, row);
        if (step == 1) continue;
        Picture part = Shrunk(picture, step, 1, Rim);
        Paste(part.colors, narrow.colors, x / step);
        Paste(part.lights, narrow.lights, x / step);
        Paste(part.normals, narrow.normals, x / step);
    }
    for (int x = 0; x < narrow.colors.width; x += TileWidth)
        writer.WriteTile(narrow, x, Rim, level, x / TileWidth, row, width / step);
}

}  // namespace

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("ground SOURCE_ROOT DATA_FOLDER");
    mallopt(M_MMAP_THRESHOLD, 256 << 20);  // pieces follow one another in the same memory
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    std::string inputs = std::string(arguments[1]) + "/tools/earth/inputs";
    TileWriter writer(std::string(arguments[2]) + "/Maps/Earth");
    Planet planet = ReadPlanet(inputs);
    WriteRelief(planet.height, planet.coasts, std::string(arguments[2]) + "/Maps/Earth", LastLevel, RowStep);
    TownLights towns(inputs + "/towns.tsv");

    // The whole map serves as the default picture and for the two coarsest levels.
    int width = LevelWidth(1), height = width / 2;
    Painter coarse(planet, width);
    Painting whole{width, height, std::vector<Rgb32>(size_t(width) * size_t(height)), {}, {}};
    whole.slopeEast.resize(whole.colors.size());
    whole.slopeSouth.resize(whole.colors.size());
    ParallelFor(0, size_t(height / 64), 1, [&](size_t first, size_t end) {
        for (size_t strip = first; strip < end; strip++) {
            Painting part = coarse.Paint(0, int(strip) * 64, width, 64);
            std::ptrdiff_t at = std::ptrdiff_t(strip) * 64 * width;
            std::copy(part.colors.begin(), part.colors.end(), whole.colors.begin() + at);
            std::copy(part.slopeEast.begin(), part.slopeEast.end(), whole.slopeEast.begin() + at);
            std::copy(part.slopeSouth.begin(), part.slopeSouth.end(), whole.slopeSouth.begin() + at);
        }
    });
    Picture picture = Finish(whole, towns.Paint(width, 0, 0, width, height), 1);
    Picture half = Shrunk(picture, 2, 2);
    writer.WriteWhole(picture);
    writer.WritePreview(half.colors);
    ParallelFor(0, 64 + 16, 1, [&](size_t first, size_t end) {
        for (size_t tile = first; tile < end; tile++) {
            int level = tile < 64 ? 1 : 0, across = 4 << level, n = int(tile) % 64;
            int column = n % across, row = n / across;
            writer.WriteTile(level ? picture : half, column * TileWidth, row * TileHeight, level, column, row);
        }
    });

    // Finer levels are too large to hold: row by row.
    for (int level = 2; level <= LastLevel; level++) {
        Painter painter(planet, LevelWidth(level));
        ParallelFor(0, size_t(LevelWidth(level) / 2 / TileHeight), 1, [&](size_t first, size_t end) {
            for (size_t row = first; row < end; row++) PaintRow(painter, towns, writer, level, int(row));
        });
    }
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "ground: %s\n", error.what());
    return 1;
}
