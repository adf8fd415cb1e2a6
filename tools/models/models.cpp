// Makes the models that units and cities show close to the ground.
//   models SOURCE_ROOT DATA_FOLDER

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "cities.h"
#include "graph/pixels.h"
#include "workshop.h"

template <class Bytes>
static void WriteFile(const std::string& name, const Bytes& bytes) {
    std::ofstream file(name, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    // A file that didn't open swallows the writes without a word, and bytes may still wait in the
    // buffer, so this flush finds both failures.
    if (!file.flush()) throw std::runtime_error("can't write " + name);
}

static Pixels PaintPalette() {
    constexpr int Side = 8;
    constexpr uint8_t Greys[PaintCount] = {255, 200, 135, 60};
    Pixels palette(Side * PaintCount, Side);
    for (int y = 0; y < palette.height; y++)
        for (int x = 0; x < palette.width; x++) {
            // Columns follow the order of Paint, each 8 wide: x = 9 gives 9 / 8 = 1, so Plain's
            // 200.
            std::fill_n(palette.At(x, y), 3, Greys[x / Side]);
            palette.At(x, y)[3] = 255;
        }
    return palette;
}

// Where maps look for them unless they name another folder.
static void WriteCities(const std::string& list, const std::string& folder) {
    std::filesystem::create_directories(folder);
    std::ifstream lines(list);
    std::string line;
    if (!std::getline(lines, line)) throw std::runtime_error("can't read " + list);  // the names of the columns
    while (std::getline(lines, line)) {
        const std::string name = line.substr(0, line.find('\t'));
        // The people stand after the last tab. The tab itself is kept, as stod skips it; a line
        // without one makes substr throw.
        WriteFile(folder + name + ".bin", BuildCityModel(name, std::stod(line.substr(line.rfind('\t')))));
    }
}

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("models SOURCE_ROOT DATA_FOLDER");
    const std::string data = std::string(arguments[2]) + "/", folder = "Units/Models/";
    std::filesystem::create_directories(data + folder);
    // Beside the models, which name the palette without a folder.
    WriteFile(data + folder + PaletteFile, EncodePng(PaintPalette()));
    for (const Model& model : BuildStarterModels()) {
        const std::string name = folder + model.name;
        WriteFile(data + name + ".fbx", WriteFbxRecords(MakeFbx(model)));
        // The path in the text is without the data folder, as in Units/Models/Tank.fbx.
        WriteFile(data + name + ".txt", "MODEL \"" + name + ".fbx\"\n" + model.parts);
    }
    // WriteCities appends names directly, so the folder needs its last slash.
    WriteCities(std::string(arguments[1]) + "/tools/earth/inputs/cities.tsv", data + "Units/Images/City/");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "models: %s\n", error.what());
    return 1;
}
