#include <atomic>
#include <filesystem>
#include <fstream>
#include <memory>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>
#include <benchmark/benchmark.h>

#include "build_folders.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"

// The rules load in less than a second also when they have grown to 250 unit types, 400 missiles, 120 radars and 600
// technologies: here copies of the game's own.

static void WriteGrownFile(const std::string& folder, const std::string& name, const std::string& header,
                           size_t count) {
    std::vector<std::string> definitions(1);  // the first is what stands above them
    std::ifstream file(std::string(BuiltDataFolder) + "/" + name);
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

// The grown rules as a mod, for the length of a benchmark.
class GrownRules {
  public:
    GrownRules() {
        al_init();
        al_init_font_addon();
        al_init_ttf_addon();
        m_user = std::filesystem::temp_directory_path() / "rulesXXXXXX";
        m_user = std::string(mkdtemp(m_user.data())) + "/";
        SetUserFolder(m_user);
        SetDataFolder(BuiltDataFolder);
        const std::string mod = m_user + "MODS/Grown/";
        WriteGrownFile(mod, "Units/Units.txt", "[UNIT]", 250);
        WriteGrownFile(mod, "Units/Missiles.txt", "[MISSILE]", 400);
        WriteGrownFile(mod, "Units/Radars.txt", "[RADAR]", 120);
        WriteGrownFile(mod, "tech.txt", "[TECHNOLOGY]", 600);
        std::ofstream(mod + "info.txt") << "MOD \"Grown\"\n";
        RescanMods();
    }
    ~GrownRules() {
        Free();
        FreeMods();
        std::filesystem::remove_all(m_user);
    }
    void Load() {
        LoadTechnologies();
        LoadUnitTypes();
    }
    void Free() {
        FreeUnitTypes();
        FreeTechnologies();
    }

  private:
    std::string m_user;
};

static void LoadGrownRules(benchmark::State& state) {
    GrownRules rules;
    for (auto _ : state) {
        rules.Load();
        state.counters["units"] = double(UnitTypes().size());
        state.counters["missiles"] = double(MissileTypes().size());
        state.counters["radars"] = double(RadarTypes().size());
        state.counters["technologies"] = double(Technologies.all.size());
        rules.Free();
    }
}
BENCHMARK(LoadGrownRules)->Unit(benchmark::kMillisecond);

// A game in which ten players have researched a third of everything.
struct GrownGame : GrownRules {
    GrownGame() {
        Load();
        PlayerCount = MaxPlayers;
        SetThreadWorldState(&world);
        for (Technology* technology : Technologies.all)
            for (int player = 0; player < MaxPlayers; player++)
                SetTechnologyProgress(*technology, player, technology->uid % 3 ? 0 : technology->points);
        RecomputeProjectedValues(-1);
        for (int i = 0; i < 5000; i++) {
            units.push_back(std::make_unique<Unit>());
            units.back()->Type = UnitTypes()[i % UnitTypes().size()];
            units.back()->Owner = i % MaxPlayers;
        }
    }
    WorldState world;
    std::vector<std::unique_ptr<Unit>> units;
};

// Takes under 50 ms.
static void RecomputeEverything(benchmark::State& state) {
    GrownGame game;
    for (auto _ : state) RecomputeProjectedValues(-1);
}
BENCHMARK(RecomputeEverything)->Unit(benchmark::kMillisecond);

// Threads read speeds, powers and ranges of 5,000 units: tens of millions a second, also while another thread works
// out the head world's values.
static void ReadValues(benchmark::State& state) {
    static std::unique_ptr<GrownGame> game;
    static std::atomic<bool> stop;
    static std::thread recompute;
    if (state.thread_index() == 0) {
        game = std::make_unique<GrownGame>();
        stop = false;
        if (state.range(0))
            recompute = std::thread([] {
                WorldState head;
                head.isHead = true;
                SetThreadWorldSlot(SimulationWorldSlot);
                SetThreadWorldState(&head);
                while (!stop) RecomputeProjectedValues(-1);
                SetThreadWorldState(nullptr);
            });
    }
    float sum = 0;
    for (auto _ : state)
        for (const auto& unit : game->units)
            sum += GetSpeedForUnit(*unit->Type, *unit) + GetPowerForUnit(*unit->Type, *unit) +
                   GetRangeForUnit(*unit->Type, *unit);
    benchmark::DoNotOptimize(sum);
    state.SetItemsProcessed(state.iterations() * 15000);
    if (state.thread_index() != 0) return;
    stop = true;
    if (recompute.joinable()) recompute.join();
    SetThreadWorldState(nullptr);
    game.reset();
}
BENCHMARK(ReadValues)->Arg(0)->Arg(1)->ArgName("recompute")->Threads(1)->Threads(7)->UseRealTime();
