#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <benchmark/benchmark.h>

#include "core/folders.h"
#include "core/mods.h"
#include "rules/technology.h"
#include "rules/unit_type.h"

// The rules load in less than a second also when they have grown to 250 unit types, 400 missiles, 120 radars and 600
// technologies: here copies of the game's own.

static void WriteGrownFile(const std::string& folder, const std::string& name, const std::string& header,
                           size_t count) {
    std::vector<std::string> definitions(1);  // the first is what stands above them
    std::ifstream file(DATA_FOLDER "/" + name);
    for (std::string line; std::getline(file, line);) {
        if (line[0] == '[') definitions.emplace_back();
        definitions.back() += line + "\n";
    }
    std::filesystem::create_directories(std::filesystem::path(folder + name).parent_path());
    std::ofstream grown(folder + name);
    std::erase_if(definitions, [](const std::string& definition) { return definition.starts_with("[END]"); });
    for (const std::string& definition : definitions) grown << definition;

    const std::string start = header + " \"";
    std::erase_if(definitions, [&](const std::string& definition) {
        return !definition.starts_with(start) || definition.find("MODIFY") != definition.npos;
    });
    for (size_t i = definitions.size(); i < count; i++) {
        std::string copy = definitions[i % definitions.size()];
        grown << copy.insert(start.size(), std::to_string(i) + " ");
    }
}

static void LoadGrownRules(benchmark::State& state) {
    al_init();
    al_init_font_addon();
    al_init_ttf_addon();
    std::string user = std::filesystem::temp_directory_path() / "rulesXXXXXX";
    user = std::string(mkdtemp(user.data())) + "/";
    SetUserFolder(user);
    SetDataFolder(DATA_FOLDER);
    const std::string mod = user + "MODS/Grown/";
    WriteGrownFile(mod, "Units/Units.txt", "[UNIT]", 250);
    WriteGrownFile(mod, "Units/Missiles.txt", "[MISSILE]", 400);
    WriteGrownFile(mod, "Units/Radars.txt", "[RADAR]", 120);
    WriteGrownFile(mod, "tech.txt", "[TECHNOLOGY]", 600);
    std::ofstream(mod + "info.txt") << "MOD \"Grown\"\n";
    RescanMods();
    for (auto _ : state) {
        LoadTechnologies();
        LoadUnitTypes();
        state.counters["units"] = double(UnitTypes().size());
        state.counters["missiles"] = double(MissileTypes().size());
        state.counters["radars"] = double(RadarTypes().size());
        state.counters["technologies"] = double(Technologies.all.size());
        FreeUnitTypes();
        FreeTechnologies();
    }
    FreeMods();
    std::filesystem::remove_all(user);
}
BENCHMARK(LoadGrownRules)->Unit(benchmark::kMillisecond);
