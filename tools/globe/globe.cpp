// Makes the ball that the map is laid on, and the first waves of the sea.
//   globe SOURCE_ROOT DATA_FOLDER

#include <cmath>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "core/geometry/vector_math.h"
#include "core/memory/bit_stream.h"
#include "render/height_mesh.h"
#include "render/water.h"

static void WriteFile(const std::string& name, const void* data, size_t size) {
    std::filesystem::create_directories(std::filesystem::path(name).parent_path());
    std::ofstream file(name, std::ios::binary);
    file.write(static_cast<const char*>(data), std::streamsize(size));
    if (!file.flush()) throw std::runtime_error("can't write " + name);
}

// A grid over the whole map. Cells of 5.6 degrees are too small to be seen at the ball's rim.
static void WriteSphere(const std::string& name) {
    constexpr int Columns = 64, Rows = 32;
    HeightMesh mesh = MakeTileGrid(Columns, Rows);
    BitStream stream;
    BitExchange form = BitExchange::Writer(stream);
    HeightMeshForm packing;
    Exchange(form, mesh, packing);
    WriteFile(name, stream.Data(), stream.ByteCount());
}

// Waves of several lengths and directions. Each fits a whole number of times into the field, which repeats.
static void WriteWaves(const std::string& name) {
    struct Wave {
        int across, down;
        float height;
    };
    constexpr Wave Waves[] = {{3, 1, 0.06f}, {2, 5, 0.05f},   {-5, 4, 0.04f},
                              {7, 3, 0.03f}, {-4, 9, 0.025f}, {11, -6, 0.02f}};
    auto field = std::make_unique<WaveField>();
    for (int row = 0; row < WaveField::Side; row++)
        for (int column = 0; column < WaveField::Side; column++) {
            WaveField::Cell& cell = field->cells[size_t(row) * WaveField::Side + size_t(column)];
            for (const Wave& wave : Waves) {
                float phase = 2 * Pi * float(wave.across * column + wave.down * row) / WaveField::Side;
                float length = std::hypot(float(wave.across), float(wave.down));
                cell.u += wave.height * float(wave.across) / length * std::sin(phase + wave.height * 100);
                cell.v += wave.height * float(wave.down) / length * std::sin(phase + wave.height * 100);
            }
        }
    WriteFile(name, field->cells.data(), sizeof field->cells);
}

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("globe SOURCE_ROOT DATA_FOLDER");
    std::string data = arguments[2];
    WriteSphere(data + "/Maps/sphere.mesh");
    WriteWaves(data + "/Images/WaterBuffer.bin");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "globe: %s\n", error.what());
    return 1;
}
