/*
 * Times FileExists for a name spelled as on the disk, for the same name in other case, and for one
 * that isn't there. Each benchmark goes through Look, which calls Prepare before the timed loop;
 * the tree is built on the first call and shared by the later ones, and it is removed when the
 * program exits.
 */
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <benchmark/benchmark.h>

#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/mods.h"

// A data folder of 2000 pictures behind three mods: every look-up passes them all.
static void Prepare() {
    namespace fs = std::filesystem;
    // A static local is initialised once, so later calls skip the building. The old tree goes
    // first, since a run that was cut short may have left one.
    static const bool done = [] {
        const fs::path root = fs::temp_directory_path() / "file_lookup_bench";
        fs::remove_all(root);
        SetUserFolder((root / "user").string());
        SetDataFolder((root / "data").string());
        for (const char* mod : {"a", "b", "c"}) {
            fs::create_directories(root / "user/MODS" / mod / "Images/Units");
            std::ofstream(root / "user/MODS" / mod / "info.txt") << "MOD \"" << mod << "\"\n";
        }
        fs::create_directories(root / "data/Images/Units");
        for (int i = 0; i < 2000; ++i)
            std::ofstream(root / "data/Images/Units" / ("Unit" + std::to_string(i) + ".png"));
        // As in a game that was installed a while ago.
        for (const auto& entry : fs::recursive_directory_iterator(root))
            if (entry.is_directory())
                fs::last_write_time(entry, fs::file_time_type::clock::now() - std::chrono::hours(1));
        // Comes last, when the three mod folders and their info.txt files are on the disk.
        RescanMods();
        std::atexit([] { fs::remove_all(fs::temp_directory_path() / "file_lookup_bench"); });
        return true;
    }();
    benchmark::DoNotOptimize(done);
}

static void Look(benchmark::State& state, const char* name) {
    Prepare();
    for (auto _ : state) benchmark::DoNotOptimize(FileExists(name));
}
BENCHMARK_CAPTURE(Look, AsWritten, "Images/Units/Unit1000.png");
BENCHMARK_CAPTURE(Look, OtherCase, "images/units/unit1000.png");
BENCHMARK_CAPTURE(Look, Missing, "Images/Units/Nothing.png");
